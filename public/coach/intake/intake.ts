/**
 * Questionnaires of people who want to be coached, in the lobby's place `intake-forms`. Row rules show them to
 * the platform's owner and to coaches with the role admin; for everybody else the place stays empty.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../backend.ts'
import { press } from '../../ui/button.ts'
import { date } from '../../ui/dates.ts'
import { draw } from '../../ui/draw.ts'
import { loadFailed } from '../../ui/loading.ts'
import { panel } from '../state.ts'
import { openIntake } from './full-view.ts'
import './intake.css'
import { printIntake } from './printed.ts'
import { mayRefund, mayStart, mayVerify, type Questionnaire, statusOf } from './questionnaire.ts'
import { intakeSet } from './steps.ts'

let showsAll = false
let asked = 0

export async function renderIntakeForms(): Promise<void> {
  const turn = ++asked
  const newest = sb.from('intake_forms').select().order('created_at', 'desc').limit(30)
  const { data, error } = await (showsAll
    ? newest
    : newest
        .neq('payment_status', 'refunded')
        .any(['work_started_at', 'is', null], ['payment_status', 'eq', 'pending']))
  if (turn !== asked) return
  if (error) draw('intake-forms', notLoaded(error.message))
  else draw('intake-forms', data.length ? view(data) : nothing)
}

const notLoaded = (message: string) => html`
  <section class="card alarm">${loadFailed(
    renderIntakeForms,
    `לא ניתן לטעון שאלוני קליטה — ${message || 'שגיאה'}`,
    'השאלונים נשמרים גם כך; זו בעיית הרשאת צפייה בלבד.',
  )}</section>`

function view(forms: Questionnaire[]): TemplateResult {
  const waiting = forms.filter(({ payment_status }) => payment_status === 'pending').length
  return html`
    <section class="card intake">
      <header class="head">
        <h2>📋 שאלוני קליטה${waiting ? ` · ${waiting} ממתינים לאימות` : ''}</h2>
        <button class="button small bare" @click=${press(toggleAll)}>${showsAll ? 'הצג פעילים' : 'הצג הכל'}</button>
      </header>
      <ul class="list">${forms.map(entry)}</ul>
    </section>`
}

function toggleAll(): Promise<void> {
  showsAll = !showsAll
  return renderIntakeForms()
}

function entry(form: Questionnaire): TemplateResult {
  const { id, full_name, plan_label, payment_ref, phone, pdf_url, payment_proof_url, created_at } = form
  const { label, tone, more } = statusOf(form)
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

const nextSteps = (form: Questionnaire) => [
  mayVerify(form)
    ? html`<button class="button small main" @click=${press(() => intakeSet(form.id, 'verify'))}>✓ אמת תשלום</button>`
    : nothing,
  mayStart(form)
    ? html`<button class="button small main" @click=${press(() => intakeSet(form.id, 'start'))}>▶ התחלתי לעבוד</button>`
    : nothing,
]
