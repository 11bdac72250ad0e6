/** The trainee's punch card and the studio's classes: the trainee's own bookings first, then one day at a time. */

import { html, nothing, type TemplateResult } from 'lit-html'
import { isFrozen } from '../../../../domain/calendar.ts'
import { counted } from '../../../../domain/numbers.ts'
import { hasBegun } from '../../../../domain/studio/attendance.ts'
import { freeCancelDeadline } from '../../../../domain/studio/cancelling.ts'
import { nameAndColor } from '../../../../domain/studio/look.ts'
import { daysAhead, studioDay, studioTime } from '../../../../domain/studio/week.ts'
import { coachNameOf } from '../../../shared/coach-names.ts'
import { press } from '../../../ui/button.ts'
import { dayStrip, slot as row } from '../../../ui/calendar.ts'
import { date, dayMonth, weekdayLetter } from '../../../ui/dates.ts'
import { painted, update } from '../../../ui/draw.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { menuButton } from '../../../ui/menu.ts'
import { recordOf } from '../../../ui/sections.ts'
import { noCoach } from '../../coach.ts'
import type { AppSection } from '../../parts.ts'
import { loadAndOpen } from '../../soon.ts'
import { app, type Today } from '../../state.ts'
import { inStudio } from '../member.ts'
import { openPackageCatalog } from '../packages/catalog.ts'
import { type Booking, type Classes, classes, hasWorkoutFor, type Slot, toBePunched } from './classes.ts'
import { studioBook, studioCancel, studioJoinWaitlist, studioLeaveWaitlist } from './places.ts'
import { openStudioTerms } from './terms.ts'
import './classes.css'

/**
 * Draws the punch card from the trainee's own data, and below it the bookings and the timetable
 * from one loaded `Classes` value. That value is handed down to the rows and buttons, so bookings,
 * seats and waiting lists on the screen come from the same load. The buttons call the functions in
 * places.ts, which reload the classes, and the next drawing starts from the new value. Balance and
 * freeze are read from `app.clientData` at each drawing instead. The only state kept here is the
 * chosen day, one record for each `Today`.
 */
export const classesSection: AppSection = {
  id: 'studio-section',
  view: (today) => (inStudio() ? view(today) : null),
  load: classes.load,
}

/**
 * The card stands outside `classes.view`, so it doesn't wait for the classes and stays when they
 * fail to load.
 */
const view = (today: Today): TemplateResult => html`
  <section id="studio-section" class="card">
    <header class="head">
      <h2>🎫 כרטיסיית האימונים שלי</h2>
      ${menuButton('תנאי שימוש ודיווח פציעה', () => [
        { icon: '📄', label: 'תנאי שימוש', run: openStudioTerms },
        { icon: '🩹', label: 'דווח פציעה', run: reportInjury },
      ])}
    </header>
    ${card(classes.of(today))}
    ${classes.view(today, 'השיעורים לא נטענו', (read) => [ownBookings(today, read), timetable(today, read)], 6)}
  </section>`

/**
 * The report's code is imported on demand. The loader returns a function that opens the report, so
 * that loading and opening stay separate steps.
 */
const reportInjury = loadAndOpen(async () => {
  // Shadows the outer constant: the call below runs the imported function, not this loader again.
  const { reportInjury } = await import('../../body/injuries/report.ts')
  return () => void reportInjury()
})

/**
 * Missing data counts as 0 workouts, which disables booking except for classes that are already
 * paid.
 */
const balance = (): number => app.clientData?.sessions_remaining ?? 0
/**
 * While this is true, booking and joining a waiting list are disabled. Cancelling and leaving a
 * list still work.
 */
const isOnIce = (): boolean => isFrozen(app.clientData?.frozen_until, studioDay())

/** The largest number of tickets to draw. Above it, only the number is shown. */
const MOST_TICKETS = 12

/**
 * Draws a ticket for each workout left, filled if it has a class, to show why no more classes can be booked. The number
 * of workouts is known before the classes have loaded.
 */
