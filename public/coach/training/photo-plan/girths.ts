/** What is measured on the trainee beside the photos, in centimetres. */
export interface Girths {
  waist: number | null
  leg: number | null
  shoulders: number | null
  arm: number | null
  /** Counts for men only. */
  iliac: number | null
}

export const noGirths: Girths = { waist: null, leg: null, shoulders: null, arm: null, iliac: null }

export const [LEAST, MOST] = [15, 250]

const GIRTHS: readonly (readonly [name: keyof Girths, label: string, usual: number])[] = [
  ['waist', 'מותן', 80],
  ['leg', 'היקף רגל (ירך)', 60],
  ['shoulders', 'כתפיים', 120],
  ['arm', 'זרוע', 38],
  ['iliac', 'כסל/אגן (גברים)', 95],
]

/** Those that are asked for. */
export const girthsOf = (isWoman: boolean) => GIRTHS.filter(([name]) => !isWoman || name !== 'iliac')

/** All that are asked for, each within what a tape can show on a person. */
export const areComplete = (girths: Girths, isWoman: boolean): boolean =>
  girthsOf(isWoman).every(([name]) => {
    const girth = girths[name] ?? 0
    return girth >= LEAST && girth <= MOST
  })
