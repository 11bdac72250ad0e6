/** Exercises that the owner adds with a video and cues. All coaches and trainees get them in their library. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { videoPath } from '../../../domain/training/coach-video.ts'
import { MUSCLE_FILTER } from '../../../domain/training/exercise-catalogue.ts'
import { safeVideoAddress } from '../../../domain/training/video-address.ts'
import { sb } from '../../backend.ts'
import { refusal, succeeded } from '../../rows/answers.ts'
import { once } from '../../rows/once.ts'
import { reading } from '../../rows/reading.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { chooseFiles } from '../../ui/choose-file.ts'
import { update } from '../../ui/draw.ts'
import { bindChange, bindInput, selectField, textArea, textField } from '../../ui/field.ts'
import { firstFew } from '../../ui/first-few.ts'
import { fold } from '../../ui/fold.ts'
import { deleteIcon } from '../../ui/icons.ts'
import { listRow } from '../../ui/list-row.ts'
import { status } from '../../ui/loading.ts'
import { videoPlayer } from '../../ui/player.ts'
import { recordOf } from '../../ui/sections.ts'
import { watchUnsaved } from '../../ui/unsaved.ts'
import { wholePage } from '../people.ts'
import { shown as onScreen } from '../screen.ts'
import { exercisesWithVideos } from './lists.ts'

type Video = Tables['custom_exercises']['row']

/**
 * The id settles the order of rows created at the same moment. The parameter doesn't affect the
 * query; it is only the key under which the answer is kept, here one for each opening of the
 * screen.
 */
const customExercises = reading((_opening: object) =>
  sb.from('custom_exercises').select().order('created_at', 'desc').order('id', 'desc'),
)

/**
 * The first call for an opening creates the box and starts loading the list. Later calls return
 * the same box, so what was typed survives redrawing and nothing is requested again.
 */
const boxOf = recordOf((opening: object) => {
  void customExercises.load(opening)
  return {
    name: '',
    muscle_group: MUSCLE_FILTER[0]!,
    video_url: '',
    cues: '',
    message: null as [text: string, kind: 'busy' | 'ok' | 'err'] | null,
  }
})
type Box = ReturnType<typeof boxOf>

// The screen is checked first, because `boxOf` would otherwise create a box and load the videos
// for a screen that doesn't show them. The muscle group isn't compared, since it has a value from
// the start and alone is no work to lose.
watchUnsaved({
  isUnsaved() {
    if (onScreen.screen?.id !== 'exercises') return false
    const { name, video_url, cues } = boxOf(onScreen.opening)
    return !!(name.trim() || video_url.trim() || cues.trim())
  },
})

const SHOWN_FIRST = 20

export function videos(opening: object): TemplateResult {
  // Called for its effect: it starts the load even if the body isn't drawn, so that the summary
  // can show the number of videos.
  boxOf(opening)
  return fold({
    id: 'exercise-videos',
    level: 3,
    icon: '🎬',
    title: 'מאגר סרטונים — הוספת תרגיל ידנית (סרטון + דגשים)',
    summary: customExercises.gist(opening, ({ length }) => length || nothing),
    body: () => html`
      <p class="quiet">התרגיל יתווסף לכל המאמנים והמתאמנים, עם הסרטון והדגשים שמתחתיו.</p>
      ${form(opening)}
      ${customExercises.view(opening, 'מאגר הסרטונים לא נטען', (rows) => videoList(opening, rows))}`,
  })
}

/**
 * The fields write straight into the box, which `saveCustomExercise` reads on submit. The upload
 * button has type "button" because it would otherwise submit the form, and the file's link would
 * not be there yet.
 */
function form(opening: object): TemplateResult {
  const box = boxOf(opening)
  return html`
    <form class="stack" novalidate @submit=${press(() => saveCustomExercise(opening))}>
      <div class="grid">
        ${textField({ label: 'שם', placeholder: 'שם התרגיל', maxLength: 120, ...bindInput(box, 'name') })}
        ${selectField({
          label: 'קבוצת שריר',
          choices: MUSCLE_FILTER.map((muscle) => [muscle, muscle] as const),
          ...bindChange(box, 'muscle_group'),
        })}
      </div>
      <div class="video-address">
        ${textField({
          label: 'סרטון',
          type: 'url',
          placeholder: '\u2067קישור לסרטון (URL) — או העלה קובץ ←\u2069', // Hebrew text in a left-to-right field
          ...bindInput(box, 'video_url'),
        })}
        <button type="button" class="button" @click=${press(() => uploadVideo(box))}>📎 העלה סרטון</button>
      </div>
      ${textArea({
        label: 'דגשים',
        placeholder: 'דגשי ביצוע, שורה לכל שלב:\n1. שכב על הספסל, שכמות לאחור\n2. הורד לאט עד החזה',
        ...bindInput(box, 'cues'),
      })}
      <div class="row wrap">
        <button class="button">💾 שמור למאגר</button>
        ${box.message ? status(...box.message) : nothing}
      </div>
    </form>`
}