function card(read: Classes | undefined): unknown {
  const left = balance()
  // Stays 0 until the classes have loaded. With 5 workouts left and 2 bookings to be punched, the
  // first two tickets are filled and three stay empty. With more bookings than workouts, all
  // tickets are filled.
  const booked = read ? toBePunched(read) : 0
  // At 2 workouts or fewer the number turns to the bad tone, and at 0 the package button becomes
  // the main one. The assertions on `frozen_until` below rely on `isFrozen` being false when there
  // is no date.
  return html`
    <div class="punch-card">
      <p class="left"><small>נשארו</small><b class=${`num tone ${left <= 2 ? 'bad' : 'gold'}`}>${left}</b></p>
      <p class="booked">
        ${
          read && left > 0 && left <= MOST_TICKETS
            ? html`<span class="tickets" aria-hidden="true">${Array.from({ length: left }, (_, i) => html`<i class=${i < booked ? 'full' : ''}></i>`)}</span>`
            : nothing
        }
        ${booked ? html`<small>${counted(booked, 'אחד משובץ', 'משובצים')}</small>` : nothing}
      </p>
      ${
        read?.isClosed
          ? nothing
          : html`<button class=${`button ${left > 0 ? '' : 'main'}`} @click=${openPackageCatalog}>🎟️ חדש חבילה</button>`
      }
    </div>
    ${
      isOnIce()
        ? html`<p class="punch-card-frozen">❄️ המנוי שלך מוקפא עד ${date(app.clientData!.frozen_until!)} — לא ניתן לשבץ שיעורים עד שיופשר</p>`
        : nothing
    }`
}

/** Lists the trainee's bookings from today on. Earlier classes are over, even if they are still unpunched. */
const ownBookings = (today: Today, read: Classes): unknown => {
  // Days are compared as text, so this needs a format that sorts by date. At 00:30, yesterday's
  // class of 23:00 can still be in `mine` because it can still be punched. It is left out here,
  // though the card goes on counting it.
  const bookings = read.mine.filter(({ slot }) => studioDay(slot.slot_start) >= studioDay())
  return bookings.length
    ? html`
      <div class="stack tight">
        ${eachRow(bookings, (booking) => bookingRow(today, read, booking))}
      </div>`
    : nothing
}

/**
 * The hint about a lost workout comes from the loaded data and may be out of date by the time of
 * the press. `studioCancel` therefore reads the booking again and words its question by what it
 * finds.
 */
function bookingRow(today: Today, read: Classes, booking: Booking): TemplateResult {
  const { slot, workout, punched } = booking
  const { name, color } = nameAndColor(read.types, slot)
  // Before the workout is taken off the punch card, cancelling costs nothing, also after the deadline.
  const isLost = punched && Date.now() >= freeCancelDeadline(slot.slot_start).getTime()
  return row({
    time: studioTime(slot.slot_start),
    name: html`<span>✓ ${name}</span><span class="when">${when(slot)}</span>`,
    color,
    note: [coach(read, slot), workout ? html` · 🏋️ <bdi>${workout}</bdi>` : nothing],
    end: hasBegun(slot.slot_start)
      ? html`<small>התחיל/הסתיים</small>`
      : html`<button class="button bare" @click=${press(() => studioCancel(today, booking))}>ביטול${isLost ? html` <small>(ללא זיכוי)</small>` : nothing}</button>`,
    look: 'mine',
  })
}

/**
 * In days, while the constant of the same name in classes.ts is in milliseconds. Change both
 * together, or the strip and the loaded classes cover different periods.
 */
const FORTNIGHT = 14
/** The chosen day. Null while there is nothing to book. */
const shownOf = recordOf((_today: Today) => ({ day: null as string | null }))

function timetable(today: Today, read: Classes): unknown {
  // Comes before the check for an empty list, so a closed studio says that it is closed and not
  // just that no hours are open.
  if (read.isClosed) return html`<div class="row wrap">${noCoach('🏢 הסטודיו סגור')}</div>`
  const heading = html`<h3>📅 שעות פעילות (שבועיים קרובים)</h3>`
  if (!read.slots.length) return [heading, empty({ icon: '📅', text: 'אין שעות פתוחות כרגע.' })]
  // Booked classes are already listed above the timetable, so they are left out of the days and of
  // the search for the first day to show.
  const booked = new Set(read.mine.map(({ slot }) => slot.id))
  const first = studioDay()
  const days = daysAhead(FORTNIGHT, read.slots)
  const shown = shownOf(today)
  // The slots are sorted by start time, so this is the earliest one. A full class counts too,
  // since its waiting list can be joined.
  const next = read.slots.find((slot) => !hasBegun(slot.slot_start) && !booked.has(slot.id))
  if (next && !shown.day) {
    // Set directly, because the timetable is being drawn right now and reads the day just below.
    // This happens only while no day is chosen, so a reload doesn't override the trainee's choice.
    shown.day = studioDay(next.slot_start)
    // The strip can be measured only once it is on the page, so scrolling waits for the painting.
    void painted().then(showChosenDay)
  }
  // Falls back to today if no day is chosen, or if the stored day is no longer in the strip.
  const chosen = shown.day && days.includes(shown.day) ? shown.day : first
  // Classes that have begun stay in the list. `openClass` draws them faded and without a button.
  const open = read.slots.filter((slot) => studioDay(slot.slot_start) === chosen && !booked.has(slot.id))
  return html`
    ${heading}
    ${dayStrip({
      label: 'ימים',
      days,
      chosen,
      choose: (day) => update(shown, { day }),
      mark: marksOf(read),
      today: first,
    })}
    <div class="stack tight classes-of-day">
      ${
        open.length
          ? eachRow(open, (slot) => openClass(today, read, slot))
          : html`<p class="quiet">אין שעות פתוחות ביום הזה</p>`
      }
    </div>`
}

