/** The lobby's list of questionnaires from people who want to be coached. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted } from '../../../../domain/numbers.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { fold } from '../../../ui/fold.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { loadFailed } from '../../../ui/loading.ts'
import { type MenuItem, menuButton } from '../../../ui/menu.ts'
import type { Section, View } from '../../../ui/sections.ts'
import { panel } from '../../state.ts'
import { intake, intakeForms, isOwner, loadIntakeForms } from './forms.ts'
import { openIntake } from './full-view.ts'
import './intake.css'
import { printIntake } from './printed.ts'
import { mayRefund, mayStart, mayVerify, statusOf } from './questionnaire.ts'
import { deleteIntake, intakeSet } from './steps.ts'

/**
 * Derived from what the reading returns, so a change to the type of its rows reaches the functions
 * below as well.
 */
type Listed = NonNullable<ReturnType<typeof intakeForms.of>>['listed'][number]

export const intakeSection: Section<object> = {
  id: 'intake',
  view,
  load: loadIntakeForms,
  follows: true,
  waitsForData: true,
}

/**
 * The failure is checked first, since otherwise a failed load could look like an empty lobby.
 */
function view(): View {
  const error = intakeForms.failure(intake)
  if (error)
    return loadFailed(
      loadIntakeForms,
      `לא ניתן לטעון שאלוני קליטה — ${error.message || 'שגיאה'}`,
      'השאלונים נשמרים גם כך; זו בעיית הרשאת צפייה בלבד.',
    )
  const known = intakeForms.of(intake)
  // This asks `any`, not `listed`: if all questionnaires are refunded, `listed` is empty while
  // `any` holds one row. The heading then stays, with the button that shows the finished ones.
  if (!known?.any.length) return nothing
  const forms = known.listed
  // Counted over all listed forms, before the list is cut for display. The newest come first, so
  // with the states verified, pending, pending the heading counts two, and the second form,
  // `waiting[0]`, is the one that starts open. If none waits, `waiting[0]` is undefined and
  // matches no row.
  const waiting = forms.filter(mayVerify)
  const { shown, more } = firstFew(intake, forms, 30, 'שאלונים')
  return html`
    <section id="intake">
      <header>
        <h2>📋 שאלוני קליטה${waiting.length ? ` · ${counted(waiting.length, 'אחד ממתין', 'ממתינים')} לאימות` : ''}</h2>
        <button class="button small bare" @click=${press(toggleAll)}>${intake.showsAll ? 'הצג פעילים' : 'הצג הכל'}</button>
      </header>
      ${
        forms.length
          ? html`<ul class="list">${eachRow(
              shown,
              (form) => html`<li>${formView(form, form === waiting[0])}</li>`,
            )}</ul>${more}`
          : nothing
      }
    </section>`
}

function toggleAll(): Promise<void> {
  // Must change before the load, which reads this flag to decide whether finished questionnaires
  // are included.
  intake.showsAll = !intake.showsAll
  return loadIntakeForms()
}

/** The first questionnaire that waits for the coach is open. */
function formView(form: Listed, startsOpen: boolean): TemplateResult {
  const { id, full_name, plan_label, payment_ref, phone, payment_proof_url, created_at } = form
  const { label, tone, more } = statusOf(form)
  // Used twice below: as the summary of the fold and again in its body.
  const status = html`<span class=${`tone ${tone}`}>${label}${more}</span>`
  return fold({
    id: `intake-${id}`,
    title: full_name,
    level: 3,
    summary: status,
    startsOpen,
    body: () => html`
      <p class="quiet">
        ${status} · ${date(created_at)}<br>
        ${plan_label || '—'}${payment_ref ? html` · אסמכתא <bdi>${payment_ref}</bdi>` : nothing}${
          phone ? html` · <bdi dir="ltr">${phone}</bdi>` : nothing
        }
      </p>
      <div class="buttons">
        ${panel.canEdit ? nextStep(form) : nothing}
        <button
          class="button" title="פותח את השאלון המלא עם כל התשובות ואת אישור התשלום" @click=${press(() => openIntake(form))}
        >${payment_proof_url ? '🧾 אישור תשלום' : '📲 אישור בוואטסאפ'} · שאלון מלא</button>
        ${menuButton('עוד', () => rarely(form))}
      </div>`,
  })
}

/**
 * Offers at most one step. A pending payment can be verified; a verified one can be started if
 * work has not begun; a refunded one gets no button. After a step `intakeSet` reloads the list, so
 * the next button follows from the new state.
 */
function nextStep(form: Listed): unknown {
  if (mayVerify(form))
    return html`<button class="button main" @click=${press(() => intakeSet(form.id, 'verify'))}>✓ אמת תשלום</button>`
  if (mayStart(form))
    return html`<button class="button main" @click=${press(() => intakeSet(form.id, 'start'))}>▶ התחלתי לעבוד</button>`
  return nothing
}

/**
 * Each optional entry is a list of one or none, spread into the menu, so the order stays fixed. A
 * refund is offered for pending payments as well as verified ones, until work starts. Deleting
 * depends on being the owner, not on `canEdit`.
 */
const rarely = (form: Listed): MenuItem[] => [
  ...(form.pdf_url
    ? [{ icon: '📄', label: 'השאלון', run: () => void open(form.pdf_url!, '_blank', 'noopener') }]
    : []),
  { icon: '🖨', label: 'הצג והדפס', run: () => void printIntake(form.id) },
  ...(panel.canEdit && mayRefund(form)
    ? [{ icon: '🔁', label: 'החזר', run: () => void intakeSet(form.id, 'refund') }]
    : []),
  ...(isOwner() ? [{ icon: '🗑', label: 'מחק', danger: true, run: () => void deleteIntake(form) }] : []),
]
