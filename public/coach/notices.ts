/**
 * The notices in the coach's bell. Alarms among them, which say that a trainee may be in danger, come first there and in the
 * lobby, until somebody answers the trainee or marks them as handled.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../backend.ts'
import { reading } from '../rows/reading.ts'
import { dataOf, type Notice } from '../shared/bell/notice.ts'
import { press } from '../ui/button.ts'
import { recordOf } from '../ui/sections.ts'
import { toast } from '../ui/toast.ts'
import { panel } from './state.ts'

export const notices = reading((_: typeof panel) => sb.rpc('bell_notices'))
export const loadNotifications = () => notices.load(panel)

const isAlarm = (notice: Notice): boolean => dataOf(notice).kind === 'urgent_question'

/** Alarms that were marked as handled on a screen. They keep their place there, so that another press can take that back. */
const handledOn = recordOf((_screen: object) => new Set<number>())

/** Returns the newest alarm about each trainee, newest first. */
export function alarmsOn(screen: object): Notice[] {
  const handled = handledOn(screen)
  const newest = new Map<string | null, Notice>()
  for (const notice of notices.of(panel) ?? [])
    if (isAlarm(notice) && (notice.is_open || handled.has(notice.id)) && !newest.has(notice.client_email))
      newest.set(notice.client_email, notice)
  return [...newest.values()]
}

/** Call when somebody has answered a trainee in the chat. The database ends the alarms by itself. */
export const endAlarms = (trainee: string): void =>
  change((notice) => notice.client_email === trainee && !!notice.is_open, false)

const change = (concerns: (notice: Notice) => boolean, is_open: boolean): void =>
  notices.change(panel, (all) =>
    all.map((notice) =>
      concerns(notice) ? { ...notice, is_open, data: { ...dataOf(notice), is_waiting: is_open } } : notice,
    ),
  )

/** The button that marks an alarm as handled. `screen` is the opening of the screen that shows it. */
export const handledButton = (notice: Notice, screen: object): TemplateResult | typeof nothing =>
  notice.is_open || handledOn(screen).has(notice.id)
    ? html`
      <button type="button" class="button small done" aria-pressed=${!notice.is_open} @click=${press(() => setHandled(notice, screen))}>✓ טופל</button>`
    : nothing

async function setHandled({ id, is_open }: Notice, screen: object): Promise<void> {
  const { data, error } = await sb.rpc('handle_alarm', { p_id: id, p_handled: !!is_open })
  if (error) return toast(`ההתראה לא עודכנה: ${error.message}`, 'err')
  handledOn(screen).add(id)
  const changed = new Set<number | null>(data)
  change((notice) => changed.has(notice.id), !is_open)
  if (!data.length) await loadNotifications() // somebody else was faster
}
