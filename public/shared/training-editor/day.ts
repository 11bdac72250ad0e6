/** Renders one day of the plan: a header that collapses it, and its exercises. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { counted } from '../../../domain/numbers.ts'
import { type Day, MUSCLES } from '../../../domain/training/plan.ts'
import { techniqueWarnings } from '../../../domain/training/techniques.ts'
import { press } from '../../ui/button.ts'
import { changed } from '../../ui/draw.ts'
import { numberInput } from '../../ui/field.ts'
import { fold } from '../../ui/fold.ts'
import { editIcon, plusIcon } from '../../ui/icons.ts'
import { menuButton } from '../../ui/menu.ts'
import { idOf, keyOf } from '../../ui/records.ts'
import { walkFields } from '../../ui/walk-fields.ts'
import { copyDay } from './clipboards.ts'
import {
  addExercise,
  collapsedDays,
  nameDay,
  removeDay,
  setDayMinutes,
  toggleDayCollapse,
  toggleMuscle,
} from './day-changes.ts'
import { exerciseEditor } from './exercise.ts'
import { type EditedPlan, isOpened, toggleOpened } from './plan.ts'
import { supersetPositions } from './superset-position.ts'
import './day.css'

/**
 * The stops for moving through a day by keyboard. An exercise's line is a stop only while it is
 * collapsed; once expanded, its name and set inputs are stops instead.
 */
const walk = walkFields({
  fields: '.day-name, .exercise .name, .exercise > .line[aria-expanded="false"], .set input, .add-exercise',
  row: '.set',
})

/**
 * Whether the day is collapsed depends on its index, while its id comes from the day itself. Code
 * that inserts or removes days must therefore keep `collapsedDays` in step, as `removeDay` does. A
 * day without a name is titled by its position: index 2 shows as day 3.
 */
export const dayBlock = (
  plan: EditedPlan,
  day: Day,
  index: number,
  showsExercises: boolean,
): TemplateResult => {
  const isOpen = !collapsedDays.has(index)
  // `fold` doesn't own the open state here: it gets the value and a function that toggles it. The
  // tools exist only while the day is expanded, so a collapsed day can't be copied or removed from
  // its header.
  return fold({
    id: idOf(day),
    level: 3,
    title: day.day || `יום ${index + 1}`,
    summary: aboutInShort(day, counted(day.exercises.length, 'תרגיל אחד', 'תרגילים')),
    held: { isOpen, toggle: () => toggleDayCollapse(index) },
    tools: isOpen ? dayTools(plan, day) : nothing,
    // With `showsExercises` false the header still renders, but its body stays empty.
    body: () => (showsExercises ? dayBody(plan, day) : nothing),
  })
}

/** "50 דקות · גב · כתפיים" */
const aboutInShort = ({ est_min, muscles }: Day, ...first: string[]): string =>
  [...first, ...(est_min ? [`${est_min} דקות`] : []), ...muscles].join(' · ')

/**
 * The line about the day is rendered here and again in `dayBody`, each under its own class for
 * desk or phone. An empty day name is filtered out of the menu's label, so no colon is left
 * hanging.
 */
const dayTools = (plan: EditedPlan, day: Day): TemplateResult => html`
  <span class="only-desk">${aboutLine(plan, day)}</span>
  ${
    plan.page.mayEdit()
      ? menuButton(['עוד ליום', day.day].filter(Boolean).join(': '), () => [
          { icon: '📋', label: 'העתק אימון', run: () => copyDay(plan, day) },
          { icon: '✕', label: 'הסר', danger: true, run: () => removeDay(plan, day) },
        ])
      : nothing
  }`

