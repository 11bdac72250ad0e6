/**
 * Finds trainees while somebody types. What each of twenty thousand is found by is made beforehand, while the browser has
 * nothing else to do, and a further letter looks only among those whom the letters before it have found.
 */
import { nameOf } from '../../../domain/address.ts'
import { coachList, type Trainee, traineeList } from '../people.ts'

interface Entry {
  trainee: Trainee
  text: string
}

interface Index {
  trainees: readonly Trainee[]
  coaches: ReturnType<typeof coachList>
  coachNames: ReadonlyMap<string, string>
  everybody: Entry[]
  /** What was typed, each a part of the next, and whom it finds. The first is nothing yet. */
  searches: { words: string; found: readonly Entry[] }[]
}

function begin(trainees: Index['trainees'], coaches: Index['coaches']): Index {
  const everybody: Entry[] = []
  const coachNames = new Map(coaches.map((coach) => [coach.email, nameOf(coach)]))
  return { trainees, coaches, coachNames, everybody, searches: [{ words: '', found: everybody }] }
}

let index = begin([], [])

/** A portion takes less than a millisecond. */
const PORTION = 1000
const whenIdle: (run: () => void) => unknown =
  'requestIdleCallback' in globalThis ? requestIdleCallback : (run) => setTimeout(run, 20)

function goOn({ trainees, coachNames, everybody }: Index, portion: number): void {
  for (const trainee of trainees.slice(everybody.length, everybody.length + portion)) {
    const { name, email, phone, coach_email } = trainee
    const coach = coachNames.get(coach_email ?? '') ?? 'ללא מאמן'
    const text = `${name ?? ''}\n${email}\n${phone ?? ''}\n${phone?.replace(/\D/g, '') ?? ''}\n${coach}`
    everybody.push({ trainee, text: text.toLowerCase() })
  }
}

function prepare(begun: Index): void {
  if (begun !== index || begun.everybody.length === begun.trainees.length) return
  goOn(begun, PORTION)
  whenIdle(() => prepare(begun))
}

/** By name, address, phone or coach: how many there are, and the first of them. */
export function findTrainees(typed: string, most: number): { count: number; first: readonly Trainee[] } {
  const [trainees, coaches] = [traineeList(), coachList()]
  if (index.trainees !== trainees || index.coaches !== coaches) {
    const begun = begin(trainees, coaches)
    index = begun
    whenIdle(() => prepare(begun))
  }
  const words = typed.trim().toLowerCase()
  if (!words) return { count: trainees.length, first: trainees.slice(0, most) }
  goOn(index, trainees.length) // who types at once waits for the rest
  const { searches } = index
  while (!words.includes(searches.at(-1)!.words)) searches.pop()
  const { words: before, found: among } = searches.at(-1)!
  if (before !== words) searches.push({ words, found: among.filter(({ text }) => text.includes(words)) })
  const { found } = searches.at(-1)!
  return { count: found.length, first: found.slice(0, most).map(({ trainee }) => trainee) }
}
