/**
 * Decides about the weights in days that were written for somebody else or long ago: a template, another trainee's plan,
 * an archived one. A workout takes a weight in the plan for a new decision of the coach.
 */
import { countWithWeights, daysWithoutWeights, liftedIn } from '../../../domain/training/copies.ts'
import { type ArchiveBlock, type Day, openDays } from '../../../domain/training/plan.ts'
import { ask, tell } from '../../ui/ask.ts'
import type { EditedPlan } from './plan.ts'

/** Removes the weights of exercises for which the trainee has their own, and asks about the others. */
export async function withFittingWeights(
  { page }: EditedPlan,
  days: readonly Day[],
): Promise<readonly Day[]> {
  if (!page.trainee || !countWithWeights(days)) return days
  const { data, error } = await page.trainee.workouts()
  if (error) {
    await tell('האימונים של המתאמן לא נטענו.\nהתוכנית תועתק בלי משקלים.')
    return daysWithoutWeights(days)
  }
  const others = daysWithoutWeights(days, liftedIn(data))
  const left = countWithWeights(others)
  if (!left) return others
  const isSome = left < countWithWeights(days)
  const question = `להעתיק גם את המשקלים?${isSome ? '\nבתרגילים שהמתאמן כבר עשה נשארים המשקלים שלו.' : ''}`
  return (await keepsWeights(question)) ? others : daysWithoutWeights(others)
}

const keepsWeights = (question: string): Promise<boolean> =>
  ask(question, { yes: 'עם המשקלים', no: 'בלי משקלים', danger: true })

/** Asks about the weights of exercises that the trainee has trained since the block was archived. */
export async function withCurrentWeights({ page }: EditedPlan, block: ArchiveBlock): Promise<ArchiveBlock> {
  const days = openDays(block.days)
  if (!page.trainee || !countWithWeights(days)) return block
  const { data } = await page.trainee.workouts()
  const since = data?.filter(({ created_at }) => !(Date.parse(created_at) <= Date.parse(block.archived_at)))
  const others = daysWithoutWeights(days, since && liftedIn(since))
  if (countWithWeights(others) === countWithWeights(days)) return block
  const keepsThem = await keepsWeights(
    'לשחזר גם את המשקלים?\nמאז המתאמן המשיך להתאמן. בלי משקלים, הוא ימשיך ממה שהרים לאחרונה.',
  )
  return keepsThem ? block : { ...block, days: others }
}
