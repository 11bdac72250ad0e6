/** Adds a trainee to the coach's list. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { CLIENT_TYPES, paysByPeriod } from '../../../../domain/coaching-period.ts'
import { GENDERS } from '../../../../domain/genders.ts'
import { PLAN_MONTHS } from '../../../../domain/prices.ts'
import { sb } from '../../../backend.ts'
import { isThereAlready } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import {
  asStored,
  failureInHebrew,
  fillIn,
  mistakeIn,
  type NewTrainee,
  periodNote,
} from '../../../shared/profile/new-trainee.ts'
import { signInHelp, TELL_THEM } from '../../../shared/profile/sign-in-help.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed } from '../../../ui/draw.ts'
import { bindChange, bindInput, dateField, selectField, textField } from '../../../ui/field.ts'
import { status } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { isOnlyDeputy, panel, traineeOf } from '../../state.ts'
import { loadClients } from '../../trainees.ts'
import './add-trainee.css'

/**
 * Shows a sheet with a form for one new trainee and stores the result as a row of `clients`. The
 * typed values, the error and the adding flag belong to the module, not to the sheet, so a change
 * shows only after a call of `changed`, which `fill` and `tell` make themselves. Submitting runs
 * `addClient`: it checks the rights and the values, inserts the row, closes the sheet, reloads the
 * trainees and reports the outcome in a toast.
 */
const plans = Object.keys(PLAN_MONTHS)

