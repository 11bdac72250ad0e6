/** State that several features of the trainee's app share while the page is open. */
import type { Tables } from '../../backend/client/client.ts'
import { shownName } from '../../domain/address.ts'
import { currentDay } from '../../domain/calendar.ts'
import { sb } from '../backend.ts'
import { mapAnswer, reading } from '../rows/reading.ts'

export type Trainee = Tables['clients']['row']
export type WorkoutLog = Tables['workout_logs']['row']
export type Cycle = Tables['cycles']['row']
export type Coach = Tables['coaches']['row']

/**
 * One day of the open app. It is the `Of` of all sections. Phones keep a page open for days: a new day gets a new
 * object, so `recordOf` starts new records, and late answers only reach the old ones.
 */
export interface Today {
  readonly date: string
}

let beginDay: () => unknown = () => {}
export const beginsDay = (begin: typeof beginDay): void => {
  beginDay = begin
}

/** Returns the date of a press, for logging. If the page still shows yesterday, it moves to the new day. */
export function dayOfPress({ date }: Today): string {
  const now = currentDay()
  if (now !== date) beginDay()
  return now
}

export const app = {
  /** The trainee's email. It changes when the coach corrects it, so read it for each request and keep no copy. */
  currentEmail: '',
  /** The trainee's own row. Null when there is none or it hasn't loaded. */
  get clientData(): Trainee | null {
    return ownTrainee.of(app) ?? null
  },
}

let rowArrived: (row: Trainee) => unknown = () => {}
/** Sets the function that gets the trainee's own row each time it is reloaded, whoever asked for it. */
export const followsOwnRow = (follow: typeof rowArrived): void => {
  rowArrived = follow
}

/** The trainee's own row, reloaded while the page is open. If the row is gone, the last known one is kept. */
export const ownTrainee = reading(async (_: App) =>
  mapAnswer(await asTrainee((email) => sb.from('clients').select().eq('email', email).maybeOne()), (row) => {
    if (row) rowArrived(row)
    return row ?? app.clientData
  }),
)

/** Call after saving the trainee's own data. */
export const changeOwnTrainee = (change: Partial<Trainee>): void =>
  ownTrainee.change(app, (known) => known && { ...known, ...change })

/** The trainee's name as others see it. */
export const ownName = (): string => shownName({ name: app.clientData?.name, email: app.currentEmail })

/** After `failed` there are no values to show, but the server may have some: never save over them. */
export type Reading = 'loading' | 'read' | 'failed'

/** For data that is kept as long as the page is open: `reading((_: App) => …)`. */
export type App = typeof app

/** Asks again if the trainee's email changed during the request. Under the old email the answer would be empty. */
export async function asTrainee<T>(ask: (email: string) => PromiseLike<T>): Promise<T> {
  for (;;) {
    const email = app.currentEmail
    const answer = await ask(email)
    if (email === app.currentEmail) return answer
  }
}
