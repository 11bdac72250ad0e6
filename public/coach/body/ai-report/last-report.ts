/** When the trainee got his last progress report: a mark in the card's head, which asks for one each week. */
import { html, nothing } from 'lit-html'
import { sb } from '../../../backend.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf, type Section, type View } from '../../../ui/sections.ts'
import { type Card, openCardOf } from '../../card.ts'

const DAY = 86_400_000

/** Null: he never got one. */
const lastOf = recordOf((_card: Card): { sent: string | null | 'loading' | 'failed' } => ({
  sent: 'loading',
}))

export const lastReportSection: Section<Card> = { id: 'last-report', view, load: loadLastReport }

function view(card: Card): View {
  const { sent } = lastOf(card)
  if (sent === 'loading') return nothing
  if (sent === 'failed')
    return html`<button @click=${press(() => loadLastReport(card))}>📊 דוח אחרון: לא נטען ↻</button>`
  if (!sent) return html`<span class="tone warn">📊 טרם נשלח דוח</span>`
  const days = Math.max(0, Math.floor((Date.now() - new Date(sent).getTime()) / DAY))
  return days < 7
    ? html`<span class="tone good">📊 דוח נשלח לפני ${days} ימים ✓</span>`
    : html`<span class="tone warn">📊 דוח אחרון לפני ${days} ימים · מומלץ דוח שבועי</span>`
}

async function loadLastReport(card: Card): Promise<void> {
  const { data } = await sb
    .from('client_ai_reports')
    .select('sent_at')
    .eq('client_email', card.email)
    .order('sent_at', 'desc')
    .limit(1)
  lastOf(card).sent = data ? (data[0]?.sent_at ?? null) : 'failed'
  changed()
}

/** He has just got one. */
export function reportWasSent(card: Card): void {
  lastOf(openCardOf(card) ?? card).sent = new Date().toISOString()
  changed()
}
