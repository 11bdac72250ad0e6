/** E-mail addresses. By his, in lower case, everybody is known throughout the system. */
import { withoutMarks } from './pasted.ts'

export const storedAddress = (typed: string): string => withoutMarks(typed).toLowerCase()

export const isAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/.test(text)
