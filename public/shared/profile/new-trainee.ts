/** The form for adding a trainee: its values, their validation, and messages for database errors. */
import { html } from 'lit-html'
import type { Failure } from '../../../backend/client/client.ts'
import { isAddress, storedAddress } from '../../../domain/address.ts'
import { planEnd } from '../../../domain/prices.ts'
import { date } from '../../ui/dates.ts'
import { periodOver } from './period-over.ts'

export interface NewTrainee {
  name: string
  email: string
  start: string
  end: string
  plan: string
  /** The first day of coaching, if the dates are those of a later period. */
  since?: string
  /** Only coaches fill in this field and the next. */
  gender?: string
  /** Referral code of the trainee who recommended the coach. May be empty. */
  code?: string
  /** One of `CLIENT_TYPES`. Only studio owners choose it. */
  type?: string
}

/** Puts changed values into the form. Unless it is one of them, the end of the coaching follows from its start and the plan. */
export function fillIn(form: NewTrainee, changed: Partial<NewTrainee>): void {
  // Another plan has other periods, so they count from the first day again.
  const start = 'plan' in changed && form.since ? { start: form.since } : {}
  if ('start' in changed || 'start' in start) form.since = undefined
  Object.assign(form, start, changed)
  if (!changed.end && ('start' in changed || 'plan' in changed))
    form.end = planEnd(form.start, form.plan) ?? form.end
}

/** Tells if the dates are those of a past period, and offers the one that runs today. The first day of coaching is kept. */
export function periodNote(form: NewTrainee, fill: (changed: Partial<NewTrainee>) => void): unknown {
  const { since, start } = form // as shown: a double click takes the offer twice
  return since
    ? html`<p class="quiet" role="status">ההתחלה המקורית נשמרת: ${date(since)}</p>`
    : periodOver(form, (running) => fill({ ...running, since: start }))
}

/** Normalises the values for storage: addresses in lower case, codes in upper case. */
export const asStored = (typed: NewTrainee): NewTrainee => ({
  ...typed,
  name: typed.name.trim(),
  email: storedAddress(typed.email),
  code: typed.code?.trim().toUpperCase(),
})

export function mistakeIn({ name, email, start, end }: NewTrainee): string | null {
  if (!name || !email || !start || !end) return 'יש למלא את כל השדות'
  if (!isAddress(email)) return 'כתובת המייל אינה תקינה'
  return end < start ? 'תאריך סיום המנוי מוקדם מתאריך ההתחלה' : null
}

/** Messages for a coach. The platform's owner gets different ones. */
const AS_COACH = {
  isKnown:
    'המייל הזה כבר רשום במערכת (ייתכן אצל מאמן אחר). כדי שהמתאמן יעבור אליך, המאמן הקודם מסיר אותו מהרשימה, או שמנהל המערכת מעביר אותו.',
  mayNot: 'אין הרשאה להוסיף מתאמן. אם שינית לאחרונה את מייל הכניסה — התנתק והתחבר מחדש.',
}

/** Turns a database error into a message that helps the user to add the trainee. */
export function failureInHebrew({ code, message, status }: Failure, { isKnown, mayNot } = AS_COACH): string {
  const says = (...texts: string[]) => texts.some((text) => message.toLowerCase().includes(text))
  if (code === '23505' || says('duplicate key')) return isKnown
  if (code === '42501' || says('row-level security', 'permission denied')) return mayNot
  if (code === '23514') return 'אחד הערכים שנבחרו אינו נתמך במערכת.'
  if (code === '23503') return 'המאמן המשויך לא נמצא במערכת.'
  if (!status || says('failed to fetch', 'networkerror'))
    return 'אין חיבור לשרת. בדוק את החיבור לאינטרנט ונסה שוב.'
  return `שגיאה בשמירה: ${message}`
}
