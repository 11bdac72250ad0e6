/** One day of the plan: its title, muscles and estimated time, and its exercises. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { type Day, MUSCLES } from '../../../domain/training/plan.ts'
import { supersetGroups } from '../../../domain/training/supersets.ts'
import { techniqueWarnings } from '../../../domain/training/techniques.ts'
import { numberInput } from '../../ui/field.ts'
import { deleteIcon, downIcon, plusIcon } from '../../ui/icons.ts'
import { keyOf } from '../../ui/records.ts'
import { underThumb } from '../../ui/under-thumb.ts'
import { walkFields } from '../../ui/walk-fields.ts'
import { copyDay } from './clipboards.ts'
import {
  addExercise,
  collapsedDays,
  nameDay,
  removeDay,
  setDayEstMin,
  toggleDayCollapse,
  toggleMuscle,
} from './day-changes.ts'
import { editable } from './editable.ts'
import { exRow, type Place } from './exercise.ts'
import { idOf } from './plan.ts'
import './day.css'

const walk = walkFields({
  fields: '.day-name .input, .exercise .name, .set input, .add-exercise',
  row: '.set',
})

/** `drawing` changes when exercises may look different although nobody touched them. */
export function dayBlock(day: Day, index: number, drawing: number): TemplateResult {
  const isOpen = !collapsedDays.has(index)
  return html`
    <section id=${idOf(day)} class="card day" aria-label=${day.day || 'יום'} @keydown=${walk}>
      <header>
        <button
          class="button bare icon toggle" title="הצג/הסתר יום" aria-label="הצג/הסתר יום" aria-expanded=${isOpen}
          @click=${underThumb(() => toggleDayCollapse(index))}
        >${downIcon}</button>
        ${editable(dayName(day), 'day-name')}
      </header>
      ${isOpen ? dayBody(day, drawing) : nothing}
    </section>`
}

/**
 * `live` compares with what the input holds now, not with the value last drawn. Without it,
 * setting the name back to the last drawn one would leave the typed text standing.
 */
const dayName = (day: Day) => html`
  <input
    class="input" placeholder="שם יום (יום א׳ — חזה)" aria-label="שם יום" autocomplete="off"
    .value=${live(day.day)} @input=${(event: Event) => nameDay(day, (event.currentTarget as HTMLInputElement).value)}
  >
  <button class="button bare" aria-label="📋 העתק אימון" @click=${() => copyDay(day)}>
    📋<span class="only-desk">העתק אימון</span>
  </button>
  <button class="button bare" aria-label="הסר" @click=${() => removeDay(day)}>
    ${deleteIcon}<span class="only-desk">הסר</span>
  </button>`

function dayBody(day: Day, drawing: number): TemplateResult {
  const warnings = techniqueWarnings(day)
  // Worked out once per draw for the whole day, because a row's place depends on its neighbours.
  // The lookup by `index` below needs exactly one place per exercise, in the same order.
  const places = placesOf(day)
  return html`
    ${editable(aboutDay(day), 'about-day')}
    ${repeat(day.exercises, keyOf, (exercise, index) => {
      const place = places[index]!
      return guard([exercise, drawing, ...Object.values(place)], () => exRow(day, exercise, place))
    })}
    ${warnings.length ? html`<div class="warnings">${warnings.map((warning) => html`<p>⚠ ${warning}</p>`)}</div>` : nothing}
    ${editable(html`<button class="button wide add-exercise" @click=${() => addExercise(day)}>${plusIcon} הוסף תרגיל</button>`)}`
}

const aboutDay = (day: Day) => html`
  <div class="estimate">
    <span>⏱ זמן אימון משוער</span>
    ${numberInput({
      label: 'זמן אימון משוער בדקות',
      placeholder: '—',
      whole: true,
      value: day.est_min ?? null,
      input: (minutes) => setDayEstMin(day, minutes),
    })}
    <span>דקות</span>
    <small class="quiet">(בסוף האימון המתאמן יקבל משוב אם עמד בזמן)</small>
  </div>
  <div class="chips" role="group" aria-label="קבוצות שריר">
    ${MUSCLES.map(
      (muscle) => html`
        <button class="chip" aria-pressed=${day.muscles.includes(muscle)} @click=${() => toggleMuscle(day, muscle)}>${muscle}</button>`,
    )}
  </div>`

/**
 * Flattens the groups back into one place per exercise. In a day of five, a group of three with
 * start 2 gives positions 2, 3 and 4: first, middle and last, and position 4 also ends the day.
 */
const placesOf = ({ exercises }: Day): Place[] =>
  supersetGroups(exercises).flatMap((group) =>
    group.exercises.map((_, i): Place => {
      const last = group.exercises.length - 1
      return {
        isFirst: group.start + i === 0,
        isLast: group.start + i === exercises.length - 1,
        inGroup: !last ? 'alone' : i === 0 ? 'first' : i === last ? 'last' : 'middle',
        groupSize: group.exercises.length,
      }
    }),
  )
