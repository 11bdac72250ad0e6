/** The letters that have another form at the end of a word, with their usual form. */
const USUAL: Readonly<Record<string, string>> = { ך: 'כ', ם: 'מ', ן: 'נ', ף: 'פ', ץ: 'צ' }

/** Writes final letters in their usual form, because a word loses its final letter when it gets an ending. */
export const withoutFinalLetters = (text: string): string =>
  text.replace(/[ךםןףץ]/g, (letter) => USUAL[letter]!)
