/** The log of automatic replies: what trainees asked, and what the AI answered in the coach's name. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { localPart } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { dayMonth, time } from '../../../ui/dates.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { panel, traineeOf } from '../../state.ts'
import './automatic-reply.css'

type Reply = Tables['autopilot_logs']['row']

/** The newest replies. They load again each time the log is opened. */
const log = reading((_opening: object) =>
  sb
    .from('autopilot_logs')
    .select()
    .eq('coach_email', panel.coachEmail)
    .order('created_at', 'desc')
    .order('id', 'desc')
    .limit(100),
)

/**
 * The new object is the key for this opening's rows, so rows loaded for an earlier opening aren't
 * shown. The load isn't awaited; the sheet opens at once and is filled when the rows arrive.
 */
export function openAutopilotLog(): void {
  const opening = {}
  void log.load(opening)
  // The error text is built on every render, even when nothing has failed, hence the `?.` before
  // `message`.
  openSheet({ title: '📋 יומן מאמן אוטומטי', layout: 'side' }, () =>
    log.view(opening, `שגיאה: ${log.failure(opening)?.message}`, replies, 6),
  )
}

const replies = (rows: Reply[]): TemplateResult =>
  rows.length
    ? html`<ul class="stack automatic-reply-log">${rows.map(replyView)}</ul>`
    : empty({ icon: '🤖', text: 'עדיין אין שיחות של המאמן האוטומטי' })

/**
 * A trainee who isn't found, or whose name is missing or blank, is shown by the part of the
 * address before the @. Question and answer each take their direction from their own text, since
 * they may be in different languages. A missing token count shows as 0.
 */
const replyView = ({
  client_email,
  escalated,
  created_at,
  client_message,
  ai_response,
  total_tokens,
}: Reply) => html`
  <li>
    <header class="row">
      <b class="clip">👤 <bdi>${traineeOf(client_email)?.name?.trim() || localPart(client_email)}</bdi></b>
      ${escalated ? html`<span class="chip bad">🚨 הוסלם</span>` : nothing}
      <small class="quiet num">${dayMonth(created_at)}, ${time(created_at)}</small>
    </header>
    <p class="lines"><small class="quiet">שאל:</small> <span dir="auto">${client_message}</span></p>
    <p class="lines answer"><small class="quiet">🤖 ענה:</small> <span dir="auto">${ai_response}</span></p>
    <small class="quiet">${total_tokens ?? 0} טוקני AI · כלול במנוי</small>
  </li>`
