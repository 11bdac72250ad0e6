/** Replaces an exercise in the current workout, for instance when the machine is taken. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted } from '../../../../domain/numbers.ts'
import { type SwapChoice, swapChoices } from '../../../../domain/training/trainee-library.ts'
import { type SessionExercise, swapExercise } from '../../../../domain/training/workout-session.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { searchField } from '../../../ui/field.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { changeWorkout, live, persistWorkout, suggestWhenKnown, trainedBefore } from '../workout/live.ts'
import { exerciseDB, withExercises } from './library.ts'

/**
 * State of one open dialog. Each press of the button makes a new one, so the search starts empty.
 */
interface Swap {
  /** The exercise's index in the workout. */
  index: number
  /**
   * The exercise to replace, as named when the dialog opened. The choices are looked up by this
   * name, while the swap itself goes by `index`.
   */
  name: string
  search: string
  sheet?: Dialog
}

export const swapButton = ({ name }: SessionExercise, index: number): TemplateResult => html`
  <button class="button" @click=${press(() => openSwapModal(name, index))}>🔄 החלפה</button>`

function openSwapModal(name: string, index: number): void {
  const swap: Swap = { index, name, search: '' }
  // Stored only after the opening, because the drawing function already needs `swap`. This is why
  // `sheet` is optional.
  swap.sheet = openSheet(
    { title: '🔄 החלף תרגיל', note: html`במקום <bdi>${name}</bdi>`, layout: 'side' },
    () => view(swap),
  )
  // Closes together with the workout: a finished one may be sent automatically while this dialog is open.
  void live.screen?.closed.then(() => swap.sheet?.close())
}

const view = (swap: Swap): TemplateResult => html`
  <div class="search-above">${searchField({
    label: 'חיפוש תרגיל',
    placeholder: 'חיפוש תרגיל...',
    value: swap.search,
    autofocus: true,
    input: (text) => update(swap, { search: text }),
  })}</div>
  ${choicesView(swap)}`

function choicesView(swap: Swap): unknown {
  // Worked out again at each draw, so the list follows the search text.
  const choices = swapChoices(swap.name, swap.search, exerciseDB())
  const list = choices.length
    ? html`<ul class="list">${choices.map((choice) => choiceRow(choice, swap))}</ul>`
    : nothing
  // The hint that one can search by name is added only while the search is blank. Spaces alone
  // count as blank.
  const none = () =>
    empty({ icon: '🔄', text: 'לא נמצאו תרגילים', more: swap.search.trim() ? '' : 'אפשר לחפש לפי שם' })
  // Only the empty message depends on `withExercises`. The list stands beside it, so choices that
  // were found show whatever it draws.
  return [withExercises(() => (choices.length ? nothing : none())), list]
}

function choiceRow({ exercise, shared }: SwapChoice, swap: Swap): TemplateResult {
  // At most three names: the main group and the first two muscles. The filter drops a missing
  // group, which would otherwise leave a stray separator.
  const muscles = [exercise.mainGroup, ...exercise.muscles.slice(0, 2)].filter(Boolean).join(' · ')
  return html`
    <li><button class="item pick" @click=${press(() => swapSessionExercise(exercise, swap))}>
      <span class="text"><b dir="auto">${exercise.name}</b><small>${muscles}</small></span>
      ${shared ? html`<small class="chip">${counted(shared, 'שריר משותף אחד', 'שרירים משותפים')}</small>` : nothing}
    </button></li>`
}

function swapSessionExercise(chosen: { id: number; name: string }, { index, sheet }: Swap): void {
  // The workout may have ended since the dialog opened. Then nothing is swapped and the dialog
  // just closes.
  if (live.workout) {
    changeWorkout((session) => swapExercise(session, index, chosen, trainedBefore()))
    // Must follow the change, so that the new exercise is in what gets stored.
    persistWorkout()
    void suggestWhenKnown()
  }
  void sheet?.close()
}