function videoList(opening: object, rows: readonly Video[]): TemplateResult {
  if (!rows.length) return html`<p class="quiet">עדיין לא הוספת תרגילים למאגר הסרטונים.</p>`
  // Only the first rows are drawn at the start, but the heading below counts all of them.
  const { shown, more } = firstFew(boxOf(opening), rows, SHOWN_FIRST)
  return html`
    <section>
      <h4>תרגילים שהוספת (${rows.length}):</h4>
      <ul class="list">${shown.map((row) =>
        listRow({
          title: html`<bdi>${row.name}</bdi>`,
          note: html`${row.muscle_group} · ${row.video_url ? videoName(row.video_url) : '⚠ ללא סרטון'} · ${row.cues ? '📋 דגשים' : 'ללא דגשים'}`,
          actions: html`
            <button
              class="button bare icon" title="מחק" aria-label=${`מחק: ${row.name}`}
              @click=${press(() => deleteCustomExercise(opening, row))}
            >${deleteIcon}</button>`,
        }),
      )}</ul>${more}
    </section>`
}

/**
 * Text that `safeVideoAddress` turns down gets the same label without a link, so it never becomes
 * an `href`.
 */
function videoName(stored: string): unknown {
  const address = safeVideoAddress(stored)
  return address ? html`<a href=${address} target="_blank" rel="noopener">🎬 סרטון</a>` : '🎬 סרטון'
}

/** Shows a video from the web or this site as a player or a link, and any other text as text. */
export function videoLink(stored: string | null, name: string): unknown {
  if (!stored) return nothing
  const address = safeVideoAddress(stored)
  if (!address) return html`<p class="quiet" dir="auto">${stored}</p>`
  // The file extension must end the address or be followed by a query: "clip.MP4" and
  // "clip.mp4?v=2" get a player, while "clip.mp4.html" and a page on a video site get a link.
  return /\.(mp4|webm|mov|m4v)(\?|$)/i.test(address)
    ? videoPlayer({ address, label: name })
    : html`<p><a href=${address} target="_blank" rel="noopener">▶ סרטון</a></p>`
}

/**
 * Puts the uploaded file's public link into the address field and stores no exercise. The row is
 * written only when the owner submits the form.
 */
async function uploadVideo(box: Box): Promise<void> {
  const [file] = await chooseFiles({ accept: 'video/*' })
  // Leaving the file dialog without a choice changes nothing, not even an earlier message.
  if (!file) return
  update(box, { message: ['⏳ מעלה סרטון...', 'busy'] })
  const path = videoPath('exercise-videos', file.name)
  const bucket = sb.storage('coach-assets')
  // The browser gives an empty type for a file that it doesn't recognise, hence the fallback.
  const { error } = await bucket.upload(path, file, {
    contentType: file.type || 'video/mp4',
    overwrite: true,
  })
  // A failed upload keeps the address that was in the field, and a successful one replaces it.
  if (error) update(box, { message: [`שגיאה בהעלאה: ${error.message} — אפשר להדביק קישור במקום`, 'err'] })
  else update(box, { video_url: bucket.publicLink(path), message: ['✓ הסרטון הועלה', 'ok'] })
}

/**
 * Checks the name, inserts the row, reloads the lists and only then reports. The fields are
 * cleared only on success, so a refused exercise can be sent again without retyping.
 */
async function saveCustomExercise(opening: object): Promise<void> {
  const box = boxOf(opening)
  const name = box.name.trim()
  if (!name) return update(box, { message: ['יש להזין שם תרגיל', 'err'] })
  update(box, { message: ['שומר...', 'busy'] })
  // Blank fields are stored as null, and the list then marks the video or the cues as missing.
  const row = {
    name,
    muscle_group: box.muscle_group,
    video_url: box.video_url.trim() || null,
    cues: box.cues.trim() || null,
  }
  const why = refusal(await once(sb.from('custom_exercises').insert(row)), 'לא נשמר')
  // Awaited before the message, so that by the time success is reported the reload has finished.
  // It also runs after a refusal.
  await reload(opening)
  if (why !== null) return update(box, { message: [`שגיאה: ${why}`, 'err'] })
  const message: Box['message'] = ['✓ נוסף למאגר', 'ok']
  // Emptying these three fields also ends the unsaved state that `isUnsaved` reports. The muscle
  // group stays, ready for another exercise of the same group.
  update(box, { name: '', video_url: '', cues: '', message })
  // Compares the array itself, not its text. If a second save starts within 1.8 seconds, the box
  // holds another message, and this timer leaves it alone.
  setTimeout(() => box.message === message && update(box, { message: null }), 1800)
}

/**
 * The question names the row and warns that it disappears for everyone. Declining ends here,
 * before any request. Returning the id lets an answer without rows be told from a real deletion.
 */
async function deleteCustomExercise(opening: object, { id, name }: Video): Promise<void> {
  const question = `למחוק את התרגיל מהמאגר?\n\n${name} ייעלם אצל כל המאמנים והמתאמנים.`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  succeeded(await sb.from('custom_exercises').delete().eq('id', id).returning('id'), 'לא נמחק')
  await reload(opening)
}

/** Also reloads the training editor's exercises, if they were loaded before. */
const reload = (opening: object): Promise<unknown> =>
  Promise.all([
    customExercises.load(opening),
    exercisesWithVideos.of(wholePage) && exercisesWithVideos.load(wholePage),
  ])
