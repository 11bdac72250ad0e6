/** A mark in the card's header: whether the trainee has signed the health declaration. A press shows the document. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { declaredIn } from '../../../../domain/declared-health.ts'
import { declarationSince } from '../../../../domain/health-declaration.ts'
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
  const isMissing = !counts(card, signed)
  return html`
    ${signed ? signedDeclaration(signed, isMissing) : nothing}
    ${
      isMissing
        ? html`
      <span class="chip bad">📝 הצהרת בריאות ✗ לא נחתמה${signed ? ' מחדש' : ''}</span>
      <button class="button small" @click=${press(() => sendDeclarationReminder(card))}>שלח תזכורת</button>`
        : nothing
    }`
}

type Paper = NonNullable<ReturnType<typeof papers.of>>[number]

/** `isOld`: it no longer counts. What was declared then is still worth knowing. */
function signedDeclaration(signed: Paper, isOld: boolean): TemplateResult {
  const day = date(signed.signed_at)
  const view = html`<button class="button small" @click=${() => viewSignedDoc(signed)}>צפה</button>`
  if (declaredIn(signed.answers).length)
    return html`<span class="row"><span class="chip plum">📝 "כן" בהצהרת הבריאות · ${day}</span>${view}</span>`
  return isOld
    ? html`<span class="row">📝 ההצהרה הקודמת: ${day} ${view}</span>`
    : html`<span class="row">📝 הצהרת בריאות <b class="tone good">✓</b> נחתמה ${day} ${view}</span>`
}

/** Whether the trainee has signed since they came or came back. */
const counts = ({ trainee }: Card, signed?: Paper): boolean =>
  !!signed && new Date(signed.signed_at) >= declarationSince(trainee)

/** Looks again whether the trainee has signed, while the card stays open. */
export function followSignature(card: Card): void {
  const known = papers.of(card)
  if (known && !counts(card, known[0])) void papers.load(card)
}

async function sendDeclarationReminder(card: Card): Promise<void> {
  if (!requireEdit()) return
  // The trainee may have signed since the card was opened, which then shows that.
  const known = await papers.load(card)
  if (!known || counts(card, known[0])) return
  if (accepted(await notifyInChat(card.email, REMINDER))) toast('תזכורת נשלחה בצ׳אט ✓')
}
