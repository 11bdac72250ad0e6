/** Adds a trainee to the coach's list, and credits the trainee who referred them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import { currentDay } from '../../../../domain/calendar.ts'
import { CLIENT_TYPES, hasPeriod } from '../../../../domain/coaching-period.ts'
import { PLAN_MONTHS } from '../../../../domain/prices.ts'
import { isOpenRequest } from '../../../../domain/self-serve.ts'
import { sb } from '../../../backend.ts'
import { whenOnline } from '../../../device/connection.ts'
import { isThereAlready } from '../../../rows/answers.ts'
import { isTemporary, isUnanswered } from '../../../rows/once.ts'
import { untilAnswered } from '../../../rows/until-answered.ts'
import { settings } from '../../../settings.ts'
import {
  asStored,
  failureInHebrew,
  fillIn,
  mistakeIn,
  type NewTrainee,
} from '../../../shared/profile/new-trainee.ts'
import { signInHelp, TELL_THEM } from '../../../shared/profile/sign-in-help.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed } from '../../../ui/draw.ts'
import { dateField, selectField, textField } from '../../../ui/field.ts'
import { status } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { ownTrainees, panel, traineeOf } from '../../state.ts'
import { loadClients } from '../../trainees.ts'
import './add-trainee.css'

const plans = Object.keys(PLAN_MONTHS)

/** The form's values. Type, plan and gender keep the coach's last choice for the next trainee. */
const form: Required<NewTrainee> = {
  name: '',
  email: '',
  start: '',
  end: '',
  plan: plans[0]!,
  gender: 'male',
  code: '',
  type: 'coaching',
}
let error: string | null = null
let isAdding = false
let sheet: Dialog | undefined
/** Opens a trainee's card. The list passes it in, because importing the list here would be circular. */
let openTrainee: (email: string) => unknown

export function openAddModal(open: typeof openTrainee): void {
  openTrainee = open
  fillIn(form, { name: '', email: '', start: currentDay(), end: '', code: '' })
  error = null
  sheet = openSheet({ title: 'הוסף מתאמן חדש', mayClose }, view)
}

const closeAddModal = () => sheet?.close()

/** Asks before closing a filled form, because a press beside the sheet closes it too. */
async function mayClose(): Promise<boolean> {
  if (isAdding) return false
  if (!form.name && !form.email) return true
  return ask('לסגור בלי להוסיף?\nמה שמילאת לא יישמר.', {
    yes: 'סגור',
    no: 'המשך למלא',
    danger: true,
  })
}

const view = (): TemplateResult => html`
  <form class="stack add-trainee" novalidate @submit=${press(addClient)}>
    ${textField({ label: 'שם מלא', value: form.name, autofocus: true, input: (name) => fill({ name }) })}
    ${textField({
      label: 'אימייל',
      type: 'email',
      placeholder: 'dana@example.com',
      hint: signInHelp,
      value: form.email,
      input: (email) => fill({ email }),
    })}
    ${
      panel.isStudioOwner
        ? selectField({
            label: 'סוג לקוח',
            value: form.type,
            choices: CLIENT_TYPES,
            change: (type) => fill({ type }),
          })
        : nothing
    }
    ${hasPeriod({ client_type: form.type }) ? period() : nothing}
    ${choice({
      label: 'מין',
      chosen: form.gender,
      choices: [
        ['male', '♂ גבר'],
        ['female', '♀ אישה'],
      ],
      choose: (gender) => fill({ gender }),
    })}
    ${textField({
      label: '🎁 קוד חבר שהזמין (אופציונלי)',
      name: 'code',
      placeholder: 'קוד הפניה',
      value: form.code,
      input: (code) => fill({ code }),
    })}
    <footer class="stack">
      ${error ? status(error, 'err') : nothing}
      <div class="buttons">
        <button type="button" class="button" ?disabled=${isAdding} @click=${closeAddModal}>ביטול</button>
        <button class="button main">${isAdding ? 'מוסיף...' : 'הוסף מתאמן'}</button>
      </div>
    </footer>
  </form>`

const period = (): TemplateResult => html`
  ${selectField({
    label: 'סוג מנוי',
    value: form.plan,
    choices: plans.map((plan) => [plan, plan] as const),
    change: (plan) => fill({ plan }),
  })}
  <div class="period">
    ${dateField({ label: 'תחילת מנוי', value: form.start, change: (start) => fill({ start }) })}
    ${dateField({ label: 'סיום מנוי (אוטומטי)', value: form.end, change: (end) => fill({ end }) })}
  </div>`

