/** Renders one exercise of a day: a summary line that opens into its fields. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { Day, Exercise } from '../../../domain/training/plan.ts'
import { type SetRecord, setTypeOf } from '../../../domain/training/sets.ts'
import { setsInShort } from '../../../domain/training/sets-notation.ts'
import { MAX_GROUP } from '../../../domain/training/supersets.ts'
import { TECHNIQUES, techniqueOf } from '../../../domain/training/techniques.ts'
import { REST_CHOICES, restText } from '../../../domain/training/times.ts'
import { selectField, textAreaInput } from '../../ui/field.ts'
import { downIcon } from '../../ui/icons.ts'
import { range } from '../../ui/range.ts'
import { idOf } from '../../ui/records.ts'
import { keepUnderThumb } from '../../ui/under-thumb.ts'
import { previewExerciseMedia } from './demo.ts'
import { enterName, leaveName, suggestExercises } from './names.ts'
import { changeExercise, type EditedPlan, toggleOpened } from './plan.ts'
import { setsTable } from './sets.ts'
import type { SupersetPosition } from './superset-position.ts'
import { exerciseTools } from './tools.ts'
import { matchedWith, mediaTile } from './video.ts'
import './exercise.css'

/**
 * The fields are built only while `isOpen`; a closed exercise renders `inShort` inside the toggle
 * button instead. The media tile, the tools and that button stay outside `editable`, because its
 * disabled fieldset would stop read-only users from opening an exercise or previewing its media.
 * The page's own `fields` go inside it, so they are disabled along with the rest. While closed,
 * the button has no `aria-label`, so the summary text serves as its name.
 */
export const exerciseEditor = (
  plan: EditedPlan,
  day: Day,
  exercise: Exercise,
  position: SupersetPosition,
  isOpen: boolean,
): TemplateResult => html`
  <article id=${idOf(exercise)} class=${`exercise ${position.inGroup} ${isOpen ? 'opened' : ''}`} aria-label=${exercise.name || 'תרגיל חדש'}>
    ${
      position.inGroup === 'first'
        ? html`<h4 class="superset">🔗 ${position.groupSize < MAX_GROUP ? 'סופר-סט' : 'טריפל-סט'}</h4>`
        : nothing
    }
    ${mediaTile(plan, exercise, () => previewExerciseMedia(plan, day, exercise))}
    ${isOpen ? [name(plan, exercise), exerciseTools(plan, day, exercise, position)] : nothing}
    <button
      class="line" aria-expanded=${isOpen} aria-label=${isOpen ? 'סגור את התרגיל' : nothing}
      @click=${keepUnderThumb(() => toggleOpened(plan, exercise))}
    >${isOpen ? nothing : inShort(plan, exercise)}${downIcon}</button>
    ${isOpen ? editable(plan, [setsTable(plan, exercise), manner(plan, exercise), plan.page.fields?.(plan, exercise)]) : nothing}
  </article>`

