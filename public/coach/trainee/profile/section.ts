/** The trainee's profile and subscription: a form that shows the stored row and saves only what was changed. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { addDays, daysBetween } from '../../../../domain/calendar.ts'
import { CLIENT_TYPES, hasPeriod, paysByPeriod } from '../../../../domain/coaching-period.ts'
import { GENDERS, genderName } from '../../../../domain/genders.ts'
import { counted, number } from '../../../../domain/numbers.ts'
import { planMonths, pricePerMonth } from '../../../../domain/prices.ts'
import { settings } from '../../../settings.ts'
import {
  autoRenewField,
  bodyFields,
  choice,
  field,
  goalField,
  goalName,
  identityFields,
  macroFields,
  periodFields,
  periodNotes,
  renewButton,
} from '../../../shared/profile/fields.ts'
import { bodyGist, checkinGist, macrosGist } from '../../../shared/profile/gists.ts'
import { setClientPassword } from '../../../shared/profile/password.ts'
import { remindButton } from '../../../shared/profile/remind.ts'
import { signInHelp } from '../../../shared/profile/sign-in-help.ts'
import { unsavedNote } from '../../../shared/profile/start-meaning.ts'
import type { Profile } from '../../../shared/profile/values.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { dateField, numberField, selectField } from '../../../ui/field.ts'
import { fold, inPieces } from '../../../ui/fold.ts'
import { inShekels } from '../../../ui/numbers.ts'
import type { Section } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { mayChange, requireChange } from '../../edit-rights.ts'
import { openReceiptModal } from '../../money/receipts/issue.ts'
import { pricesFor } from '../../money.ts'
import { type Form, formOf } from '../../profile-form.ts'
import { panel, type Trainee } from '../../state.ts'
import { checkinDay, deputyName, hasDeputies, treatingDeputy } from './choices.ts'
import { saveProfile } from './save.ts'

/**
 * Has no load of its own: it draws from state that is already held, such as the trainee's row.
 */
export const profileSection: Section<Card> = {
  id: 'profile',
  view: profileCard,
}

/**
 * The title warns of unsaved changes even while the section is folded. The summary reads the
 * stored row, so typed values appear in it only after they are saved.
 */
function profileCard(card: Card): TemplateResult {
  // Brings the form up to date with the trainee's row on each drawing, and keeps what the coach
  // has typed.
  const form = formOf(card)
  return fold({
    id: 'profile',
    icon: '👤',
    title: html`פרופיל ומנוי${form.isChanged() ? html` <span class="chip warn">לא נשמר</span>` : nothing}`,
    summary: facts(card.trainee),
    body: () => profileForm(form),
  })
}

/**
 * Only the main fields sit in this fieldset. Disabling a fieldset also disables the buttons in it,
 * so the folding lines and the reminder stand after it and still take a press when the form is
 * locked.
 */
function profileForm(form: Form): TemplateResult {
  const isLocked = !mayChange(form.card.email)
  return html`
    <form novalidate @submit=${press((event: SubmitEvent) => saveProfile(form, event.currentTarget as HTMLFormElement))}>
      <fieldset ?disabled=${isLocked}>
        ${identity(form)} ${subscription(form)}
      </fieldset>
      ${lines(form, isLocked)}
      ${isLocked ? reminder(form.card) : saveBar(form)}
    </form>`
}

/** Coaches who may not edit can still send a reminder, but a button in a locked form couldn't be pressed. */
const reminder = (card: Card): TemplateResult => html`
  <p class="row wrap"><span class="grow">⚖️ תזכורת לעדכון השבועי</span>${remindButton(card)}</p>`

/** The summary while the form is closed: what coaches look up most. */
function facts(trainee: Trainee): TemplateResult {
  const { subscription_price, goal, target_calories, current_weight } = trainee
  // The price is compared with null, so that a price of 0 is still shown. It is left out for a
  // trainee without a coaching period.
  return inPieces([
    goalName(goal),
    hasPeriod(trainee) && subscription_price !== null && `${inShekels(subscription_price)} לחודש`,
    target_calories && `${number(target_calories)} קל׳`,
    current_weight && `${number(current_weight)} ק״ג`,
  ])
}

