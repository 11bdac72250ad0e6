/** The form for the trainee's own profile. Plans and menus are built from these values. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isWeight } from '../../../../domain/body.ts'
import { GENDERS } from '../../../../domain/genders.ts'
import { isTooShort } from '../../../../domain/password.ts'
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { editing } from '../../../rows/editing.ts'
import { storeRow } from '../../../rows/latest.ts'
import { mayStoreTarget } from '../../../shared/profile/target-question.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { numberField, selectField, textField } from '../../../ui/field.ts'
import { status } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { openHealthDeclaration } from '../../body/declaration/sign.ts'
import { declaration, isUnsigned } from '../../body/declaration/signed.ts'
import { isSelfServe } from '../../coach.ts'
import { app, changeOwnTrainee, type Trainee } from '../../state.ts'
import { ACT_LEVELS, asStored, ENHANCE, goalsFor } from './fields.ts'
import './profile.css'

/** One opening of the form. */
interface Form {
  /**
   * Kept apart from the draft, because it goes to the sign-in service and not into the trainee's
   * row.
   */
  password: string
  /**
   * The arguments for status(). An empty first one hides the message.
   */
  status: Parameters<typeof status>
  sheet?: Dialog
}

export function openProfile(): void {
  // The form needs a loaded row: the view and own.change both take it for granted.
  if (!app.clientData) return
  const form: Form = { password: '', status: [''] }
  form.sheet = openSheet(
    {
      title: 'הפרטים שלי',
      note: 'ככל שהפרטים מדויקים יותר, התוכנית והתפריט שייבנו לך יהיו מדויקים יותר.',
      // Closes at once if nothing is unsaved, and otherwise leaves the decision to the person's
      // answer.
      mayClose: () =>
        !isUnsaved(form) || ask('לצאת בלי לשמור את הפרטים?', { yes: 'יציאה', no: 'הישאר', danger: true }),
    },
    () => view(form),
  )
}

/**
 * Connects the editor to the one row in app.clientData. The form only tells openings apart, so
 * both functions ignore it.
 */
const own = {
  of: (_: Form) => app.clientData ?? undefined,
  change: (_: Form, next: (now: Trainee) => Trainee) => changeOwnTrainee(next(app.clientData!)),
}
const profile = editing(own, (row) => row, { asStored })

/**
 * A password of spaces alone doesn't count, just as saveProfile trims it and then sets none.
 */
const isUnsaved = (form: Form): boolean => !!form.password.trim() || profile.isTyped(form)

/** The trainee's columns that hold such a value. */
type Holding<Value> = {
  /**
   * Keeps a column's name if its values fit Value or null, and drops it otherwise. So
   * Holding<number> accepts 'age' but not 'name', and a number field can't be tied to a text
   * column.
   */
  [Column in keyof Trainee]: Trainee[Column] extends Value | null ? Column : never
}[keyof Trainee]

function view(form: Form): TemplateResult {
  // The goals on offer depend on opened, not on typed. Otherwise "peak_week" would vanish from the
  // list as soon as the trainee tried another goal, with no way back.
  const { typed, opened } = profile.draft(form)!
  const type = (change: Partial<Trainee>) => {
    // An earlier message, such as an error about the weight, no longer fits once a value changes.
    form.status = ['']
    profile.type(form, change)
  }
  // Weight and body fat pass false for whole, because they may have decimals, such as 81.5.
  const number = (field: Holding<number>, label: string, whole = true) =>
    numberField({ label, whole, min: 0, value: typed[field], input: (value) => type({ [field]: value }) })
  // A null column shows as the empty choice. Picking that choice types '', which asStored turns
  // back into null.
  const choice = (field: Holding<string>, label: string, choices: ReturnType<typeof goalsFor>) =>
    selectField<string>({
      label,
      value: typed[field] ?? '',
      choices: [['', '— לא נבחר —'], ...choices],
      change: (value) => type({ [field]: value }),
    })
  return html`
    <form class="own-profile" novalidate @submit=${press(() => saveProfile(form))}>
      <h3>חשבון</h3>
      ${textField({ label: 'שם מלא', value: typed.name, autocomplete: 'name', input: (name) => type({ name }) })}
      ${textField({ label: 'טלפון', type: 'tel', value: typed.phone, autocomplete: 'tel', input: (phone) => type({ phone }) })}
      <p class="wide"><small class="quiet">אימייל</small><br><bdi dir="ltr">${app.currentEmail}</bdi></p>
      <div class="wide">${textField({
        label: 'סיסמה חדשה (השאר ריק כדי לא לשנות)',
        type: 'password',
        autocomplete: 'new-password',
        value: form.password,
        input: (text) => update(form, { password: text, status: [''] }),
      })}</div>
      <h3>גוף</h3>
      ${isSelfServe() ? html`<div class="wide">${choice('gender', 'מין', GENDERS)}</div>` : nothing}
      ${number('age', 'גיל')} ${number('height', 'גובה (ס״מ)')}
      ${number('current_weight', 'משקל (ק״ג)', false)} ${number('body_fat', 'אחוז שומן (אם ידוע)', false)}
      <h3>אימון</h3>
      ${choice('goal', 'מטרה', goalsFor(opened.goal))}
      ${choice('enhancement_status', 'מצב אימוני', ENHANCE)}
      <div class="wide">${choice('activity_level', 'רמת פעילות', ACT_LEVELS)}</div>
      <h3>תזונה</h3>
      ${number('target_calories', 'קלוריות יעד')} ${number('target_protein', 'חלבון יעד (גרם)')}
      <h3>בריאות</h3>
      <div class="wide">${declarationRow()}</div>
      <footer class="wide">
        ${form.status[0] ? status(...form.status) : nothing}
        <button class="button main tall wide">שמור</button>
      </footer>
    </form>`
}