/** The summary: name, sets, weight and rest. Warm-up and drop sets are counted apart from the working sets. */
function inShort({ page }: EditedPlan, { name, sets, rest_time }: Exercise): TemplateResult {
  // Counts by the result of `setTypeOf`, as the filter for `work` does, so a set can't be counted
  // both here and there.
  const of = (type: string) => sets.filter((set) => setTypeOf(set) === type).length
  // Excludes two types instead of picking one, so a set of any other type still counts as a
  // working set. Two warm-ups, three normal sets and one drop set leave three in `work`.
  const work = sets.filter((set) => !['warm_up', 'drop'].includes(setTypeOf(set)))
  // Zero hides that part of the summary, one shows just the word, and a higher count puts the
  // number before it.
  const [warmUps, drops] = [of('warm_up'), of('drop')]
  // Takes `work`, not `sets`: a 10 kg warm-up before sets of 20 and 25 kg must not turn "20–25"
  // into "10–25".
  const kilos = kilosOf(work)
  const noted = page.notes?.toneOf(name)
  // The sets notation is isolated as left-to-right, or the surrounding Hebrew could reorder its
  // numbers and signs.
  return html`
    <span class="called"><b class="clip">${name || 'תרגיל חדש'}</b>${
      noted
        ? html`<i class=${`dot ${noted}`} role="img" aria-label=${noted === 'bad' ? 'המתאמן כתב על כאב' : 'יש הערות של המתאמן'}></i>`
        : nothing
    }</span>
    <span class="how">
      <span class="clip">${warmUps ? html`<small class="beside">${warmUps > 1 ? `${warmUps} ` : nothing}חימום +</small> ` : nothing}<b
        class="num"><bdi dir="ltr">${setsInShort(work)}</bdi></b>${drops ? html` <small class="beside">+ ${drops > 1 ? `${drops} ` : nothing}דרופ</small>` : nothing}</span>
      <span>${kilos ? html`<b class="num">${kilos}</b> ק"ג` : nothing}</span>
      <span>${restText(rest_time)}</span>
    </span>`
}

/** "20", or "20–25" where the sets differ; empty without a recommended weight. */
function kilosOf(sets: readonly SetRecord[]): unknown {
  // A weight of 0 or a missing one becomes an empty list, which `flatMap` drops: 0, 20 and 25 give
  // [20, 25].
  const kilos = sets.flatMap(({ recommended_kg }) => recommended_kg || [])
  // Without any weights these are Infinity and -Infinity, so they may only be used after the
  // length check below.
  const [least, most] = [Math.min(...kilos), Math.max(...kilos)]
  // The empty string is falsy, which makes `inShort` leave out the unit as well.
  return kilos.length ? range(least, most) : ''
}

/**
 * The handlers rely on their order: focus records the exercise as it was, input renames from that
 * record, and blur compares the two names to decide whether the weights still apply. `live` checks
 * against the field's real content, so a render corrects the field only where it differs from the
 * plan. `saveTraining` finds this field by its `name` class to end the typing before it saves.
 */
const name = (plan: EditedPlan, exercise: Exercise) =>
  editable(
    plan,
    html`
      <input
        class="input name" placeholder="שם תרגיל" aria-label="שם תרגיל" autocomplete="off" enterkeyhint="next"
        .value=${live(exercise.name)} @focus=${enterName(exercise)} @input=${suggestExercises(plan, exercise)} @blur=${leaveName(plan)}
      >
      ${matchedWith(plan, exercise)}`,
    'named',
  )

/** Rest, technique and the coach's tip. */
function manner(plan: EditedPlan, exercise: Exercise): TemplateResult {
  // These values are only for display. Each change below starts from `now`, so it doesn't undo
  // edits made since this render.
  const { rest_time, description } = exercise
  // Decides both the highlight and the explanation, so choosing another technique has to render
  // again.
  const technique = techniqueOf(exercise.technique)
  // Imported plans can have a rest time that isn't among the choices, such as 100 seconds.
  const rests = [...new Set([...REST_CHOICES, rest_time])].sort((a, b) => a - b)
  // The tip is changed as `typed`, which skips renders once the plan has unsaved changes. Rest and
  // technique use the default, `pressed`, and render each time.
  return html`
    <div class="manner">
      ${selectField({
        label: '⏱ מנוחה בין סטים:',
        value: rest_time,
        choices: rests.map((seconds) => [seconds, restText(seconds)] as const),
        change: (seconds) => changeExercise(plan, exercise, (now) => ({ ...now, rest_time: seconds })),
      })}
      <div class=${technique ? 'chosen' : ''}>
        ${selectField({
          label: '🎯 טכניקה:',
          value: exercise.technique || 'none',
          choices: TECHNIQUES.map(({ key, name }) => [key, name] as const),
          change: (key) => changeExercise(plan, exercise, (now) => ({ ...now, technique: key })),
        })}
      </div>
      ${technique ? html`<p class="technique"><b>🎯 ${technique.name}:</b> ${technique.explanation}</p>` : nothing}
      ${textAreaInput({
        label: 'טיפ / תיאור טכני',
        placeholder: `טיפ / תיאור טכני לתרגיל (יוצג ${plan.page.isOwn ? '' : 'למתאמן '}בזמן האימון)...`,
        rows: 1,
        value: description,
        input: (text) => changeExercise(plan, exercise, (now) => ({ ...now, description: text }), 'typed'),
      })}
    </div>`
}

/** Wraps fields that change the plan. Users who may only read it see the values, but can't change them. */
const editable = ({ page }: EditedPlan, content: unknown, look = ''): TemplateResult =>
  html`<fieldset class=${look} ?disabled=${!page.mayEdit()}>${content}</fieldset>`
