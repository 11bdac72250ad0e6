/** Shows one questionnaire with all its answers and the proof of payment. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { loading } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { panel } from '../../state.ts'
import { isOwner } from './forms.ts'
import { printIntake } from './printed.ts'
import {
  type Answer,
  answersOf,
  arrivedAt,
  factsOf,
  mayVerify,
  type Questionnaire,
  statusOf,
} from './questionnaire.ts'
import { deleteIntake, intakeSet } from './steps.ts'

/**
 * Opens the sheet before the request, so the coach sees a loading view at once, and then redraws
 * the same sheet with the result. The caller's row needs only the id and the name, since
 * everything else is read here.
 */
export async function openIntake({ id, full_name }: Pick<Questionnaire, 'id' | 'full_name'>): Promise<void> {
  const sheet = openSheet({ title: `📋 ${full_name || '—'}`, layout: 'wide' }, loading('טוען את השאלון…'))
  // No columns are named, so the whole row arrives, with the answers and the email address that
  // the list's query leaves out.
  const { data, error } = await sb.from('intake_forms').select().eq('id', id).maybeOne()
  // Without a row there are two cases: the request failed and its message is shown, or no row with
  // this id was visible, for example after a deletion, and the fixed text stands in.
  sheet.draw(data ? view(data, sheet) : notLoaded(error?.message ?? 'לא נמצאה רשומה', sheet))
}

const notLoaded = (reason: string, sheet: Dialog) => html`
  <div class="state" role="alert">
    <p><b>⚠️ השאלון לא נטען</b><small class="quiet" dir="auto">${reason}</small></p>
    <button class="button" @click=${sheet.close}>סגור</button>
  </div>`

/**
 * Draws the row as it was when the sheet opened. Verifying closes the sheet first, because its
 * status would be out of date afterwards. Deleting closes it only once the row is gone, so a coach
 * who cancels the question still has the questionnaire in view.
 */
function view(form: Questionnaire, sheet: Dialog): TemplateResult {
  const { label, tone } = statusOf(form)
  const answers = answersOf(form)
  return html`
    <div class="intake-view">
      <div class="stack">
        <div class="row wrap">
          <span class=${`chip ${tone}`}>${label}</span>
          <span class="quiet">נשלח ${arrivedAt(form)}</span>
        </div>
        <dl class="facts">${factsOf(form).map(([name, value]) => html`<dt>${name}</dt><dd><bdi>${value}</bdi></dd>`)}</dl>
        <h3>אישור התשלום</h3>
        ${form.payment_proof_url ? proof(form.payment_proof_url) : noProof}
      </div>
      <section>
        <h3>התשובות · ${answers.length}</h3>
        ${
          answers.length
            ? html`<ul class="list">${answers.map(answerRow)}</ul>`
            : html`<p class="quiet">לא נשמרו תשובות לרשומה הזאת.</p>`
        }
      </section>
    </div>
    <footer class="buttons">
      ${
        panel.canEdit && mayVerify(form)
          ? html`<button class="button main" @click=${press(async () => {
              await sheet.close()
              await intakeSet(form.id, 'verify')
            })}>✓ אמת תשלום</button>`
          : nothing
      }
      <button class="button" @click=${press(() => printIntake(form.id))}>🖨 הדפס / PDF</button>
      ${
        isOwner()
          ? html`<button class="button bare danger" @click=${press(async () => {
              if (await deleteIntake(form)) await sheet.close()
            })}>🗑 מחק</button>`
          : nothing
      }
      <button class="button" @click=${sheet.close}>סגור</button>
    </footer>`
}

/**
 * The index starts at 0, so 1 is added for the number on screen. lit-html inserts question and
 * answer as text, so markup typed by a sender appears as typed.
 */
const answerRow = ([question, answer]: Answer, index: number) => html`
  <li>
    <span class="quiet">${index + 1}. ${question}</span>
    <bdi class="lines">${answer}</bdi>
  </li>`

/**
 * One address serves both the preview and the link, which opens in a new tab and leaves the sheet
 * as it is.
 */
const proof = (address: string) => html`
  <a class="stack tight proof" href=${address} target="_blank" rel="noopener">
    <img src=${address} alt="אישור תשלום">
    <small class="quiet">לחיצה פותחת בגודל מלא</small>
  </a>`

const noProof = html`
  <p>📲 לא צורף צילום — המתאמן נתבקש לשלוח בוואטסאפ.<br>
  <span class="quiet">אמת מול השיחה או מול מספר האסמכתא.</span></p>`
