/** Writes names and dates for texts that the server sends. */
import { localPart } from '../../domain/address.ts'
import { atNoon } from '../../domain/calendar.ts'
import { isWoman } from '../../domain/genders.ts'

export const traineeName = ({ name, email }: { name: string | null; email: string }): string =>
  name || localPart(email)

export const coachName = (coach: { name: string | null } | null): string => coach?.name || 'המאמן'

/**
 * Names the person who answers the trainee, for use inside a sentence. Self-serve trainees have no coach: the
 * platform's owner answers them.
 */
export const coachOrOwner = ({ client_type }: { client_type: string | null }) =>
  client_type === 'freelancer' ? { the: 'מנהל המערכת', to: 'למנהל המערכת' } : { the: 'המאמן', to: 'למאמן' }

/** Tells the AI the trainee's gender ("מין: אישה"), so that it addresses them correctly. Empty if it is unknown. */
export const genderLine = (gender: string | null): string =>
  isWoman(gender) ? 'מין: אישה\n' : gender ? 'מין: גבר\n' : ''

/** "2026-03-01" → "1.3.2026" */
export const hebrewDate = (day: string): string => atNoon(day).toLocaleDateString('he-IL')

/** Returns the first characters of a text. Never splits an emoji, because the database refuses half of one. */
export const startOf = (text: string, letters: number): string =>
  [...text.slice(0, 2 * letters)].slice(0, letters).join('') // a long text would take long to take apart
