/**
 * Finds people while somebody types. What each of twenty thousand is found by is made beforehand, while the browser has
 * nothing else to do, and whom the list would not show is not looked for.
 */
import { nameOf } from '../../domain/address.ts'
import { nationalDigits } from '../../domain/phone.ts'
import { type Coach, coachList, type Trainee, traineeList } from './people.ts'

/** A hundred trainees, whom one look passes by when none of them fits. */
interface Portion {
  trainees: readonly Trainee[]
  /** What they are found by, with a sign between them that no text in a database holds. */
  text?: string
}
const SIZE = 100
const BETWEEN = '\0'

interface Index {
  coaches: readonly Coach[]
  trainees: readonly Trainee[]
  coachNames: ReadonlyMap<string | null, string>
  coachTexts: readonly string[]
  portions: readonly Portion[]
}

let index: Index = { coaches: [], trainees: [], coachNames: new Map(), coachTexts: [], portions: [] }

/** Of the lists as they are now. */
function indexNow(): Index {
  const [coaches, trainees] = [coachList(), traineeList()]
  if (index.coaches === coaches && index.trainees === trainees) return index
  index = {
    coaches,
    trainees,
    coachNames: new Map(coaches.map((coach) => [coach.email, nameOf(coach)])),
    coachTexts: coaches.map((coach) => textOf(coach)),
    portions: Array.from({ length: Math.ceil(trainees.length / SIZE) }, (_, place) => ({
      trainees: trainees.slice(place * SIZE, (place + 1) * SIZE),
    })),
  }
  prepare(index.portions)
  return index
}

const textOf = ({ name, email, phone }: Omit<Trainee, 'coach_email'>, coach = ''): string =>
  `${name ?? ''}\n${email}\n${phone ?? ''}\n${nationalDigits(phone)}\n${coach}`.toLowerCase()

const textOfAll = (portion: Portion): string =>
  (portion.text ??= portion.trainees
    .map((trainee) => textOf(trainee, coachNameOf(trainee) ?? 'ללא מאמן'))
    .join(BETWEEN))

const whenIdle: (run: () => void) => unknown =
  'requestIdleCallback' in globalThis ? requestIdleCallback : (run) => setTimeout(run, 20)

/** Ten portions take about a millisecond. */
function prepare(portions: Index['portions']): void {
  whenIdle(() => {
    for (const portion of portions.slice(0, 10)) textOfAll(portion)
    if (portions.length > 10) prepare(portions.slice(10))
  })
}

/** What is looked for: the words in any order, or a phone number however it is written. */
function wanted(typed: string): string[] {
  const text = typed.replace(/\p{Cf}/gu, '') // copied numbers bring invisible marks along
  if (/\d/.test(text) && !/[\p{L}@]/u.test(text)) return [nationalDigits(text)]
  return text.toLowerCase().split(/\s+/).filter(Boolean)
}

const holdsAll = (text: string, words: readonly string[]): boolean =>
  words.every((word) => text.includes(word))

/** By name, address or phone. */
export function findCoaches(typed: string): readonly Coach[] {
  const { coaches, coachTexts } = indexNow()
  const words = wanted(typed)
  return coaches.filter((_, place) => holdsAll(coachTexts[place]!, words))
}

/** By name, address, phone or coach: the first of them, at most so many. */
export function findTrainees(typed: string, most: number): readonly Trainee[] {
  const { trainees, portions } = indexNow()
  const words = wanted(typed)
  if (!words.length) return trainees.slice(0, most)
  const found: Trainee[] = []
  for (const portion of portions) {
    if (found.length >= most) break
    if (!holdsAll(textOfAll(portion), words)) continue
    const texts = textOfAll(portion).split(BETWEEN)
    found.push(...portion.trainees.filter((_, place) => holdsAll(texts[place]!, words)))
  }
  return found.slice(0, most)
}

/** Undefined: he has none, or none who is still there. */
export const coachNameOf = ({ coach_email }: Trainee): string | undefined =>
  indexNow().coachNames.get(coach_email)
