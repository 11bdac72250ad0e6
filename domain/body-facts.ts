/** What must be known of somebody's body to build a plan or a menu for them. */

/** Columns of a trainee's row. Height is in centimetres, weight in kilograms. 0 and null mean unknown. */
export interface BodyFacts {
  gender: string | null
  age: number | null
  height: number | null
  current_weight: number | null
}

const DETAILS = [
  ['gender', 'מין'],
  ['age', 'גיל'],
  ['height', 'גובה'],
  ['current_weight', 'משקל'],
] as const

/** Names what is unknown: "גיל, גובה". Nothing is built for people without a coach before they have filled it in. */
export const missingDetails = (person: BodyFacts): string =>
  DETAILS.filter(([field]) => !person[field])
    .map(([, name]) => name)
    .join(', ')
