/**
 * Keeps today's row of the trainee's steps, habits or cardio. Phones keep a page open for days, on unreliable
 * connections:
 * - The row knows its date. On a new day it first saves the rest of the old day under the old date, then loads the new
 *   day. Only then do taps count.
 * - Nothing is written before the day has loaded: that would overwrite the stored values.
 * - A tap shows at once. Writes run one after another, the newest state last, and no late answer replaces it.
 */
import type { TemplateResult } from 'lit-html'
import type { Answer } from '../../backend/client/client.ts'
import { currentDay } from '../../domain/calendar.ts'
import { whenOnline, within } from '../device/connection.ts'
import { isUnanswered, refusal } from '../rows/answers.ts'
import { reading } from '../rows/reading.ts'
import { changed } from '../ui/draw.ts'
import { asTrainee, type Reading } from './state.ts'

/**
 * `unread`: the day couldn't be loaded. `unanswered`: the change may have been stored. The row then shows the old
 * values, or keeps the new ones if it `resends`.
 */
export type Outcome = 'stored' | 'refused' | 'unanswered' | 'unread'

export interface Key {
  client_email: string
  date: string
}

interface Kind<Values> {
  /** The values of a day without a stored row. */
  empty: Values
  read(key: Key): PromiseLike<Answer<Values>>
  write(key: Key, values: Values, pressed: number): PromiseLike<Answer<readonly unknown[]>>
  /**
   * For totals that grow by what the page has counted: after a lost answer, the same total is sent again. Going back to
   * the old one and adding to it again would count twice.
   */
  resends?: true
  /** Called when the day has ended. Adds what the page has counted but not saved yet. */
  atDayEnd?(values: Values): Values
}

interface Day<Values> {
  readonly date: string
  /** The values including every tap so far. Null when all taps are stored, or given up. */
  tapped: Values | null
  /** The time of the last tap, in ms since 1970. */
  pressed: number
  saving: Promise<Outcome> | null
}

/** In seconds. */
const PATIENCE = 2

const inUse = new Set<() => unknown>()

/** Call when the trainee returns to the app: another device or page may have changed the rows. */
export function reloadRows(): void {
  for (const load of inUse) load()
}

export function dayRow<Values extends object>({
  empty,
  read,
  write,
  resends,
  atDayEnd = (values) => values,
}: Kind<Values>) {
  const begin = (date: string): Day<Values> => ({ date, tapped: null, pressed: 0, saving: null })
  let day = begin('')
  let loading: Promise<void> | null = null

  const stored = reading(async (asked: Day<Values>) => {
    await (asked.tapped && save(asked))
    return asTrainee((client_email) => read({ client_email, date: asked.date }))
  })

  const isToday = (): boolean => day.date === currentDay()
  const shown = (held: Day<Values>): Values => held.tapped ?? stored.of(held) ?? empty

  function state(): Reading {
    if (!isToday()) return 'loading'
    return stored.of(day) ? 'read' : stored.failure(day) ? 'failed' : 'loading'
  }

  function load(): Promise<void> {
    inUse.add(load)
    loading ??= readDay().finally(() => {
      loading = null
    })
    return loading
  }

  async function readDay(): Promise<void> {
    if (!isToday()) await startNewDay()
    await stored.load(day)
    if (!isToday()) await readDay()
  }

  async function startNewDay(): Promise<void> {
    const last = day
    const before = shown(last)
    const ended = atDayEnd(before)
    if (ended !== before) last.pressed = Date.now()
    day = begin(currentDay())
    if (!stored.of(last) || ended === before) return void (await last.saving)
    last.tapped = ended
    await save(last)
  }

  function save(held: Day<Values>): Promise<Outcome> {
    held.saving ??= send(held)
    return held.saving
  }

  /** Taps made during a write are sent together in the next one. */
  async function send(held: Day<Values>): Promise<Outcome> {
    for (;;) {
      const sent = shown(held)
      const { date, pressed } = held
      const outcome = outcomeOf(
        await asTrainee((client_email) => write({ client_email, date }, sent, pressed)),
      )
      if (outcome === 'stored') stored.change(held, () => sent)
      if (held.tapped !== sent) continue
      held.saving = null
      const isResent = resends && outcome === 'unanswered'
      if (!isResent) held.tapped = null
      if (isResent) whenOnline(() => held.tapped === sent && save(held))
      else if (outcome === 'unanswered') whenOnline(load)
      if (outcome === 'refused') void load() // the stored row may be newer
      changed()
      return outcome
    }
  }

  /** `next` returns the new values, or the same object when nothing changes. */
  async function change(next: (values: Values) => Values): Promise<Outcome> {
    if (state() !== 'read') await load()
    if (state() !== 'read') return 'unread'
    const before = shown(day)
    const values = next(before)
    if (values === before) return day.tapped ? save(day) : 'stored'
    Object.assign(day, { tapped: values, pressed: Date.now() })
    changed()
    return save(day)
  }

  return {
    reading: state,
    values: (): Values => (isToday() ? shown(day) : empty),
    load,
    change,

    /** Call before adding to a total: another device may have added to it. Doesn't wait long for the answer. */
    refresh: (): Promise<unknown> => within(PATIENCE, load()),

    /** Starts the day's first load, for a view that isn't loaded beforehand. Safe to call on every render. */
    begin(): void {
      if (state() === 'loading') void load()
    },

    /** Renders the loading error with a retry, or what `show` returns. `show` must also handle the loading state. */
    view: (failed: string, show: () => TemplateResult): unknown =>
      state() === 'failed' ? stored.view(day, failed, show) : show(),
  }
}

function outcomeOf(answer: Answer<unknown>): Outcome {
  if (isUnanswered(answer)) return 'unanswered'
  return refusal(answer, 'לא נשמר') === null ? 'stored' : 'refused'
}
