/** The sets of an exercise, one line each, and the short notation in which a coach writes them all at once. */
import { html, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { Exercise } from '../../../domain/training/plan.ts'
import {
  changedSet,
  coachSetLabel,
  nextSet,
  SET_TYPES,
  type SetField,
  type SetRecord,
  setTypeOf,
  WORK_SECONDS,
} from '../../../domain/training/sets.ts'
import { readSets, writeSets } from '../../../domain/training/sets-notation.ts'
import { numberInput, selectInput } from '../../ui/field.ts'
import { closeIcon, plusIcon } from '../../ui/icons.ts'
import { changeExercise } from './plan.ts'
import './sets.css'

/**
 * The pairs are [value, label], the shape that selectInput takes as choices. They are the same for
 * every row, so they are built once.
 */
const typeChoices = SET_TYPES.map(({ key, label }) => [key as string, label] as const)

/**
 * Class added to a row for its set type. A type that has no entry here gets no extra class,
 * through the `?? ''` in setRow.
 */
const tones: Readonly<Record<string, string>> = {
  warm_up: 'warn',
  failure: 'bad',
  drop: 'plum',
  timed: 'cold',
}

export const setsTable = (exercise: Exercise): TemplateResult => html`
  <div class="sets">
    <div class="set titles" aria-hidden="true">
      <span>סט</span><span>סוג</span><span>ק"ג מומלץ</span><span>טווח חזרות</span>
    </div>
    ${exercise.sets.map((set, index) => setRow(exercise, set, index))}
    <div class="more-sets">
      <button class="button bare" @click=${() => addCoachSet(exercise)}>${plusIcon} הוסף סט</button>
      <input
        class="input" dir="auto" autocomplete="off" enterkeyhint="done" placeholder="4x8-12"
        aria-label="כל הסטים בקיצור" .value=${live(notationOf(exercise.sets))}
        @change=${writeCoachSets(exercise)}
      >
    </div>
  </div>`

/**
 * `number` is only for showing and for labels, while `index` addresses the set in every change.
 * The two must not be swapped, because the label comes from coachSetLabel and not from the
 * position alone.
 */
function setRow(exercise: Exercise, set: SetRecord, index: number): TemplateResult {
  const number = coachSetLabel(exercise.sets, index)
  const type = setTypeOf(set)
  const field = (name: Exclude<SetField, 'set_type'>, label: string, value: number) =>
    numberInput({
      label: `סט ${number}: ${label}`,
      value,
      // A null or undefined value becomes the empty string, but 0 stays "0", so changedSet
      // receives text in both cases.
      input: (typed) => updateCoachSet(exercise, index, name, String(typed ?? '')),
    })
  // The fallbacks are only shown and not stored: a set without repetitions shows 8 to 12. With
  // `??` a stored 0 stays visible, whereas `||` replaces 0 seconds with WORK_SECONDS.
  return html`
    <div class=${`set ${tones[type] ?? ''}`}>
      <b class="num">${number}</b>
      ${selectInput({
        label: `סט ${number}: סוג`,
        value: type,
        choices: typeChoices,
        change: (chosen) => updateCoachSet(exercise, index, 'set_type', chosen),
      })}
      ${field('recommended_kg', 'משקל מומלץ', set.recommended_kg ?? 0)}
      ${
        type === 'timed'
          ? html`<span class="range" title="שניות עבודה">${field('work_seconds', 'שניות עבודה', set.work_seconds || WORK_SECONDS)}<span>שנ׳</span></span>`
          : html`<span class="range">${field('reps_min', 'חזרות מ', set.reps_min ?? 8)}<span>עד</span>${field('reps_max', 'חזרות עד', set.reps_max ?? 12)}</span>`
      }
      <button class="button bare icon" aria-label=${`הסר סט ${number}`} @click=${() => removeCoachSet(exercise, index)}>${closeIcon}</button>
    </div>`
}

function updateCoachSet(exercise: Exercise, index: number, field: SetField, typed: string): void {
  // Builds on `now`, which changeExercise hands in, and not on the exercise that was drawn. Only
  // the set at `index` is replaced. The last argument tells a choice from the list apart from
  // typing.
  changeExercise(
    exercise,
    (now) => ({
      ...now,
      sets: now.sets.map((set, i) => (i === index ? changedSet(set, field, typed) : set)),
    }),
    field === 'set_type' ? 'pressed' : 'typed',
  )
}

const addCoachSet = (exercise: Exercise): void =>
  changeExercise(exercise, (now) => ({ ...now, sets: [...now.sets, nextSet(now.sets)] }))

const removeCoachSet = (exercise: Exercise, index: number): void =>
  changeExercise(exercise, (now) => ({ ...now, sets: now.sets.toSpliced(index, 1) }))

/** The notation holds no weights: it is shown without them, and those that stand there stay. */
const notationOf = (sets: SetRecord[]): string =>
  writeSets(sets.map((set) => ({ ...set, recommended_kg: 0 }))) ?? ''

/** What can't be read is marked, and the sets stay as they are; an emptied field shows them again. */
const writeCoachSets = (exercise: Exercise) => (event: Event) => {
  const field = event.currentTarget as HTMLInputElement
  // The refilled text equals the current notation, so the comparison below finds no difference and
  // nothing is changed.
  if (!field.value.trim()) field.value = notationOf(exercise.sets)
  const written = readSets(field.value)
  // The field can still be empty here, when notationOf has no notation for these sets. That is not
  // marked as a mistake.
  field.setCustomValidity(written || !field.value ? '' : 'למשל 4x8-12')
  // Weights are carried over by position. If the sets weigh 40 and 50 kg and three are written,
  // they get 40, 50 and 0; if one is written, it keeps 40.
  if (written && field.value !== notationOf(exercise.sets))
    changeExercise(exercise, (now) => ({
      ...now,
      sets: written.map((set, i) => ({ ...set, recommended_kg: now.sets[i]?.recommended_kg ?? 0 })),
    }))
}
