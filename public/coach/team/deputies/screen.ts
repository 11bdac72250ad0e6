/** The sheet where a senior coach adds, pauses and removes deputies. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isAddress, storedAddress } from '../../../../domain/address.ts'
import { emptySaved } from '../../../../domain/draft.ts'
import { counted } from '../../../../domain/numbers.ts'
import { isTooShort } from '../../../../domain/password.ts'
import { sb } from '../../../backend.ts'
import { isThereAlready } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { adminCall } from '../../../session/session.ts'
import { TELL_THEM } from '../../../shared/profile/sign-in-help.ts'
import { askText } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { bindInput, textField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { status } from '../../../ui/loading.ts'
import { menuButton } from '../../../ui/menu.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { loadDeputyState, teamView } from '../../deputies.ts'
import { accepted, requireEdit } from '../../edit-rights.ts'
import { type Deputy, panel, team } from '../../state.ts'
import { openApprovals } from '../proposals/approvals.ts'
import { openDeputyClients } from './picker.ts'
import { removeDeputy } from './remove.ts'
import './deputies.css'

/**
 * State of the form for a new deputy, made afresh at each opening of the sheet and handed to every
 * redraw of it. The text fields are bound to `email` and `note`; addDeputy reads both, and puts
 * the reason for a failure in `mistake`, which the form shows above its button.
 */
interface NewDeputy {
  email: string
  note: string
  /** Why the last attempt failed. */
  mistake: string | null
}

/**
 * Opens the sheet before the load finishes, so the coach first sees what `panel` already holds.
 * The callback that closes the sheet reads `sheet` when it is called, not while openSheet is still
 * running and the constant has no value yet.
 */
export async function openDeputies(): Promise<void> {
  if (!requireEdit()) return
  const draft: NewDeputy = { email: '', note: '', mistake: null }
  const sheet: Dialog = openSheet(
    {
      title: '👥 סגנים',
      note: html`סגן רואה רק את המתאמנים שתנגיש לו (👤) ויכול להציע בהם שינויים.<br>שום שינוי לא נכנס לתוקף עד שתאשר אותו.`,
      layout: 'side',
    },
    () => teamView(() => view(draft, () => sheet.close())),
  )
  await loadDeputyState()
}

/**
 * Reads `panel` again at each draw instead of keeping its lists, so a draw after loadDeputyState
 * shows the new state. The fold for a new deputy starts open when there are no deputies yet, as
 * adding one is then the next step.
 */
const view = (draft: NewDeputy, close: () => unknown): unknown => {
  const { pendingForMe, myDeputies } = panel
  return html`
    <button class="item deputy-proposals" @click=${openApprovals}>
      <span class="grow">📝 שינויים שהסגן הציע</span>
      <span class=${`chip ${pendingForMe.length ? 'accent' : ''}`}>${pendingForMe.length ? counted(pendingForMe.length, 'אחד ממתין', 'ממתינים') : 'אין ממתינים'}</span>
    </button>
    ${
      myDeputies.length
        ? html`<ul class="list deputies">${myDeputies.map((deputy) => row(deputy, close))}</ul>`
        : html`<p class="quiet">עדיין לא הוגדרו סגנים.</p>`
    }
    ${fold({ id: 'new-deputy', icon: '➕', title: 'סגן חדש', startsOpen: !myDeputies.length, body: () => form(draft) })}`
}

function row(deputy: Deputy, close: () => unknown): TemplateResult {
  const { deputy_email, note, active, agreed_at } = deputy
  // Consent outranks the switch: without `agreed_at` the deputy is shown as waiting, even if
  // `active` is true. With `agreed_at` set, `active` false reads as paused.
  const state = agreed_at ? (active ? 'פעיל' : 'מושהה') : 'ממתין לאישורו'
  return html`
    <li class=${`item ${active ? '' : 'paused'}`}>
      <span class="text">
        <b><bdi dir="ltr">${deputy_email}</bdi></b>
        <small>${note ? html`<bdi>${note}</bdi> · ` : nothing}<span class=${agreed_at && active ? 'tone good' : 'quiet'}>${state}</span></small>
      </span>
      <button
        class="button small" title="בחר אילו מתאמנים הוא מלווה" aria-label=${`בחר אילו מתאמנים ${deputy_email} מלווה`}
        @click=${() => openDeputyClients(deputy, close)}
      >👤 ${countAssigned(deputy_email)}</button>
      ${menuButton(`פעולות: ${deputy_email}`, () => [
        // Before the deputy has agreed, and while they are paused, the senior coach has no rights over their account.
        ...(agreed_at && active
          ? [{ icon: '🔑', label: 'קבע סיסמה', run: () => void setDeputyPassword(deputy) }]
          : []),
        active
          ? { icon: '⏸', label: 'השהה', run: () => void toggleDeputy(deputy) }
          : { icon: '▶', label: 'הפעל', run: () => void toggleDeputy(deputy) },
        { icon: '🗑', label: 'הסר', danger: true, run: () => void removeDeputy(deputy) },
      ])}
    </li>`
}