function fill(typed: Partial<NewTrainee>): void {
  fillIn(form, typed)
  changed()
}

async function addClient(): Promise<void> {
  if (panel.seniorCoaches.length && ownTrainees.of(panel)?.length === 0)
    return toast('במצב סגן אי אפשר להוסיף מתאמנים — פנה למאמן הבכיר', 'err')
  if (!requireEdit()) return
  const trainee = asStored(form)
  const { name, email } = trainee
  tell(mistakeIn(trainee))
  if (error) return

  isAdding = true
  tell(null)
  const refused = await insert(trainee)
  const referral = refused ? '' : await creditReferrer(trainee)
  isAdding = false
  tell(refused)
  if (refused) return

  await closeAddModal()
  await loadClients()
  const isListed = !!traineeOf(email)
  if (!isListed && !panel.clientsLoadError)
    return toast(`${name} נשמר אך אינו מופיע ברשימה — רענן את הדף`, 'err')
  const action = {
    label: 'פתח כרטיס',
    run: () => openTrainee(email),
    stillApplies: () => panel.activeEmail !== email,
  }
  toast(`${name} נוסף בהצלחה ✓${referral && ` · ${referral}`} · ${TELL_THEM}`, 'ok', {
    seconds: 12,
    ...(isListed && { action }),
  })
}

function tell(what: string | null): void {
  error = what
  changed()
}

/** The email of the last trainee whose save got no answer. They may have been stored all the same. */
let unsure = ''

/** Stores the trainee. Returns an error message, or null on success. */
async function insert(trainee: NewTrainee): Promise<string | null> {
  const { name, email, type } = trainee
  const { data: row, error: lookupError } = await sb
    .from('clients')
    .select('name,coach_email,client_type,freelancer_status,freelancer_since')
    .eq('email', email)
    .maybeOne()
  if (lookupError) return failureInHebrew(lookupError)
  // The platform's owner may coach somebody who has applied for the self-serve track. That ends their application.
  const known = row && !isOpenRequest(row, settings.adminEmail) ? row : null
  // The answer to the first attempt got lost, but the trainee was stored.
  if (known && unsure === email && known.name === name) return null
  if (known) return `${known.name || email} כבר קיים ברשימת המתאמנים.`
  const { data, error } = await sb
    .from('clients')
    .insert({
      email,
      name,
      coaching_start: trainee.start,
      coaching_end: trainee.end,
      plan_type: trainee.plan,
      gender: trainee.gender,
      coach_email: panel.coachEmail,
      referred_by_code: trainee.code || null,
      ...(type !== 'coaching' && { client_type: type, studio_owner_email: panel.coachEmail }),
    })
    .returning('email')
  unsure = error && isTemporary(error) ? email : ''
  if (error) return failureInHebrew(error)
  return data.length ? null : 'המתאמן לא נשמר. נסה שוב, ואם זה חוזר — התנתק והתחבר מחדש.'
}

/**
 * Credits the trainee who referred the new one, and returns what to tell the coach about it. Without an answer it tries
 * again when the connection is back, and shows the result in a toast.
 */
async function creditReferrer(trainee: NewTrainee): Promise<string> {
  const answer = await storeReferral(trainee)
  if (!isUnanswered(answer)) return resultOf(answer)
  whenOnline(async () => {
    const referral = resultOf(await untilAnswered(() => storeReferral(trainee)))
    if (referral) toast(`${trainee.name} · ${referral}`, 'info', { seconds: 6 })
  })
  return 'ההפניה תיבדק כשהחיבור יחזור'
}

const resultOf = ({ data: isStored, error }: Answer<boolean>): string =>
  error ? `ההפניה לא נרשמה: ${error.message}` : isStored ? 'הפניה נרשמה 🎁' : ''

/** Returns false if no other trainee has the code, or if the new one has been referred before. */
async function storeReferral({ name, email, code }: NewTrainee): Promise<Answer<boolean>> {
  const none = { data: false, error: null }
  if (!code) return none
  const { data: referrer, error: lookupError } = await sb
    .from('clients')
    .select('email')
    .eq('coach_email', panel.coachEmail)
    .eq('referral_code', code)
    .maybeOne()
  if (lookupError) return { data: null, error: lookupError }
  if (!referrer || referrer.email === email) return none
  const { error } = await sb.from('referrals').insert({
    coach_email: panel.coachEmail,
    referrer_email: referrer.email,
    referee_email: email,
    referee_name: name,
    status: 'pending',
  })
  if (isThereAlready(error)) return none
  return error ? { data: null, error } : { data: true, error: null }
}
