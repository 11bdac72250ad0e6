/** Two dialogs for an exercise's demo video: choosing one from the library, and previewing it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { LibraryExercise } from '../../../domain/training/exercise-library.ts'
import { cuesOf, NO_DEMO, resolveExerciseMedia } from '../../../domain/training/exercise-media.ts'
import { demoChoices } from '../../../domain/training/exercise-search.ts'
import type { Day, Exercise } from '../../../domain/training/plan.ts'
import { downloadName, safeVideoAddress } from '../../../domain/training/video-address.ts'
import { press } from '../../ui/button.ts'
import type { Dialog } from '../../ui/dialog.ts'
import { update } from '../../ui/draw.ts'
import { searchField } from '../../ui/field.ts'
import { type Empty, empty, loadFailed, skeleton } from '../../ui/loading.ts'
import { saveFile } from '../../ui/save-file.ts'
import { openSheet } from '../../ui/sheet.ts'
import { toast } from '../../ui/toast.ts'
import { cuesView, demoVideo } from '../exercises/demo-video.ts'
import { changeExercise, type EditedPlan, latestExercise } from './plan.ts'
import { videoUpload } from './video.ts'

interface Picker {
  plan: EditedPlan
  day: Day
  exercise: Exercise
  search: string
  sheet?: Dialog
}

export function openDemoPicker(plan: EditedPlan, day: Day, shown: Exercise): void {
  const exercise = latestExercise(plan, shown)
  const picker: Picker = { plan, day, exercise, search: '' }
  picker.sheet = openSheet({ title: '🎬 בחר הדגמה לתרגיל', note: exercise.name, layout: 'side' }, () =>
    pickerView(picker),
  )
}

const pickerView = (picker: Picker): TemplateResult => html`
  <div class="row search-above">
    <span class="grow">${searchField({
      label: 'חיפוש תרגיל',
      placeholder: 'חיפוש תרגיל...',
      value: picker.search,
      autofocus: true,
      input: (text) => update(picker, { search: text }),
    })}</span>
    ${
      picker.exercise.cues || resolveExerciseMedia(picker.exercise, picker.plan.page.library.now())
        ? html`<button class="button" @click=${() => clearDemoVideo(picker)}>✕ נקה</button>`
        : nothing
    }
  </div>
  ${demoList(picker)}`

function demoList(picker: Picker): TemplateResult {
  const { plan, day, exercise, search } = picker
  const { page } = plan
  const choices = demoChoices(page.library.now(), search, exercise.name)
  // The coach's films come first. If they came in later, the list would move under a finger.
  const isSettled = page.library.isWhole() || page.library.hasFailed()
  if (choices.length && isSettled)
    return html`<ul class="list">${choices.map((choice) => demoRow(choice, picker))}</ul>`
  if (page.library.hasFailed()) return loadFailed(() => page.library.load(), 'מאגר התרגילים לא נטען')
  if (!page.library.isWhole()) return skeleton(4)
  const wayOn = search.trim() ? {} : ownVideo(plan, day, exercise, () => picker.sheet?.close())
  return empty({ icon: '🎬', text: 'לא נמצאו תרגילים עם סרטון', ...wayOn })
}

function demoRow(choice: LibraryExercise, picker: Picker): TemplateResult {
  const isChosen = choice.video.toLowerCase() === picker.exercise.video_url.toLowerCase()
  const muscles = [choice.muscle_group, choice.sub_muscle_group].filter(Boolean).join(' · ')
  return html`
    <li><button class="item pick" aria-current=${isChosen} @click=${() => setDemoVideo(choice, picker)}>
      <span class="text"><b>${choice.name}</b><small>${muscles}</small></span>
      <span class=${isChosen ? 'tone accent' : 'quiet'}>${isChosen ? '✓ נבחר' : '▶ בחר'}</span>
    </button></li>`
}

/** Changes only the fields that belong to the video: the rest may have been edited since the dialog opened. */
const setDemo = (
  { plan, exercise }: Picker,
  demo: Pick<Exercise, 'video_url' | 'demo_ex_id' | 'cues'>,
): void => changeExercise(plan, exercise, (now) => ({ ...now, ...demo }))

function setDemoVideo({ id, video, cues }: LibraryExercise, picker: Picker): void {
  setDemo(picker, { video_url: video, demo_ex_id: id, cues: cues || null })
  void picker.sheet?.close()
}

/** Removes the video and its cues, whether the coach chose them or they were matched by name. */
function clearDemoVideo(picker: Picker): void {
  const none = { video_url: '', demo_ex_id: NO_DEMO, cues: null }
  setDemo(picker, none)
  update(picker, { exercise: { ...picker.exercise, ...none } })
}

/** Offers to upload a video for an exercise without one, on pages that allow it. */
function ownVideo(
  plan: EditedPlan,
  day: Day,
  exercise: Exercise,
  done: () => unknown,
): Pick<Empty, 'more' | 'action'> {
  const upload = videoUpload(plan, day, exercise)
  if (!upload) return {}
  const run = async () => {
    if (await upload()) await done()
  }
  return { more: 'סרטון שתעלה יישמר במאגר שלך', action: { label: 'העלה סרטון', run } }
}

/** Shows the video that the trainee will see. Does nothing for an exercise that the library doesn't know. */
export function previewExerciseMedia(plan: EditedPlan, day: Day, shown: Exercise): void {
  const exercise = latestExercise(plan, shown)
  const { page } = plan
  const media = resolveExerciseMedia(exercise, page.library.now())
  if (!media) return
  const { label } = media
  const address = safeVideoAddress(media.video)
  const cues = cuesOf(exercise, page.library.now())
  const chosen = page.isOwn ? '🎬 הדגמה שבחרת' : '🎬 הדגמה שנבחרה ע״י המאמן'
  const how = media.source === 'manual' ? chosen : '🔎 התאמה אוטומטית'
  const change = async () => {
    await sheet.close()
    page.chooseVideo?.(plan, day, exercise)
  }
  const view = (isBroken = false): TemplateResult => html`
    ${
      address && !isBroken
        ? demoVideo(address, label, () => sheet.draw(view(true)))
        : empty({
            icon: '🎬',
            text: isBroken ? 'הסרטון לא נטען' : 'אין סרטון זמין',
            ...ownVideo(plan, day, exercise, () => sheet.close()),
          })
    }
    ${cuesView(cues)}
    <footer class="buttons">
      ${address ? html`<button class="button" @click=${press(() => downloadDemoVideo(address, exercise.name))}>⬇ הורד סרטון</button>` : nothing}
      ${page.chooseVideo && page.mayEdit() ? html`<button class="button" @click=${change}>🔄 החלף הדגמה</button>` : nothing}
    </footer>`
  const sheet = openSheet({ title: exercise.name || label, note: `${how}: ${label}` }, view())
}

/** Saves the video to the device, named after the exercise. If its site doesn't allow that, opens it in a new tab instead. */
async function downloadDemoVideo(address: string, exerciseName: string): Promise<void> {
  toast('מוריד סרטון...')
  try {
    const answer = await fetch(address)
    if (!answer.ok) throw new Error(answer.statusText)
    saveFile(await answer.blob(), downloadName(exerciseName))
  } catch {
    const link = { href: address, target: '_blank', rel: 'noopener' }
    Object.assign(document.createElement('a'), link).click()
  }
}
