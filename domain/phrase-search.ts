/**
 * Searches texts for phrases, which are written as in `alarm-phrases.ts`. Each word takes the same few steps, whatever people
 * write, so no message can block the server.
 *
 * Each phrase is written out in all its lengths: "לוחץ .. חזה" with up to three words in between is four variants. Each word of
 * each variant has a bit of its own, which is set while the text matches the variant up to that word. So one shift moves all
 * variants on by a word (the "shift-and" algorithm).
 */
import { withoutFinalLetters } from './final-letters.ts'

export interface Words {
  words: readonly string[]
  /** The number of the line in which each word stands. */
  lines: readonly number[]
}

/** Stands among the words for the end of a clause. No phrase crosses it. */
const STOP = ','

/** Returns the words of a text, in one spelling. */
export function wordsIn(text: string): Words {
  const parts =
    withoutFinalLetters(text.normalize('NFC'))
      .toLowerCase()
      .replace(/[\u0591-\u05bd\u05bf-\u05c7\u200b-\u200f\u202a-\u202e\u2066-\u2069]/g, '')
      .replace(/(?<=[א-ת])["'`״׳“”’]+(?=[א-ת])/g, '')
      .replace(/([א-ת])\1{2,}/g, '$1') // "הצילווווו"
      .replace(/\.{2,}|…/g, ' ')
      .replace(/(?<=\d)\.\d+/g, '') // decimals: "10.6 גרם"
      .match(/[\p{L}\p{N}]+|[.,;:!?()]|\n/gu) ?? []
  const found = { words: [] as string[], lines: [] as number[] }
  let line = 0
  for (const part of parts) {
    if (part === '\n') line++
    else {
      found.words.push(/^[.,;:!?()]/.test(part) ? STOP : part)
      found.lines.push(line)
    }
  }
  return found
}

/** A word of a phrase. */
interface Wanted {
  forms: readonly string[]
  prefix: 'few' | 'any'
}
/** Stands for any word. */
const ANY = null
type Variant = readonly (Wanted | typeof ANY)[]

/** At the end of a phrase: the clause must end there too. */
const END = / \.$/

/** How many words may stand in place of "..", and between the parts of a phrase with "+". */
const GAP = 3
const NEAR = 5

const gap = (most: number): Variant[] =>
  Array.from({ length: most + 1 }, (_, length) => Array(length).fill(ANY))

const joined = (parts: readonly (readonly Variant[])[]): Variant[] =>
  parts.reduce<Variant[]>((all, part) => all.flatMap((start) => part.map((end) => [...start, ...end])), [[]])

function variantsOf(phrase: string): Variant[] {
  const [first, second] = phrase.split(' + ').map((part) => joined(part.trim().split(/\s+/).map(wordOf)))
  return second ? [...joined([first!, gap(NEAR), second]), ...joined([second, gap(NEAR), first!])] : first!
}

function wordOf(word: string): Variant[] {
  if (word === '..') return gap(GAP)
  const [, dash, forms, optional] = /^(-?)(.+?)(\??)$/.exec(word)!
  const wanted: Variant = [{ forms: forms!.split('/'), prefix: dash ? 'any' : 'few' }]
  return optional ? [wanted, []] : [wanted]
}

const PREFIXES = { few: /^(ו?(כש|ש)?)/, any: /^[ובהכלמש]{0,4}/ }

export interface Match {
  from: number
  /** The place behind the last word. */
  to: number
}

/** Words with the bits that they set. */
type Bits = Map<string, bigint>

export class Phrases {
  private firsts = 0n
  /** The bits of the last words, by the length of their variants. */
  private readonly lasts: bigint[] = []
  /** Those that count anywhere, and those that count at the end of a clause. */
  private anywhere = 0n
  private atEnd = 0n
  private any = 0n
  private numbers = 0n
  private readonly whole = { few: new Map() as Bits, any: new Map() as Bits }
  private readonly beginnings = { few: new Map() as Bits, any: new Map() as Bits }

  constructor(phrases: string) {
    let next = 1n
    for (const phrase of phrases.trim().split(/\s*\n\s*/))
      for (const variant of variantsOf(phrase.replace(END, ''))) {
        this.firsts |= next
        let last = next
        for (const wanted of variant) {
          last = next
          this.add(wanted, last)
          next <<= 1n
        }
        this.lasts[variant.length] = (this.lasts[variant.length] ?? 0n) | last
        this.atEnd |= last
        if (!END.test(phrase)) this.anywhere |= last
      }
  }

  private add(wanted: Variant[number], bit: bigint): void {
    if (wanted === ANY) this.any |= bit
    else if (wanted.forms[0] === '#') this.numbers |= bit
    else
      for (const form of wanted.forms) {
        const [spelled = ''] = wordsIn(form).words
        const bits = (form.endsWith('*') ? this.beginnings : this.whole)[wanted.prefix]
        const alike = spelled.replace(/(?<=..)ה$/, 'א') // "רוצא למות"
        for (const one of new Set([spelled, alike])) bits.set(one, (bits.get(one) ?? 0n) | bit)
      }
  }

  private bitsOf(word: string): bigint {
    if (word === STOP) return 0n
    let bits = /^\d{2,}$/.test(word) ? this.any | this.numbers : this.any
    const isDoubled = word.at(-1) === word.at(-2) // "למותת"
    for (const spelled of isDoubled ? [word, word.slice(0, -1)] : [word])
      for (const prefix of ['few', 'any'] as const) {
        const { length } = PREFIXES[prefix].exec(spelled)![0]
        for (let start = 0; start <= length; start++) {
          const rest = spelled.slice(start)
          bits |= this.whole[prefix].get(rest) ?? 0n
          for (const [beginning, found] of this.beginnings[prefix])
            if (rest.startsWith(beginning)) bits |= found
        }
      }
    return bits
  }

  /** Returns the places of all phrases in a text. `inLine`: only those that don't go on in the next line. */
  *matches({ words, lines }: Words, { inLine = false } = {}): Generator<Match> {
    const known = new Map<string, [all: bigint, first: bigint]>()
    const bitsOf = (word: string) => {
      const all = this.bitsOf(word)
      const bits: [bigint, bigint] = [all, all & this.firsts]
      known.set(word, bits)
      return bits
    }
    let state = 0n
    for (const [place, word] of words.entries()) {
      if (inLine && lines[place] !== lines[place - 1]) state = 0n
      const [all, first] = known.get(word) ?? bitsOf(word)
      state = ((state << 1n) & all) | first
      const isEnd = (words[place + 1] ?? STOP) === STOP || lines[place + 1] !== lines[place]
      const whole = state & (isEnd ? this.atEnd : this.anywhere)
      if (whole)
        for (const [length, lasts] of this.lasts.entries())
          if (lasts && whole & lasts) yield { from: place + 1 - length, to: place + 1 }
    }
  }

  /** Returns whether a text has one of the phrases. */
  isIn = (text: string): boolean => !this.matches(wordsIn(text)).next().done

  /** Returns a text without these phrases. What stood around them doesn't become a phrase. */
  cutFrom(text: Words, options?: { inLine: boolean }): Words {
    const words = [...text.words]
    for (const { from, to } of this.matches(text, options)) words.fill(STOP, from, to)
    return { ...text, words }
  }
}
