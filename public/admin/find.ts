/**
 * Finds people while the owner types. Texts for up to twenty thousand people are prepared while the browser is idle,
 * and the search ends when it has as many as the list shows.
 */
import { nameOf } from '../../domain/address.ts'
import { internationalPhone, nationalDigits } from '../../domain/phone.ts'
import { settings } from '../settings.ts'
import { type Coach, coachList, type Trainee, traineeList } from './people.ts'

/** A hundred trainees, skipped with a single comparison if none of them matches. */
interface Portion {
  trainees: readonly Trainee[]
  /** The trainees' search texts, joined by a character that no text in the database contains. */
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

/** Returns the index of the current lists. */
function indexNow(): Index {
  const [coaches, trainees] = [coachList(), traineeList()]
  if (index.coaches === coaches && index.trainees === trainees) return index
  index = {
    coaches,
    trainees,
    coachNames: new Map(coaches.map((coach) => [coach.email, nameOf(coach)])),
    coachTexts: coaches.map((coach) => textOf(coach)),
    portions: Array.from({ length: Math.ceil(trainees.length / SIZE) }, (_, i) => ({
      trainees: trainees.slice(i * SIZE, (i + 1) * SIZE),
    })),
  }
  prepare(index.portions)
  return index
}

const textOf = ({ name, email, phone }: Omit<Trainee, 'coach_email'>, coach = ''): string => {
  const digits = nationalDigits(internationalPhone(phone)) // adds a leading 0 that spreadsheets drop
  return `${name ?? ''}\n${email}\n${phone ?? ''}\n${digits}\n${coach}`.toLowerCase()
}

const textOfAll = (portion: Portion): string =>
  (portion.text ??= portion.trainees
    .map((trainee) => textOf(trainee, coachNamed(trainee.coach_email) ?? `ללא מאמן ${withoutCoach(trainee)}`))
    .join(BETWEEN))

const whenIdle: (run: () => void) => unknown =
  'requestIdleCallback' in globalThis ? requestIdleCallback : (run) => setTimeout(run, 20)

/** Prepares ten portions at a time, which takes about a millisecond. */
function prepare(portions: Index['portions']): void {
  whenIdle(() => {
    for (const portion of portions.slice(0, 10)) textOfAll(portion)
    if (portions.length > 10) prepare(portions.slice(10))
  })
}

/** Returns the words to look for, in any order, or the digits of a phone number, however it is written. */
function searchWords(typed: string): string[] {
  const text = typed.replace(/\p{Cf}/gu, '') // copied numbers contain invisible marks
  if (/\d/.test(text) && !/[\p{L}@]/u.test(text)) return [nationalDigits(text)]
  return text.toLowerCase().split(/\s+/).filter(Boolean)
}

const holdsAll = (text: string, words: readonly string[]): boolean =>
  words.every((word) => text.includes(word))

/** Finds coaches by name, address or phone. */
export function findCoaches(typed: string): readonly Coach[] {
  const { coaches, coachTexts } = indexNow()
  const words = searchWords(typed)
  return coaches.filter((_, i) => holdsAll(coachTexts[i]!, words))
}

/** Finds trainees by name, address, phone or coach. Returns at most the first `most`. */
export function findTrainees(typed: string, most: number): readonly Trainee[] {
  const { trainees, portions } = indexNow()
  const words = searchWords(typed)
  if (!words.length) return trainees.slice(0, most)
  const found: Trainee[] = []
  for (const portion of portions) {
    if (found.length >= most) break
    if (!holdsAll(textOfAll(portion), words)) continue
    const texts = textOfAll(portion).split(BETWEEN)
    found.push(...portion.trainees.filter((_, i) => holdsAll(texts[i]!, words)))
  }
  return found.slice(0, most)
}

/** Returns whether a trainee's coach no longer works here. The row still names that coach until the owner decides. */
export const hasLostCoach = ({ coach_email }: Trainee): boolean =>
  !!coach_email && coach_email !== settings.adminEmail && !coachNamed(coach_email)

export const LOST_COACH = 'המאמן הוסר'

/** What the list says about a trainee without a coach. */
export const withoutCoach = (trainee: Trainee): string => (hasLostCoach(trainee) ? LOST_COACH : 'ללא מאמן')

/** Returns a coach's name, or undefined if there is no coach with this address. */
export const coachNamed = (email: string | null): string | undefined => indexNow().coachNames.get(email)
