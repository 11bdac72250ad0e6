/**
 * Today's row of steps, habits or cardio, as the page holds it. Phones keep a page for days, on lines that come and go:
 * - It knows its day. On another one, what was counted is stored under the old date, then the new day is read, and
 *   only then does a tap count.
 * - Until it was read, nothing is written: that would wipe what is stored.
 * - A tap shows at once. Writes go one after another, the newest state last, and no late answer replaces it.
 */
import type { TemplateResult } from 'lit-html'
import type { Answer } from '../../backend/client/client.ts'
import { todayStr } from '../../domain/calendar.ts'
import { whenLineIsBack } from '../device/line.ts'
import { refusal } from '../rows/answers.ts'
import { reading } from '../rows/reading.ts'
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
  read(key: Key): PromiseLike<Answer<Values>>
  write(key: Key, values: Values, pressed: number): PromiseLike<Answer<readonly unknown[]>>
  /** The day has ended: what the page counted besides belongs to it. */
  end?(values: Values): Values
}

interface Day<Values> {
  readonly date: string
  /** With every tap so far; null while all of them are stored. */
  tapped: Values | null
  /** When the last of them was made. */
  pressed: number
  saving: Promise<Outcome> | null
}

const inUse = new Set<() => unknown>()

/** The app is looked at again: his other phone, or another page, may have written meanwhile. */
export function readRowsAgain(): void {
  for (const load of inUse) load()
}

export function dayRow<Values extends object>({
  empty,
  read,
  write,
  end = (values) => values,
}: Kind<Values>) {
  const begin = (date: string): Day<Values> => ({ date, tapped: null, pressed: 0, saving: null })
  let day = begin('')
  let loading: Promise<void> | null = null

  const stored = reading(async (asked: Day<Values>) => {
    await asked.saving
    return asHim((client_email) => read({ client_email, date: asked.date }))
  })

  const isToday = (): boolean => day.date === todayStr()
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
    if (!isToday()) await turn()
    await stored.load(day)
    if (!isToday()) await readDay()
  }

  async function turn(): Promise<void> {
    const last = day
    const before = shown(last)
    const ended = end(before)
    if (ended !== before) last.pressed = Date.now()
    day = begin(todayStr())
    if (!stored.of(last) || ended === before) return void (await last.saving)
    await finish(last, ended)
  }

  async function finish(last: Day<Values>, ended: Values): Promise<void> {
    last.tapped = ended
    if ((await save(last)) === 'unanswered') whenLineIsBack(() => finish(last, ended))
  }

  function save(held: Day<Values>): Promise<Outcome> {
    held.saving ??= send(held)
    return held.saving
  }

  /** What is tapped while a write is under way goes out together, after it. */
  async function send(held: Day<Values>): Promise<Outcome> {
    for (;;) {
      const sent = shown(held)
      const { date, pressed } = held
      const outcome = outcomeOf(await asHim((client_email) => write({ client_email, date }, sent, pressed)))
      if (outcome === 'stored') stored.change(held, () => sent)
      if (held.tapped !== sent) continue
      held.saving = held.tapped = null
      if (outcome === 'unanswered') whenLineIsBack(load)
      if (outcome === 'refused') void load() // what stands may be newer
      changed()
      return outcome
    }
  }

  /** `next` gives a new record, or the same one when there is nothing to change. */
  async function change(next: (values: Values) => Values): Promise<Outcome> {
    if (state() !== 'read') await load()
    if (state() !== 'read') return 'unread'
    const before = shown(day)
    const values = next(before)
    if (values === before) return 'stored'
    Object.assign(day, { tapped: values, pressed: Date.now() })
    changed()
    return save(day)
  }

  return {
    reading: state,
    values: (): Values => (isToday() ? shown(day) : empty),
    load,
    change,

    /** What could not be read says so. While it is read, `show` keeps its place. */
    view: (failed: string, show: () => TemplateResult): unknown =>
      state() === 'failed' ? stored.view(day, failed, show) : show(),
  }
}

function outcomeOf(answer: Answer<unknown>): Outcome {
  if (answer.error?.status === 0) return 'unanswered'
  return refusal(answer, 'לא נשמר') === null ? 'stored' : 'refused'
}
