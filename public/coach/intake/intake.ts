/**
 * Questionnaires of people who want to be coached, in the lobby's place `intake-forms`. Row rules show them to
 * the platform's owner and to coaches with the role admin; for everybody else the place stays empty.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from '../../ui/button.ts'
import { date } from '../../ui/dates.ts'
import { loadFailed } from '../../ui/loading.ts'
import type { Section, View } from '../../ui/sections.ts'
import { panel } from '../state.ts'
import { intake, loadIntakeForms } from './forms.ts'
import { openIntake } from './full-view.ts'
import './intake.css'
import { printIntake } from './printed.ts'
import { mayRefund, mayStart, mayVerify, type Questionnaire, statusOf } from './questionnaire.ts'
import { intakeSet } from './steps.ts'

/**
 * Lists the questionnaires held in the shared `intake` state, each with its status and the actions
 * open to this coach. `loadIntakeForms` fills that state and `view` only reads it, so switching
 * between active and all forms means setting a flag and loading again. Changes of standing go
 * through `intakeSet` and are offered only with edit rights, whereas reading and printing a
 * questionnaire are not tied to them.
 */
export const intakeSection: Section<object> = { id: 'intake', view, load: loadIntakeForms }

function view(): View {
  const { forms, error, showsAll } = intake
  // Comes before the check for an empty list. Otherwise a failed load without forms would look the
  // same as having none, and there would be no way to retry.
  if (error)
    return loadFailed(
      loadIntakeForms,
      `לא ניתן לטעון שאלוני קליטה — ${error.message || 'שגיאה'}`,
      'השאלונים נשמרים גם כך; זו בעיית הרשאת צפייה בלבד.',
    )
  if (!forms.length) return nothing
  // Counts among the loaded forms only. Of three forms that are pending, verified and pending, two
  // are waiting; at zero the heading leaves the count out.
  const waiting = forms.filter(({ payment_status }) => payment_status === 'pending').length
  return html`
    <section id="intake">
      <header class="head">
        <h2>📋 שאלוני קליטה${waiting ? ` · ${waiting} ממתינים לאימות` : ''}</h2>
        <button class="button small bare" @click=${press(toggleAll)}>${showsAll ? 'הצג פעילים' : 'הצג הכל'}</button>
      </header>
      <ul class="list">${forms.map(entry)}</ul>
    </section>`
}

function toggleAll(): Promise<void> {
  // Set before loading, because the loader takes no argument and the button's label is drawn from
  // the same flag.
  intake.showsAll = !intake.showsAll
  return loadIntakeForms()
}

function entry(form: Questionnaire): TemplateResult {
  const { id, full_name, plan_label, payment_ref, phone, pdf_url, payment_proof_url, created_at } = form
  // `more` may be undefined, which lit renders as nothing, so the chip then shows the label alone.
  const { label, tone, more } = statusOf(form)
  // Changes only the button's label. With or without a proof of payment, it opens the same full
  // view.
  const hasProof = !!payment_proof_url
  return html`
    <li class="stack">
      <div class="row wrap">
        <span class="grow"><b>${full_name}</b> <small class="quiet">${date(created_at)}</small></span>
        <span class=${`chip ${tone}`}>${label}${more}</span>
      </div>
      <p class="quiet">
        ${plan_label || '—'}${payment_ref ? html` · אסמכתא <bdi>${payment_ref}</bdi>` : nothing}${
          phone ? html` · <bdi dir="ltr">${phone}</bdi>` : nothing
        }
      </p>
      <div class="buttons">
        ${panel.canEdit ? nextSteps(form) : nothing}
        <button
          class="button small whole" title="פותח את השאלון המלא עם כל התשובות ואת אישור התשלום"
          @click=${press(() => openIntake(form))}
        >${hasProof ? '🧾 אישור תשלום' : '📲 אישור בוואטסאפ'} · שאלון מלא</button>
        ${pdf_url ? html`<a class="button small" href=${pdf_url} target="_blank" rel="noopener">📄 השאלון</a>` : nothing}
        <button
          class="button small" title="מפיק את השאלון מהתשובות השמורות — עובד גם כשה-PDF לא נוצר"
          @click=${press(() => printIntake(id))}
        >🖨 הצג והדפס</button>
        ${
          panel.canEdit && mayRefund(form)
            ? html`<button class="button small bare" @click=${press(() => intakeSet(id, 'refund'))}>🔁 החזר</button>`
            : nothing
        }
      </div>
    </li>`
}

/**
 * The caller checks the edit rights; here only the form's standing decides. Each step is judged by
 * itself, and one that isn't due leaves `nothing` in its place.
 */
const nextSteps = (form: Questionnaire) => [
  mayVerify(form)
    ? html`<button class="button small main" @click=${press(() => intakeSet(form.id, 'verify'))}>✓ אמת תשלום</button>`
    : nothing,
  mayStart(form)
    ? html`<button class="button small main" @click=${press(() => intakeSet(form.id, 'start'))}>▶ התחלתי לעבוד</button>`
    : nothing,
]
