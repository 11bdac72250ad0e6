/**
 * Reading the plan of an open card, and putting days into it that were built for its trainee. A plan that could not
 * be read takes none: there would be nothing to save them over.
 */
import type { Day } from '../../../../domain/training/plan.ts'
import { storedPlan } from '../../../shared/plans/stored.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf } from '../../../ui/sections.ts'
import { type Card, openCardOf } from '../../card.ts'
import { mayEdit } from '../../edit-rights.ts'
import { nameOf, panel } from '../../state.ts'
import { changePlan, takePlan, training } from './plan.ts'

const readingOf = recordOf((_card: Card) => ({ hasFailed: false }))

export const readingFailed = (card: Card): boolean => readingOf(card).hasFailed

export async function readTraining(card: Card): Promise<void> {
  const document = storedPlan('training_plans', {
    email: card.email,
    name: nameOf(card.trainee),
    isOwn: panel.selfMode,
  })
  const { data, error } = await document.read()
  if (!card.isOpen() || training.card === card) return // left, or asked twice and answered
  readingOf(card).hasFailed = !!error
  if (error) changed()
  else takePlan(card, document, data?.plan)
}

export const mayTakeDays = (card: Card): boolean => mayEdit() && training.card === card

/** They stand in the editor then, and wait for "שמור תוכנית". False: his card was left, or his plan not read. */
export async function handOverDays(card: Card, days: Day[]): Promise<boolean> {
  const open = openCardOf(card)
  if (!open) return false
  if (training.card !== open) await readTraining(open) // his card was opened anew just now
  if (!open.isOpen() || !mayTakeDays(open)) return false
  changePlan((plan) => ({ ...plan, active: days }))
  return true
}
