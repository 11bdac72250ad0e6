/**
 * Numbers and addresses copied out of a Hebrew chat or a phone's contacts come wrapped in marks of direction.
 * Nobody sees them, and an address or a password that keeps one lets nobody in.
 */
export const withoutMarks = (pasted: string): string =>
  pasted.replace(/[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '').trim()
