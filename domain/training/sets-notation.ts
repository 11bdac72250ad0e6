/**
 * The short text in which a coach or the AI writes an exercise's sets: "4x8-12", "2 חימום + 3x10",
 * "5×20/15/12/10/8". Reading never fails: text that says nothing gives the default sets.
 */
import { DEFAULT_SETS, repsSet, type SetRecord, setTypeOf } from './sets.ts'

const MAX_SETS = 12
const MAX_WARM_UPS = 5

const WARM_WORD = '(?:חימום|warm\\s*-?\\s*up)'
const SEPARATOR = '\\s*[+,·]?\\s*'
const COUNTED_WARM_UP = new RegExp(`^(\\d+)\\s*(?:סטי?\\s+)?${WARM_WORD}${SEPARATOR}`, 'i')
const WARM_UP_TIMES = new RegExp(`^${WARM_WORD}\\s*[x×]\\s*(\\d+)${SEPARATOR}`, 'i')
const ONE_WARM_UP = new RegExp(`^${WARM_WORD}${SEPARATOR}`, 'i')
const COUNT_FORM = /^(\d+)\s*[x×]\s*([\d/-]+)/i
const LIST_PIECE = new RegExp(`^(${WARM_WORD}|w)?\\s*(\\d+(?:\\s*-\\s*\\d+)?)$`, 'i')

const warmUps = (count: number) =>
  Array.from({ length: Math.min(count, MAX_WARM_UPS) }, () => repsSet(12, 15, 'warm_up'))

/** Stored sets as records: a list is copied, anything else is read as notation. */
export function parseSetsToArray(spec: unknown): SetRecord[] {
  if (Array.isArray(spec)) return spec.map((set) => ({ ...set, set_type: set?.set_type || 'working' }))
  const text = typeof spec === 'string' || typeof spec === 'number' ? String(spec) : ''
  return readSets(text) ?? [...leadingWarmUps(text).sets, ...DEFAULT_SETS()]
}

/** The sets that a text means, or null when it says nothing that can be read. */
export function readSets(text: string): SetRecord[] | null {
  const { sets, rest } = leadingWarmUps(text)
  if (!rest) return sets.length ? sets : null
  const work = readWork(rest)
  return work && [...sets, ...work]
}

function leadingWarmUps(spec: string): { sets: SetRecord[]; rest: string } {
  const text = spec.trim()
  // "חימום 15/12/10" is one warm-up and a list: without an "x" the number is no count.
  const clause = text.match(COUNTED_WARM_UP) ?? text.match(WARM_UP_TIMES) ?? text.match(ONE_WARM_UP)
  if (!clause) return { sets: [], rest: text }
  return { sets: warmUps(Number(clause[1] ?? 1)), rest: text.slice(clause[0].length).trim() }
}

function readWork(text: string): SetRecord[] | null {
  const counted = text.match(COUNT_FORM)
  if (counted) return countedSets(Number(counted[1]), counted[2]!.split('/'))
  const listed = listedSets(text)
  if (listed) return listed
  return /^\d+$/.test(text) ? countedSets(Number(text), ['8-12']) : null
}

/** Sets beyond the written pieces repeat the last one. */
function countedSets(count: number, pieces: string[]): SetRecord[] {
  return Array.from({ length: Math.min(count, MAX_SETS) }, (_, i) =>
    repsSet(...repsOf(pieces[i] || pieces.at(-1)!)),
  )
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

/** The notation that reads back as these sets, or null when it can't hold them (weights, drop sets, time). */
export function writeSets(sets: readonly SetRecord[]): string | null {
  const first = sets.findIndex((set) => setTypeOf(set) !== 'warm_up' || !isUsualWarmUp(set))
  const lead = Math.min(first < 0 ? sets.length : first, MAX_WARM_UPS)
  // A list has two pieces at least: a lone unusual warm-up needs the one before it beside it.
  const candidates = [lead, lead - 1, 0].filter((count) => count >= 0)
  for (const count of candidates) {
    const text = written(count, sets.slice(count))
    if (sameSets(parseSetsToArray(text), sets)) return text
  }
  return null
}

const isUsualWarmUp = (set: SetRecord) => set.reps_min === 12 && set.reps_max === 15

function written(leading: number, rest: readonly SetRecord[]): string {
  const warmUp = leading ? `${leading} חימום` : ''
  if (!rest.length) return warmUp || '0x10'
  const reps = rest.map((set) =>
    set.reps_min === set.reps_max ? `${set.reps_min}` : `${set.reps_min}-${set.reps_max}`,
  )
  const work = rest.some((set) => setTypeOf(set) === 'warm_up')
    ? rest.map((set, i) => (setTypeOf(set) === 'warm_up' ? `w${reps[i]}` : reps[i])).join('/')
    : `${rest.length}x${new Set(reps).size === 1 ? reps[0] : reps.join('/')}`
  return warmUp ? `${warmUp} + ${work}` : work
}

function sameSets(read: readonly SetRecord[], sets: readonly SetRecord[]): boolean {
  return (
    read.length === sets.length &&
    read.every((set, i) => {
      const other = sets[i]!
      return (
        set.set_type === setTypeOf(other) &&
        set.reps_min === other.reps_min &&
        set.reps_max === other.reps_max &&
        !other.recommended_kg &&
        !other.work_seconds
      )
    })
  )
}
