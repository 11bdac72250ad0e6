/** The tab for the studio's coaches: creates and removes their accounts, and counts the hours that each teaches. */

import { html, nothing, type TemplateResult } from 'lit-html'
import { emptySaved } from '../../../../domain/draft.ts'
import { counted } from '../../../../domain/numbers.ts'
import { isTooShort } from '../../../../domain/password.ts'
import { hoursTaught, monthSpan } from '../../../../domain/studio/teaching.ts'
import { sb } from '../../../backend.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { studioCoachCall } from '../../../session/session.ts'
import { coachNameOf, loadCoachNames } from '../../../shared/coach-names.ts'
import { ask, askText } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { bindInput, textField } from '../../../ui/field.ts'
import { foldCard } from '../../../ui/fold.ts'
import { listRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { studio, studioCoaches } from '../studio.ts'

/** The hours of the coaches' classes this month, including future ones. */
const work = reading(async (of: typeof studio) => {
  // Takes the emails from the coach list that is already in memory. If that list hasn't loaded,
  // the array is empty and no coach's classes match.
  const emails = studioCoaches.of(of)?.map(({ coach_email }) => coach_email) ?? []
  // The range is half-open: a class that starts exactly at `from` counts, and one that starts
  // exactly at `to` belongs to the next month. No class can count in two months.
  const { from, to } = monthSpan()
  const classes = sb
    .from('studio_slots')
    .select('coach_email,slot_start,slot_end')
    .eq('owner_email', panel.coachEmail)
    .gte('slot_start', from)
    .lt('slot_start', to)
    .neq('status', 'cancelled')
    .in('coach_email', emails)
  // Turns the rows into a lookup by coach email, which `row` reads with `get`. A coach without a
  // class this month has no entry there.
  return mapAnswer(await classes, hoursTaught)
})

/**
 * Loads the list of coaches and then their hours. The order matters, because `work` builds its
 * query from the emails in that list. It also runs after a coach is created or removed, so that
 * both the list and the hours follow the change.
 */
export async function loadCoachesTab(): Promise<void> {
  void loadCoachNames() // there may be a new one
  await studioCoaches.load(studio)
  // A studio without coaches, or one whose list failed to load, needs no query for hours.
  if (studioCoaches.of(studio)?.length) await work.load(studio)
}

/**
 * Returns a new object on each call, so the values that reset the form are never the object that
 * the fields write to.
 */
const blank = () => ({ name: '', email: '', password: '' })
/**
 * What is typed in the form for a new coach. It lives outside the view, so a redraw doesn't lose
 * it.
 */
const adding = blank()

/**
 * A failure to load the hours adds its message under the list and leaves the list usable. The
 * inner view draws nothing of its own, because the hours appear in the rows. The form starts open
 * only when there are no coaches.
 */
export const coachesView = (): unknown =>
  studioCoaches.view(
    studio,
    'רשימת המאמנים לא נטענה',
    (coaches) => html`
      <section class="card">
        <h2>👥 המאמנים שלי</h2>
        <p class="quiet">אתה יוצר לכל מאמן שם משתמש וסיסמה — הוא נכנס עם הפרטים האלה ומשבץ ליומן.</p>
        ${
          coaches.length
            ? html`<ul class="list">${coaches.map(({ coach_email }) => row(coach_email))}</ul>`
            : empty({ icon: '👥', text: 'אין מאמנים בסטודיו עדיין' })
        }
        ${work.failure(studio) ? work.view(studio, 'השעות לא נטענו', () => nothing) : nothing}
      </section>
      ${foldCard({ id: 'studio-coach', icon: '➕', title: 'מאמן חדש', startsOpen: !coaches.length, body: form })}`,
    5,
  )

function row(email: string): TemplateResult {
  // Undefined until the hours have loaded, and then the note shows a dash. After that, a coach
  // missing from the result has 0 hours, so "unknown" and "none" look different.
  const read = work.of(studio)
  return listRow({
    title: html`<bdi>${coachNameOf(email)}</bdi>`,
    note: html`<bdi dir="ltr">${email}</bdi><br>🕐 ${read ? counted(read.get(email) ?? 0, 'שעה אחת שובצה', 'שעות שובצו') : '— שעות שובצו'} החודש`,
    actions: html`
      <button class="button" @click=${press(() => setStudioCoachPassword(email))}>🔑 סיסמה</button>
      <button class="button bare" @click=${press(() => removeStudioCoach(email))}>הסר</button>`,
  })
}

/**
 * The browser's own validation is off, so the checks in `createStudioCoach` are the ones that tell
 * the coach what is wrong.
 */
function form(): TemplateResult {
  return html`
    <form class="stack" novalidate autocomplete="off" @submit=${press(createStudioCoach)}>
      ${textField({ label: 'שם המאמן', maxLength: 60, ...bindInput(adding, 'name') })}
      ${textField({ label: 'מייל (שם משתמש)', type: 'email', ...bindInput(adding, 'email') })}
      ${textField({ label: 'סיסמה (6+ תווים)', type: 'password', autocomplete: 'new-password', ...bindInput(adding, 'password') })}
      <button class="button">+ צור מאמן</button>
    </form>`
}

const TOO_SHORT = 'סיסמה חייבת 6 תווים לפחות'

/** New coaches whose creation got no answer. Their account may exist, so the next try sets its password instead. */
const unanswered = new Set<string>()

async function createStudioCoach(): Promise<void> {
  if (!requireEdit()) return
  // A copy, because the fields stay bound to `adding` and can change while the call is under way.
  // `emptySaved` later gets this copy along with the form.
  const sent = { ...adding }
  const { password } = sent
  const name = sent.name.trim()
  // The email is also the key in `unanswered`. Without the same trimming and lower case, a second
  // try typed with a capital letter would not be recognised.
  const email = sent.email.trim().toLowerCase()
  if (!name) return toast('הזן שם מאמן', 'err')
  if (!email.includes('@')) return toast('מייל לא תקין', 'err')
  if (isTooShort(password)) return toast(TOO_SHORT, 'err')
  // Example of a lost answer: the first try ends with reason 'network', so the email is
  // remembered. On the second try the creation fails because the account exists, so the password
  // is set instead. If that works, `error` is empty and the code goes on as after a normal
  // creation.
  let { error, reason } = await studioCoachCall({ action: 'create', name, email, password })
  if (reason === 'network') unanswered.add(email)
  else if (error && unanswered.has(email))
    error = (await studioCoachCall({ action: 'set_password', email, password })).error
  // Leaves the form filled in and the email in `unanswered`, so the coach can simply press again.
  if (error) return tellWhy(error)
  // From now on a failed creation with this email is a real refusal, and must not change the
  // password of the existing coach.
  unanswered.delete(email)
  emptySaved(adding, sent, blank())
  await loadCoachesTab()
  toast('המאמן נוצר ✓ — מסור לו את המייל והסיסמה', 'ok', { seconds: 5 })
}

/** Passwords that were typed but not stored, by the coach's email. The dialog offers them again on the next try. */
const typedFor = new Map<string, string>()

async function setStudioCoachPassword(email: string): Promise<void> {
  if (!requireEdit()) return
  const password = await askText(`סיסמה חדשה ל-${email} (6+ תווים):`, {
    type: 'password',
    autocomplete: 'new-password',
    yes: 'שמור',
    value: typedFor.get(email),
  })
  // Forgets the earlier text as soon as the dialog closes, so cancelling or clearing the field
  // also discards it.
  typedFor.delete(email)
  if (!password) return
  // Kept before the length check and the call, so that both ways of failing below leave the text
  // for the next try.
  typedFor.set(email, password)
  if (isTooShort(password)) return toast(TOO_SHORT, 'err')
  const { error } = await studioCoachCall({ action: 'set_password', email, password })
  if (error) return tellWhy(error)
  typedFor.delete(email)
  toast('הסיסמה עודכנה ✓')
}

async function removeStudioCoach(email: string): Promise<void> {
  if (!requireEdit()) return
  const question = `להסיר את ${email} מהסטודיו?\nאי אפשר יהיה להוסיף אותו שוב. השיעורים שלו נשארים על שמו.`
  if (!(await ask(question, { yes: 'הסר', no: 'השאר', danger: true }))) return
  const { error } = await studioCoachCall({ action: 'remove', email })
  if (error) tellWhy(error)
  // Reloads after a failure too, since an error doesn't prove that the coach is still in the list.
  // The message of success waits for the new list.
  await loadCoachesTab()
  if (!error) toast('המאמן הוסר')
}

const tellWhy = (error: string): void => toast(error, 'err', { seconds: 4 })
