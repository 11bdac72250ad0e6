/** One exercise of a day: its name and film, its sets, and how they are done. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { Day, Exercise } from '../../../domain/training/plan.ts'
import { MAX_GROUP } from '../../../domain/training/supersets.ts'
import { TECHNIQUES, techniqueOf } from '../../../domain/training/techniques.ts'
import { fmtRest, REST_CHOICES } from '../../../domain/training/times.ts'
import { selectField, textAreaInput } from '../../ui/field.ts'
import { closeIcon, downIcon, upIcon } from '../../ui/icons.ts'
import { underThumb } from '../../ui/under-thumb.ts'
import { moveExercise, removeExercise, toggleLinkNext } from './day-changes.ts'
import { editable } from './editable.ts'
import { demoButtons, matchedWith, mediaTile } from './film.ts'
import { showExSugg } from './names.ts'
import { changeExercise, idOf } from './plan.ts'
import { setsTable } from './sets.ts'
import './exercise.css'

/**
 * The link button shows nothing but an emoji, so this text serves both as its tooltip and as its
 * name for screen readers.
 */
const LINK = 'חבר לתרגיל הבא לסופר-סט / טריפל-סט'

/**
 * Worked out by the caller, since an exercise alone does not know its neighbours. The two flags
 * switch off the move buttons at the ends of the day, and isLast also removes the link button, as
 * no next exercise is left to link to.
 */
export interface Place {
  isFirst: boolean
  isLast: boolean
  /** Its place in a superset, and the number of exercises of that. */
  inGroup: 'alone' | 'first' | 'middle' | 'last'
  /**
   * Read only where inGroup is 'first', for the heading above the group: a size below MAX_GROUP is
   * called a superset, and one that reaches it a triple set.
   */
  groupSize: number
}

/**
 * Draws one exercise from its data and its place. The group heading stands inside the first member
 * only, so a group gets a single one. The name field goes through live(), which compares with what
 * the input really contains rather than with the last drawn value; without it, text typed since
 * then could stay when the plan's name equals the one drawn before.
 */
export const exRow = (day: Day, exercise: Exercise, place: Place): TemplateResult => html`
  <article id=${idOf(exercise)} class=${`exercise ${place.inGroup}`}>
    ${
      place.inGroup === 'first'
        ? html`<h4 class="superset">🔗 ${place.groupSize < MAX_GROUP ? 'סופר-סט' : 'טריפל-סט'}</h4>`
        : nothing
    }
    ${mediaTile(day, exercise)}
    <div class="named">
      ${editable(html`
        <input
          class="input name" placeholder="שם תרגיל" aria-label="שם תרגיל" autocomplete="off" enterkeyhint="next"
          .value=${live(exercise.name)} @input=${showExSugg(exercise)}
        >`)}
      ${matchedWith(exercise)}
    </div>
    <div class="tools">
      ${demoButtons(day, exercise)}
      <span class="grow"></span>
      ${editable(moveButtons(day, exercise, place))}
    </div>
    ${editable([setsTable(exercise), manner(exercise), place.isLast ? nothing : linkButton(day, exercise)])}
  </article>`

/**
 * Moves go one step at a time, -1 up and 1 down. The buttons are disabled at the ends, so neither
 * asks for a place outside the day. Removal is called directly, with no question asked here.
 */
const moveButtons = (day: Day, exercise: Exercise, { isFirst, isLast }: Place) => html`
  <button
    class="button bare icon" aria-label="הזז למעלה" ?disabled=${isFirst}
    @click=${underThumb(() => moveExercise(day, exercise, -1))}
  >${upIcon}</button>
  <button
    class="button bare icon" aria-label="הזז למטה" ?disabled=${isLast}
    @click=${underThumb(() => moveExercise(day, exercise, 1))}
  >${downIcon}</button>
  <button class="button bare icon" aria-label="הסר תרגיל" @click=${() => removeExercise(day, exercise)}>${closeIcon}</button>`

/**
 * The link is kept on the earlier exercise of a pair, as linked_next, and aria-pressed reports it
 * to screen readers as a toggle.
 */
const linkButton = (day: Day, exercise: Exercise) => html`
  <button
    class="link" title=${LINK} aria-label=${LINK} aria-pressed=${exercise.linked_next}
    @click=${() => toggleLinkNext(day, exercise)}
  >🔗</button>`

/** Rest, technique and the coach's tip. */
function manner(exercise: Exercise): TemplateResult {
  // The exercise's own rest joins the standard choices through a Set, so a standard value is not
  // listed twice and a foreign one like 100 still has an option to be selected. The numeric
  // comparator matters: the default sort compares as text and would put 100 before 60.
  const { rest_time, description } = exercise
  const technique = techniqueOf(exercise.technique)
  // Plans from elsewhere rest for 100 seconds, too.
  const rests = [...new Set([...REST_CHOICES, rest_time])].sort((a, b) => a - b)
  // Each change builds on `now`, not on the `exercise` that was drawn. Typing in the tip is marked
  // 'typed' and redraws only the save bar, so the drawn object can be older than the plan;
  // spreading it would bring back the old tip when a rest or technique is chosen next.
  return html`
    <div class="manner">
      ${selectField({
        label: '⏱ מנוחה בין סטים:',
        value: rest_time,
        choices: rests.map((seconds) => [seconds, fmtRest(seconds)] as const),
        change: (seconds) => changeExercise(exercise, (now) => ({ ...now, rest_time: seconds })),
      })}
      <div class=${technique ? 'chosen' : ''}>
        ${selectField({
          label: '🎯 טכניקה:',
          value: exercise.technique || 'none',
          choices: TECHNIQUES.map(({ key, name }) => [key, name] as const),
          change: (key) => changeExercise(exercise, (now) => ({ ...now, technique: key })),
        })}
      </div>
      ${technique ? html`<p class="technique"><b>🎯 ${technique.name}:</b> ${technique.explanation}</p>` : nothing}
      ${textAreaInput({
        label: 'טיפ / תיאור טכני',
        placeholder: 'טיפ / תיאור טכני לתרגיל (יוצג למתאמן בזמן האימון)...',
        rows: 1,
        value: description,
        input: (text) => changeExercise(exercise, (now) => ({ ...now, description: text }), 'typed'),
      })}
    </div>`
}
