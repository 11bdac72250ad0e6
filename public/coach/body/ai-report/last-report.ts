/** A mark in the card's header: when the trainee got their last progress report. It asks for one each week. */
import { html, nothing } from 'lit-html'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { daysAgo } from '../../../ui/dates.ts'
import type { Section, View } from '../../../ui/sections.ts'
import { type Card, openCardOf } from '../../card.ts'

const DAY = 86_400_000

/** The newest report, if there is one. */
const last = reading((card: Card) => {
  const rows = sb.from('client_ai_reports').select('sent_at').eq('client_email', card.email)
  return rows.order('sent_at', 'desc').limit(1)
})

export const lastReportSection: Section<Card> = {
  id: 'last-report',
  view,
  load: last.load,
  waitsForData: true,
}

function view(card: Card): View {
  if (last.failure(card))
    return html`<button @click=${press(() => last.load(card))}>📊 דוח אחרון: לא נטען ↻</button>`
  const reports = last.of(card)
  if (!reports) return nothing
  const sent = reports[0]?.sent_at
  if (!sent) return html`<span class="chip warn">📊 טרם נשלח דוח</span>`
  const days = Math.max(0, Math.floor((Date.now() - new Date(sent).getTime()) / DAY))
  return days < 7
    ? html`<span>📊 דוח נשלח ${daysAgo(days)} ✓</span>`
    : html`<span class="chip warn">📊 דוח אחרון לפני ${days} ימים · מומלץ דוח שבועי</span>`
}

/** Call when a report was sent, to update the mark. */
export const reportWasSent = (card: Card): void =>
  last.change(openCardOf(card) ?? card, () => [{ sent_at: new Date().toISOString() }])
