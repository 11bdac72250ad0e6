/** The studio's weekly calendar. Desktops show all days side by side, phones one day at a time, starting with today. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { atNoon } from '../../../../domain/calendar.ts'
import { nameAndColor } from '../../../../domain/studio/look.ts'
import { daysOfWeek, studioDay, studioTime, weekStartOf } from '../../../../domain/studio/week.ts'
import { dayStrip, slot, weekGrid } from '../../../ui/calendar.ts'
import { slashedDay, weekdays } from '../../../ui/dates.ts'
import { untilShown } from '../../../ui/draw.ts'
import { beforeIcon, onIcon, plusIcon } from '../../../ui/icons.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { loadFailed, partFailed, skeleton } from '../../../ui/loading.ts'
import { menuButton } from '../../../ui/menu.ts'
import { dateRange } from '../../../ui/range.ts'
import { recordOf } from '../../../ui/sections.ts'
import { isOpenClass, openSlotEditor } from '../class/editor.ts'
import { coachOf, type StudioClass } from '../classes.ts'
import { openAddClass } from '../template/one-off.ts'
import { openRecurringManager } from '../template/template.ts'
import { openClassTypesManager } from '../template/types.ts'
import {
  followWeek,
  isToCome,
  openWeek,
  shiftWeek,
  showDay,
  shownDay,
  shownWeek,
  thisWeek,
  type Week,
  week,
} from './week.ts'

export function calendarView(): TemplateResult {
  // Deferred until after this render, because `followWeek` may start a load and so change the
  // state that is being drawn. It does so only when the shown week is no longer the one that was
  // opened, for example when a page stays open past the end of the week.
  queueMicrotask(followWeek)
  const of = shownWeek()
  const days = daysOfWeek(of.sunday)
  // Both layouts are rendered each time, and the classes `only-desk` and `only-phone` tell them
  // apart. A failed week replaces them and the notes, but keeps the head, so the coach can still
  // move to another week.
  return html`
    ${weekHead(days)}
    ${
      week.failure(of)
        ? loadFailed(openWeek, 'היומן לא נטען')
        : html`
          ${notes()}
          <div class="only-desk">${weekGrid(days, classesOn, studioDay())}</div>
          <div class="only-phone"><section class="day" aria-labelledby="studio-day">${dayView(days)}</section></div>`
    }`
}

function weekHead(days: readonly string[]): TemplateResult {
  // Undefined until the week has loaded and null if the types failed to load. Both managers are
  // disabled then, which is what `types!` below relies on.
  const types = week.of(shownWeek())?.types
  const managers = [
    { icon: '🎨', label: 'סוגי שיעורים', disabled: !types, run: () => void openClassTypesManager() },
    { icon: '🔁', label: 'תבנית שבועית', disabled: !types, run: () => void openRecurringManager(types!) },
  ]
  return html`
    <div class="row steps">
      <button class="button bare icon" aria-label="שבוע קודם" @click=${() => shiftWeek(-1)}>${beforeIcon}</button>
      <b class="num">${dateRange(slashedDay(days[0]!), slashedDay(days.at(-1)!))}</b>
      <button class="button bare icon" aria-label="שבוע הבא" @click=${() => shiftWeek(1)}>${onIcon}</button>
      <button class="button bare" @click=${thisWeek}>היום</button>
      <span class="grow"></span>
      <span class="only-phone">${menuButton('עוד: סוגי שיעורים ותבנית שבועית', () => managers)}</span>
      ${managers.map(
        ({ icon, label, disabled, run }) =>
          html`<button class="button bare only-desk" ?disabled=${disabled} @click=${run}>${icon} ${label}</button>`,
      )}
    </div>`
}

/** The template creates no classes in a week that is over. */
const isOver = ({ sunday }: Week): boolean => sunday < weekStartOf()

/** Renders notes above the calendar: what failed to load, what is missing, and if next week isn't open for booking. */
function notes(): unknown {
  // Undefined until the week loads, so the notes that depend on it stay away instead of claiming
  // that a loading week is empty.
  const read = week.of(shownWeek())
  const missing = week.missing(shownWeek())
  // The hint about an empty week needs all its conditions. `classes` leaves out `coming`, so it
  // can be empty although next week has a class, and `nextIsClosed` means that the template
  // already has classes to create. The button for booking only shifts the week: loading next week
  // creates its classes, and that opens it. Trying again after `lacking` works the same way, as
  // `openWeek` fills the week once more.
  return [
    missing.length ? partFailed(openWeek, missing) : nothing,
    read?.types && !read.classes.length && !read.coming && !read.nextIsClosed && !isOver(shownWeek())
      ? html`
        <p class="note">
          <span class="grow">אין שיעורים עדיין. התבנית השבועית יוצרת אותם בכל שבוע מחדש.</span>
          <button class="button small" @click=${() => openRecurringManager(read.types!)}>🔁 תבנית שבועית</button>
        </p>`
      : nothing,
    read?.nextIsClosed
      ? html`
        <p class="note">
          <span class="grow">🔒 השבוע הבא עוד לא פתוח להרשמה</span>
          <button class="button small" @click=${() => shiftWeek(1)}>פתח להרשמה</button>
        </p>`
      : nothing,
    read?.lacking
      ? html`
        <p class="note" role="alert">
          <span class="grow">⚠️ ${read.lacking === 1 ? 'שיעור אחד מהתבנית השבועית לא נוצר' : `${read.lacking} שיעורים מהתבנית השבועית לא נוצרו`} בשבוע הזה.</span>
          <button class="button small" @click=${openWeek}>נסה שוב</button>
        </p>`
      : nothing,
  ]
}

