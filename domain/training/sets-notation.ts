/**
 * Parses and formats the short notation for an exercise's sets: "4x8-12", "2 חימום + 3x10", "5×20/15/12/10/8",
 * "3×45 שניות", "5 סטים של 3". Coaches and the AI write it. Parsing never fails: a text that can't be parsed gives the
 * default sets.
 */
import { counted } from '../numbers.ts'
import { DEFAULT_SETS, repsSet, type SetRecord, secondsOf, setTypeOf, WORK_SECONDS } from './sets.ts'

const MAX_SETS = 12
const MAX_WARM_UPS = 5

/** Longer dashes used for ranges, as in "8–12". The AI and pasted texts contain them. */
const DASHES = /[\u05be\u2010-\u2015\u2212]/g

const WARM_WORD = '(?:חימום|warm\\s*-?\\s*up)'
const SEPARATOR = '\\s*[+,·]?\\s*'
const COUNTED_WARM_UP = new RegExp(`^(\\d+)\\s*(?:סטי?\\s+)?${WARM_WORD}${SEPARATOR}`, 'i')
const WARM_UP_TIMES = new RegExp(`^${WARM_WORD}\\s*[x×]\\s*(\\d+)${SEPARATOR}`, 'i')
const ONE_WARM_UP = new RegExp(`^${WARM_WORD}${SEPARATOR}`, 'i')
const COUNT_FORM = /^(\d+)\s*(?:[x×]|(?:סטים|סט|sets?)\s*(?:של|of|[x×,:])?)\s*([\d/-]+)/i
const COUNT_ONLY = /^(\d+)(?:\s*(?:סטים|סט|sets?))?$/i
const SECONDS = '(?:שניות|שנייה|שניה|שנ[\'׳]?|seconds?|sec|s|["״”″])(?!\\p{L})'
const MINUTES = "(?:דקות|דקה|דק['׳]?|minutes?|min)(?!\\p{L})"
/** "10 חזרות × 3 סטים", "45 שניות, 3 סטים", or only "45 שניות". */
const COUNT_LAST = new RegExp(
  `^([\\d/-]+)\\s*(חזרות|reps|${SECONDS}|${MINUTES})(?:\\s*[x×,]?\\s*(\\d+)\\s*(?:סטים|sets))?`,
  'iu',
)
const IN_SECONDS = new RegExp(`^\\s*${SECONDS}`, 'iu')
const IN_MINUTES = new RegExp(`^\\s*${MINUTES}`, 'iu')

