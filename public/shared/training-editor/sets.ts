/** Renders the sets of an exercise, one row each. */
import { html, type TemplateResult } from 'lit-html'
import type { Exercise } from '../../../domain/training/plan.ts'
import {
  coachSetLabel,
  nextSet,
  SET_TYPES,
  type SetNumber,
  type SetRecord,
  setTypeOf,
  WORK_SECONDS,
  withNumber,
  withType,
} from '../../../domain/training/sets.ts'
import { press } from '../../ui/button.ts'
import { numberInput, selectInput } from '../../ui/field.ts'
import { closeIcon, plusIcon } from '../../ui/icons.ts'
import type { Change } from '../../ui/records.ts'
import { changeExercise, type EditedPlan, type How } from './plan.ts'
import './sets.css'

/**
 * Pairs of value and label, as the type menu in `setRow` takes them. The keys are widened to
 * `string`.
 */
const typeChoices = SET_TYPES.map(({ key, label }) => [key as string, label] as const)

/**
 * Colour class of a row by set type. A type that is not listed gets an empty class in `setRow`, so
 * its row has no tone.
 */
const tones: Readonly<Record<string, string>> = {
  warm_up: 'warn',
  failure: 'bad',
  drop: 'plum',
  timed: 'cold',
}

/**
 * The titles are hidden from screen readers because every field in a row carries its own label
 * with the set's number.
 */
export const setsTable = (plan: EditedPlan, exercise: Exercise): TemplateResult => html`
  <div class="stack tight sets">
    <div class="set titles" aria-hidden="true">
      <span>סט</span><div class="joined"><span>סוג</span><span>ק"ג מומלץ</span><span>טווח חזרות</span></div>
    </div>
    ${exercise.sets.map((set, index) => setRow(plan, exercise, set, index))}
    <button class="button bare" @click=${() => addCoachSet(plan, exercise)}>${plusIcon} הוסף סט</button>
  </div>`

/**
 * `index` is the set's place in the array, and edits and removal go by it. The number from
 * `coachSetLabel` is only for display.
 */
function setRow(plan: EditedPlan, exercise: Exercise, set: SetRecord, index: number): TemplateResult {
  const number = coachSetLabel(exercise.sets, index)
  // The type also decides the fields. A timed set shows its work seconds, and `WORK_SECONDS` if
  // they are missing or 0; other sets show a range, 8 to 12 where unset. Drawing these defaults
  // does not store them in the set.
  const type = setTypeOf(set)
  const field = (name: SetNumber, label: string, value: number) =>
    numberInput({
      label: `סט ${number}: ${label}`,
      value,
      whole: name !== 'recommended_kg',
      // Only typed numbers pass 'typed'; choosing a type, adding and removing leave `how` unset.
      input: (typed) => updateCoachSet(plan, exercise, index, (now) => withNumber(now, name, typed), 'typed'),
    })
  return html`
    <div class=${`set ${tones[type] ?? ''}`}>
      <b class="num">${number}</b>
      <div class="joined">
        ${selectInput({
          label: `סט ${number}: סוג`,
          value: type,
          choices: typeChoices,
          change: (chosen) => updateCoachSet(plan, exercise, index, (now) => withType(now, chosen)),
        })}
        ${field('recommended_kg', 'משקל מומלץ', set.recommended_kg ?? 0)}
        ${
          type === 'timed'
            ? html`<span class="range" title="שניות עבודה">${field('work_seconds', 'שניות עבודה', set.work_seconds || WORK_SECONDS)}<span>שנ׳</span></span>`
            : html`<span class="range">${field('reps_min', 'חזרות מ', set.reps_min ?? 8)}<span>עד</span>${field('reps_max', 'חזרות עד', set.reps_max ?? 12)}</span>`
        }
      </div>
      <button class="button bare icon" aria-label=${`הסר סט ${number}`} @click=${press(() => removeCoachSet(plan, exercise, index))}>${closeIcon}</button>
    </div>`
}

/**
 * Changes one set, starting from the exercise as `changeExercise` hands it over and not from the
 * one that was drawn. `with` copies the array, so the old list stays intact, and throws if `index`
 * is past its end.
 */
const updateCoachSet = (
  plan: EditedPlan,
  exercise: Exercise,
  index: number,
  change: Change<SetRecord>,
  how?: How,
): void =>
  changeExercise(
    plan,
    exercise,
    (now) => ({ ...now, sets: now.sets.with(index, change(now.sets[index]!)) }),
    how,
  )

const addCoachSet = (plan: EditedPlan, exercise: Exercise): void =>
  changeExercise(plan, exercise, (now) => ({ ...now, sets: [...now.sets, nextSet(now.sets)] }))

/**
 * The sets after the removed one move up: without index 1, the set at 2 becomes 1. The last
 * remaining set can go too, which leaves an empty list.
 */
const removeCoachSet = (plan: EditedPlan, exercise: Exercise, index: number): void =>
  changeExercise(plan, exercise, (now) => ({ ...now, sets: now.sets.toSpliced(index, 1) }))
