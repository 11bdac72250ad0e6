/** Everybody whom the owner looks after, as his lists show and find them. Whole rows are read where one is opened. */
import type { Answer, Tables } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { loadRow } from '../rows/load-row.ts'
import { made, reading } from '../rows/reading.ts'
import { byClientName } from '../shared/profile/order.ts'

export type Coach = Tables['coaches']['row']
export type Trainee = Pick<Tables['clients']['row'], 'email' | 'name' | 'phone' | 'coach_email'>

/** The page, for which everything here is read once and changed after each decision. */
export const desk = {}

/** Both lists are asked for with patience: nothing here can be done without them. */
const patiently = <Data>(ask: () => PromiseLike<Answer<Data>>) => loadRow(ask, sb.auth.renew)

export const coaches = reading((_: typeof desk) => patiently(() => sb.from('coaches').select().order('name')))

/** By name, as people read them; those without one stand at the end. */
export const sorted = (people: readonly Trainee[]): Trainee[] => people.toSorted(byClientName)

export const trainees = reading(async (_: typeof desk) =>
  made(
    await patiently(() => sb.from('clients').select('email,name,phone,coach_email').order('name')),
    sorted,
  ),
)

const nobody: readonly never[] = []
export const coachList = (): readonly Coach[] => coaches.of(desk) ?? nobody
export const traineeList = (): readonly Trainee[] => trainees.of(desk) ?? nobody

/** By address. Rebuilt only when the list is another one. */
const byCoach = { of: null as unknown, map: new Map<string, Trainee[]>() }
export function traineesOf(coach: string): readonly Trainee[] {
  const all = traineeList()
  if (byCoach.of !== all) {
    const map = new Map<string, Trainee[]>()
    for (const trainee of all) {
      const key = trainee.coach_email ?? ''
      const his = map.get(key)
      if (his) his.push(trainee)
      else map.set(key, [trainee])
    }
    Object.assign(byCoach, { of: all, map })
  }
  return byCoach.map.get(coach) ?? []
}

/** How many name him as their coach; undefined until their list has come. */
export const countOf = (coach: string): number | undefined => trainees.of(desk) && traineesOf(coach).length

/** He has another address now. His trainees name it, and he may be somebody's trainee himself. */
export function coachMoved(from: string, to: string): Promise<unknown> {
  const moved = (row: Trainee): Trainee => ({
    ...row,
    email: row.email === from ? to : row.email,
    coach_email: row.coach_email === from ? to : row.coach_email,
  })
  trainees.change(desk, (rows) =>
    rows.map((row) => (row.email === from || row.coach_email === from ? moved(row) : row)),
  )
  changeCoach(from, { email: to })
  return coaches.load(desk)
}

export const changeCoach = (email: string, change: Partial<Coach>): void =>
  coaches.change(desk, (rows) => rows.map((row) => (row.email === email ? { ...row, ...change } : row)))

/** In the list. His card holds the whole row. */
export const changeTrainee = (
  email: string,
  { name, phone, coach_email, email: now }: Partial<Trainee>,
): void =>
  trainees.change(desk, (rows) => {
    const change = Object.entries({ name, phone, coach_email, email: now }).filter(
      ([, value]) => value !== undefined,
    )
    const next = rows.map((row) => (row.email === email ? { ...row, ...Object.fromEntries(change) } : row))
    return name === undefined ? next : sorted(next)
  })
