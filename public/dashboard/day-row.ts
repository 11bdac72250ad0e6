/**
 * Today's row of steps, habits or cardio, as the page holds it. Phones keep a page for days, on lines that come and go:
 * - It knows its day. On another one, what was counted is stored under the old date, then the new day is read, and
 *   only then does a tap count.
 * - Until it was read, nothing is written: that would wipe what is stored.
 * - A tap shows at once. Writes go one after another, the newest state last, and no late answer replaces it.
 */
import type { Answer } from '../../backend/client/client.ts'
import { todayStr } from '../../domain/calendar.ts'
import { whenLineIsBack } from '../device/line.ts'
import { refusal } from '../session/answers.ts'
import { changed } from '../ui/draw.ts'
import { asHim, type Reading } from './state.ts'

/** `unread`: the day could not be read. `unanswered`: it may have been stored; the row shows what was before. */
export type Outcome = 'stored' | 'refused' | 'unanswered' | 'unread'

/** Which row it is. */
export interface Key {
  client_email: string
  date: string
}

interface Kind<Values> {
  /** While nothing is stored. */
  empty: Values
  /** Null: it could not be read. */
  read(key: Key): Promise<Values | null>
  write(key: Key, values: Values): PromiseLike<Answer<readonly unknown[]>>
  /** The day has ended: what the page counted besides belongs to it. */
  end?(values: Values): Values
}

interface Day<Values> {
  readonly date: string
  reading: Reading
  /** With every tap so far. */
  shown: Values
  stored: Values
  saving: Promise<Outcome> | null
}

const inUse = new Set<() => unknown>()

/** The app is looked at again: his other phone, or another page, may have written meanwhile. */
export function readRowsAgain(): void {
  for (const load of inUse) load()
}

export function dayRow<Values>({ empty, read, write, end = (values) => values }: Kind<Values>) {
  const begin = (date: string): Day<Values> => ({
    date,
    reading: 'loading',
    shown: empty,
    stored: empty,
    saving: null,
  })
  let day = begin('')
  let loading: Promise<void> | null = null

  const isToday = (): boolean => day.date === todayStr()
  const reading = (): Reading => (isToday() ? day.reading : 'loading')

  function load(): Promise<void> {
    inUse.add(load)
    loading ??= readDay().finally(() => {
      loading = null
    })
    return loading
  }

  async function readDay(): Promise<void> {
    if (!isToday()) await turn()
    const asked = day
    await asked.saving
    const { shown } = asked
    const values = await asHim((client_email) => read({ client_email, date: asked.date }))
    if (values) {
      if (asked.shown === shown) asked.shown = asked.stored = values // else he has tapped since
      asked.reading = 'read'
    } else {
      // What was read before goes on being shown.
      if (asked.reading === 'loading') asked.reading = 'failed'
      whenLineIsBack(load)
    }
    changed()
    if (!isToday()) await readDay()
  }

  async function turn(): Promise<void> {
    const last = day
    const ended = end(last.shown)
    day = begin(todayStr())
    if (last.reading !== 'read' || ended === last.shown) return void (await last.saving)
    await finish(last, ended)
  }

  async function finish(last: Day<Values>, ended: Values): Promise<void> {
    last.shown = ended
    if ((await save(last)) === 'unanswered') whenLineIsBack(() => finish(last, ended))
  }

  function save(held: Day<Values>): Promise<Outcome> {
    held.saving ??= send(held)
    return held.saving
  }

  /** What is tapped while a write is under way goes out together, after it. */
  async function send(held: Day<Values>): Promise<Outcome> {
    for (;;) {
      const sent = held.shown
      const outcome = outcomeOf(await asHim((client_email) => write({ client_email, date: held.date }, sent)))
      if (outcome === 'stored') held.stored = sent
      if (held.shown !== sent) continue
      held.saving = null
      if (outcome !== 'stored') held.shown = held.stored
      if (outcome === 'unanswered') whenLineIsBack(load)
      changed()
      return outcome
    }
  }

  /** `next` gives a new record, or the same one when there is nothing to change. */
  async function change(next: (values: Values) => Values): Promise<Outcome> {
    if (reading() === 'loading') await load()
    if (reading() !== 'read') return 'unread'
    const values = next(day.shown)
    if (values === day.shown) return 'stored'
    day.shown = values
    changed()
    return save(day)
  }

  return { reading, values: (): Values => (isToday() ? day.shown : empty), load, change }
}

function outcomeOf(answer: Answer<unknown>): Outcome {
  if (answer.error?.status === 0) return 'unanswered'
  return refusal(answer, 'לא נשמר') === null ? 'stored' : 'refused'
}