/**
 * The map's values are lists of deputies' addresses, and this counts the lists that hold this one.
 * With the lists [a, b], [b] and [c], the count for b is 2. It is 0 while there is no team state.
 */
const countAssigned = (deputy: string): number =>
  [...(team.of(panel)?.clientDeputyMap.values() ?? [])].filter((deputies) => deputies.includes(deputy)).length

/**
 * `novalidate` turns off the browser's own check of the email field, so a submit reaches
 * addDeputy, which checks the address and explains a mistake in the form.
 */
function form(draft: NewDeputy): TemplateResult {
  return html`
    <form class="stack" novalidate @submit=${press(() => addDeputy(draft))}>
      ${textField({ label: 'מייל הסגן', type: 'email', placeholder: 'deputy@example.com', ...bindInput(draft, 'email') })}
      ${textField({ label: 'הערה', placeholder: 'לא חובה', maxLength: 200, ...bindInput(draft, 'note') })}
      ${draft.mistake ? status(draft.mistake, 'err') : nothing}
      <button class="button main">+ הוסף סגן</button>
    </form>`
}

/**
 * Checks the address, stores the deputy, empties the form and reloads, in that order. A failure
 * returns before the form is emptied, so what the coach typed stays there for another try.
 */
async function addDeputy(draft: NewDeputy): Promise<void> {
  const fail = (mistake: string) => update(draft, { mistake })
  // The fields can change while the request runs. The copy keeps what was sent, and emptySaved
  // gets it beside the live draft.
  const sent = { ...draft }
  // The stored form of the address is used from here on: for the comparison with the coach's own,
  // for the insert, and for finding the new row in isAsked.
  const email = storedAddress(sent.email)
  if (!isAddress(email)) return fail('כתובת מייל לא תקינה')
  if (email === panel.coachEmail) return fail('אי אפשר להגדיר את עצמך כסגן')
  // A note of spaces alone trims to an empty text and is stored as null, so the row shows no note
  // for it.
  const row = { senior_email: panel.coachEmail, deputy_email: email, note: draft.note.trim() || null }
  const { error } = await once([
    sb.from('coach_deputies').insert(row),
    sb.rpc('activate_deputy_coach', { p_email: email }),
  ])
  if (error) return fail(isThereAlready(error) ? 'הסגן כבר מוגדר' : `שגיאה: ${error.message}`)
  emptySaved(draft, sent, { email: '', note: '' })
  draft.mistake = null
  // Must finish before isAsked, which looks for the new deputy in `panel.myDeputies`. With the old
  // list it would find no row, and the coach would get the wrong message.
  await loadDeputyState()
  if (isAsked(email)) toast('הסגן נוסף ✓ — הוא צריך לאשר בפאנל המאמן שלו')
  else toast(`הסגן נוסף ✓ — ${TELL_THEM}`, 'ok', { seconds: 6 })
}

/** Whether the deputy still has to agree. Only people who already had an account are asked. */
const isAsked = (email: string): boolean =>
  panel.myDeputies.some(({ deputy_email, agreed_at }) => deputy_email === email && !agreed_at)

async function setDeputyPassword({ deputy_email: email }: Deputy): Promise<void> {
  const question = `סיסמה חדשה עבור ${email}\nלפחות 6 תווים. אותיות, מספרים או שילוב.`
  const password = await askText(question, { rows: 1 })
  // Null means that the question was closed, which ends this without a message. An empty answer
  // isn't null, so it goes on to the length check.
  if (password === null) return
  if (isTooShort(password)) return toast('הסיסמה חייבת להיות באורך 6 תווים לפחות', 'err')
  const { error } = await adminCall({ action: 'set_password', email, password })
  if (error) toast(`שגיאה: ${error}`, 'err')
  else toast(`הסיסמה נקבעה ✓ מסור אותה ל-${email}`)
}

/**
 * Writes the opposite of the `active` that the pressed row was drawn with, not of the value now
 * stored. Two presses on the same drawn row therefore both write the same value. The reload runs
 * after a refused change too, so the list is read again either way.
 */
async function toggleDeputy({ id, active }: Deputy): Promise<void> {
  const change = sb.from('coach_deputies').update({ active: !active }).eq('id', id)
  accepted(await change.returning('id'))
  await loadDeputyState()
}
