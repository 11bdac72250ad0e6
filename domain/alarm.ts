/** Finds out whether a trainee's message must alarm the coach. */
import { CONCERNS, DANGERS, EVERYDAY } from './alarm-phrases.ts'
import { withoutFinalLetters } from './final-letters.ts'

/**
 * danger    somebody's health or life may be at risk, or they are in distress
 * concern   only the coach can answer, and soon: money, and what doctors said
 */
type Alarm = 'danger' | 'concern'

/** Writes the same words in the same way: " אני רוצה למות , הצילו ". A lone comma stands for the end of a clause. */
const plain = (text: string): string =>
  ` ${withoutFinalLetters(text.normalize('NFC'))
    .toLowerCase()
    .replace(/[\u0591-\u05bd\u05bf-\u05c7\u200b-\u200f\u202a-\u202e\u2066-\u2069]/g, '')
    .replace(/(?<=[א-ת])["'״׳“”’`]+(?=[א-ת])/g, '')
    .replace(/([א-ת])\1{2,}/g, '$1') // "הצילווווו"
    .replace(/\.{2,}|…/g, ' ')
    .replace(/(?<=\d)\.\d+/g, '') // decimals: "10.6 גרם"
    .replace(/[.,;:!?()]+/g, ' , ')
    .replace(/[^\p{L}\p{N},]+/gu, ' ')
    .trim()} `

const PREFIX = '(?:ו?(?:כש|ש)?)'
const ANY_PREFIX = '[ובהכלמש]{0,4}'

/** Returns the pattern of one word of a phrase, with the space behind it. */
function wordPattern(word: string): string {
  if (word === '..') return '(?:[^ ,]+ ){0,3}'
  if (word === '#') return '\\d{2,} '
  const [, dash, forms, optional] = /^(-?)(.+?)(\??)$/.exec(word)!
  const either = forms!.split('/').map((form) => {
    const [letters, hasEnding] = form.endsWith('*') ? [form.slice(0, -1), true] : [form, false]
    const spelled = plain(letters).trim()
    return hasEnding ? `${spelled}[א-ת]*` : spelled.replace(/(?<=..)ה$/, '[הא]') // "רוצא למות"
  })
  const pattern = `${dash ? ANY_PREFIX : PREFIX}(?:${either.join('|')}) `
  return optional ? `(?:${pattern})?` : pattern
}

/** Words may stand between the parts of a phrase with "+". */
const NEAR = '(?:[^ ,]+ ){0,5}'

function phrasePattern(phrase: string): string {
  const [first, second] = phrase
    .split(' + ')
    .map((part) => part.trim().split(/\s+/).map(wordPattern).join(''))
  return second ? `${first}${NEAR}${second}|${second}${NEAR}${first}` : first!
}

const patternOf = (phrases: string): RegExp =>
  new RegExp(
    `(?<= )(?:${phrases
      .trim()
      .split(/\s*\n\s*/)
      .map(phrasePattern)
      .join('|')})`,
    'g',
  )

/** Returns a search for phrases, which are written as in `alarm-phrases.ts`. */
export function searchFor(phrases: string): (text: string) => boolean {
  const pattern = patternOf(phrases)
  return (text) => plain(text).search(pattern) >= 0
}

const everyday = patternOf(EVERYDAY)
const concerns = patternOf(CONCERNS)
const dangers = patternOf(DANGERS)

/** Nobody types that much. Searching a pasted text of a million letters would block the server for seconds. */
const MOST = 10_000

const endsOf = (text: string): string =>
  text.length > 2 * MOST ? `${text.slice(0, MOST)}\n${text.slice(-MOST)}` : text

/** Searches a long text only at its beginning and its end. */
export function alarmIn(text: string): Alarm | null {
  // Everyday phrases end with their line: "לא טוב לי" stays an alarm if the next line begins with "מחר".
  const lines = endsOf(text)
    .split('\n')
    .map((line) => plain(line).replace(everyday, ', '))
  const rest = lines.join('').replace(/ +/g, ' ')
  const withoutConcerns = rest.replace(concerns, ', ')
  if (withoutConcerns.search(dangers) >= 0) return 'danger'
  return withoutConcerns === rest ? null : 'concern'
}

/** A cry for help may be spread over so many short lines. */
const MOST_LINES = 4
/** Longer lists are searched in blocks of so many lines. Line by line, one message could block the server for seconds. */
const BLOCK = 100

/** Returns the lines of danger, or the whole text if there are none. They may be the last of many. */
export function alarmingPart(text: string): string {
  const lines = endsOf(text).split('\n')
  if (lines.length > BLOCK) {
    // The blocks overlap, so that none of them cuts a cry for help in two.
    for (let from = 0; from < lines.length; from += BLOCK - MOST_LINES) {
      const block = lines.slice(from, from + BLOCK).join('\n')
      if (alarmIn(block) === 'danger') return alarmingPart(block)
    }
    return text
  }
  for (let count = 1; count <= MOST_LINES; count++)
    for (let from = 0; from + count <= lines.length; from++) {
      const part = lines.slice(from, from + count).join('\n')
      if (alarmIn(part) === 'danger') return part
    }
  return text
}
