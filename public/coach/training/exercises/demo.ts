/** The demo film of a plan exercise: choosing one from the library, and looking at it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { LibraryExercise } from '../../../../domain/training/exercise-library.ts'
import { cuesOf, exNeedsVideo, resolveExerciseMedia } from '../../../../domain/training/exercise-media.ts'
import { demoChoices } from '../../../../domain/training/exercise-search.ts'
import type { Exercise } from '../../../../domain/training/plan.ts'
import { safeVideoAddress } from '../../../../domain/training/video-address.ts'
import { cuesView, demoFilm } from '../../../shared/exercises/demo-film.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { searchField } from '../../../ui/field.ts'
import { type Empty, empty, loadFailed } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { mayEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { downloadDemoVideo } from './download.ts'
import { exerciseLibrary, libraryFailed, loadExerciseLibrary } from './library.ts'
import { type FilmUse, pickExerciseVideo } from './upload.ts'
import './demo.css'

/**
 * The state of one open picker, changed in place: typing rewrites `search`, and clearing the film
 * replaces `exercise`. `sheet` is optional because the first view is built before the sheet
 * exists.
 */
interface Picker {
  exercise: Exercise
  use: FilmUse
  search: string
  sheet?: Dialog
}

/**
 * The picker comes first because the handlers in its view hold on to it, and the sheet is filled
 * in once openSheet returns. The handlers run only later, so they find it there.
 */
export function openDemoPicker(exercise: Exercise, use: FilmUse): void {
  const picker: Picker = { exercise, use, search: '' }
  picker.sheet = openSheet(
    { title: '🎬 בחר הדגמה לתרגיל', note: exercise.name, place: 'side' },
    pickerView(picker),
  )
}

const redraw = (picker: Picker): void => picker.sheet?.draw(pickerView(picker))

/**
 * The view is built afresh from the picker each time, so a handler must write to the picker before
 * it calls redraw. The clear button shows only while the picker's exercise has a film.
 */
const pickerView = (picker: Picker): TemplateResult => html`
  <div class="row demo-search">
    <span class="grow">${searchField({
      label: 'חיפוש תרגיל',
      placeholder: 'חיפוש תרגיל...',
      value: picker.search,
      autofocus: true,
      input(text) {
        picker.search = text
        redraw(picker)
      },
    })}</span>
    ${
      picker.exercise.video_url
        ? html`<button class="button" @click=${() => clearDemoVideo(picker)}>✕ נקה</button>`
        : nothing
    }
  </div>
  ${demoList(picker)}`

function demoList(picker: Picker): TemplateResult {
  const { exercise, search } = picker
  // Failure is tested before the search, because without the exercise file exerciseLibrary() gives
  // an empty list, which would look like a search that found nothing.
  if (libraryFailed()) {
    // Redraws whatever the outcome: a second failure shows the same message again, and a success
    // shows the list.
    const retry = async () => {
      await loadExerciseLibrary()
      redraw(picker)
    }
    return loadFailed(retry, 'מאגר התרגילים לא נטען')
  }
  const choices = demoChoices(exerciseLibrary(), search, exercise.name)
  if (choices.length) return html`<ul class="list">${choices.map((choice) => demoRow(choice, picker))}</ul>`
  // Uploading is offered only while the search is blank. A search without results says something
  // about the words typed, not about whether this exercise lacks a film.
  const wayOn = search.trim() ? {} : ownFilm(exercise, picker.use, () => picker.sheet?.close())
  return empty({ icon: '🎬', text: 'לא נמצאו תרגילים עם סרטון', ...wayOn })
}

