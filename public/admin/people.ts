/**
 * All coaches and trainees, for lists and searches. Trainees have only a few columns; their card loads the whole row.
 */
import type { Answer, Tables } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { loadRow } from '../rows/load-row.ts'
import { mapAnswer, reading } from '../rows/reading.ts'
import { byClientName } from '../shared/profile/order.ts'

export type Coach = Tables['coaches']['row']
export type Trainee = Pick<Tables['clients']['row'], 'email' | 'name' | 'phone' | 'coach_email'>

/** The key for data that belongs to the whole page. It loads once and is updated after each change. */
export const wholePage = {}

/** Loads with retries, because the page is useless without these lists. */
const withRetries = <Data>(ask: () => PromiseLike<Answer<Data>>) => loadRow(ask, sb.auth.renew)

export const coaches = reading((_: typeof wholePage) =>
  withRetries(() => sb.from('coaches').select().order('name')),
)

/** Sorts by name as people read it. Trainees without a name come last. */
export const sorted = (people: readonly Trainee[]): Trainee[] => people.toSorted(byClientName)

export const trainees = reading(async (_: typeof wholePage) =>
  mapAnswer(
    await withRetries(() => sb.from('clients').select('email,name,phone,coach_email').order('name')),
    sorted,
  ),
)

const nobody: readonly never[] = []
export const coachList = (): readonly Coach[] => coaches.of(wholePage) ?? nobody
export const traineeList = (): readonly Trainee[] => trainees.of(wholePage) ?? nobody

/** Returns the name of the coach or trainee with this address. Undefined if they have no name, or have left. */
export const nameAt = (address: string | null): string | undefined =>
  [...traineeList(), ...coachList()]
    .find(({ email, name }) => email === address && name?.trim())
    ?.name?.trim()

/** Trainees by their coach's address. Rebuilt only when the list has changed. */
const byCoach = { of: null as unknown, map: new Map<string, Trainee[]>() }
export function traineesOf(coach: string): readonly Trainee[] {
  const all = traineeList()
  if (byCoach.of !== all) {
    const map = new Map<string, Trainee[]>()
    for (const trainee of all) {
      const key = trainee.coach_email ?? ''
      const known = map.get(key)
      if (known) known.push(trainee)
      else map.set(key, [trainee])
    }
    Object.assign(byCoach, { of: all, map })
  }
  return byCoach.map.get(coach) ?? []
}

/** Returns how many trainees name this coach. Undefined until the list has loaded. */
export const countOf = (coach: string): number | undefined =>
  trainees.of(wholePage) && traineesOf(coach).length

/** Updates the lists after a coach's address changed: trainees name it, and the coach may be a trainee too. */
export function coachMoved(from: string, to: string): Promise<unknown> {
  const moved = (row: Trainee): Trainee => ({
    ...row,
    email: row.email === from ? to : row.email,
    coach_email: row.coach_email === from ? to : row.coach_email,
  })
  trainees.change(wholePage, (rows) =>
    rows.map((row) => (row.email === from || row.coach_email === from ? moved(row) : row)),
  )
  changeCoach(from, { email: to })
  return coaches.load(wholePage)
}

export const changeCoach = (email: string, change: Partial<Coach>): void =>
  coaches.change(wholePage, (rows) => rows.map((row) => (row.email === email ? { ...row, ...change } : row)))

/** Updates the trainee in the list. The card has the whole row itself. */
export const changeTrainee = (
  email: string,
  { name, phone, coach_email, email: now }: Partial<Trainee>,
): void =>
  trainees.change(wholePage, (rows) => {
    const change = Object.entries({ name, phone, coach_email, email: now }).filter(
      ([, value]) => value !== undefined,
    )
    const next = rows.map((row) => (row.email === email ? { ...row, ...Object.fromEntries(change) } : row))
    return name === undefined ? next : sorted(next)
  })