function declarationRow(): TemplateResult {
  const isMissing = isUnsigned()
  // There may be no signed declaration to take a date from; the text then starts without one.
  const [signed] = declaration.of(app) ?? []
  const last = signed ? `נחתמה ב-${date(signed.signed_at)}. ` : ''
  return html`
    <div class="row">
      <p class="grow">
        📝 הצהרת בריאות<br>
        <small class="quiet">${isMissing ? 'עוד לא נחתמה.' : `${last}משהו השתנה? עדכן וחתום מחדש.`}</small>
      </p>
      <button type="button" class="button" @click=${openHealthDeclaration}>${isMissing ? '✍️ לחתימה' : 'עדכן'}</button>
    </div>`
}

/**
 * Checks first, then stores the password, then the row. Each failure returns early and leaves the
 * sheet open with what was typed. The two writes are separate, so the password can be stored
 * although the row is not.
 */
async function saveProfile(form: Form): Promise<void> {
  const password = form.password.trim()
  // Holds only changed fields, so a stored weight that wasn't touched isn't checked again. A
  // cleared weight is null and passes too.
  const { current_weight: weight, target_calories: calories } = profile.changes(form)
  if (weight && !isWeight(weight)) return update(form, { status: ['משקל לא תקין', 'err'] })
  // Asked before anything is written, so that a refusal leaves both the password and the row as
  // they were.
  if (!(await mayStoreTarget({ calories, last: app.clientData!.target_calories }))) return
  update(form, { status: ['שומר...', 'busy'] })
  if (password) {
    // A password that is too short isn't sent. Otherwise null from setPassword means that it was
    // stored.
    const why = isTooShort(password) ? 'סיסמה קצרה מדי — לפחות 6 תווים' : await setPassword(password)
    if (why) return update(form, { status: [why, 'err'] })
    // Emptied once stored, so that a retry after a failed row doesn't set it again and the sheet
    // can close.
    if (form.password.trim() === password) form.password = '' // the trainee may have typed another one
  }
  // Skipped if only the password was changed.
  if (profile.isTyped(form)) {
    const answer = await profile.save(form, (changes, follows) =>
      storeRow('clients', { email: app.currentEmail }, changes, { follows, newer: changeOwnTrainee }),
    )
    const why = refusal(answer, 'הפרטים לא נמצאו')
    // Tells the trainee that half of the save went through: from now on the new password is the
    // valid one.
    const changedPassword = password ? ' · הסיסמה כבר שונתה' : ''
    if (why !== null) return update(form, { status: [`לא נשמר: ${why}${changedPassword}`, 'err'] })
  }
  update(form, { status: ['נשמר ✓', 'ok'] })
  // Stays open if the trainee has typed something since: that isn't saved yet.
  setTimeout(() => isUnsaved(form) || form.sheet?.close(), 700)
}

async function setPassword(password: string): Promise<string | null> {
  const { error } = await sb.auth.setPassword(password)
  return error && `הסיסמה לא נשמרה: ${error.message}`
}