/** The day's duration and muscle groups. A press opens the fields for them and for the day's name. */
function aboutLine(plan: EditedPlan, day: Day): TemplateResult {
  // Empty when the day has neither minutes nor muscles. The button then shows a fallback text, so
  // that there is still something to press.
  const about = aboutInShort(day)
  if (!plan.page.mayEdit()) return html`<small class="quiet">${about}</small>`
  return html`
    <button
      class="button bare about-opener" aria-expanded=${isOpened(plan, day)} title="שם, זמן אימון משוער וקבוצות שריר"
      @click=${() => toggleOpened(plan, day)}
    ><span class="clip">${about ? `⏱ ${about}` : 'זמן וקבוצות שריר'}</span>${editIcon}</button>`
}

/**
 * `guard` renders an exercise again only if a value in its list has changed, so whatever
 * `exerciseEditor` draws from must be in that list. The position is spread into its values,
 * because a new object with equal contents would otherwise count as a change. `day` isn't in the
 * list: an untouched exercise can keep handlers that hold an earlier day, which is why functions
 * such as `removeExercise` go through `latest`.
 */
function dayBody(plan: EditedPlan, day: Day): TemplateResult {
  const { page } = plan
  const warnings = techniqueWarnings(day)
  // Runs parallel to `day.exercises`: the entry at an index belongs to the exercise at the same
  // index.
  const positions = supersetPositions(day)
  // Native `change` events bubble up to this element, so committing a field inside the day also
  // calls `changed`.
  return html`
    <div class="training-day" @keydown=${walk} @change=${changed}>
      <div class="only-phone">${aboutLine(plan, day)}</div>
      ${isOpened(plan, day) ? aboutDay(plan, day) : nothing}
      ${repeat(day.exercises, keyOf, (exercise, index) => {
        const position = positions[index]!
        const isOpen = isOpened(plan, exercise)
        const shown = [
          exercise,
          isOpen,
          page.library.now(),
          page.notes?.toneOf(exercise.name),
          page.mayEdit(),
        ]
        return guard([...shown, ...Object.values(position)], () =>
          exerciseEditor(plan, day, exercise, position, isOpen),
        )
      })}
      ${warnings.length ? html`<div class="warnings">${warnings.map((warning) => html`<p>⚠ ${warning}</p>`)}</div>` : nothing}
      ${
        page.mayEdit()
          ? html`<button class="button bare add-exercise" @click=${press(() => addExercise(plan, day))}>${plusIcon} הוסף תרגיל</button>`
          : nothing
      }
    </div>`
}

/**
 * `live` compares the name with what the input holds now, not with the last rendered value. As
 * `nameDay` renders on each key press, the text is already there and isn't written again under the
 * cursor. Missing minutes are passed as null, and `setDayMinutes` drops `est_min` when no usable
 * number results. Muscles appear in the summary in the order they were pressed, because
 * `toggleMuscle` appends them, while the chips keep the order of `MUSCLES`.
 */
const aboutDay = (plan: EditedPlan, day: Day) => html`
  <div class="about-day">
    <input
      class="input day-name" placeholder="שם יום (יום א׳ — חזה)" aria-label="שם יום" autocomplete="off" enterkeyhint="next"
      .value=${live(day.day)} @input=${(event: Event) => nameDay(plan, day, (event.currentTarget as HTMLInputElement).value)}
    >
    <div class="row wrap estimate">
      <span>⏱ זמן אימון משוער</span>
      ${numberInput({
        label: 'זמן אימון משוער בדקות',
        placeholder: '—',
        whole: true,
        value: day.est_min ?? null,
        input: (minutes) => setDayMinutes(plan, day, minutes),
      })}
      <span>דקות</span>
      <small class="quiet">(בסוף האימון ${plan.page.isOwn ? 'תקבל משוב אם עמדת' : 'המתאמן יקבל משוב אם עמד'} בזמן)</small>
    </div>
    <div class="chips" role="group" aria-label="קבוצות שריר">
      ${MUSCLES.map(
        (muscle) => html`
          <button class="chip" aria-pressed=${day.muscles.includes(muscle)} @click=${() => toggleMuscle(plan, day, muscle)}>${muscle}</button>`,
      )}
    </div>
  </div>`