function demoRow(choice: LibraryExercise, picker: Picker): TemplateResult {
  // Compares film addresses without regard to letter case, not library ids, so two library
  // exercises that share one film are both marked as chosen.
  const isChosen = choice.video.toLowerCase() === picker.exercise.video_url.toLowerCase()
  // Missing groups are dropped before joining, so an exercise with only a main group shows no
  // dangling separator.
  const muscles = [choice.muscle_group, choice.sub_muscle_group].filter(Boolean).join(' · ')
  return html`
    <li><button class="item pick" aria-current=${isChosen} @click=${() => setDemoVideo(choice, picker)}>
      <span class="text"><b>${choice.name}</b><small>${muscles}</small></span>
      <span class=${isChosen ? 'tone accent' : 'quiet'}>${isChosen ? '✓ נבחר' : '▶ בחר'}</span>
    </button></li>`
}

/**
 * Address, library id and cues go to the plan in one change, so they cannot come from different
 * films; empty cues are stored as null. The picker's own exercise is left as it was, since the
 * sheet closes right after.
 */
function setDemoVideo({ id, video, cues }: LibraryExercise, { use, sheet }: Picker): void {
  use.choose({ video_url: video, demo_ex_id: id, cues: cues || null })
  void sheet?.close()
}

/** Cues are those of the film's exercise, so they go with it; a save finds the exercise's own. */
function clearDemoVideo(picker: Picker): void {
  const none = { video_url: '', demo_ex_id: null, cues: null }
  picker.use.choose(none)
  // The picker holds its own reference to the exercise, and the plan change above does not alter
  // that object. Without this copy the redraw would still mark the old film as chosen and keep the
  // clear button.
  picker.exercise = { ...picker.exercise, ...none }
  redraw(picker)
}

/** The way on for an exercise without a film: the coach adds his own. */
function ownFilm(exercise: Exercise, use: FilmUse, done: () => unknown): Pick<Empty, 'more' | 'action'> {
  // Callers spread the result into their empty message, so an empty object simply adds neither
  // text nor button.
  if (panel.selfMode || !mayEdit() || !exNeedsVideo(exercise, exerciseLibrary())) return {}
  const run = async () => {
    // `done` closes the sheet, and only after a stored film. If the coach picks no file or the
    // upload fails, the sheet stays open for another try.
    if (await pickExerciseVideo(exercise, use)) await done()
  }
  return { more: 'סרטון שתעלה יישמר במאגר שלך', action: { label: 'העלה סרטון', run } }
}

/** Shows the film that the trainee will see. Nothing happens for an exercise that the library does not know. */
export function previewExerciseMedia(exercise: Exercise, use: FilmUse): void {
  const media = resolveExerciseMedia(exercise, exerciseLibrary())
  if (!media) return
  const { label } = media
  // With no usable address the sheet shows the empty message instead of the player, and the
  // download button is left out.
  const film = safeVideoAddress(media.video)
  const cues = cuesOf(exercise, exerciseLibrary())
  const how = media.source === 'manual' ? '🎬 הדגמה שנבחרה ע״י המאמן' : '🔎 התאמה אוטומטית'
  const change = async () => {
    // Waits for the preview to close before the picker opens, so the two sheets do not overlap.
    await sheet.close()
    openDemoPicker(exercise, use)
  }
  // `sheet` is declared further down and view() already runs while it is being created, so the
  // view may use it only inside callbacks. If the player reports a failure, the same sheet is
  // drawn again with isBroken set: a message replaces the film, while the download button stays
  // because it depends on the address alone.
  const view = (isBroken = false): TemplateResult => html`
    ${
      film && !isBroken
        ? demoFilm(film, label, () => sheet.draw(view(true)))
        : empty({
            icon: '🎬',
            text: isBroken ? 'הסרטון לא נטען' : 'אין סרטון זמין',
            ...ownFilm(exercise, use, () => sheet.close()),
          })
    }
    ${cuesView(cues)}
    <footer class="buttons">
      ${film ? html`<button class="button" @click=${press(() => downloadDemoVideo(film, exercise.name))}>⬇ הורד סרטון</button>` : nothing}
      ${mayEdit() ? html`<button class="button" @click=${change}>🔄 החלף הדגמה</button>` : nothing}
    </footer>`
  const sheet = openSheet({ title: exercise.name || label, note: `${how}: ${label}` }, view())
}
