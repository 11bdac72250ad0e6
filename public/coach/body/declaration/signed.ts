/** Shows a signed health declaration, with the trainee's answers and signature. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { recordIn, textOf } from '../../../../domain/json.ts'
import { date, time } from '../../../ui/dates.ts'
import { openSheet } from '../../../ui/sheet.ts'
import './signed.css'

type SignedDocument = Tables['signed_documents']['row']

/**
 * "Yes" is the bad answer, as it declares a health problem. The keys are unknown because an answer
 * can be of any type; other answers find nothing here and get no colour.
 */
const TONES = new Map<unknown, string>([
  ['כן', 'bad'],
  ['לא', 'good'],
])

/**
 * Passes a finished view, not a function, because a signed document doesn't change while it is
 * open.
 */
export const viewSignedDoc = (signed: SignedDocument): void =>
  void openSheet({ title: '📝 הצהרת בריאות חתומה' }, view(signed))

function view({ full_name, id_number, signed_at, answers, signature_data }: SignedDocument): TemplateResult {
  // The questions are the keys of the stored record, so they appear as they were worded at
  // signing.
  const answered = Object.entries(recordIn(answers))
  // The trainee's app writes this column, so it may hold anything. Show only PNG images.
  const drawing = signature_data?.startsWith('data:image/png;base64,') ? signature_data : null
  // Names and ID numbers are isolated with bdi, so that Latin letters or digits don't disturb the
  // order of the Hebrew around them. A missing ID number or an empty answer shows as a dash.
  return html`
    <dl class="facts">
      <dt>שם:</dt><dd><bdi>${full_name}</bdi></dd>
      <dt>ת"ז:</dt><dd>${id_number ? html`<bdi dir="ltr">${id_number}</bdi>` : '—'}</dd>
      <dt>נחתם:</dt><dd>${date(signed_at)}, ${time(signed_at)}</dd>
    </dl>
    <ul class="list signed-answers">
      ${answered.map(
        ([question, answer]) => html`
          <li class="row">
            <span class="grow">${question}</span>
            <b class=${`tone ${TONES.get(answer) ?? ''}`}>${textOf(answer) || '—'}</b>
          </li>`,
      )}
    </ul>
    ${
      drawing
        ? html`<figure class="signed-by"><figcaption class="quiet">חתימה:</figcaption><img src=${drawing} alt="חתימת המתאמן"></figure>`
        : nothing
    }`
}
