/** Renders one set of the open workout: the weight, the repetitions, and the button that ticks it off. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { counted } from '../../../../domain/numbers.ts'
import { repsGoal } from '../../../../domain/training/earlier-sets.ts'
import { otherWeight } from '../../../../domain/training/progression.ts'
import type { SessionSet } from '../../../../domain/training/workout-session.ts'
import { press } from '../../../ui/button.ts'
import { numberInput } from '../../../ui/field.ts'
import { readNumber } from '../../../ui/numbers.ts'
import { range } from '../../../ui/range.ts'
import { changeSet, persistWorkoutDebounced } from './live.ts'
import { toggleSet } from './rest.ts'
import { startWorkTimer } from './work-timer.ts'

interface Row {
  set: SessionSet
  /** The exercise's index in the workout. `number` is the set's index in the exercise. */
  exerciseIndex: number
  number: number
  /** "3", or "3.5" for a drop set. */
  label: string
  /** The set's position in the order of the whole workout. The sets of a superset alternate. */
  turn: number
}

const TYPES: Readonly<Record<string, [label: string, tone: string]>> = {
  warm_up: ['חמ׳', 'cold'],
  failure: ['כשל', 'accent'],
  drop: ['דרופ סט', 'plum'],
  timed: ['זמן', 'good'],
}

/** The id of a set's row. */
export const setId = (exerciseIndex: number, number: number): string => `set-${exerciseIndex}-${number}`

/** Renders again only when this set has changed. */
export const setRow = (row: Row): unknown => guard([row.set, row.label], () => view(row))

function view({ set, exerciseIndex, number, label, turn }: Row): TemplateResult {
  // Stored types may be any text.
  const [type, tone] = Object.hasOwn(TYPES, set.set_type) ? TYPES[set.set_type]! : []
  const [least, most] = repsGoal(set)
  // In a completed set, last time's numbers would look like the new ones.
  const hint = (value: unknown) => (set.completed ? '—' : String(value || ''))
  const state = `${set.completed ? 'done' : ''} ${set.is_progression ? 'more' : ''} ${set.work_seconds ? 'timed' : ''}`
  return html`
    <li id=${setId(exerciseIndex, number)} class=${`set ${state}`} style=${`--turn: ${turn}`}>
      <div class="about">
        <b>סט ${label}</b> ${type ? html`<small class=${`tone ${tone}`}><b>${type}</b></small>` : nothing}
        ${
          set.work_seconds
            ? html`<button class="button" aria-label=${`סט ${label} על זמן, ${set.work_seconds} שניות`} @click=${press(() => startWorkTimer(exerciseIndex, number))}>▶ ${set.work_seconds}שנ׳</button>`
            : nothing
        }
        <small class="quiet">${set.done_as ? html`<bdi title=${set.done_as}>${set.done_as}</bdi>` : before(set)}</small>
      </div>
      ${numberInput({
        label: `ק"ג, סט ${label}`,
        value: readNumber(set.weight),
        placeholder: hint(set.suggested_kg),
        input: (kilos) => write(exerciseIndex, number, 'weight', kilos),
      })}
      ${numberInput({
        label: `חזרות, סט ${label}`,
        whole: true,
        value: readNumber(set.reps, true),
        placeholder: hint(repsHint(set)),
        input: (reps) => write(exerciseIndex, number, 'reps', reps),
      })}
      <button class="tick-off" aria-pressed=${set.completed} aria-label=${`סט ${label} בוצע`} @click=${press(() => toggleSet(exerciseIndex, number))}>
        ${set.completed ? '✓' : '○'}
      </button>
      <small class="tone accent">${weightGoal(set)}</small>
      <small class="quiet">${least ? html`יעד: ${range(least, most)}` : nothing}</small>
    </li>`
}

/** Last time's weight and repetitions. The trainee may have typed only one of them. */
function before({ prev_weight, prev_reps }: SessionSet): unknown {
  if (prev_weight && prev_reps) return html`קודם: <bdi dir="ltr">${prev_weight}×${prev_reps}</bdi>`
  if (prev_reps) return `קודם: ${counted(prev_reps, 'חזרה אחת', 'חזרות')}`
  return prev_weight ? `קודם: ${prev_weight} ק"ג` : nothing
}

/** The next step up, or the weight that the coach or a deload wants in place of last time's. */
function weightGoal(set: SessionSet): unknown {
  const { is_progression, suggested_kg: low, suggested_high: high } = set
  const other = otherWeight(set)
  if (!is_progression) return other ? `יעד: ${other} ק"ג` : nothing
  return html`↑ ${range(low, Math.max(low, high))} ק"ג`
}

/** Last time's repetitions, if they fit the plan. With clearly more weight, the fewest that are planned. */
function repsHint(set: SessionSet): number {
  const { prev_reps, prev_weight, suggested_kg, suggested_high } = set
  const [least, most] = repsGoal(set)
  if (!prev_reps || !most) return prev_reps || most
  const isHeavier = suggested_kg > prev_weight && !suggested_high
  return isHeavier ? least : Math.min(Math.max(prev_reps, least), most)
}

function write(exerciseIndex: number, number: number, field: 'weight' | 'reps', typed: number | null): void {
  changeSet(exerciseIndex, number, { [field]: typed === null ? '' : String(Math.max(0, typed)) })
  persistWorkoutDebounced()
}
