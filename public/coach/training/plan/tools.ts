/** What is done with a whole exercise: beside its name where there is room, else in a menu. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { exNeedsVideo } from '../../../../domain/training/exercise-media.ts'
import type { Day, Exercise } from '../../../../domain/training/plan.ts'
import { press } from '../../../ui/button.ts'
import { closeIcon, moveDownIcon, moveUpIcon, plusIcon } from '../../../ui/icons.ts'
import { type MenuItem, menuButton } from '../../../ui/menu.ts'
import { underThumb } from '../../../ui/under-thumb.ts'
import { mayEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { openDemoPicker } from '../exercises/demo.ts'
import { exerciseLibrary } from '../exercises/library.ts'
import { coachExNoteBtn } from '../exercises/notes.ts'
import { pickExerciseVideo } from '../exercises/upload.ts'
import { moveExercise, removeExercise, toggleLinkNext } from './day-changes.ts'
import { filmUse } from './film.ts'
import type { Place } from './place.ts'

/**
 * One list of tools serves two layouts: exerciseTools gathers it from the film, notes and order
 * helpers, then maps it once to visible buttons and once to menu entries. Film and order tools are
 * added only when mayEdit() allows it, while the notes tool depends on panel.selfMode alone.
 * Because both layouts share each tool's run, a change to an action reaches both.
 */
interface Tool extends MenuItem {
  /** Its words are shown, not only its sign. */
  inWords?: boolean
  /** In place of the icon, where it is not in a menu. */
  sign?: string
  /** Tells more than the label. */
  title?: string
  /** Something waits there. */
  hasDot?: boolean
  /**
   * False and undefined differ here: false yields aria-pressed="false", a toggle that is off,
   * while undefined leaves the attribute out, as for a plain action.
   */
  isOn?: boolean
  /** Each press counts, and the next one finds the button in its place. */
  moves?: boolean
}

export function exerciseTools(day: Day, exercise: Exercise, place: Place): TemplateResult {
  const tools = [
    ...(mayEdit() ? filmTools(day, exercise) : []),
    ...notes(exercise),
    ...(mayEdit() ? order(day, exercise, place) : []),
  ]
  // A dot on a button can't be seen when the tools are folded into the menu, so a single one
  // beside the menu button stands for them all.
  const hasDot = tools.some((tool) => tool.hasDot)
  return html`
    <div class="tools" role="group" aria-label="פעולות בתרגיל">${tools.map(button)}</div>
    <div class="more">${tools.length ? menuButton('עוד לתרגיל', () => tools.map(inMenu)) : nothing}${hasDot ? dot : nothing}</div>`
}

/** What a button shows by its colour. */
const inMenu = (tool: Tool): Tool =>
  tool.isOn && !tool.inWords ? { ...tool, label: `${tool.label} ✓` } : tool

const dot = html`<i class="dot warn"></i>`

/**
 * A tool in words gets neither aria-label nor aria-pressed, since its visible text already names
 * it and carries its state. The title falls back to the label, so an icon alone still has a
 * tooltip.
 */
const button = ({
  icon,
  label,
  title = label,
  sign,
  inWords,
  hasDot,
  isOn,
  moves,
  disabled,
  run,
}: Tool) => html`
  <button
    class=${`button bare ${inWords ? '' : 'icon'} ${isOn ? 'chosen' : ''}`} title=${title}
    aria-label=${inWords ? nothing : label} aria-pressed=${inWords ? nothing : (isOn ?? nothing)} ?disabled=${disabled} @click=${moves ? underThumb(run) : press(run)}
  >${sign ?? icon}${inWords ? ` ${label}` : nothing}${hasDot ? dot : nothing}</button>`

function filmTools(day: Day, exercise: Exercise): Tool[] {
  // The label carries its own ✓ once a video_url is set. As inWords is true, inMenu leaves it
  // alone; otherwise the menu would show two ticks.
  const demo: Tool = {
    icon: '🎬',
    label: exercise.video_url ? 'הדגמה ✓' : 'הדגמה',
    title: exercise.video_url || 'לא הוגדרה הדגמה',
    inWords: true,
    isOn: !!exercise.video_url,
    run: () => openDemoPicker(exercise, filmUse(day, exercise)),
  }
  // Uploading is offered only outside self mode, and only for an exercise that exNeedsVideo picks
  // out against the library. Otherwise the demo button stands alone.
  if (panel.selfMode || !exNeedsVideo(exercise, exerciseLibrary())) return [demo]
  return [
    demo,
    {
      icon: plusIcon,
      sign: '🎬+',
      label: 'העלה סרטון לתרגיל',
      title: 'אין סרטון לתרגיל הזה — העלה אחד והוא יישמר במאגר שלך',
      run: () => pickExerciseVideo(exercise, filmUse(day, exercise)),
    },
  ]
}

const notes = ({ name }: Exercise): Tool[] => (panel.selfMode ? [] : [coachExNoteBtn(name)])

/**
 * The last exercise has no next one to link to, so its link tool is left out altogether. The move
 * buttons stay at both ends and are merely disabled, which keeps their places in the row.
 */
const order = (day: Day, exercise: Exercise, { isFirst, isLast }: Place): Tool[] => [
  ...(isLast
    ? []
    : [
        {
          icon: '🔗',
          label: 'חבר לתרגיל הבא לסופר-סט / טריפל-סט',
          isOn: exercise.linked_next,
          run: () => toggleLinkNext(day, exercise),
        },
      ]),
  {
    icon: moveUpIcon,
    label: 'הזז למעלה',
    moves: true,
    disabled: isFirst,
    // The last argument is the direction: -1 towards the start of the day, 1 towards its end.
    run: () => moveExercise(day, exercise, -1),
  },
  {
    icon: moveDownIcon,
    label: 'הזז למטה',
    moves: true,
    disabled: isLast,
    run: () => moveExercise(day, exercise, 1),
  },
  { icon: closeIcon, label: 'הסר תרגיל', run: () => removeExercise(day, exercise) },
]
