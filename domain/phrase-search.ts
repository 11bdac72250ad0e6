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
/** Stands among the words for one that only matches "any word". */
const ORDINARY = '_'

/** Returns the words of a text, in one spelling. */
export function wordsIn(text: string): Words {
  const parts =
    withoutFinalLetters(text.normalize('NFC'))
      .toLowerCase()
      .replace(/[\u0591-\u05bd\u05bf-\u05c7\u200b-\u200f\u202a-\u202e\u2066-\u2069]/g, '')
      .replace(/(?<![א-ת])ת['`׳’](?=[א-ת])/g, 'את ') // "ת'תינוק"
      .replace(/(?<=[א-ת])["'`״׳“”’]+(?=[א-ת])/g, '')
      .replace(/(?<=א)י(?=(מא|שתי)(?![א-ת]))/g, '') // "אימא", "אישתי"
      .replace(/([א-ת])\1{2,}/g, '$1') // "הצילווווו"
      .replace(/\.{2,}|…/g, ' ')
      .replace(/(?<=\d)\.\d+/g, '') // decimals: "10.6 גרם"
      .match(/[\p{L}\p{N}]+|[.,;:!?()]+|\n/gu) ?? []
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
  /** As `wordsIn` spells them. Those that may have any ending still have their "*". */
  forms: readonly string[]
  prefix: 'few' | 'any'
}
/** Stands for a number of two or more digits. */
const NUMBER = '#'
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
  const wanted: Variant = [{ forms: forms!.split('/').flatMap(spellingsOf), prefix: dash ? 'any' : 'few' }]
  return optional ? [wanted, []] : [wanted]
}

function spellingsOf(form: string): string[] {
  if (form === NUMBER) return [form]
  const [spelled = ''] = wordsIn(form).words
  if (form.endsWith('*')) return [`${spelled}*`]
  return /..ה$/.test(spelled) ? [spelled, spelled.replace(/ה$/, 'א')] : [spelled] // "רוצא למות"
}

const PREFIXES = { few: /^(ו?(כש|ש)?)/, any: /^[ובהכלמש]{0,4}/ }

export interface Match {
  from: number
  /** The place behind the last word. */
  to: number
}

/** 32 bits in each number. */
type Bits = Uint32Array
/** The places of the bits that a word sets. */
type Places = Map<string, number[]>

/** Fills the bits at these places. */
function setBits(bits: Bits, places: readonly number[] = []): void {
  for (const place of places) bits[place >>> 5]! |= 1 << (place & 31)
}

/** Returns the places of the bits that are set in both. */
function* bitsIn(one: Bits, other: Bits): Generator<number> {
  for (let i = 0; i < one.length; i++)
    for (let rest = one[i]! & other[i]!; rest; rest &= rest - 1) yield 32 * i + 31 - Math.clz32(rest & -rest)
}

export class Phrases {
  private readonly size: number
  /** The bits of the variants' first words, and of those that match any word. */
  private readonly firsts: Bits
  private readonly any: Bits
  /** The bits of the last words: those that count anywhere, and those that count at the end of a clause. */
  private readonly anywhere: Bits
  private readonly atEnd: Bits
  /** The length of the variant that ends at a place. */
  private readonly lengths = new Map<number, number>()
  private readonly whole = { few: new Map() as Places, any: new Map() as Places }
  private readonly beginnings = { few: new Map() as Places, any: new Map() as Places }

  constructor(phrases: string) {
    const variants = phrases
      .trim()
      .split(/\s*\n\s*/)
      .flatMap((phrase) =>
        variantsOf(phrase.replace(END, '')).map((words) => ({ words, endsClause: END.test(phrase) })),
      )
    this.size = Math.ceil(variants.reduce((sum, { words }) => sum + words.length, 0) / 32)
    const none = () => new Uint32Array(this.size)
    this.firsts = none()
    this.any = none()
    this.anywhere = none()
    this.atEnd = none()
    let next = 0
    for (const { words, endsClause } of variants) {
      setBits(this.firsts, [next])
      for (const wanted of words) {
        if (wanted === ANY) setBits(this.any, [next])
        else this.add(wanted, next)
        next++
      }
      this.lengths.set(next - 1, words.length)
      setBits(this.atEnd, [next - 1])
      if (!endsClause) setBits(this.anywhere, [next - 1])
    }
  }

  private add({ forms, prefix }: Wanted, place: number): void {
    for (const form of forms) {
      const known = (form.endsWith('*') ? this.beginnings : this.whole)[prefix]
      const word = form.replace('*', '')
      const places = known.get(word) ?? []
      places.push(place)
      known.set(word, places)
    }
  }

  /** Returns the bits of all words in the variants that a word of a text matches: for most words, `any` itself. */
  private bitsOf(word: string): Bits {
    if (word === STOP) return new Uint32Array(this.size)
    let bits = /^\d{2,}$/.test(word) ? this.withPlaces(this.any, this.whole.few.get(NUMBER)) : this.any
    const isDoubled = word.at(-1) === word.at(-2) // "למותת". But "מדמם" isn't "מדם".
    for (const spelled of isDoubled ? [word, word.slice(0, -1)] : [word])
      for (const prefix of ['few', 'any'] as const) {
        const { length } = PREFIXES[prefix].exec(spelled)![0]
        for (let start = 0; start <= length; start++) {
          const rest = spelled.slice(start)
          if (spelled !== word && rest.length < 3) break
          bits = this.withPlaces(bits, this.whole[prefix].get(rest))
          for (const [beginning, places] of this.beginnings[prefix])
            if (rest.startsWith(beginning)) bits = this.withPlaces(bits, places)
        }
      }
    return bits
  }

  /** Also sets the bits at these places. Changes no bits that words share. */
  private withPlaces(bits: Bits, places?: readonly number[]): Bits {
    if (!places) return bits
    const all = bits === this.any ? bits.slice() : bits
    setBits(all, places)
    return all
  }

  /** Returns the places of all phrases in a text. `inLine`: only those that don't go on in the next line. */
  *matches({ words, lines }: Words, { inLine = false } = {}): Generator<Match> {
    const { size, firsts, any } = this
    const known = new Map<string, Bits>()
    const lookUp = (word: string) => {
      const bits = this.bitsOf(word)
      // A text may have thousands of different words that match nothing, but few of them are short.
      if (bits !== any || word.length < 3) known.set(word, bits)
      return bits
    }
    const state = new Uint32Array(size)
    let isWaiting = false // some variant has matched so far
    for (const [place, word] of words.entries()) {
      const bits = known.get(word) ?? lookUp(word)
      if (isWaiting && inLine && lines[place] !== lines[place - 1]) state.fill(0)
      if (!isWaiting && bits === any) continue
      const isEnd = (words[place + 1] ?? STOP) === STOP || lines[place + 1] !== lines[place]
      const lasts = isEnd ? this.atEnd : this.anywhere
      let carried = 0
      let left = 0
      let found = 0
      for (let i = 0; i < size; i++) {
        const before = state[i]!
        const now = ((before << 1) | carried | firsts[i]!) & bits[i]!
        carried = before >>> 31
        state[i] = now
        left |= now
        found |= now & lasts[i]!
      }
      isWaiting = left !== 0
      if (found)
        for (const bit of bitsIn(state, lasts))
          yield { from: place + 1 - this.lengths.get(bit)!, to: place + 1 }
    }
  }

  /** Returns the places of these phrases, except those that stand wholly inside one of the `harmless` ones, in one line. */
  *matchesOutside(harmless: Phrases, text: Words): Generator<Match> {
    const ends = text.words.map(() => 0)
    for (const { from, to } of harmless.matches(text, { inLine: true })) ends[from] = to
    for (const place of ends.keys()) ends[place] = Math.max(ends[place]!, ends[place - 1] ?? 0)
    for (const match of this.matches(text)) if (match.to > ends[match.from]!) yield match
  }

  /** Returns a text in which these phrases are ordinary words, which belong to no phrase. */
  hiddenIn(text: Words): Words {
    const words = [...text.words]
    for (const { from, to } of this.matches(text, { inLine: true })) words.fill(ORDINARY, from, to)
    return { ...text, words }
  }

  /** Returns whether a text has one of the phrases. */
  isIn = (text: string): boolean => !this.matches(wordsIn(text)).next().done
}