const identity = (form: Form) =>
  html`<div class="grid identity">${identityFields(form, maySetPasswords())}</div>`

/** A coach who no longer runs a studio can still give a period to somebody who only held a punch card there. */
const subscription = (form: Form) => html`
    ${panel.isStudioOwner || !paysByPeriod(form.stored) ? studio(form) : nothing}
    ${paysByPeriod(form.typed) ? period(form) : nothing}`

/**
 * Appears as soon as the typed values pay by period, before they are saved. A deputy reads a plain
 * note on the price, without the price list hint and the package total. The period notes and the
 * renew button need the right to change this trainee.
 */
function period(form: Form): TemplateResult {
  const { typed, card } = form
  return html`
    <div class="grid">${periodFields(form, { prices: pricesFor(card), offersManual: true })}</div>
    <p class="price-note quiet">
      ${
        card.isDeputy
          ? 'המחיר שהלקוח משלם לחודש'
          : html`ריק = לפי המחירון. סכום כאן גובר — להנחות חיילים, זוגות או חברים. ${packageSummary(typed)}`
      }
    </p>
    ${mayChange(card.email) ? periodNotes(form) : nothing}
    ${autoRenewField(form)}
    ${mayChange(card.email) ? renewButton(form) : nothing}`
}

/** The total price of the package, for this plan and monthly price. */
function packageSummary({ subscription_price, plan_type }: Profile): unknown {
  const months = planMonths(plan_type)
  const price = pricePerMonth(subscription_price, plan_type, panel.coachPlanPrices)
  // Without a number of months or a price there is no total to show.
  if (!months || price === null) return nothing
  const payments = counted(months, 'תשלום אחד', 'תשלומים')
  // Total and payment are rounded separately: at 299.5 a month for 6 months the total is 1797,
  // while each payment reads 300, which would add up to 1800.
  return html`<b>סה"כ החבילה: ${inShekels(Math.round(price * months))} · ${payments} של ${inShekels(Math.round(price))}</b>`
}

/**
 * Coaches without a studio can't choose 'both' and don't see the punch card. They get this block
 * only while the trainee's stored values don't pay by period, so it stays in place until a new
 * type is saved.
 */
const studio = (form: Form) => html`
  <div class="grid">
    ${selectField({
      label: 'סוג לקוח',
      name: 'e-client-type',
      choices: CLIENT_TYPES.filter(([type]) => panel.isStudioOwner || type !== 'both'),
      ...choice(form, 'client_type'),
    })}
    ${panel.isStudioOwner ? numberField({ label: 'אימונים בכרטיסייה 🎫', name: 'e-sessions', whole: true, ...field(form, 'sessions_remaining') }) : nothing}
  </div>`

/** Less used fields, in lines that open on a press. Each line locks its own fields, so that it still opens. */
function lines(form: Form, isLocked: boolean): TemplateResult {
  const { card, typed } = form
  // Takes the fields as a function, so that they are built inside the body and not together with
  // the title and summary.
  const line = (id: string, icon: string, title: string, summary: unknown, fields: () => unknown) =>
    fold({
      id: `profile-${id}`,
      icon,
      title,
      summary,
      level: 3,
      body: () => html`<fieldset ?disabled=${isLocked}>${fields()}</fieldset>`,
    })
  // The weekly update day and the deputy are summarised from stored data, because they save at
  // once. The lines for goal, targets and body follow the form, which waits for the save button.
  // The password line is left out when locked, since its button couldn't be pressed.
  return html`
    <div class="lines-below">
      ${line('checkin', '⚖️', 'יום עדכון שבועי', checkinGist(card.trainee.checkin_day), () => checkinDay(card))}
      ${hasDeputies(card) ? line('deputy', '🤝', 'סגן מטפל', deputyName(card), () => treatingDeputy(card)) : nothing}
      ${line('goal', '🔥', 'מצב נוכחי / מטרה', inPieces([goalName(typed.goal), genderName(typed.gender)]), () => state(form))}
      ${line('targets', '🎯', 'יעדי מאקרו יומיים', macrosGist(form), () => macroFields(form))}
      ${line('body', '💧', 'שתייה ומשקל', bodyGist(form), () => bodyFields(form))}
      ${!isLocked && maySetPasswords() ? line('password', '🔑', 'הגדר סיסמה', nothing, () => passwordButton(form)) : nothing}
    </div>`
}

