/** E-mail addresses. By his, in lower case, everybody is known throughout the system. */
import { withoutMarks } from './pasted.ts'

/** The database cleans addresses in the same way. */
export const storedAddress = (typed: string): string =>
  withoutMarks(typed.replace(/[\u00ad\u061c\u180e\u200b-\u200d\u2060-\u2065\ufeff]/g, '')).toLowerCase()

export const isAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/.test(text)
