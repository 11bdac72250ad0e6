/** E-mail addresses. By his, in lower case, everybody is known throughout the system. */
import { withoutMarks } from './pasted.ts'

/** The database cleans addresses in the same way. */
export const storedAddress = (typed: string): string =>
  withoutMarks(typed.replace(/[\u00ad\u061c\u180e\u200b-\u200d\u2060-\u2065\ufeff]/g, '')).toLowerCase()

export const isAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/.test(text)

/** What stands before the at sign, for whom no name is known. */
export const localPart = (email: string): string => email.split('@')[0]!

/** What somebody is called in lists and questions. */
export const nameOf = ({ name, email }: { name?: string | null; email: string }): string =>
  name?.trim() || email

/** The same where a whole address would be too long. */
export const shownName = ({ name, email }: { name?: string | null; email: string }): string =>
  name?.trim() || localPart(email)