/**
 * The typed goal decides whether the peak week dates show, so choosing it opens them before
 * saving. The cycle line follows the stored gender instead, as it shows stored values only.
 */
const state = (form: Form) => html`
  <div class="grid">
    ${selectField({ label: 'מין', name: 'e-gender', choices: GENDERS, ...choice(form, 'gender') })}
    ${goalField(form)}
    ${form.card.trainee.gender === 'female' ? cyclePhase(form.card.trainee) : nothing}
  </div>
  ${form.typed.goal === 'peak_week' ? peakWeekDates(form) : nothing}`

/**
 * Shown for reading only; the form has no field for it. The date is left out if none is stored.
 */
const cyclePhase = ({ period_active, period_updated_at }: Trainee) => html`
  <div class="field">
    <span class="label">מצב מחזור</span>
    <p>${period_active ? '🔴 מחזור פעיל' : '⚫ לא פעיל'}${period_updated_at ? ` · עודכן ${date(period_updated_at)}` : ''}</p>
  </div>`

/**
 * The start is an ordinary field of the form. The competition date goes through moveStage, because
 * changing it may change the start as well.
 */
const peakWeekDates = (form: Form) => html`
  <h3>🏆 תאריכי פייק וויק</h3>
  <div class="grid">
    ${dateField({ label: 'תחילת פייק וויק', yearless: 'next unless recent', name: 'e-pw-start', ...choice(form, 'peak_week_start') })}
    ${dateField({
      label: 'תאריך במה / תחרות',
      yearless: 'next unless recent',
      name: 'e-stage',
      value: form.typed.stage_date,
      change: (stage_date) => moveStage(form, stage_date),
    })}
  </div>`

/** The peak week moves with the competition, unless the coach has typed another start. */
function moveStage(form: Form, stage_date: string | null): void {
  const { typed, stored } = form
  const { peak_week_start: start, stage_date: stage } = stored
  // Gives the start that keeps the stored distance to the competition. With 10 June and 16 June
  // stored, a competition on 20 June gives 14 June. It measures from the stored dates, so several
  // moves in a row don't add up, and clearing the competition date gives the stored start back.
  const startFor = (day: string | null) =>
    start && stage && day ? addDays(start, daysBetween(stage, day)) : start
  // Must be worked out before form.type, while typed.stage_date is still the previous date. In the
  // same example, a start typed as 12 June differs from the expected 10 June and counts as the
  // coach's own. An empty string and null both mean no date here.
  const isOwn = (typed.peak_week_start || null) !== (startFor(typed.stage_date) || null)
  // The coach's own start is left out of the change, so it stays as typed.
  form.type({ stage_date, ...(!isOwn && { peak_week_start: startFor(stage_date) }) })
}

/** After the first change, the save button stays visible anywhere in the form. */
const saveBar = (form: Form) =>
  form.isChanged()
    ? html`
      <div class="foot">
        <span class="grow">${unsavedNote(form)}</span><button class="button main">שמור פרטים</button>
      </div>`
    : html`
      <div class="buttons">
        <button class="button">שמור פרטים</button>
        <button type="button" class="button" @click=${() => openReceiptModal(form.card)}>🧾 הנפק קבלה</button>
      </div>`

/**
 * The explicit button type keeps a press from submitting the profile form around it.
 */
const passwordButton = (form: Form) => html`
  <div class="row wrap password">
    <button type="button" class="button" @click=${press(() => setPassword(form))}>🔑 הגדר סיסמה</button>
    <small class="quiet">
      ${signInHelp} סיסמה היא רשות.<br>
      הגדר סיסמה = מספר הטלפון (ספרות בלבד). מספר טלפון קל לנחש: סיסמה חופשית בטוחה יותר.
    </small>
  </div>`

/**
 * The right to change is checked again at the press, because it may have changed since the line
 * was drawn.
 */
const setPassword = (form: Form) => requireChange(form.card.email) && setClientPassword(form, form.card.email)

/** Whether the server lets this coach set trainees' passwords. */
const maySetPasswords = () =>
  ['senior', 'studio_owner'].includes(panel.coachRole) || panel.coachEmail === settings.adminEmail
