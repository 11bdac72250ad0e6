/** The schedule for a studio's coaches: the next seven days' classes with their trainees. Coaches can ask to teach. */

import { html, nothing, type TemplateResult } from 'lit-html'
import type { Answer, Picked, Tables } from '../../../../backend/client/client.ts'
import { counted } from '../../../../domain/numbers.ts'
import { hasBegun } from '../../../../domain/studio/attendance.ts'
import { nameAndColor } from '../../../../domain/studio/look.ts'
import { daysAhead, studioDay, studioMoment, studioTime } from '../../../../domain/studio/week.ts'
import { sb } from '../../../backend.ts'
import { isThereAlready, succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { type Incomplete, parts, reading } from '../../../rows/reading.ts'
import { coachNameOf } from '../../../shared/coach-names.ts'
import { press } from '../../../ui/button.ts'
import { dayStrip, slot as row } from '../../../ui/calendar.ts'
import { longDate } from '../../../ui/dates.ts'
import { update } from '../../../ui/draw.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { toast } from '../../../ui/toast.ts'
import { goHome } from '../../go-home.ts'
import { panel } from '../../state.ts'
import { openStudioContact } from '../class/contact.ts'
import { personButton } from '../class/person.ts'
import type { ClassType, Slot } from '../classes.ts'
import { openScreen } from '../open-screen.ts'
import { updatePeople } from '../people.ts'
import { myStudioOwner } from '../studio.ts'
import '../class/class.css'
import './schedule.css'

/**
 * The query and the type `Booking` both use this text, so a column added here reaches both.
 */
const BOOKING = 'id,slot_id,client_email,coach_email,attended'
type Booking = Picked<Tables['studio_bookings']['row'], typeof BOOKING>
type Request = Pick<Tables['studio_coach_bookings']['row'], 'id' | 'slot_id' | 'status'>

/**
 * All that one drawing of the schedule needs. Only `bookings` can be null: a class can be shown
 * without its trainees, while missing types are replaced by an empty list.
 */
interface Read {
  slots: Slot[]
  types: ClassType[]
  /** Null if they failed to load. */
  bookings: Booking[] | null
  /** The signed-in coach's requests to teach a class. */
  requests: Request[]
}

/**
 * Sets both the length of the day strip and, through `WEEK`, the span of the query: 7 × 24 ×
 * 3,600,000 = 604,800,000 milliseconds. Change them together by changing this number.
 */
const DAYS = 7
const WEEK = DAYS * 24 * 3_600_000

/** The chosen day. While it is null, the schedule opens on the day of the next class. */
const shown = { day: null as string | null }

/**
 * Looks up the studio's owner at each load rather than once, because the membership may not be
 * known yet when this module is first run.
 */
const schedule = reading((_of: typeof shown) => askSchedule(myStudioOwner() ?? ''))
const readAgain = () => schedule.load(shown)

/**
 * Forgets the day chosen on the last visit, so that `week` picks the day of the next class again.
 * `openScreen` starts the load, and repeats it when the user comes back to the page.
 */
export async function openCoachStudioSchedule(): Promise<void> {
  shown.day = null
  await openScreen({ view, load: readAgain })
}

/** Loads the schedule. Fails without the coach's own requests, because the coach could then ask for a class twice. */
async function askSchedule(owner: string): Promise<Answer<Read> | Incomplete<Read>> {
  // Collects the parts that may fail on their own: class types, bookings and names. The classes
  // and the coach's requests are checked directly instead, and their error ends the read.
  const { part, gathered } = parts()
  // Starts from the studio's current day and not from the present moment, so classes that began
  // earlier today can still be listed.
  const from = studioMoment(studioDay())
  // These two queries don't depend on each other, so they run together. Bookings and requests need
  // the ids of the classes and must wait. The order by start time is what lets `week` take the
  // first class that hasn't begun as the next one; the id keeps classes with the same start in a
  // steady order.
  const [slots, others] = await Promise.all([
    sb
      .from('studio_slots')
      .select()
      .eq('owner_email', owner)
      .gte('slot_start', from.toISOString())
      .lte('slot_start', new Date(from.getTime() + WEEK).toISOString())
      .neq('status', 'cancelled')
      .order('slot_start')
      .order('id'),
    sb.from('studio_class_types').select().eq('owner_email', owner).order('id'),
  ])
  if (slots.error) return slots
  const types = part('סוגי השיעורים', others) ?? []
  // Without classes there are no ids to ask about, so the remaining queries are skipped. The
  // result still goes through `gathered`, so a failure of the class types isn't lost.
  if (!slots.data.length) return gathered({ slots: [], types, bookings: [], requests: [] })
  const ids = slots.data.map(({ id }) => id)
  // Requests of every status are read, because a rejected one is shown too. Cancelled bookings are
  // left out, so the length of the list is the number of trainees.
  const [booked, requests] = await Promise.all([
    sb.from('studio_bookings').select(BOOKING).in('slot_id', ids).neq('status', 'cancelled').order('id'),
    sb
      .from('studio_coach_bookings')
      .select('id,slot_id,status')
      .in('slot_id', ids)
      .eq('coach_email', panel.coachEmail),
  ])
  if (requests.error) return requests
  const bookings = part('מי רשום', booked)
  // Skips the names both when nobody is booked and when the bookings failed to load.
  if (bookings?.length) {
    // A trainee booked in several classes is asked about once: three bookings by two people give
    // two emails.
    const p_emails = [...new Set(bookings.map(({ client_email }) => client_email))]
    // Puts the names in the shared store of people. If they fail to load, nothing is added and the
    // bookings are still shown.
    updatePeople(part('שמות המתאמנים', await sb.rpc('people_in_classes', { p_emails })) ?? [])
  }
  return gathered({ slots: slots.data, types, bookings, requests: requests.data })
}

/**
 * The heading has a tabindex because `openScreen` moves the focus to it, and a heading can't take
 * focus without one.
 */
const view = (): TemplateResult => html`
  <section id="studio-schedule" class="card">
    <header class="head">
      <h1 tabindex="-1">📅 שיבוץ עצמי ליומן הסטודיו</h1>
      <button class="button bare" @click=${goHome}>→ חזרה</button>
    </header>
    <p class="quiet">
      שבץ את עצמך לשעות. בעל הסטודיו יאשר. אחרי אישור — הלקוחות יראו שאתה המאמן ויירשמו.
      בשיעור שכבר יש לו מאמן, הם ימשיכו לראות אותו.
    </p>
    ${schedule.view(shown, 'היומן לא נטען', week, 6)}
  </section>`

function week(read: Read): unknown {
  if (!read.slots.length) return empty({ icon: '📅', text: 'אין שעות פעילות פתוחות.' })
  const today = studioDay()
  const days = daysAhead(DAYS, read.slots)
  // Picks a day only while none is set, so a later reload doesn't move the coach to another day.
  // At noon, with classes today at 8:00 and 18:00, the later one makes it today; without it, the
  // day of the next class in the list is taken. If all have begun, `studioDay` gets undefined,
  // which is the same as no argument, and gives today.
  shown.day ??= studioDay(read.slots.find(({ slot_start }) => !hasBegun(slot_start))?.slot_start)
  // The stored day may no longer be in the strip, for example when the page stayed open past
  // midnight. Then today is shown.
  const chosen = days.includes(shown.day) ? shown.day : today
  // Compares days of the studio and not of the browser, whose time zone may differ.
  const on = (day: string) => read.slots.filter(({ slot_start }) => studioDay(slot_start) === day)
  const classes = on(chosen)
  return html`
    ${dayStrip({
      label: 'ימים',
      days,
      chosen,
      choose: (day) => update(shown, { day }),
      mark: (day) => {
        const isMine = on(day).some((slot) => teaches(slot) || requestFor(read, slot.id))
        return isMine ? 'good' : on(day).length ? 'quiet' : undefined
      },
      today,
    })}
    <h2>${longDate(chosen)}</h2>
    ${
      classes.length
        ? html`<div class="classes">${eachRow(classes, (slot) => one(read, slot))}</div>`
        : html`<p class="quiet">אין שיעורים ביום הזה</p>`
    }`
}

const requestFor = ({ requests }: Read, id: number): Request | undefined =>
  requests.find(({ slot_id }) => slot_id === id)

/** Whether the studio's owner has already given the class to the signed-in coach. */
const teaches = ({ coach_email }: Slot): boolean => coach_email === panel.coachEmail

/**
 * Keyed by the status of a request. A status without an entry gives undefined, which lit-html
 * renders as nothing.
 */
const STATES: Readonly<Record<string, TemplateResult>> = {
  approved: html`<b class="tone good">✓ אושרת</b><br>`,
  rejected: html`<b class="tone bad">✕ נדחה</b><br>`,
  pending: html`<b class="tone warn">⏳ ממתין לאישור</b><br>`,
}

/**
 * The cases for the end of the row are tried in order. A request comes first, so it can be
 * withdrawn whatever the time. Then come a class that has begun and one that the coach already
 * teaches. The button to ask appears only when none of these holds.
 */
function one(read: Read, slot: Slot): TemplateResult {
  const asked = requestFor(read, slot.id)
  // Undefined if the bookings failed to load: the note shows a dash and no trainees are drawn. An
  // empty array means that nobody is booked, which gives a count of 0 and a text saying so.
  const people = read.bookings?.filter(({ slot_id }) => slot_id === slot.id)
  // True from the moment the class starts, not from its end, hence the label that covers both.
  const isOver = hasBegun(slot.slot_start)
  // Other coaches' requests aren't readable here, so without a name the class may still have a coach.
  const coach = slot.coach_email || (asked?.status === 'approved' ? panel.coachEmail : null)
  return html`
    <article>
      ${row({
        time: studioTime(slot.slot_start),
        ...nameAndColor(read.types, slot),
        note: html`
          ${asked ? STATES[asked.status] : nothing}${people ? counted(people.length, 'משובץ אחד', 'משובצים') : '— משובצים'}${coach ? html` · 👤 <bdi>${coachNameOf(coach)}</bdi>` : nothing}`,
        end: asked
          ? html`<button class="button bare" @click=${press(() => coachUnbookSlot(asked))}>בטל שיבוץ</button>`
          : isOver
            ? html`<small>התחיל/הסתיים</small>`
            : teaches(slot)
              ? html`<small>אתה המאמן</small>`
              : html`<button class="button" @click=${press(() => coachBookSlot(slot))}>שבץ אותי</button>`,
        look: isOver && !asked ? 'faded' : teaches(slot) || asked?.status === 'approved' ? 'mine' : undefined,
      })}
      <div class="row wrap people">
        ${people?.map((booking) => person(slot, booking))}${people?.length === 0 ? html`<small class="quiet">אין מתאמנים משובצים</small>` : nothing}
      </div>
    </article>`
}

/**
 * Only an explicit false marks the trainee as absent; null means that attendance wasn't recorded.
 * The chip compares the coach of the booking, not of the class, so one class can hold both kinds.
 */
const person = (slot: Slot, { client_email: email, coach_email, attended }: Booking): TemplateResult =>
  personButton({
    email,
    absent: attended === false,
    chip: coach_email === panel.coachEmail ? 'mine' : 'other',
    open: () => openStudioContact({ email, slotStart: slot.slot_start, attended }),
  })

async function coachBookSlot({ id, owner_email, slot_start }: Slot): Promise<void> {
  // Checked again on the press, because the screen may have been open since before the class
  // began. The reload then replaces the outdated button.
  if (hasBegun(slot_start)) {
    toast('לא ניתן להשתבץ — השיעור כבר התחיל', 'err')
    return void readAgain()
  }
  // Starts as pending: the class gets this coach only once the owner approves.
  const request = { slot_id: id, owner_email, coach_email: panel.coachEmail, status: 'pending' }
  const { error } = await once(sb.from('studio_coach_bookings').insert(request))
  // Reloads whatever the outcome, before any message. If the request already existed, the row then
  // shows its state in place of the button.
  await readAgain()
  if (error) return toast(isThereAlready(error) ? 'כבר שובצת לשעה' : `שגיאה: ${error.message}`, 'err')
  toast('נשלח לאישור בעל הסטודיו ⏳')
}

async function coachUnbookSlot({ id }: Request): Promise<void> {
  // Asks for the deleted id back, since deleting a request that is already gone is no error in
  // itself. An empty result is how `succeeded` can tell that there was nothing left to cancel.
  const answer = await sb.from('studio_coach_bookings').delete().eq('id', id).returning('id')
  await readAgain()
  if (succeeded(answer, 'השיבוץ כבר בוטל')) toast('השיבוץ בוטל')
}
