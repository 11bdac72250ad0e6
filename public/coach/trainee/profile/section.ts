/** The trainee's profile and subscription: a form that is drawn from his row and saves what was changed. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { listPricePerMonth, PLAN_MONTHS, planMonths, pricePerMonth } from '../../../../domain/prices.ts'
import { settings } from '../../../settings.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { checkField, dateField, numberField, selectField, textField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { money, number } from '../../../ui/numbers.ts'
import type { Section } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { remindButton } from '../../daily/checkins/remind.ts'
import { mayChange } from '../../edit-rights.ts'
import { openReceiptModal } from '../../money/receipts/issue.ts'
import { panel, type Trainee } from '../../state.ts'
import { checkinDay } from './checkin-day.ts'
import { type Form, formOf, isChanged, renewFromToday, syncClientEnd, type } from './form.ts'
import { setClientPassword } from './password.ts'
import './profile.css'
import { saveProfile } from './save.ts'
import { treatingDeputy } from './treating-deputy.ts'
import type { Profile } from './values.ts'
import { wayIn } from './way-in.ts'

export const profileSection: Section<Card> = {
  id: 'profile',
  view: profileCard,
}

const planTypes = [
  [null, '— ידני —'],
  ...Object.keys(PLAN_MONTHS).map((plan) => [plan, plan] as const),
] as const
const clientTypes = [
  ['coaching', 'ליווי (תקופה)'],
  ['studio', 'סטודיו (כרטיסייה)'],
  ['both', 'גם וגם'],
] as const
const genders = [
  ['male', '♂ גבר'],
  ['female', '♀ אישה'],
] as const
const goals = [
  [null, '— לא הוגדר —'],
  ['mass', '💪 מסה'],
  ['cut', '🔥 חיטוב'],
  ['recomp', '⚖️ ריקומפוזיציה'],
  ['peak_week', '🏆 פייק וויק'],
  ['powerlifting', '🏋️ פאוורליפטינג'],
] as const

function profileCard(card: Card): TemplateResult {
  const form = formOf(card)
  return fold({
    id: 'profile',
    icon: '👤',
    title: html`פרופיל ומנוי${isChanged(form) ? html` <span class="chip warn">לא נשמר</span>` : nothing}`,
    summary: facts(card.trainee),
    body: () => profileForm(form),
  })
}

function profileForm(form: Form): TemplateResult {
  const isLocked = !mayChange(form.card.email)
  return html`
    <form novalidate @submit=${press((event: SubmitEvent) => saveProfile(form, event.currentTarget as HTMLFormElement))}>
      <fieldset ?disabled=${isLocked}>
        ${identity(form)} ${subscription(form)} ${state(form)} ${targets(form)}
      </fieldset>
      ${isLocked ? reminder(form.card) : [maySetPasswords() ? passwordButton(form) : nothing, saveBar(form)]}
    </form>`
}

/** Whoever may change nothing here may still remind: a locked form would take no press on it. */
const reminder = (card: Card): TemplateResult => html`
  <p class="row wrap"><span class="grow">⚖️ תזכורת לעדכון השבועי</span>${remindButton(card)}</p>`

/** What a coach looks up most, for whom the form is folded. */
const facts = ({ subscription_price, goal, target_calories, current_weight }: Trainee): string =>
  [
    goals.find(([value]) => value && value === goal)?.[1],
    subscription_price === null ? null : `${money(subscription_price)} לחודש`,
    target_calories && `${number(target_calories)} קל׳`,
    current_weight && `${number(current_weight)} ק״ג`,
  ]
    .filter(Boolean)
    .join(' · ')

/** A field of the form: its place in the record, and what is wrong with it. */
const field = <F extends keyof Profile>(form: Form, name: F) => ({
  value: form.typed[name],
  error: form.mistakes[name],
  input: (value: Profile[F]) => type(form, { [name]: value }),
})

const choice = <F extends keyof Profile>(form: Form, name: F) => ({
  value: form.typed[name],
  change: (value: Profile[F]) => type(form, { [name]: value }),
})

const identity = (form: Form) => html`
  <div class="grid identity">
    ${textField({ label: 'שם', name: 'e-name', ...field(form, 'name') })}
    ${textField({
      label: 'טלפון (סיסמה)',
      name: 'e-phone',
      placeholder: '050-0000000 או סיסמה חופשית',
      ...field(form, 'phone'),
    })}
    ${textField({
      label: 'מייל',
      name: 'e-email',
      type: 'email',
      hint: '⚠ שינוי משפיע על התחברות',
      ...field(form, 'email'),
    })}
  </div>`

