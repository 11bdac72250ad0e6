/** How people and days are called in what the server writes to them. */
import { localPart } from '../../domain/address.ts'
import { _dnoon } from '../../domain/calendar.ts'

export const traineeName = ({ name, email }: { name: string | null; email: string }): string =>
  name || localPart(email)

export const coachName = (coach: { name: string | null } | null): string => coach?.name || 'המאמן'

/** "מין: אישה", so that the AI writes to her as one. Empty while the trainee hasn't said it. */
export const genderLine = (gender: string | null, end: string): string =>
  gender === 'female' ? `מין: אישה${end}` : gender === 'male' ? `מין: גבר${end}` : ''

/** "2026-03-01" as 1.3.2026 */
export const heDate = (day: string): string => _dnoon(day).toLocaleDateString('he-IL')

/** Its first letters. Half an emoji at the end would be refused by the database. */
export const startOf = (text: string, letters: number): string => [...text].slice(0, letters).join('')