/** Scrolls the chosen day into the middle: on a phone, the second week is outside the strip. */
function showChosenDay(): void {
  const strip = document.querySelector('#studio-section .day-strip')
  const day = strip?.querySelector('[aria-pressed="true"]')
  // The section may have been redrawn or removed before this runs.
  if (!strip || !day) return
  const middleOf = (element: Element) => {
    const { left, width } = element.getBoundingClientRect()
    return left + width / 2
  }
  // Moves by the distance between the two middles. If the strip's middle is at 150 and the day's
  // at 520, it scrolls by 370, and the browser stops at the ends by itself.
  strip.scrollLeft += middleOf(day) - middleOf(strip)
}

/** Marks days with classes to come in grey, and in green if the trainee has booked or waits for one of them. */
function marksOf({ slots, mine, waiting }: Classes): (day: string) => 'quiet' | 'good' | undefined {
  const daysOf = (some: readonly Slot[]) => new Set(some.map(({ slot_start }) => studioDay(slot_start)))
  // Shadows the imported `classes`: here it is the set of days that still have a class to come.
  const classes = daysOf(slots.filter(({ slot_start }) => !hasBegun(slot_start)))
  // Start times aren't checked here, so today stays green after the trainee's own class has begun.
  const ownDays = daysOf([...mine.map(({ slot }) => slot), ...slots.filter(({ id }) => waiting.includes(id))])
  return (day) => (ownDays.has(day) ? 'good' : classes.has(day) ? 'quiet' : undefined)
}

function openClass(today: Today, read: Classes, slot: Slot): TemplateResult {
  const { booked_count: taken, max_trainees: seats } = slot
  // More bookings than seats, such as 11/10, also count as full.
  const isFull = taken >= seats
  // Warns a trainee on the waiting list who can't be moved up. With 2 workouts left and 2 bookings
  // still to be punched, 2 > 2 is false and the warning shows, unless this class is already paid.
  const waitsInVain = isFull && read.waiting.includes(slot.id) && !hasWorkoutFor(read, slot)
  return row({
    time: studioTime(slot.slot_start),
    ...nameAndColor(read.types, slot),
    note: html`${coach(read, slot)} · 👥&nbsp;<b class=${`num tone ${isFull ? 'bad' : 'good'}`}><bdi>${taken}/${seats}</bdi></b>${waitsInVain ? html`<br><span class="tone warn">חסר אימון פנוי בכרטיסייה</span>` : nothing}`,
    end: hasBegun(slot.slot_start) ? html`<small>התחיל/הסתיים</small>` : wayIn(today, read, slot, isFull),
    look: hasBegun(slot.slot_start) ? 'faded' : undefined,
  })
}

/**
 * Offers booking while there are seats, and otherwise joining or leaving the waiting list.
 * Bookings still to be punched aren't subtracted: with 2 workouts left and 2 classes booked the
 * button stays enabled, and the answer to the insert decides. Joining the list needs no workout at
 * all.
 */
function wayIn(today: Today, read: Classes, slot: Slot, isFull: boolean): TemplateResult {
  if (!isFull)
    return html`<button class="button" ?disabled=${(balance() <= 0 && !read.paid.includes(slot.id)) || isOnIce()} @click=${press(() => studioBook(today, slot, coachOf(read, slot)))}>שבץ אותי</button>`
  return read.waiting.includes(slot.id)
    ? html`<button class="button waits" @click=${press(() => studioLeaveWaitlist(today, slot))}>📋 בהמתנה · בטל</button>`
    : html`<button class="button" ?disabled=${isOnIce()} @click=${press(() => studioJoinWaitlist(today, slot))}>📋 המתנה</button>`
}

/**
 * The class's own coach comes first, then the approved one. Null means neither: the row then says
 * that no coach is set yet, and the booking is sent with a null coach.
 */
const coachOf = ({ teachers }: Classes, { id, coach_email }: Slot): string | null =>
  coach_email || teachers.find(({ slot_id }) => slot_id === id)?.coach_email || null

function coach(read: Classes, slot: Slot): unknown {
  const email = coachOf(read, slot)
  return email ? html`👤 <bdi>${coachNameOf(email)}</bdi>` : 'מאמן טרם נקבע'
}

/** For example ה׳ 24.12. */
const when = ({ slot_start }: Slot): string => {
  const day = studioDay(slot_start)
  return `${weekdayLetter(day)} ${dayMonth(day)}`
}
