/** The window of one class: its trainees, and closed sections for coach, capacity and waiting list. */

import { html, nothing, type TemplateResult } from 'lit-html'
import { hasBegun } from '../../../../domain/studio/attendance.ts'
import { nameAndColor } from '../../../../domain/studio/look.ts'
import { studioWhen } from '../../../../domain/studio/week.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { editing } from '../../../rows/editing.ts'
import { coachNameOf } from '../../../shared/coach-names.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { bindChange, bindInput, numberField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { menuButton } from '../../../ui/menu.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { openWeek, putClass, type Week, week } from '../calendar/week.ts'
import { type Booking, coachOf, colorMark, type StudioClass } from '../classes.ts'
import { howToJoin, studioPersonName } from '../people.ts'
import { coachField } from '../studio.ts'
import { attendeeRow } from './attendee.ts'
import './class.css'
import {
  answerRequest,
  changeClass,
  classOf,
  freshClass,
  newOpened,
  type Opened,
  readClass,
} from './opened.ts'

/**
 * Shows one class in a side sheet and lets the owner change, complete, hide or delete it. Opening
 * creates an `Opened` object that the render functions and actions share, and rendering starts
 * from the calendar's copy until `readClass` brings a fresh one. Each render takes the class from
 * `classOf`, so a stored change shows up without being passed around. This variable points to the
 * class opened last, for `isOpenClass` and for the reload when the page becomes visible again.
 */
let opened: Opened | null = null

export const isOpenClass = (id: number): boolean => opened?.id === id

/** How often the open window renders again, in ms: when the class begins, other actions become possible. */
const TICK = 20_000

/**
 * Opens the window at once with what the calendar knows, while the current class loads behind it.
 * The title, colour and time are worked out here once, whereas the body is rendered again from
 * `here`.
 */
export function openSlotEditor(of: Week, one: StudioClass): void {
  const here = newOpened(of, one)
  const { name, color } = nameAndColor(week.of(of)?.types ?? [], one)
  opened = here
  const sheet = openSheet(
    {
      title: name,
      mark: colorMark(color),
      note: studioWhen(one.slot_start),
      layout: 'side',
      // Asks only if something is unsaved; otherwise the left side is already true and the window
      // closes without a question.
      mayClose: () =>
        !isTyped(here) ||
        ask('לסגור בלי לשמור?\nמה שהקלדת לא יישמר.', { yes: 'סגור', no: 'חזור', danger: true }),
    },
    () => editor(here),
  )
  // Saving the settings, deleting the class and leaving for a trainee's card all close the window
  // through this reference.
  here.window = sheet
  void readClass(here)
  const timer = setInterval(changed, TICK)
  void sheet.closed.then(() => {
    clearInterval(timer)
    // Another class may have been opened before this window finished closing. Clearing without the
    // comparison would then forget the newer one.
    if (opened === here) opened = null
    changed()
    void openWeek()
  })
}

// Bookings can change while the page is hidden, so the open class is read again on return. If that
// moves rows, `readClass` notes the time and attendance presses pause briefly.
document.addEventListener('visibilitychange', () => {
  if (opened && !document.hidden) void readClass(opened)
})

/**
 * Tells whether closing would lose input, in the settings or in a workout field. Typed texts are
 * trimmed first, so "PULL " over a stored "PULL" doesn't count. A field emptied over "PULL" does,
 * because `??` keeps the empty text instead of falling back to the stored one.
 */
function isTyped(of: Opened): boolean {
  const one = classOf(of)
  if (!one) return false
  return (
    settings.isTyped(of) ||
    one.bookings.some(({ id, workout }) => (of.workouts.get(id)?.trim() ?? workout ?? '') !== (workout ?? ''))
  )
}

interface Settings {
  coach_email: string | null
  max_trainees: number | null
}

/**
 * The draft covers only these two columns of the class. `|| 1` turns both an emptied field (null)
 * and a 0 into a capacity of 1.
 */
const settings = editing(
  { of: (of: Opened) => classOf(of) ?? undefined },
  ({ coach_email, max_trainees }): Settings => ({ coach_email, max_trainees }),
  { asStored: (typed) => ({ ...typed, max_trainees: typed.max_trainees || 1 }) },
)

