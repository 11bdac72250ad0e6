/** A mark in the card's header: whether the trainee has signed the health declaration. A press shows the document. */
import { html, type TemplateResult } from 'lit-html'
import { recordIn } from '../../../../domain/json.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { accepted, requireEdit } from '../../edit-rights.ts'
import { notifyInChat } from '../../write-to-trainee.ts'
import { viewSignedDoc } from './signed.ts'

const REMINDER =
  '📝 תזכורת: נשאר לך לחתום על הצהרת הבריאות באפליקציה — נכנסים לדף הבית ולוחצים "לחתימה". לוקח דקה 🙏'

/** The newest signed declaration, if there is one. */
const papers = reading((card: Card) => {
  const rows = sb.from('signed_documents').select().eq('client_email', card.email)
  return rows.eq('doc_type', 'health_declaration').order('signed_at', 'desc').limit(1)
})

export const declarationSection: Section<Card> = {
  id: 'declaration',
  view,
  load: papers.load,
  follows: true,
  waitsForData: true,
}

function view(card: Card): TemplateResult {
  // Don't offer a reminder after a failed request: the trainee may have signed.
  if (papers.failure(card))
    return html`<button @click=${press(() => papers.load(card))}>📝 הצהרת בריאות: לא נטען ↻</button>`
  const known = papers.of(card)
  if (!known) return html`<span>📝 הצהרת בריאות: בודק...</span>`
  const [signed] = known
  if (signed) {
    const day = date(signed.signed_at)
    const view = html`<button class="button small" @click=${() => viewSignedDoc(signed)}>צפה</button>`
    return Object.values(recordIn(signed.answers)).includes('כן')
      ? html`<span class="row"><span class="chip warn">📝 "כן" בהצהרת הבריאות · ${day}</span>${view}</span>`
      : html`<span class="row">📝 הצהרת בריאות <b class="tone good">✓</b> נחתמה ${day} ${view}</span>`
  }
  return html`
    <span class="chip bad">📝 הצהרת בריאות ✗ לא נחתמה</span>
    <button class="button small" @click=${press(() => sendDeclarationReminder(card))}>שלח תזכורת</button>`
}

/** Looks again whether the trainee has signed, while the card stays open. */
export const followSignature = (card: Card): unknown => papers.of(card)?.length === 0 && papers.load(card)

async function sendDeclarationReminder(card: Card): Promise<void> {
  if (!requireEdit()) return
  // The trainee may have signed since the card was opened, which then shows that.
  if ((await papers.load(card))?.length !== 0) return
  if (accepted(await notifyInChat(card.email, REMINDER))) toast('תזכורת נשלחה בצ׳אט ✓')
}
