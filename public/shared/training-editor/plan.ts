/**
 * The state of a training plan in the editor. Each opening of a trainee's card has its own record, so that no change
 * reaches another trainee's plan. Whatever differs between pages comes in through `PlanPage`. Days and exercises are
 * replaced, never mutated.
 */
import type { Answer, Failure } from '../../../backend/client/client.ts'
import type { OpenPlan } from '../../../domain/training/archive.ts'
import type { LibraryExercise } from '../../../domain/training/exercise-library.ts'
import { type Day, type Exercise, openDays, readPlan, type StoredDay } from '../../../domain/training/plan.ts'
import { reading } from '../../rows/reading.ts'
import { changed, update } from '../../ui/draw.ts'
import type { MenuItem } from '../../ui/menu.ts'
import { type Change, elementOf, indexOf, keyOf, replaced, withOwnKeys } from '../../ui/records.ts'
import { showOpened } from '../../ui/under-thumb.ts'
import type { ExerciseSource } from '../libraries/exercises.ts'
import type { EditorPage, Saved } from '../plans/stored.ts'
import { type Draft, keptDraft, saveDraftSoon } from './draft.ts'

export interface PlanPage extends EditorPage<'training_plans'> {
  /** Whose plan it is, on pages where a plan can be given to somebody else. `workouts`: the newest ones. */
  trainee?: {
    email: string
    workouts(): PromiseLike<Answer<readonly { exercises: unknown; created_at: string }[]>>
  }
  /** The exercises with videos and cues. */
  library: ExerciseSource
  /** Uploads a video for an exercise without one. True if the library now has it under the exercise's name. */
  addVideo?(exercise: Exercise, muscle: string): Promise<boolean>
  /** `openDemoPicker`, on pages where videos can be chosen from the library. */
  chooseVideo?(plan: EditedPlan, day: Day, exercise: Exercise): void
  /** Extra fields that this page shows for each exercise. */
  fields?(plan: EditedPlan, exercise: Exercise): unknown
  /** Names to suggest, if they differ from the library's. */
  names?(): readonly LibraryExercise[]
  /** These three replace how coaches' pages read stored days, create exercises and paste days. */
  openDays?(stored: readonly StoredDay[]): Day[]
  newExercise?(): Exercise
  pasteDays?(copied: readonly Day[]): Day[]
  /**
   * The trainee's own notes about an exercise. `toneOf` gives the colour of their dot: `bad` for pain, null for none.
   */
  notes?: { toneOf(name: string): 'bad' | 'warn' | null; open(name: string): void }
  /** Menu items for the whole plan. For an empty plan: ways to start one. */
  tools?(plan: EditedPlan): MenuItem[]
  /**
   * Key under which this device keeps the unsaved plan. It ends with the signed-in user's email address. Null while the
   * plan holds AI-built days whose charge is still open: if the page is closed, the credits are refunded, so the days
   * must not outlive it.
   */
  draftName(): string | null
  /** Stores the plan, or proposes it to the coach if a deputy saves. `silent`: shows no message about the result. */
  save(plan: OpenPlan, silent: boolean): Promise<Saved<'training_plans'>>
}

export interface EditedPlan {
  readonly page: PlanPage
  /** False until the stored plan was read. Before that nothing can be changed or saved. */
  isRead: boolean
  now: OpenPlan
  /** The plan as it was last read or saved. */
  stored: OpenPlan
  /** Why the last save failed. Missing if it didn't, or if the reason isn't known. */
  error?: Failure
  /** A draft found on this device, which the user can continue or delete. */
  draft: Draft | null
  /** Key of the exercise or day whose fields are open. Only one is open at a time; 0 means none. */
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
  const { document } = plan.page
  // A reload doesn't replace the plan in the editor, so the next save must still start from the version shown there.
  if (plan.isRead) return document.look()
  const answer = await document.read()
  if (!answer.error && !plan.isRead) {
    showStoredPlan(plan, answer.data?.plan)
    if (plan.page.mayEdit()) plan.draft = keptDraft(plan.page.draftName(), document.seen())
  }
  return answer
})

export const readTraining = async (plan: EditedPlan): Promise<unknown> =>
  plan.isRead ? undefined : storedPlans.load(plan)

/** Puts the stored plan into the editor. `stored` is undefined if the trainee has none. */
export function showStoredPlan(plan: EditedPlan, stored: unknown): void {
  const { active, archive } = readPlan(stored)
  const now = { active: (plan.page.openDays ?? openDays)(active), archive }
  Object.assign(plan, { isRead: true, now, stored: now, draft: null, open: 0 })
}

/** Shows a plan that was stored elsewhere since, unless the user is working on this one. */
export async function followStoredPlan(plan: EditedPlan): Promise<void> {
  const { now } = plan
  const isIdle = () => plan.now === now && !isUnsaved(plan) && !plan.open && !plan.draft
  const row = await plan.page.document.newer(isIdle)
  if (!row) return
  showStoredPlan(plan, row.plan)
  changed()
}

export const isUnsaved = ({ now, stored }: EditedPlan): boolean => now !== stored

/**
 * `typed`: the change comes from a field which already shows it, and nothing else on the screen depends on it. Only the
 * first key press triggers a render, to show that there are unsaved changes. Names are `pressed`: videos are found by them.
 */
export type How = 'typed' | 'pressed'

export function changePlan(plan: EditedPlan, change: Change<OpenPlan>, how: How = 'pressed'): void {
  const next = change(plan.now)
  if (next === plan.now || !plan.isRead) return
  const isNews = how === 'pressed' || !isUnsaved(plan)
  plan.now = { ...next, active: withOwnKeys(next.active) }
  keepDraft(plan)
  if (isNews) changed()
}

/** Keeps unsaved changes on this device. If there are none, keeps the draft that the user hasn't decided on yet. */
export const keepDraft = (plan: EditedPlan): void =>
  saveDraftSoon(plan.page.draftName, () =>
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

/** Changes a day, whatever its index is by now. Does nothing if it was removed from the plan. */
export const changeDay = (plan: EditedPlan, day: Day, change: Change<Day>, how?: How): void =>
  changeDays(plan, (days) => replaced(days, day, change), how)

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

/** Returns the current version of a day. The one that a row was rendered with may be outdated. */
export const latest = ({ now }: EditedPlan, day: Day): Day => now.active[indexOf(now.active, day)] ?? day

/** Returns the current version of an exercise: on a phone, a tap ends the typing and presses a button at once. */
export const latestExercise = ({ now }: EditedPlan, exercise: Exercise): Exercise =>
  now.active.flatMap(({ exercises }) => exercises).find((other) => keyOf(other) === keyOf(exercise)) ??
  exercise

export const isOpened = ({ open }: EditedPlan, record: Day | Exercise): boolean => open === keyOf(record)

/** Opens the fields of a day or exercise and closes all others, or closes them if they are open. */
export function toggleOpened(plan: EditedPlan, record: Day | Exercise): void {
  update(plan, { open: isOpened(plan, record) ? 0 : keyOf(record) })
  if (plan.open) void showOpened(() => elementOf(record))
}