function editor(of: Opened): unknown {
  const one = classOf(of)
  if (!one) return empty({ icon: '🗑', text: 'השיעור נמחק' })
  // The lists of a bare class are empty because loading failed, so rendering them would claim that
  // nobody has booked. The view of the fresh read stands in until a complete class arrives.
  if (one.isBare) return freshClass.view(of, 'השיעור לא נטען', () => nothing)
  const { bookings, max_trainees } = one
  return html`
    <div class="surface">
      ${coachAndSeats(of, one)}${waitingList(one)}
      ${one.requests.filter(({ status }) => status !== 'rejected').map((request) => teacher(of, one, request))}
    </div>
    <section class="class-people">
      <header class="row">
        <h3 class="grow">מתאמנים (${bookings.length}/${max_trainees}) + סוג אימון</h3>
        ${
          freshClass.failure(of)
            ? html`<button class="button small" @click=${press(() => readClass(of))}>⚠️ לא עדכני · רענן</button>`
            : nothing
        }
      </header>
      ${
        bookings.length
          ? html`<ul class="list">${eachRow(bookings, (booking) =>
              attendeeRow(of, one, booking, async () => of.window?.leave()),
            )}</ul>`
          : html`<p class="quiet">${howToJoin() ?? 'אין מתאמנים משובצים'}</p>`
      }
    </section>
    <footer class="row">${actions(of, one)}</footer>`
}

function coachAndSeats(of: Opened, one: StudioClass): TemplateResult {
  const toggle = () => {
    // Resets the draft on opening as well as on closing, so folding the section discards what was
    // typed in it.
    of.isSettingsOpen = !of.isSettingsOpen
    settings.reset(of)
  }
  return fold({
    id: 'class-coach',
    icon: '👤',
    title: 'מאמן ותפוסה',
    summary: html`${coachOf(one)} · <b>${one.max_trainees}</b>`,
    level: 3,
    held: { isOpen: of.isSettingsOpen, toggle },
    body: () => coachForm(of),
  })
}

function coachForm(of: Opened): TemplateResult {
  // A draft needs a class to start from. `editor` has already returned if there is none, which is
  // what makes the `!` valid here.
  const { typed } = settings.draft(of)!
  const type = (change: Partial<Settings>) => settings.type(of, change)
  const save = async () => {
    const change = settings.changes(of) as Partial<StudioClass> // an emptied capacity is stored as 1
    // Without changes nothing is sent and the window just closes. If storing fails, `changeClass`
    // has already told the user why, and the section stays open with the typed values.
    if (settings.isTyped(of) && !(await changeClass(of, change))) return
    of.isSettingsOpen = false
    toast('נשמר ✓')
    // Uses `leave`, since workout texts may still be unsaved even though the settings are stored.
    await of.window?.leave()
  }
  return html`
    <form class="class-settings" novalidate @submit=${press(save)}>
      ${coachField(bindChange(typed, 'coach_email', type), '— ללא —')}
      ${numberField({ label: 'תפוסה', whole: true, step: 1, min: 1, ...bindInput(typed, 'max_trainees', type) })}
      <button class="button main wide">💾 שמור</button>
    </form>`
}

/**
 * Renders nothing for an empty list, so the section's appearing or disappearing shifts the
 * trainees below. That is why `peopleIn` records whether anyone is waiting.
 */
const waitingList = ({ waiting }: StudioClass): unknown =>
  waiting.length
    ? fold({
        id: 'class-waiting',
        icon: '📋',
        title: `רשימת המתנה (${waiting.length})`,
        summary: waiting.map(({ client_email }) => studioPersonName(client_email)).join(', '),
        level: 3,
        body: () => html`
          <p class="quiet">קידום אוטומטי בפינוי מקום</p>
          <ol class="class-waiting">${waiting.map(({ client_email }) => html`<li><bdi>${studioPersonName(client_email)}</bdi></li>`)}</ol>`,
      })
    : nothing

