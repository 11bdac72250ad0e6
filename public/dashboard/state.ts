/** What the trainee's features share while the page is open. What only one feature needs stands beside it. */
import type { Tables } from '../../backend/client/client.ts'
import { shownName } from '../../domain/address.ts'
import { todayStr } from '../../domain/calendar.ts'
import { sb } from '../backend.ts'
import { made, reading } from '../rows/reading.ts'

export type Trainee = Tables['clients']['row']
export type WorkoutLog = Tables['workout_logs']['row']
export type Cycle = Tables['cycles']['row']
export type Coach = Tables['coaches']['row']

/**
 * One day of the open app: the `Of` of all its sections. Phones keep a page for days; on another day a new one
 * takes its place, so that what `recordOf` keeps for a section begins anew, and late answers find the old day left.
 */
export interface Today {
  readonly date: string
}

let beginDay: () => unknown = () => {}
export const beginsDay = (begin: typeof beginDay): void => {
  beginDay = begin
}

/** What he logs belongs to the day of the press. Where the page still shows yesterday, it turns to the new day. */
export function dayOfPress({ date }: Today): string {
  const now = todayStr()
  if (now !== date) beginDay()
  return now
}

export const app = {
  /** Who is signed in. It changes when his coach corrects it: take it at each question, and keep no copy. */
  currentEmail: '',
  /** His own row. Null: he has none, or it was not read. */
  get clientData(): Trainee | null {
    return ownTrainee.of(app) ?? null
  },
}

/** Read anew while the page is open. Who has no row any more goes on with what was known of him. */
export const ownTrainee = reading(async (_: App) =>
  made(
    await asHim((email) => sb.from('clients').select().eq('email', email).maybeOne()),
    (row) => row ?? app.clientData,
  ),
)

/** After he has stored something about himself. */
export const changeOwnTrainee = (change: Partial<Trainee>): void =>
  ownTrainee.change(app, (known) => known && { ...known, ...change })

/** What others read where he is named. */
export const ownName = (): string => shownName({ name: app.clientData?.name, email: app.currentEmail })

/** `failed` looks as if there were nothing, but nothing may be saved from it. */
export type Reading = 'loading' | 'read' | 'failed'

/** What is read for as long as the page is open is read of it: `reading((_: App) => …)`. */
export type App = typeof app

/** His coach may correct his address at this very moment: what was asked under the old one met nobody's rows. */
export async function asHim<T>(ask: (email: string) => PromiseLike<T>): Promise<T> {
  for (;;) {
    const email = app.currentEmail
    const answer = await ask(email)
    if (email === app.currentEmail) return answer
  }
}