/** The form's values. Type, plan and gender keep the coach's last choice for the next trainee. */
const form: Required<Omit<NewTrainee, 'since'>> & NewTrainee = {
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
/**
 * True only while the row is being inserted. It keeps the sheet open, disables the cancel button
 * and changes the label of the submit button.
 */
let isAdding = false
let sheet: Dialog | undefined
/** Opens a trainee's card. The list passes it in, because importing the list here would be circular. */
let openTrainee: (email: string) => unknown

export function openAddModal(open: typeof openTrainee): void {
  openTrainee = open
  // Clears what belongs to one person. Type, plan and gender are left out on purpose, so they
  // carry over.
  fillIn(form, { name: '', email: '', start: currentDay(), end: '', code: '' })
  error = null
  sheet = openSheet({ title: 'הוסף מתאמן חדש', mayClose }, view)
  changed() // ends the message about the last one
}

const closeAddModal = () => sheet?.close()

/** Asks before closing a filled form, because a press beside the sheet closes it too. */
async function mayClose(): Promise<boolean> {
  // The result of the insertion is still to come, and an error would need the sheet to be shown.
  if (isAdding) return false
  // Only name and email show that something was typed: the start date is preset, and type, plan
  // and gender may come from the last trainee.
  if (!form.name && !form.email) return true
  return ask('לסגור בלי להוסיף?\nמה שמילאת לא יישמר.', {
    yes: 'סגור',
    no: 'המשך למלא',
    danger: true,
  })
}

const view = (): TemplateResult => html`
  <form class="stack add-trainee" novalidate @submit=${press(addClient)}>
    ${textField({ label: 'שם מלא', autofocus: true, ...bindInput(form, 'name', fill) })}
    ${textField({
      label: 'אימייל',
      type: 'email',
      placeholder: 'dana@example.com',
      hint: signInHelp,
      ...bindInput(form, 'email', fill),
    })}
    ${
      panel.isStudioOwner
        ? selectField({ label: 'סוג לקוח', choices: CLIENT_TYPES, ...bindChange(form, 'type', fill) })
        : nothing
    }
    ${paysByPeriod({ client_type: form.type }) ? period() : nothing}
    ${choice({
      label: 'מין',
      chosen: form.gender,
      choices: GENDERS,
      choose: (gender) => fill({ gender }),
    })}
    ${textField({
      label: '🎁 קוד חבר שהזמין (אופציונלי)',
      name: 'code',
      placeholder: 'קוד הפניה',
      ...bindInput(form, 'code', fill),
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
    choices: plans.map((plan) => [plan, plan] as const),
    ...bindChange(form, 'plan', fill),
  })}
  <div class="grid" style="--min: 9.375rem">
    ${dateField({ label: 'תחילת מנוי', yearless: 'last unless soon', ...bindChange(form, 'start', fill) })}
    ${dateField({ label: 'סיום מנוי (אוטומטי)', yearless: 'next unless recent', ...bindChange(form, 'end', fill) })}
  </div>
  ${periodNote(form, fill)}`

/**
 * Takes just the fields that changed, such as `{ gender }`, and updates the one `form` object to
 * which the fields are bound.
 */
function fill(typed: Partial<NewTrainee>): void {
  fillIn(form, typed)
  changed()
}

async function addClient(): Promise<void> {
  // Comes before the general check of rights, so that a deputy is told whom to turn to.
  if (isOnlyDeputy()) return toast('במצב סגן אי אפשר להוסיף מתאמנים — פנה למאמן הבכיר', 'err')
  if (!requireEdit()) return
  // Validation, insertion and the messages below all use this version, so the email that was
  // checked is the one that is stored.
  const trainee = asStored(form)
  const { name, email } = trainee
  // Puts the mistake into `error`, which the next line tests. Null also clears the message of an
  // earlier attempt.
  tell(mistakeIn(trainee))
  if (error) return

  isAdding = true
  tell(null)
  const refused = await insert(trainee)
  // Reset before `tell`, whose redraw then shows the buttons as usable again, with the error if
  // there is one.
  isAdding = false
  tell(refused)
  if (refused) return

  await closeAddModal()
  // The two requests don't depend on each other. Both follow the insertion, and the list must be
  // back before `traineeOf` can find the new trainee.
  const [isReferred] = await Promise.all([hasReferral(trainee), loadClients()])
  const isListed = !!traineeOf(email)
  // The row was stored, so this is no failed insertion. If the list itself didn't load, absence
  // proves nothing: the success message appears, only without the button that opens the card.
  if (!isListed && !panel.clientsLoadError)
    return toast(`${name} נשמר אך אינו מופיע ברשימה — רענן את הדף`, 'err')
  const action = {
    label: 'פתח כרטיס',
    run: () => openTrainee(email),
    // It would cover the form for the next trainee, which says the same about signing in.
    stillApplies: () => !sheet?.isOpen && panel.activeEmail !== email,
  }
  toast(`${name} נוסף בהצלחה ✓${isReferred ? ' · הפניה נרשמה 🎁' : ''} · ${TELL_THEM}`, 'ok', {
    seconds: 12,
    ...(isListed && { action }),
  })
}

function tell(what: string | null): void {
  error = what
  changed()
}

/** Stores the trainee. Returns an error message, or null on success. */
async function insert(trainee: NewTrainee): Promise<string | null> {
  const { name, email, type } = trainee
  const row = {
    email,
    name,
    coaching_start: trainee.start,
    coaching_end: trainee.end,
    plan_type: trainee.plan,
    ...(trainee.since && { coached_since: trainee.since }),
    gender: trainee.gender,
    coach_email: panel.coachEmail,
    referred_by_code: trainee.code || null, // the database credits the trainee who has this code
    ...(type !== 'coaching' && { client_type: type, studio_owner_email: panel.coachEmail }),
  }
  const { error } = await once(sb.from('clients').insert(row))
  if (!error) return null
  // For an email that is already stored, the coach is told the name kept under it, or the email if
  // the name is empty. Where the lookup finds no row, the general failure text is used.
  if (!isThereAlready(error)) return failureInHebrew(error)
  const { data: known } = await sb.from('clients').select('name').eq('email', email).maybeOne()
  return known ? `${known.name || email} כבר קיים ברשימת המתאמנים.` : failureInHebrew(error)
}

/**
 * Without a code nothing is queried. With one, only a stored referral row counts, so a code that
 * led to no referral isn't announced as a success.
 */
const hasReferral = async ({ email, code }: NewTrainee): Promise<boolean> =>
  !!code && !!(await sb.from('referrals').select('id').eq('referee_email', email).maybeOne()).data
