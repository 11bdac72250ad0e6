/** Analyses a body's measurements before the AI sees the photos: weak muscles, and how to split the week. */

/** In centimetres. 0 means not measured. */
interface Girths {
  waist: number
  leg: number
  shoulders: number
  arm: number
  iliac: number
}

export interface Findings {
  /** Muscles that need more volume, without duplicates. */
  weak: string[]
  notes: string[]
}

const LITTLE_LEG =
  'פרופורציית שומן גבוהה / מסת רגליים נמוכה יחסית — בנה תוכנית בסיס מאוזנת עם דגש רגליים עדין בלבד (הימנע מעומס לבבי/מפרקי מוגזם).'

export function analyze({ waist, leg, shoulders, arm, iliac }: Girths, isWoman: boolean): Findings {
  const notes = leg > 0 && waist > leg + (isWoman ? 12 : 20) ? [LITTLE_LEG] : []
  const isBelow = (girth: number, ratio: number) => waist > 0 && girth > 0 && girth / waist < ratio
  const weak = [
    ...(isBelow(shoulders, isWoman ? 1.25 : 1.4) ? ['כתפיים', ...(isWoman ? [] : ['גב'])] : []),
    ...(isBelow(arm, 0.45) ? ['יד קדמית', 'יד אחורית'] : []),
    ...(!isWoman && isBelow(iliac, 1.3) ? ['ישבן'] : []),
  ]
  return { weak, notes }
}

const [upper, lower] = ['פלג גוף עליון', 'רגליים']
const [push, pull, legs, whole] = ['Push (דחיפה)', 'Pull (משיכה)', 'Legs (רגליים)', 'Upper (פלג עליון)']

/** Names of the training days, for two days a week up to six. */
const WOMEN = [
  [upper, lower],
  [upper, upper, lower],
  [upper, upper, lower, lower],
  [upper, upper, lower, lower, upper],
  [upper, lower, upper, lower, upper, lower],
]
const MEN = [
  [push, pull],
  [push, pull, legs],
  [push, pull, legs, whole],
  [push, pull, legs, whole, legs],
  [push, pull, legs, push, pull, legs],
]

/** Returns the names of the training days, in order. */
export function splitSkeleton(days: number, isWoman: boolean): string[] {
  const count = Math.max(2, Math.min(6, Math.trunc(days) || 4))
  return (isWoman ? WOMEN : MEN)[count - 2]!
}