/** Groups the classes by day, only once each time they load: a week of sixty classes renders often. */
const byDay = recordOf((classes: StudioClass[]) => {
  // Classes arrive sorted by start, and appending keeps that order within each day. Days without
  // classes get no key.
  const days = new Map<string, StudioClass[]>()
  for (const one of classes) {
    const day = studioDay(one.slot_start)
    days.set(day, [...(days.get(day) ?? []), one])
  }
  return days
})

/**
 * Undefined means that the week hasn't loaded, while an empty array means a day without classes.
 * `classesOn` draws a skeleton for the first and the `none` text for the second, so the two must
 * stay distinct.
 */
function classesOf(day: string): StudioClass[] | undefined {
  const read = week.of(shownWeek())
  return read && (byDay(read.classes).get(day) ?? [])
}

/** `none` is the text for a day without classes. */
function classesOn(day: string, none = '—'): unknown {
  const classes = classesOf(day)
  if (!classes) return skeleton(4)
  return [
    classes.length ? eachRow(classes, studioSlotCard) : html`<p class="quiet none">${none}</p>`,
    html`<button class="add" aria-label=${`הוסף שיעור ביום ${weekdays[atNoon(day).getDay()]}`} @click=${() => openAddClass(day)}>${plusIcon}</button>`,
  ]
}

function dayView(days: readonly string[]): unknown {
  const chosen = shownDay()
  const next = nextClass()
  const day = next && studioDay(next.slot_start)
  // The next class gets its own heading only while today is shown and has no class left. If today
  // is Tuesday and the next class is on Thursday, Tuesday's view ends with Thursday's card;
  // choosing Wednesday hides it.
  const isLater = day && day !== chosen && chosen === studioDay()
  return html`
    ${dayStrip({
      label: 'ימי השבוע',
      days,
      chosen,
      choose: showDay,
      mark: (day) => (classesOf(day)?.length ? 'quiet' : undefined),
      today: studioDay(),
    })}
    <h2 id="studio-day">${weekdays[atNoon(chosen).getDay()]}, ${slashedDay(chosen)}</h2>
    ${classesOn(chosen, 'אין שיעורים ביום הזה')}
    ${isLater ? html`<h2 class="later">השיעור הבא: ${weekdays[atNoon(day).getDay()]}, ${slashedDay(day)}</h2>${studioSlotCard(next)}` : nothing}`
}

/**
 * Relies on the classes being sorted by start. A class counts as next until 15 minutes after it
 * began: one at 18:00 is still found at 18:10, but not at 18:15. `coming` steps in only when the
 * current week has none left.
 */
function nextClass(): StudioClass | null {
  const { classes = [], coming = null } = week.of(shownWeek()) ?? {}
  return classes.find(isToCome) ?? coming
}

function studioSlotCard(one: StudioClass): TemplateResult {
  const { name, color } = nameAndColor(week.of(shownWeek())?.types ?? [], one)
  const { bookings, waiting, requests, max_trainees, visible, isBare } = one
  const isDone = one.status === 'done'
  const asking = requests.filter(({ status }) => status === 'pending').length
  // Overbooked classes count as full too: 9 of 8 is marked like 8 of 8.
  const isFull = bookings.length >= max_trainees
  // The day matters because in a future week `nextClass` returns that week's first class, which
  // shouldn't be marked as next.
  const isNext = one === nextClass() && studioDay(one.slot_start) === studioDay()
  // When `isBare` is set, bookings failed to load and no earlier ones were known, so the count
  // shows a dash instead of a 0 that would look like an empty class. A hidden class is faded even
  // when it is done.
  return slot({
    time: studioTime(one.slot_start),
    name,
    color,
    note: [
      `👤 ${coachOf(one)}`,
      isDone ? ' · ✓\u00a0הושלם' : nothing,
      isNext ? html` · <b class="tone accent next">הבא</b>` : nothing,
    ],
    end: html`
      ${visible ? nothing : html`<span title="מוסתר מהמתאמנים">🙈</span>`}
      ${asking ? html`<small title="מאמנים שמבקשים ללמד">🙋 ${asking}</small>` : nothing}
      ${waiting.length ? html`<small title="ברשימת המתנה">📋 ${waiting.length}</small>` : nothing}
      <b class=${`num tone ${isFull ? 'bad' : isBare ? 'quiet' : 'good'}`}><bdi dir="ltr">${isBare ? '—' : bookings.length}/${max_trainees}</bdi></b>`,
    look: visible ? (isDone ? 'done' : undefined) : 'faded',
    chosen: isOpenClass(one.id),
    open: () => openSlotEditor(shownWeek(), one),
  })
}

/** On a phone, scrolls a long day until its next class is visible. */
export async function showNextClass(): Promise<void> {
  // Finds either the mark inside today's next card or the card right after the `later` heading, so
  // in `dayView` that card must directly follow its heading. The wait covers a week that is still
  // loading; if neither appears, nothing scrolls.
  const next = await untilShown(() => document.querySelector('#studio .day :is(.next, .later + .slot)'))
  next?.closest('.slot')?.scrollIntoView({ block: 'nearest', behavior: 'instant' })
}
