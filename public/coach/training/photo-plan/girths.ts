/** The measurements that are sent with the photos, in centimeters. */
export interface Girths {
  waist: number | null
  leg: number | null
  shoulders: number | null
  arm: number | null
  /** For men only. */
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

/** The measurements that the form asks for. */
export const girthsOf = (isWoman: boolean) => GIRTHS.filter(([name]) => !isWoman || name !== 'iliac')

/** Whether all of these are filled in, each with a value that is possible for a person. */
export const areComplete = (girths: Girths, isWoman: boolean): boolean =>
  girthsOf(isWoman).every(([name]) => {
    const girth = girths[name] ?? 0
    return girth >= LEAST && girth <= MOST
  })
