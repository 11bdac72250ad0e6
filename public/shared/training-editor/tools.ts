/** The tools for an exercise: buttons beside its name if there is room, otherwise a menu. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Day, Exercise } from '../../../domain/training/plan.ts'
import { press } from '../../ui/button.ts'
import { closeIcon, moveDownIcon, moveUpIcon, plusIcon } from '../../ui/icons.ts'
import { type MenuItem, menuButton } from '../../ui/menu.ts'
import { keepUnderThumb } from '../../ui/under-thumb.ts'
import { moveExercise, removeExercise, toggleLinkNext } from './day-changes.ts'
import { type EditedPlan, latestExercise } from './plan.ts'
import type { SupersetPosition } from './superset-position.ts'
import { videoUpload } from './video.ts'

interface Tool extends MenuItem {
  /** The button shows the label beside the icon. */
  inWords?: boolean
  /** Replaces the icon on the button, but not in the menu. */
  sign?: string
  /** Tooltip, if it says more than the label. */
  title?: string
  /** Colour of a dot that marks something to read. */
  dot?: string | null
  isOn?: boolean
  /** The tool moves the exercise. Quick presses all count, and the button stays under the finger. */
  moves?: boolean
}

export function exerciseTools(
  plan: EditedPlan,
  day: Day,
  exercise: Exercise,
  position: SupersetPosition,
): TemplateResult {
  const mayEdit = plan.page.mayEdit()
  const tools = [
    ...(mayEdit ? videoTools(plan, day, exercise) : []),
    ...notes(plan, exercise),
    ...(mayEdit ? order(plan, day, exercise, position) : []),
  ]
  const waits = tools.find((tool) => tool.dot)?.dot
  return html`
    <div class="tools" role="group" aria-label="פעולות בתרגיל">${tools.map(button)}</div>
    <div class="more">${tools.length ? menuButton('עוד לתרגיל', () => tools.map(inMenu)) : nothing}${dotOf(waits)}</div>`
}

/** Marks an active tool with "✓" in the menu. The button shows it by its colour. */
const inMenu = (tool: Tool): Tool =>
  tool.isOn && !tool.inWords ? { ...tool, label: `${tool.label} ✓` } : tool

const dotOf = (tone: string | null | undefined) => (tone ? html`<i class=${`dot ${tone}`}></i>` : nothing)

const button = ({ icon, label, title = label, sign, inWords, dot, isOn, moves, disabled, run }: Tool) => html`
  <button
    class=${`button bare ${inWords ? '' : 'icon'} ${isOn ? 'chosen' : ''}`} title=${title}
    aria-label=${inWords ? nothing : label} aria-pressed=${inWords ? nothing : (isOn ?? nothing)} ?disabled=${disabled} @click=${moves ? keepUnderThumb(run) : press(run)}
  >${sign ?? icon}${inWords ? ` ${label}` : nothing}${dotOf(dot)}</button>`

function videoTools(plan: EditedPlan, day: Day, exercise: Exercise): Tool[] {
  const upload = videoUpload(plan, day, exercise)
  const { chooseVideo } = plan.page
  if (!chooseVideo) return []
  const demo: Tool = {
    icon: '🎬',
    label: exercise.video_url ? 'הדגמה ✓' : 'הדגמה',
    title: exercise.video_url || 'לא הוגדרה הדגמה',
    inWords: true,
    isOn: !!exercise.video_url,
    run: () => chooseVideo(plan, day, exercise),
  }
  if (!upload) return [demo]
  return [
    demo,
    {
      icon: plusIcon,
      sign: '🎬+',
      label: 'העלה סרטון לתרגיל',
      title: 'אין סרטון לתרגיל הזה — העלה אחד והוא יישמר במאגר שלך',
      run: upload,
    },
  ]
}

/** Opens the trainee's notes on the exercise. A dot shows that there are some. */
function notes(plan: EditedPlan, exercise: Exercise): Tool[] {
  if (!plan.page.notes) return []
  const { toneOf, open } = plan.page.notes
  const dot = toneOf(exercise.name)
  const title = 'הערות אישיות של המתאמן'
  const mark = dot && `: יש הערות${dot === 'bad' ? ' על כאב' : ''}`
  return [
    { icon: '📝', label: `${title}${mark ?? ''}`, dot, run: () => open(latestExercise(plan, exercise).name) },
  ]
}

const order = (
  plan: EditedPlan,
  day: Day,
  exercise: Exercise,
  { isFirst, isLast }: SupersetPosition,
): Tool[] => [
  ...(isLast
    ? []
    : [
        {
          icon: '🔗',
          label: 'חבר לתרגיל הבא לסופר-סט / טריפל-סט',
          isOn: exercise.linked_next,
          run: () => toggleLinkNext(plan, day, exercise),
        },
      ]),
  {
    icon: moveUpIcon,
    label: 'הזז למעלה',
    moves: true,
    disabled: isFirst,
    run: () => moveExercise(plan, day, exercise, -1),
  },
  {
    icon: moveDownIcon,
    label: 'הזז למטה',
    moves: true,
    disabled: isLast,
    run: () => moveExercise(plan, day, exercise, 1),
  },
  { icon: closeIcon, label: 'הסר תרגיל', run: () => removeExercise(plan, day, exercise) },
]
