/** The exercise library: shows how each exercise is done, found by muscle or by name. */
import { html, type TemplateResult } from 'lit-html'
import {
  filterExercises,
  MUSCLE_HIERARCHY,
  type ShownExercise,
  shownExercises,
} from '../../domain/training/exercise-filters.ts'
import { safeVideoAddress } from '../../domain/training/video-address.ts'
import { mapAnswer, reading } from '../rows/reading.ts'
import { orReloadPage, readExerciseFile } from '../shared/libraries/files.ts'
import { openLibrary, SHOWN_FIRST, shownCount } from '../shared/library-page/page.ts'
import { changed, update } from '../ui/draw.ts'
import { searchField } from '../ui/field.ts'
import { playIcon } from '../ui/icons.ts'
import { inTwoSteps } from '../ui/in-two-steps.ts'
import { eachRow } from '../ui/list-row.ts'
import { empty, loadFailed } from '../ui/loading.ts'
import { choice } from '../ui/tabs.ts'
import { openExerciseDemo } from './demo.ts'
import './exercises.css'

/**
 * The filters, changed in place through `browse`. Null stands for all groups or all muscles, and a
 * muscle is chosen only within a group.
 */
const browsing = { group: null as string | null, muscle: null as string | null, search: '' }

/**
 * Ignores the filters it is given: the file is read whole, and `content` filters the result on
 * each draw.
 */
const library = reading(async (_: typeof browsing) =>
  mapAnswer(await orReloadPage(readExerciseFile()), shownExercises),
)

function content(): unknown {
  // Checked before the list is read, because a failed load would otherwise look like a search that
  // found nothing.
  const failure = library.failure(browsing)
  if (failure)
    return loadFailed(() => library.load(browsing), `שגיאה בטעינה: ${failure.message}`, 'נסה לרענן את הדף')
  // Without an answer the list counts as empty, so the code below needs no check for it.
  const exercises = library.of(browsing) ?? []
  const found = filterExercises(exercises, browsing)
  const { group, muscle, search } = browsing
  // Choosing a group also clears the muscle, which belongs to the group before and might match
  // nothing in the new one. The `!` holds because the groups offered are the keys of
  // `MUSCLE_HIERARCHY`.
  return html`
    <div class="stack finder">
      ${searchField({
        label: 'חיפוש תרגיל',
        placeholder: 'חיפוש לפי שם בעברית או אנגלית...',
        value: search,
        input: (search) => browse({ search }),
      })}
      ${filterChoice('קבוצת שריר', group, Object.keys(MUSCLE_HIERARCHY), (group) => browse({ group, muscle: null }))}
      ${group ? filterChoice('שריר', muscle, MUSCLE_HIERARCHY[group]!, (muscle) => browse({ muscle })) : ''}
    </div>
    ${shownCount(found.length, exercises.length, 'תרגילים')}
    ${
      found.length
        ? html`<ul class="found">${inTwoSteps((isWhole) => eachRow(isWhole ? found : found.slice(0, SHOWN_FIRST), card))}</ul>`
        : empty({ icon: '🔍', text: 'לא נמצאו תרגילים' })
    }`
}

const browse = (change: Partial<typeof browsing>): void => update(browsing, change)

/**
 * The first choice has the value null and removes the filter. Each name serves as both value and
 * label.
 */
const filterChoice = (
  label: string,
  chosen: string | null,
  names: readonly string[],
  choose: (name: string | null) => void,
): TemplateResult =>
  choice<string | null>({
    label,
    unseen: true,
    chosen,
    choices: [[null, 'הכל'], ...names.map((name) => [name, name] as const)],
    choose,
  })

/** Addresses of pictures that failed to load. They are tried again when the device is back online. */
const broken = new Set<string>()
// Emptying the set isn't enough: only a new draw puts the `img` elements back, and these load the
// pictures again.
addEventListener('online', () => {
  broken.clear()
  changed()
})

/**
 * The failure is kept by address and not in the card, so it outlasts later draws and filtering,
 * and holds for each exercise with the same picture.
 */
function miss(picture: string): void {
  broken.add(picture)
  changed()
}

/**
 * Shows the main muscle group when the exercise names no narrower one.
 */
function card(exercise: ShownExercise): TemplateResult {
  const { name, english, sub_muscle_group, muscle_group } = exercise
  return html`
    <li>
      <button type="button" class="card exercise-card" @click=${() => openExerciseDemo(exercise)}>
        ${thumbnail(safeVideoAddress(exercise.thumb))}
        <span class="text">
          <b>${name}</b>
          ${english ? html`<small class="quiet"><bdi dir="ltr">${english}</bdi></small>` : ''}
          <small class="tone accent">${sub_muscle_group || muscle_group}</small>
        </span>
      </button>
    </li>`
}

/**
 * An exercise without a usable address looks the same as one whose picture failed: both get the
 * emoji.
 */
const thumbnail = (picture: string): TemplateResult =>
  picture && !broken.has(picture)
    ? html`<span class="still"><img src=${picture} alt="" loading="lazy" @error=${() => miss(picture)}>${playIcon}</span>`
    : html`<span class="still" aria-hidden="true">🏋️</span>`

void openLibrary({
  name: 'תרגילים',
  subtitle: '347 תרגילים עם סרטוני הדגמה ודגשי ביצוע',
  content,
  // Hands over the promise of the load, so that its end can be awaited.
  load: () => library.load(browsing),
  patience: 4,
})
