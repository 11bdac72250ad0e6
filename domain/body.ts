/** What scale, fold and tape tell of a body. All is reckoned in hundredths: 80.1 − 79.9 is 0.2, not 0.19999999999999574. */

export const isWeight = (kilograms: number): boolean => kilograms >= 20 && kilograms <= 500
export const isBodyFat = (percent: number): boolean => percent >= 3 && percent <= 65

const hundredths = (value: number): number => Math.round(value * 100)

/** From one value to the next, in tenths; a half goes up. */
export const difference = (from: number, to: number): number =>
  Math.round((hundredths(to) - hundredths(from)) / 10) / 10 || 0

interface Fat {
  weight: number | null
  body_fat_pct: number | null
}

/** Kilograms without fat, in tenths. Null: weight or fat is not known. */
export const leanMass = ({ weight, body_fat_pct }: Fat): number | null =>
  weight && body_fat_pct
    ? Math.round((hundredths(weight) * (10_000 - hundredths(body_fat_pct))) / 100_000) / 10
    : null

interface Weighed {
  date: string
  weight: number | null
}

/** The newest entry with a weight; an entry may hold only circumferences, or body fat. */
export const latestWeighed = <Entry extends Weighed>(entries: readonly Entry[]): Entry | undefined =>
  entries.reduce<Entry | undefined>(
    (latest, entry) => (entry.weight && (!latest || entry.date > latest.date) ? entry : latest),
    undefined,
  )

/** Of the entries or measurements of days: a day's new row takes the place of its old one. Newest first. */
export const withDay = <Row extends { date: string }>(rows: readonly Row[], row: Row): Row[] =>
  [row, ...rows.filter(({ date }) => date !== row.date)].sort((a, b) => b.date.localeCompare(a.date))
