/** A finished workout, read at a glance by who did it and by his coach: what each set came to is bold, the rest quiet. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { type LoggedSet, readExercises, type Typed } from '../../../domain/training/logged-set.ts'
import { coachSetLabel, setTypeOf } from '../../../domain/training/sets.ts'
import './logged-workout.css'

interface Logged {
  exercises: unknown
  notes: string | null
}

/** `tools`: what one does with the whole of it. */
export const loggedWorkout = ({ exercises, notes }: Logged, tools?: unknown): TemplateResult => html`
  <div class="logged-workout">
    ${readExercises(exercises).map(
      ({ name, sets }) =>
        html`<h4 dir="auto">${name}</h4><ol>${sets.map((_, place) => setView(sets, place))}</ol>`,
    )}
    ${notes || tools ? html`<footer><p class="lines">${notes}</p>${tools ?? nothing}</footer>` : nothing}
  </div>`

/** What stands out: a warm-up is no work yet, and these are more than a working set. */
const kinds: Readonly<Record<string, string>> = {
  warm_up: 'warm-up',
  drop: 'tone plum',
  failure: 'tone accent',
}

/** "סט 2: 85 ק"ג × 6", of which only the numbers are seen. */
function setView(sets: readonly LoggedSet[], place: number): TemplateResult {
  const set = sets[place]!
  return html`
    <li class=${kinds[setTypeOf(set)] ?? ''}>
      <small><span class="unseen">סט </span>${coachSetLabel(sets, place)}<span class="unseen">:</span></small>
      <b class="num"><bdi dir="ltr">${shown(set.weight)}<span class="unseen"> ק"ג </span>×${shown(set.reps)}</bdi></b>
    </li>`
}

/** Without a weight, as in most exercises with one's own body, there is a line in its place. */
const shown = (typed: Typed): Typed => (typed == null || typed === '' || Number(typed) === 0 ? '—' : typed)
