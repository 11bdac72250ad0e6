/** What a coach fills in for a new trainee, and what can be wrong with it. */
import { isAddress, storedAddress } from '../../../domain/address.ts'

export interface NewTrainee {
  name: string
  email: string
  start: string
  end: string
  plan: string
  gender: string
  /** The code of the trainee who brought him; may be empty. */
  code: string
}

/** As it is stored: addresses in lower case, codes in upper case. */
export const asStored = (typed: NewTrainee): NewTrainee => ({
  ...typed,
  name: typed.name.trim(),
  email: storedAddress(typed.email),
  code: typed.code.trim().toUpperCase(),
})

export function mistakeIn({ name, email, start, end }: NewTrainee): string | null {
  if (!name || !email || !start || !end) return 'יש למלא את כל השדות'
  if (!isAddress(email)) return 'כתובת המייל אינה תקינה'
  return end < start ? 'תאריך סיום המנוי מוקדם מתאריך ההתחלה' : null
}
