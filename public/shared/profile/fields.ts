/** The fields of a trainee's profile form, singly or in groups. Each page picks and arranges the ones it needs. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { hasPeriod } from '../../../domain/coaching-period.ts'
import { listPricePerMonth, PLAN_MONTHS } from '../../../domain/prices.ts'
import { checkField, dateField, moneyField, numberField, selectField, textField } from '../../ui/field.ts'
import { keepUnderThumb, showOpened } from '../../ui/under-thumb.ts'
import type { ProfileForm } from './form.ts'
import { changeEnd, changePeriod, changeRenewal, renewFromToday, takeRunning } from './period.ts'
import { periodOver } from './period-over.ts'
import { startMeaning } from './start-meaning.ts'
import type { Profile } from './values.ts'
import './profile.css'

/** Connects an input to a field of the form: its value, its error, and what happens on input. */
export const field = <F extends keyof Profile>(form: ProfileForm, name: F) => ({
  value: form.typed[name],
  error: form.mistakes[name],
  input: (value: Profile[F]) => form.type({ [name]: value }),
})

export const choice = <F extends keyof Profile>(form: ProfileForm, name: F) => ({
  value: form.typed[name],
  change: (value: Profile[F]) => form.type({ [name]: value }),
})

/** `maySetPasswords`: the form has a button that makes the phone number the trainee's password. */
export const identityFields = (
  form: ProfileForm,
  maySetPasswords: boolean,
  email = 'מייל',
): TemplateResult => html`
  ${textField({ label: 'שם', name: 'e-name', ...field(form, 'name') })}
  ${textField({
    label: 'טלפון (סיסמה)',
    name: 'e-phone',
    placeholder: '050-0000000 או סיסמה חופשית',
    hint: maySetPasswords ? 'המספר הופך לסיסמה רק ב-🔑 הגדר סיסמה' : 'נכנסים לאפליקציה עם קישור למייל',
    ...field(form, 'phone'),
  })}
  ${textField({
    label: email,
    name: 'e-email',
    type: 'email',
    hint: '⚠ שינוי משפיע על התחברות',
    ...field(form, 'email'),
  })}`

const plans = Object.keys(PLAN_MONTHS).map((plan) => [plan, plan] as const)

const MANUAL = '— ידני —'

interface Period {
  /** The coach's price list: the price of the whole package by plan type. */
  prices: Readonly<Record<string, number>>
  /** Whether a manual plan, whose end date is set by hand, can be chosen. */
  offersManual?: boolean
}

export function periodFields(form: ProfileForm, { prices, offersManual }: Period): TemplateResult {
  const { typed, mistakes } = form
  const listPrice = listPricePerMonth(typed.plan_type, prices)
  return html`
    ${dateField({
      label: 'תחילת מנוי',
      yearless: 'last unless soon',
      name: 'e-start',
      value: typed.coaching_start,
      error: mistakes.coaching_start,
      change: (start) => {
        changePeriod(form, { coaching_start: start })
        // On a phone, the save bar would cover what that means.
        if (matchMedia('(max-width: 768px)').matches)
          void showOpened(() => document.querySelector('.start-meaning'))
      },
    })}
    ${selectField({
      label: 'סוג מנוי',
      name: 'e-plan',
      value: typed.plan_type,
      choices: offersManual ? [[null, MANUAL] as const, ...plans] : plans,
      unknown: typed.plan_type || MANUAL,
      change: (plan) => changePeriod(form, { plan_type: plan }),
    })}
    ${dateField({
      label: 'סיום מנוי (אוטומטי)',
      yearless: 'next unless recent',
      name: 'e-end',
      value: typed.coaching_end,
      change: (end) => changeEnd(form, end),
      error: mistakes.coaching_end,
      hint: form.renews(typed) ? 'יתחדש אוטומטית' : 'לא יתחדש אוטומטית',
    })}
    ${moneyField({
      label: 'מחיר לחודש (₪)',
      name: 'e-price',
      whole: true,
      placeholder: listPrice === null ? 'לפי המחירון' : `${Math.round(listPrice)} — מחירון`,
      ...field(form, 'subscription_price'),
    })}`
}

/**
 * Says what another start means, and tells if the dates aren't those of a running period. Render it below the price field's hint, not
 * between the two.
 */
export function periodNotes(form: ProfileForm): unknown {
  const { typed } = form
  const { coaching_start: start, coaching_end: end, plan_type: plan } = typed
  return html`
    ${startMeaning(form)}
    ${
      hasPeriod(typed)
        ? nothing
        : html`<p class="tone warn">📅 התאריכים האלה מלפני המעבר למאמן הנוכחי. תקופת הליווי תתחיל אחרי שתבחר תחילה וסוג מנוי ותשמור.</p>`
    }
    ${periodOver({ start, end, plan }, (running) => takeRunning(form, running.start))}`
}

export const autoRenewField = (form: ProfileForm): TemplateResult =>
  checkField({
    label: 'חידוש אוטומטי',
    name: 'e-autorenew',
    hint: 'בסיום התקופה המנוי מתארך והסכום נכנס לחוב',
    value: form.typed.auto_renew,
    change: (isOn) => changeRenewal(form, isOn),
  })

export const renewButton = (form: ProfileForm): TemplateResult => html`
  <button type="button" class="button" @click=${keepUnderThumb(() => renewFromToday(form))}>
    🔄 חדש מהיום — מנוי חדש לפי הסוג (אחרי תשלום חידוש)
  </button>`

const goals = [
  [null, '— לא הוגדר —'],
  ['mass', '💪 מסה'],
  ['cut', '🔥 חיטוב'],
  ['recomp', '⚖️ ריקומפוזיציה'],
  ['peak_week', '🏆 פייק וויק'],
  ['powerlifting', '🏋️ פאוורליפטינג'],
] as const

/** Returns the label of a goal, or undefined if there is no goal. */
export const goalName = (goal: string | null): string | undefined =>
  goals.find(([value]) => value && value === goal)?.[1]

export const goalField = (form: ProfileForm): TemplateResult =>
  selectField({ label: 'מצב נוכחי / מטרה', name: 'e-goal', choices: goals, ...choice(form, 'goal') })

export const macroFields = (form: ProfileForm): TemplateResult => html`
  <div class="grid macros">
    ${numberField({ label: 'קלוריות', name: 'e-cal', whole: true, placeholder: '2000', ...field(form, 'target_calories') })}
    ${numberField({ label: 'חלבון (g)', name: 'e-prot', whole: true, placeholder: '150', ...field(form, 'target_protein') })}
    ${numberField({ label: 'פחמימה (g)', name: 'e-carb', whole: true, placeholder: '250', ...field(form, 'target_carbs') })}
    ${numberField({ label: 'שומן (g)', name: 'e-fat', whole: true, placeholder: '60', ...field(form, 'target_fat') })}
  </div>`

export const bodyFields = (form: ProfileForm, weight = 'משקל נוכחי (ק״ג)'): TemplateResult => html`
  <div class="grid">
    ${numberField({ label: 'יעד שתייה יומי (ליטרים)', name: 'e-water', placeholder: '2.5', ...field(form, 'target_water') })}
    ${numberField({ label: weight, name: 'e-weight', placeholder: '—', ...field(form, 'current_weight') })}
  </div>`
