/** Whether the trainee signed his health declaration: a chip in the card's head, the paper itself behind it. */
import { html, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { press } from '../../ui/button.ts'
import { date } from '../../ui/dates.ts'
import type { Section } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import type { Card } from '../card/card.ts'
import { writeToTrainee } from '../chat/write.ts'
import { requireEdit, succeeded } from '../edit-rights.ts'
import { viewSignedDoc } from './signed.ts'

const REMINDER =
  '📝 תזכורת: נשאר לך לחתום על הצהרת הבריאות באפליקציה — נכנסים לדף הבית ולוחצים "לחתימה". לוקח דקה 🙏'

export const declarationSection: Section<Card> = {
  id: 'declaration',
  // Only a placeholder that says the check is running. Its id must stay equal to the one that the
  // loader draws into, or the answer never replaces it.
  view: () =>
    html`<div id="health-decl-chip" class="slot"><span class="chip">📝 הצהרת בריאות: בודק...</span></div>`,
  load: loadHealthDeclStatus,
}

/**
 * Draws its result straight into the placeholder instead of returning it. The retry button calls
 * this same function, so a second failure offers another retry.
 */
async function loadHealthDeclStatus(card: Card): Promise<void> {
  // Newest first with a limit of one gives a list of at most one row. For a trainee who never
  // signed, `data[0]` is undefined, and the chip takes that as unsigned.
  const { data, error } = await sb
    .from('signed_documents')
    .select()
    .eq('client_email', card.email)
    .eq('doc_type', 'health_declaration')
    .order('signed_at', 'desc')
    .limit(1)
  // A trainee who has signed must not be reminded because the line was down.
  const retry = html`<button class="chip" @click=${press(() => loadHealthDeclStatus(card))}>📝 הצהרת בריאות: לא נטען ↻</button>`
  card.draw('health-decl-chip', error ? retry : chip(card, data[0]))
}

/**
 * Signed leads to viewing that very row; unsigned leads to a reminder. A failed request must not
 * get here, as it would look unsigned.
 */
const chip = (card: Card, signed?: Tables['signed_documents']['row']): TemplateResult =>
  signed
    ? html`<span class="row wrap">
        <span class="chip good">📝 הצהרת בריאות ✓ נחתמה ${date(signed.signed_at)}</span>
        <button class="button small" @click=${() => viewSignedDoc(signed)}>צפה</button>
      </span>`
    : html`<span class="row wrap">
        <span class="chip bad">📝 הצהרת בריאות ✗ לא נחתמה</span>
        <button class="button small" @click=${press(() => sendDeclReminder(card.email))}>שלח תזכורת</button>
      </span>`

/**
 * Rights are checked before anything is sent, and the success message waits for the stored answer.
 */
async function sendDeclReminder(email: string): Promise<void> {
  if (!requireEdit()) return
  if (succeeded(await writeToTrainee(email, REMINDER))) toast('תזכורת נשלחה בצ׳אט ✓')
}
