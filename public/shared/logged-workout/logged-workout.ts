/** Renders a finished workout for the trainee and the coach: weight and repetitions of each set, by exercise. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { type LoggedSet, readExercises, type Typed } from '../../../domain/training/logged-set.ts'
import { coachSetLabel, setTypeOf } from '../../../domain/training/sets.ts'
import './logged-workout.css'

interface Logged {
  exercises: unknown
  notes: string | null
}

/** `tools`: buttons for the whole workout. */
export const loggedWorkout = ({ exercises, notes }: Logged, tools?: unknown): TemplateResult => html`
  <div class="stack logged-workout">
    ${readExercises(exercises).map(
      ({ name, sets }) =>
        html`<h4><bdi>${name}</bdi></h4><ol>${sets.map((_, index) => setView(sets, index))}</ol>`,
    )}
    ${notes || tools ? html`<footer class="row"><p class="lines">${notes}</p>${tools ?? nothing}</footer>` : nothing}
  </div>`

/** Classes for sets that look different from a normal working set. */
const kinds: Readonly<Record<string, string>> = {
  warm_up: 'warm-up',
  drop: 'tone plum',
  failure: 'tone accent',
}

/** A screen reader hears "סט 2: 85 ק"ג × 6". On the screen only the numbers are visible. */
function setView(sets: readonly LoggedSet[], index: number): TemplateResult {
  const set = sets[index]!
  return html`
    <li class=${kinds[setTypeOf(set)] ?? ''}>
      <small><span class="unseen">סט </span>${coachSetLabel(sets, index)}<span class="unseen">:</span></small>
      <b class="num"><bdi dir="ltr">${shown(set.weight)}<span class="unseen"> ק"ג </span>×${shown(set.reps)}</bdi></b>
    </li>`
}

/** Shows a dash for a missing value or 0, such as the weight of most bodyweight exercises. */
const shown = (typed: Typed): Typed => (typed == null || typed === '' || Number(typed) === 0 ? '—' : typed)
