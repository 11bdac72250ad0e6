/**
 * A trainee's training plan while it is edited: one record for each opening of his card, so that nothing reaches
 * another's. The page hands in what only it knows; the editor knows no page. Days and exercises are replaced,
 * never changed in place.
 */
import type { OpenPlan } from '../../../domain/training/archive.ts'
import type { LibraryExercise } from '../../../domain/training/exercise-library.ts'
import { type Day, type Exercise, openDays, readPlan, type StoredDay } from '../../../domain/training/plan.ts'
import { reading } from '../../rows/reading.ts'
import { changed } from '../../ui/draw.ts'
import type { MenuItem } from '../../ui/menu.ts'
import { type Change, indexOf, keyOf, replaced } from '../../ui/records.ts'
import { showOpened } from '../../ui/under-thumb.ts'
import type { Saved, StoredPlan } from '../plans/stored.ts'
import { type Draft, keepSoon, keptDraft } from './draft.ts'

export interface PlanPage {
  /** The trainee's row. */
  document: StoredPlan<'training_plans'>
  /** False once the trainee's card was left, or opened anew. */
  isOpen(): boolean
  /** The trainee edits their own plan, so texts speak to them. */
  isOwn?: true
  /** May the plan be changed here? Whoever may only read it gets no controls. */
  mayEdit(): boolean
  /** The same, said at a press. */
  requireEdit(): boolean
  /** The exercises that have films and cues, replaced as a whole. */
  library(): readonly LibraryExercise[]
  libraryFailed(): boolean
  readLibrary(): Promise<unknown>
  /** Takes a film for an exercise that has none. True: the library has it now, under the exercise's name. */
  addFilm?(exercise: Exercise, muscle: string): Promise<boolean>
  /** Where films are chosen from the library: `openDemoPicker`. */
  chooseFilm?(plan: EditedPlan, day: Day, exercise: Exercise): void
  /** What an exercise has there beside the fields that it has everywhere. */
  fields?(plan: EditedPlan, exercise: Exercise): unknown
  /** Names to choose from, where they are others than the library's. */
  names?(): readonly LibraryExercise[]
  /** How days are read and begun there, where not as coaches do it. */
  openDays?(stored: readonly StoredDay[]): Day[]
  newExercise?(): Exercise
  pasted?(copied: readonly Day[]): Day[]
  /** What the trainee wrote for himself about an exercise; the tone of its dot, red for pain, null without a word. */
  notes?: { toneOf(name: string): 'bad' | 'warn' | null; open(name: string): void }
  /** What can be done with the whole plan there; of an empty one, what it can begin with. */
  tools?(plan: EditedPlan): MenuItem[]
  /**
   * The name under which this device keeps the plan until it is saved, ending in the address of whoever is signed in. Null:
   * it holds days that the AI built and that are not paid for. They end with the page, which pays the credits back.
   */
  draftName(): string | null
  /** Stores the plan, or proposes it. `silent`: nothing is said about how it went. */
  save(plan: OpenPlan, silent: boolean): Promise<Saved<'training_plans'>>
}

export interface EditedPlan {
  readonly page: PlanPage
  /** Until then there is nothing to change, and nothing to save over. */
  isRead: boolean
  now: OpenPlan
  /** As it was last read or saved. */
  stored: OpenPlan
  /** Was found on this device, and is offered. */
  draft: Draft | null
  /** The exercise whose fields stand open, or the day whose own ones do: one at a time, by its key. */
  open: number
}

const noPlan: OpenPlan = { active: [], archive: [] }

export const newPlan = (page: PlanPage): EditedPlan => ({
  page,
  isRead: false,
  now: noPlan,
  stored: noPlan,
  draft: null,
  open: 0,
})

export const storedPlans = reading(async (plan: EditedPlan) => {
  const answer = await plan.page.document.read()
  if (!answer.error && !plan.isRead) {
    takeStored(plan, answer.data?.plan)
    if (plan.page.mayEdit()) plan.draft = keptDraft(plan.page.draftName(), plan.page.document.seen())
  }
  return answer
})

export const readTraining = async (plan: EditedPlan): Promise<unknown> =>
  plan.isRead ? undefined : storedPlans.load(plan)

/** Takes over a plan as it is stored: nothing, where the trainee has none. */
export function takeStored(plan: EditedPlan, stored: unknown): void {
  const { active, archive } = readPlan(stored)
  const now = { active: (plan.page.openDays ?? openDays)(active), archive }
  Object.assign(plan, { isRead: true, now, stored: now, draft: null, open: 0 })
}

export const isUnsaved = ({ now, stored }: EditedPlan): boolean => now !== stored

/** `typed`: into a field, which shows it already. Only the first key press is drawn: there is something to save. */
export type How = 'typed' | 'pressed'

export function changePlan(plan: EditedPlan, change: Change<OpenPlan>, how: How = 'pressed'): void {
  const next = change(plan.now)
  if (next === plan.now || !plan.isRead) return
  const isNews = how === 'pressed' || !isUnsaved(plan)
  plan.now = next
  keepDraft(plan)
  if (isNews) changed()
}

/** Without unsaved changes, the device keeps the draft that is still offered. */
export const keepDraft = (plan: EditedPlan): void =>
  keepSoon(plan.page.draftName, () =>
    isUnsaved(plan)
      ? { days: plan.now.active, follows: plan.page.document.seen(), at: Date.now() }
      : plan.draft,
  )

const changeDays = (plan: EditedPlan, change: Change<Day[]>, how?: How): void =>
  changePlan(
    plan,
    (now) => {
      const active = change(now.active)
      return active === now.active ? now : { ...now, active }
    },
    how,
  )

/** Changes a day, wherever it stands now. What has left the plan meanwhile is not changed. */
export const changeDay = (plan: EditedPlan, day: Day, change: Change<Day>, how?: How): void =>
  changeDays(plan, (days) => replaced(days, day, change), how)

/** Changes the exercises of a day. */
export const changeExercises = (plan: EditedPlan, day: Day, change: Change<Exercise[]>, how?: How): void =>
  changeDay(plan, day, (now) => ({ ...now, exercises: change(now.exercises) }), how)

export function changeExercise(
  plan: EditedPlan,
  exercise: Exercise,
  change: Change<Exercise>,
  how?: How,
): void {
  const day = plan.now.active.find(({ exercises }) => indexOf(exercises, exercise) >= 0)
  if (day) changeExercises(plan, day, (exercises) => replaced(exercises, exercise, change), how)
}

/** The day as it is now: what a row was drawn with may be older. */
export const latest = ({ now }: EditedPlan, day: Day): Day => now.active[indexOf(now.active, day)] ?? day

export const isOpened = ({ open }: EditedPlan, record: Day | Exercise): boolean => open === keyOf(record)

/** Opens its fields, and closes those that were open; pressed again, closes them. */
export function toggleOpened(plan: EditedPlan, record: Day | Exercise): void {
  plan.open = isOpened(plan, record) ? 0 : keyOf(record)
  changed()
  if (plan.open) void showOpened(() => placeOf(record))
}

/** Where it stands on the page. */
export const idOf = (record: Day | Exercise): string => `plan-${keyOf(record)}`

export const placeOf = (record: Day | Exercise): HTMLElement | null => document.getElementById(idOf(record))
