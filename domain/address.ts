/** Email addresses. The whole system identifies a person by their email address in lower case. */
import { withoutDirectionMarks } from './direction-marks.ts'

/** Returns the address as it is stored. The database cleans addresses in the same way: change both together. */
export const storedAddress = (typed: string): string =>
  withoutDirectionMarks(
    typed.replace(/[\u00ad\u061c\u180e\u200b-\u200d\u2060-\u2065\ufeff]/g, ''),
  ).toLowerCase()

export const isAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/.test(text)

/** Returns the part before the "@", to show for a person without a name. */
export const localPart = (email: string): string => email.split('@')[0]!

/** Returns the name to show in lists and questions, or the whole address for a person without a name. */
export const nameOf = ({ name, email }: { name?: string | null; email: string }): string =>
  name?.trim() || email

/** Like `nameOf`, for places where a whole address would be too long. */
export const shownName = ({ name, email }: { name?: string | null; email: string }): string =>
  name?.trim() || localPart(email)
