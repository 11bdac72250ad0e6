/** Whether the trainee signed his health declaration: a mark in the card's head, the paper itself behind it. */
import { html, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf, type Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { requireEdit, succeeded } from '../../edit-rights.ts'
import { writeToTrainee } from '../../talk/chat/write.ts'
import { viewSignedDoc } from './signed.ts'

const REMINDER =
  '📝 תזכורת: נשאר לך לחתום על הצהרת הבריאות באפליקציה — נכנסים לדף הבית ולוחצים "לחתימה". לוקח דקה 🙏'

type Signed = Tables['signed_documents']['row']

/** Null: he has not signed. */
const paperOf = recordOf((_card: Card): { signed: Signed | null | 'loading' | 'failed' } => ({
  signed: 'loading',
}))

export const declarationSection: Section<Card> = { id: 'declaration', view, load: loadHealthDeclStatus }

function view(card: Card): TemplateResult {
  const { signed } = paperOf(card)
  if (signed === 'loading') return html`<span>📝 הצהרת בריאות: בודק...</span>`
  // A trainee who has signed must not be reminded because the line was down.
  if (signed === 'failed')
    return html`<button @click=${press(() => loadHealthDeclStatus(card))}>📝 הצהרת בריאות: לא נטען ↻</button>`
  if (signed)
    return html`<button title="צפה" @click=${() => viewSignedDoc(signed)}>📝 הצהרת בריאות ✓ נחתמה ${date(signed.signed_at)}</button>`
  return html`
    <span class="tone bad">📝 הצהרת בריאות ✗ לא נחתמה</span>
    <button class="button small" @click=${press(() => sendDeclReminder(card.email))}>שלח תזכורת</button>`
}

async function loadHealthDeclStatus(card: Card): Promise<void> {
  const { data } = await sb
    .from('signed_documents')
    .select()
    .eq('client_email', card.email)
    .eq('doc_type', 'health_declaration')
    .order('signed_at', 'desc')
    .limit(1)
  paperOf(card).signed = data ? (data[0] ?? null) : 'failed'
  changed()
}

async function sendDeclReminder(email: string): Promise<void> {
  if (!requireEdit()) return
  if (succeeded(await writeToTrainee(email, REMINDER))) toast('תזכורת נשלחה בצ׳אט ✓')
}
