/** The measurements that the AI gets together with the photos, in centimetres. */
const GIRTHS = [
  ['waist', 'מותן', 80],
  ['leg', 'היקף רגל (ירך)', 60],
  ['shoulders', 'כתפיים', 120],
  ['arm', 'זרוע', 38],
  ['iliac', 'כסל/אגן (גברים)', 95],
] as const
export type Girths = Record<(typeof GIRTHS)[number][0], number | null>

export const noGirths: Girths = { waist: null, leg: null, shoulders: null, arm: null, iliac: null }

/** The smallest and largest measurement that the form accepts. */
const [LEAST, MOST] = [15, 250]

/** The measurements that the form asks for. */
export const girthsOf = (isWoman: boolean) => GIRTHS.filter(([name]) => !isWoman || name !== 'iliac')

/** Whether all of these are filled in, each with a value that is possible for a person. */
export const areComplete = (girths: Girths, isWoman: boolean): boolean =>
  girthsOf(isWoman).every(([name]) => {
    const girth = girths[name] ?? 0
    return girth >= LEAST && girth <= MOST
  })