/** What people write in words, as numbers. */
const IN_WORDS: readonly (readonly [words: RegExp, numbers: string])[] = [
  [/^סט אחד/, '1 סט'],
  [/(?<=\d)\s*עד\s*(?=\d)/g, '-'],
  [/חצי דקה/, '30 שניות'],
  [/(?<!\d\s*)דקה וחצי|(?<!\d)1[.,]5\s*דק(?:ות|ה|[׳'])/, '90 שניות'],
  [/(?<!\d\s*)דקה/, '60 שניות'],
  // This file formats timed sets like this: "2×45″/60″".
  [/(?<=\d)["״”″](?=\/)/g, ''],
]
const LIST_PIECE = new RegExp(`^(${WARM_WORD}|w)?\\s*(\\d+(?:\\s*-\\s*\\d+)?)$`, 'i')

const warmUps = (count: number) =>
  Array.from({ length: Math.min(count, MAX_WARM_UPS) }, () => repsSet(12, 15, 'warm_up'))

/** Converts stored sets to records. Copies a list, and parses anything else as notation. */
export function parseSetsToArray(spec: unknown): SetRecord[] {
  if (Array.isArray(spec)) return spec.map((set) => ({ ...set, set_type: set?.set_type || 'working' }))
  const text = typeof spec === 'string' || typeof spec === 'number' ? String(spec) : ''
  const { sets, rest } = leadingWarmUps(text.replace(DASHES, '-').trim())
  return rest || !sets.length ? [...sets, ...(readWork(rest) ?? DEFAULT_SETS())] : sets
}

function leadingWarmUps(text: string): { sets: SetRecord[]; rest: string } {
  // "חימום 15/12/10" is one warm-up and a list of repetitions. A number after the word is a count only with an "x".
  const clause = text.match(COUNTED_WARM_UP) ?? text.match(WARM_UP_TIMES) ?? text.match(ONE_WARM_UP)
  if (!clause) return { sets: [], rest: text }
  return { sets: warmUps(Number(clause[1] ?? 1)), rest: text.slice(clause[0].length).trim() }
}

/** Tells whether a text means certain sets, and not the default ones. */
export function isSetsNotation(text: string): boolean {
  const { sets, rest } = leadingWarmUps(text.replace(DASHES, '-').trim())
  return rest ? !!readWork(rest) : sets.length > 0
}

function readWork(written: string): SetRecord[] | null {
  const text = IN_WORDS.reduce((now, [words, numbers]) => now.replace(words, numbers), written)
  const [all, count, run] = text.match(COUNT_FORM) ?? []
  if (all) return countedSets(count!, run!, text.slice(all.length))
  const [, only] = text.match(COUNT_ONLY) ?? []
  if (only) return countedSets(only, '8-12')
  const [, before, unit, last = '1'] = text.match(COUNT_LAST) ?? []
  return before ? countedSets(last, before, unit) : listedSets(text)
}

/**
 * Creates `count` sets. When there are fewer pieces than sets, the last piece repeats. `unit`: the text after the pieces,
 * which may say that they are times.
 */
function countedSets(count: string, run: string, unit = ''): SetRecord[] {
  const pieces = run.split('/')
  const seconds = IN_MINUTES.test(unit) ? 60 : Number(IN_SECONDS.test(unit))
  return Array.from({ length: Math.min(Number(count), MAX_SETS) }, (_, i) => {
    const [min, max] = repsOf(pieces[i] || pieces.at(-1)!)
    return seconds ? { ...repsSet(0, 0, 'timed'), work_seconds: max * seconds } : repsSet(min, max)
  })
}

function listedSets(text: string): SetRecord[] | null {
  const pieces = text
    .split(/[/,·|]+/)
    .map((piece) => piece.trim())
    .filter(Boolean)
    .map((piece) => piece.match(LIST_PIECE))
  if (pieces.length < 2 || pieces.includes(null)) return null
  return pieces.slice(0, MAX_SETS).map((piece) => {
    const [, warmUp, reps] = piece!
    return repsSet(...repsOf(reps!), warmUp ? 'warm_up' : 'working')
  })
}

function repsOf(piece: string): [min: number, max: number] {
  const [min, max] = piece.split('-').filter((part) => part.trim())
  if (max !== undefined) return [Number(min), Number(max)]
  const only = Number(min ?? 0) || 10
  return [only, only]
}

/** Formats sets in the notation parsed above: "4×8-12", "5×20/15/12/10/8". Timed sets show their seconds: "3×60″". */
export function setsInShort(sets: readonly SetRecord[]): string {
  const pieces = sets.map(pieceOf)
  while (pieces.length > 1 && pieces.at(-1) === pieces.at(-2)) pieces.pop()
  return sets.length ? `${sets.length}×${pieces.join('/')}` : ''
}

function pieceOf(set: SetRecord): string {
  if (setTypeOf(set) === 'timed') return `${set.work_seconds || WORK_SECONDS}″`
  const { reps_min = 8, reps_max = 12 } = set
  return reps_min === reps_max ? String(reps_min) : `${reps_min}-${reps_max}`
}

/**
 * Summarises stored sets of any format: "4×12", "3×45שנ׳", "4 סטים", or the coach's own text. Warm-ups only count if
 * there is nothing else. Accepts invalid data, because other users can have written it.
 */
export function formatSetsDisplay(sets: unknown): string {
  if (typeof sets === 'string') return sets.trim()
  if (typeof sets === 'number') return sets ? countOf(sets) : ''
  if (!Array.isArray(sets)) return ''
  const work = sets.filter((set) => setTypeOf(set ?? {}) !== 'warm_up')
  const counted = work.length ? work : sets
  const { length } = counted
  const first: SetRecord & { reps?: number | string | null } = counted[0] ?? {}
  if (setTypeOf(first) === 'timed') return `${length}×${secondsOf(first)}שנ׳`
  const reps = first.reps_min || first.reps_max || first.reps
  return reps ? `${length}×${reps}` : countOf(length)
}

const countOf = (sets: number): string => counted(sets, 'סט אחד', 'סטים')
