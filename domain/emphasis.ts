/** Reads the marks that AI models write into plain text: "**bold**", "# heading" and "* list item". */

interface MarkedPart {
  text: string
  isBold: boolean
}

const LINE = /^[ \t]*[-*]{3,}[ \t]*(?:\n|$)/gm
const LIST_ITEM = /^([ \t]*)[-*](?=[ \t])/gm
const HEADING = /^#{1,6}[ \t]+(.+)$/gm
/** "*word*", but not the asterisks of "60*8, 65*8". */
const ITALIC = /(?<![\p{L}\p{N}*])\*([^\s*](?:[^*\n]*[^\s*])?)\*(?![\p{L}\p{N}*])/gu
const BOLD = /\*{2,3}([^*\n](?:.*?[^*\n])??)\*{2,3}/

/** Returns the text without its marks, divided into bold parts and others. */
export function markedParts(text: string): MarkedPart[] {
  const unified = text
    .replace(LINE, '')
    .replace(LIST_ITEM, '$1•')
    .replace(HEADING, (_, title: string) => `**${title.replaceAll('**', '')}**`)
    .replace(ITALIC, '**$1**')
  return unified
    .split(BOLD)
    .map((part, index) => ({ text: part.replaceAll('**', ''), isBold: index % 2 === 1 }))
    .filter((part) => part.text)
}

/** For messages, which show their text as it is. */
export const withoutMarks = (text: string): string =>
  markedParts(text)
    .map((part) => part.text)
    .join('')
