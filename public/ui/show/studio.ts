/** Examples of the calendar: a week of classes, a single day, and a trainee's bookings. */
import { html } from 'lit-html'
import { addDays, currentDay } from '../../../domain/calendar.ts'
import { weekStartSunday } from '../../../domain/week.ts'
import { dayStrip, type Slot, slot, weekGrid } from '../calendar.ts'
import { redraw } from '../draw.ts'
import { toast } from '../toast.ts'

/**
 * Shows one set of sample classes in several layouts, on real dates. The days are worked out once,
 * when the module loads, and don't move on while the page stays open. `chosen` is shared by both
 * day strips: a press in either goes through `choose`, which stores the day and redraws.
 */
const today = currentDay()
const sunday = weekStartSunday()
/**
 * Starts on Sunday, so index 6 is Saturday.
 */
const week = Array.from({ length: 7 }, (_, at) => addDays(sunday, at))
/**
 * Starts today, so it can run past the end of `week`; a day chosen there may not appear in the
 * other strip.
 */
const fortnight = Array.from({ length: 14 }, (_, at) => addDays(today, at))
let chosen = today

/**
 * Good only while a place is left: 7/12 is good, 8/8 is bad.
 */
const seats = (booked: number, most: number) =>
  html`<b class=${`num tone ${booked < most ? 'good' : 'bad'}`}>${booked}/${most}</b>`
const open = () => toast('השיעור נפתח', 'info')
const classes: Slot[] = [
  {
    time: '07:00',
    name: 'יוגה',
    color: '#5cc8f8',
    note: '👤 lee · ✓ הושלם',
    end: seats(7, 12),
    look: 'done',
    open,
  },
  {
    time: '08:30',
    name: 'פילאטיס מכשירים למתקדמות',
    color: '#c595ff',
    note: '👤 galit',
    end: seats(8, 8),
    open,
  },
  {
    time: '18:00',
    name: 'פונקציונלי',
    color: '#ff8a3d',
    note: '👤 omer · 📋 2',
    end: seats(8, 8),
    chosen: true,
    open,
  },
  {
    time: '19:15',
    name: 'כוח',
    color: '#6d8cff',
    note: '👤 —',
    end: html`🙈 ${seats(0, 8)}`,
    look: 'faded',
    open,
  },
]

const choose = (day: string) => {
  // Set before the redraw, which reads it for both strips.
  chosen = day
  redraw()
}

/**
 * The remainder varies the days of the grid: Sunday (0) shows four classes, Wednesday (3) only the
 * last, Thursday (4) all four again, and Saturday (6) the last two.
 */
export const studio = () => html`
  <div class="page" style="--width: 1080px">
    <div class="only-desk">${weekGrid(week, (day) => classes.slice(week.indexOf(day) % 4).map(slot))}</div>
    <section class="only-phone stack">
      ${dayStrip({ label: 'ימי השבוע', days: week, chosen, choose, mark: (day) => (day === week[6] ? undefined : 'quiet') })}
      ${classes.map(slot)}
    </section>
    <section class="card" style="--width: 420px">
      <h2>🎫 כרטיסיית האימונים שלי</h2>
      ${slot({ time: '18:00', name: '✓ פונקציונלי · ה׳ 24.12', color: '#ff8a3d', note: '👤 omer · 🏋️ אימון 2: גב', look: 'mine', end: html`<button class="button bare">ביטול</button>` })}
      ${dayStrip({ label: 'שבועיים קרובים', days: fortnight, chosen, choose, mark: (day) => (day === fortnight[2] ? 'good' : undefined) })}
      ${slot({ time: '07:00', name: 'HIIT', color: '#f472b6', note: html`👤 omer · 👥 ${seats(6, 12)}`, end: html`<button class="button">שבץ אותי</button>` })}
      ${slot({ time: '18:15', name: 'פילאטיס', color: '#c595ff', note: html`👤 galit · 👥 ${seats(8, 8)}`, end: html`<button class="button">📋 בהמתנה · בטל</button>` })}
      ${slot({ time: '08:30', name: 'פילאטיס', color: '#c595ff', note: '👤 galit', look: 'faded', end: html`<small>התחיל/הסתיים</small>` })}
    </section>
  </div>`