function subscription(form: Form): TemplateResult {
  const { typed, card } = form
  const listPrice = listPricePerMonth(typed.plan_type, panel.coachPlanPrices)
  return html`
    <div class="grid">
      ${dateField({
        label: 'תחילת מנוי',
        name: 'e-start',
        value: typed.coaching_start,
        error: form.mistakes.coaching_start,
        change: (start) => syncClientEnd(form, { coaching_start: start }),
      })}
      ${selectField({
        label: 'סוג מנוי',
        name: 'e-plan',
        value: typed.plan_type,
        choices: planTypes,
        change: (plan) => syncClientEnd(form, { plan_type: plan }),
      })}
      ${dateField({
        label: 'סיום מנוי (אוטומטי)',
        name: 'e-end',
        ...choice(form, 'coaching_end'),
        error: form.mistakes.coaching_end,
      })}
      ${numberField({
        label: 'מחיר לחודש (₪)',
        name: 'e-price',
        whole: true,
        placeholder: listPrice === null ? 'לפי המחירון' : `${Math.round(listPrice)} — מחירון`,
        ...field(form, 'subscription_price'),
      })}
    </div>
    <p class="price-note quiet">
      ${
        card.isDeputy
          ? 'המחיר שהלקוח משלם לחודש'
          : html`ריק = לפי המחירון. סכום כאן גובר — להנחות חיילים, זוגות או חברים. ${packageSummary(typed)}`
      }
    </p>
    <div class="grid roomy">
      ${checkField({
        label: 'חידוש אוטומטי',
        name: 'e-autorenew',
        hint: 'בסיום התקופה המנוי מתארך והסכום נכנס לחוב',
        ...choice(form, 'auto_renew'),
      })}
      ${checkinDay(card)} ${treatingDeputy(card)}
    </div>
    ${
      mayChange(card.email)
        ? html`<button type="button" class="button" @click=${() => renewFromToday(form)}>
            🔄 חדש מהיום — מנוי חדש לפי הסוג (אחרי תשלום חידוש)
          </button>`
        : nothing
    }
    ${panel.isStudioOwner ? studio(form) : nothing}`
}

/** What the whole package comes to, at this price and for this plan. */
function packageSummary({ subscription_price, plan_type }: Profile): unknown {
  const months = planMonths(plan_type)
  const price = pricePerMonth(subscription_price, plan_type, panel.coachPlanPrices)
  if (!months || price === null) return nothing
  const payments = `${months} ${months === 1 ? 'תשלום' : 'תשלומים'}`
  return html`<b>סה"כ החבילה: ${number(Math.round(price * months))} ₪ · ${payments} של ${number(Math.round(price))} ₪</b>`
}

const studio = (form: Form) => html`
  <div class="grid">
    ${selectField({ label: 'סוג לקוח', name: 'e-client-type', choices: clientTypes, ...choice(form, 'client_type') })}
    ${numberField({ label: 'אימונים בכרטיסייה 🎫', name: 'e-sessions', whole: true, ...field(form, 'sessions_remaining') })}
  </div>`

const state = (form: Form) => html`
  <div class="grid">
    ${selectField({ label: 'מין', name: 'e-gender', choices: genders, ...choice(form, 'gender') })}
    ${selectField({ label: 'מצב נוכחי / מטרה', name: 'e-goal', choices: goals, ...choice(form, 'goal') })}
    ${form.card.trainee.gender === 'female' ? cyclePhase(form.card.trainee) : nothing}
  </div>
  ${form.typed.goal === 'peak_week' ? peakWeekDates(form) : nothing}`

const cyclePhase = ({ period_active, period_updated_at }: Trainee) => html`
  <div class="field">
    <span class="label">מצב מחזור</span>
    <p>${period_active ? '🔴 מחזור פעיל' : '⚫ לא פעיל'}${period_updated_at ? ` · עודכן ${date(period_updated_at)}` : ''}</p>
  </div>`

const peakWeekDates = (form: Form) => html`
  <h3>🏆 תאריכי פייק וויק</h3>
  <div class="grid">
    ${dateField({ label: 'תחילת פייק וויק', name: 'e-pw-start', ...choice(form, 'peak_week_start') })}
    ${dateField({ label: 'תאריך במה / תחרות', name: 'e-stage', ...choice(form, 'stage_date') })}
  </div>`

const targets = (form: Form) => html`
  <div class="targets">
    <div>
      <h3>יעדי מאקרו יומיים</h3>
      <div class="grid macros">
        ${numberField({ label: 'קלוריות', name: 'e-cal', whole: true, placeholder: '2000', ...field(form, 'target_calories') })}
        ${numberField({ label: 'חלבון (g)', name: 'e-prot', placeholder: '150', ...field(form, 'target_protein') })}
        ${numberField({ label: 'פחמימה (g)', name: 'e-carb', placeholder: '250', ...field(form, 'target_carbs') })}
        ${numberField({ label: 'שומן (g)', name: 'e-fat', placeholder: '60', ...field(form, 'target_fat') })}
      </div>
    </div>
    <div>
      <h3>שתייה ומשקל</h3>
      <div class="grid">
        ${numberField({ label: 'יעד שתייה יומי (ליטרים)', name: 'e-water', placeholder: '2.5', ...field(form, 'target_water') })}
        ${numberField({ label: 'משקל נוכחי (ק״ג)', name: 'e-weight', placeholder: '—', ...field(form, 'current_weight') })}
      </div>
    </div>
  </div>`

/** From the first change on, a phone keeps the button in reach wherever one is in the form. */
const saveBar = (form: Form) =>
  isChanged(form)
    ? html`
      <div class="foot">
        <span class="grow">יש שינויים שלא נשמרו</span><button class="button main">שמור פרטים</button>
      </div>`
    : html`
      <div class="buttons">
        <button class="button">שמור פרטים</button>
        <button type="button" class="button" @click=${() => openReceiptModal(form.card)}>🧾 הנפק קבלה</button>
      </div>`

const passwordButton = (form: Form) => html`
  <div class="row wrap password">
    <button type="button" class="button" @click=${press(() => setClientPassword(form))}>🔑 הגדר סיסמה</button>
    <small class="quiet">
      ${wayIn} סיסמה היא רשות.<br>
      הגדר סיסמה = מספר הטלפון (ספרות בלבד). מספר טלפון קל לנחש: סיסמה חופשית בטוחה יותר.
    </small>
  </div>`

/** Those whom the server lets set a trainee's password. */
const maySetPasswords = () =>
  ['senior', 'studio_owner'].includes(panel.coachRole) || panel.coachEmail === settings.adminEmail