/**
 * Renders a coach's request to teach the class, pending or approved. Trainees see only one name: that of the class's
 * own coach, if it has one.
 */
function teacher(of: Opened, one: StudioClass, { id, coach_email, status }: StudioClass['requests'][number]) {
  // `editor` leaves out rejected requests, so any status other than pending is treated as approved
  // here. The second button sends "rejected" in both cases: it declines a pending request and
  // withdraws an approval.
  const isAsking = status === 'pending'
  const name = coachNameOf(coach_email)
  const seen = one.coach_email
    ? `המתאמנים רואים את ${coachNameOf(one.coach_email)}, מאמן השיעור`
    : `המתאמנים ${isAsking ? 'יראו' : 'רואים'} את שמו`
  return html`
    <div class="class-teacher">
      <p><b>${isAsking ? `🙋 ${name} מבקש ללמד` : `✓ ${name} מלמד`}</b><small class="quiet">${seen}</small></p>
      ${isAsking ? html`<button class="button" @click=${press(() => answerRequest(of, id, 'approved'))}>✓ אשר</button>` : nothing}
      <button class="button bare" @click=${press(() => answerRequest(of, id, 'rejected'))}>${isAsking ? 'דחה' : 'בטל'}</button>
    </div>`
}

/**
 * The first two buttons are toggles that send the opposite of the current value. Completing is
 * highlighted once the class has begun and isn't done, and the regular redraw brings that
 * highlight without a press.
 */
function actions(of: Opened, one: StudioClass): TemplateResult {
  const isDone = one.status === 'done'
  const done = () => changeClass(of, { status: isDone ? 'scheduled' : 'done' })
  return html`
    <button class=${`button tall grow ${hasBegun(one.slot_start) && !isDone ? 'main' : ''}`} @click=${press(done)}>
      ${isDone ? '↩ בטל הושלם' : '✓ סמן הושלם'}
    </button>
    <button class="button tall" @click=${press(() => changeClass(of, { visible: !one.visible }))}>
      <span>${one.visible ? '🙈 הסתר' : '👁 הצג'}<span class="only-desk">${one.visible ? ' מלקוחות' : ' ללקוחות'}</span></span>
    </button>
    ${menuButton('עוד', () => [{ label: 'מחק שיעור', icon: '🗑', danger: true, run: () => void deleteStudioSlot(of) }])}`
}

/**
 * Deletes the class. Used workouts aren't returned and nobody is notified, so the confirmation names the trainees
 * concerned. The class loads again first, so that the names are current.
 */
async function deleteStudioSlot(of: Opened): Promise<void> {
  await readClass(of)
  const one = classOf(of)
  // The reload may show that the class is already gone. Then there is nothing to confirm, and the
  // window says that it was deleted.
  if (!one) return
  const names = (rows: readonly Booking[]) =>
    rows.map(({ client_email }) => studioPersonName(client_email)).join(', ')
  // Trainees whose workout was already deducted get a line of their own. With three bookings, one
  // of them punched, the second line names all three and the third names one. With no bookings,
  // both lines are empty and get filtered out.
  const paid = one.bookings.filter(({ punched }) => punched)
  const question = [
    'למחוק את השיעור לשבוע הזה? השיבוצים יבוטלו. (התבנית השבועית נשארת)',
    one.bookings.length ? `משובצים: ${names(one.bookings)}. לא נשלחת הודעה.` : '',
    paid.length
      ? `האימון כבר ירד מהכרטיסייה ולא יוחזר: ${names(paid)}. אפשר להחזיר אותו ב"חבילות", תחת "כרטיסיות החברים".`
      : '',
  ]
  if (!(await ask(question.filter(Boolean).join('\n'), { yes: 'מחק', no: 'השאר', danger: true }))) return
  const answer = await sb.rpc('delete_class', { p_slot: of.id })
  if (!succeeded(answer)) return
  // The typed workouts belonged to bookings of the deleted class, so they are dropped before the
  // window closes.
  of.workouts.clear()
  putClass(of.week, of.id, null)
  await of.window?.close()
  toast(answer.data ? 'נמחק' : 'השיעור כבר נמחק')
}
