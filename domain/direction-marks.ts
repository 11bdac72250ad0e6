/**
 * Removes invisible text-direction marks. Numbers and addresses copied from a Hebrew chat or a phone's contacts contain
 * them, and sign-in fails with an address or a password that keeps one.
 */
export const withoutDirectionMarks = (pasted: string): string =>
  pasted.replace(/[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '').trim()
