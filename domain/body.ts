/**
 * Body measurements: weight, body fat and changes between weigh-ins. Calculates in whole hundredths, because in
 * decimals 80.1 − 79.9 is 0.19999999999999574.
 */

export const isWeight = (kilograms: number): boolean => kilograms >= 20 && kilograms <= 500
/** Returns the first circumference that is no plausible number of centimetres. Empty ones and 0 are left out. */
export const wrongGirth = (girths: object): number | undefined =>
  Object.values(girths).find(
    (value) => typeof value === 'number' && value !== 0 && !(value >= 1 && value <= 200),
  )
export const isBodyFat = (percent: number): boolean => percent >= 3 && percent <= 65

const hundredths = (value: number): number => Math.round(value * 100)

/** Returns the change from one value to the next, rounded to tenths. Halves round up, and -0 becomes 0. */
export const difference = (from: number, to: number): number =>
  Math.round((hundredths(to) - hundredths(from)) / 10) / 10 || 0

interface Fat {
  weight: number | null
  body_fat_pct: number | null
}

/** Returns the weight without fat in kg, rounded to tenths, or null when weight or body fat is unknown. */
export const leanMass = ({ weight, body_fat_pct }: Fat): number | null =>
  weight && body_fat_pct
    ? Math.round((hundredths(weight) * (10_000 - hundredths(body_fat_pct))) / 100_000) / 10
    : null

interface Weighed {
  date: string
  weight: number | null
}

/** Returns the newest weigh-in with a weight. Some hold only circumferences or body fat. */
export const latestWeighed = <WeighIn extends Weighed>(weighIns: readonly WeighIn[]): WeighIn | undefined =>
  weighIns.reduce<WeighIn | undefined>(
    (latest, weighIn) => (weighIn.weight && (!latest || weighIn.date > latest.date) ? weighIn : latest),
    undefined,
  )

/** Returns the last weight before that day if the new one is at least a fifth away from it, or else null. */
export function farFrom(weighIns: readonly Weighed[], { date, weight }: Weighed): number | null {
  const last = latestWeighed(weighIns.filter((before) => before.date < date))?.weight
  return last && weight && Math.abs(weight - last) >= last / 5 ? last : null
}

/** Adds a row to a list with one row a day, newest first. Replaces an existing row of the same day. */
export const withDay = <Row extends { date: string }>(rows: readonly Row[], row: Row): Row[] =>
  [row, ...rows.filter(({ date }) => date !== row.date)].sort((a, b) => b.date.localeCompare(a.date))

/** Replaces the rows of these days, or adds them. Both lists are newest first, and `newest` has the newest days. */
export const withNewest = <Row extends { date: string }>(
  rows: readonly Row[],
  newest: readonly Row[],
): Row[] => {
  const days = new Set(newest.map(({ date }) => date))
  return [...newest, ...rows.filter(({ date }) => !days.has(date))]
}
