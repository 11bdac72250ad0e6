/**
 * Saving a plan, by the way that fits: a coach writes it, a deputy proposes it to the trainee's coach, and
 * a self-serve trainee saves his own days.
 */
import type { OpenPlan } from '../../../domain/training/archive.ts'
import { enrichPlanForSave, withOwnVideos } from '../../../domain/training/exercise-media.ts'
import type { Day } from '../../../domain/training/plan.ts'
import { sb } from '../../backend.ts'
import { toast } from '../../ui/toast.ts'
import type { Card } from '../card/card.ts'
import { proposeChange } from '../deputies/proposals.ts'
import { refusal, requireEdit, succeeded } from '../edit-rights.ts'
import { exerciseLibrary } from '../exercises/library.ts'
import { panel } from '../state.ts'
import { drawPlan, training } from './plan.ts'

let earlier: Promise<unknown> = Promise.resolve()

/** True when the plan was stored, or proposed. `silent`: the caller says how it went. */
export async function saveTraining(silent = false): Promise<boolean> {
  const { card, plan } = training
  if (!card || !requireEdit()) return false
  // One after the other: of two on the way, the older could arrive last and stay.
  const saving = earlier.then(() => store(card, plan, silent))
  earlier = saving
  return saving
}

async function store(card: Card, plan: OpenPlan, silent: boolean): Promise<boolean> {
  const library = exerciseLibrary()
  const active = enrichPlanForSave(withOwnVideos(plan.active, library), library)
  const document = { active, archive: plan.archive }

  let saved: boolean
  if (card.isDeputy) {
    const summary = `${active.length} ימי אימון`
    saved = await proposeChange(card, { kind: 'training_plan', payload: document, summary, silent })
  } else if (panel.selfMode) {
    saved = await selfSaveTraining(active, silent)
  } else {
    const row = { client_email: card.email, plan: document, updated_at: new Date().toISOString() }
    const answer = await sb.from('training_plans').upsert(row, ['client_email']).returning('client_email')
    saved = refusal(answer) === null
    if (!silent) toast(saved ? 'תוכנית נשמרה ✓' : 'שגיאה בשמירה', saved ? 'ok' : 'err')
  }

  // The completed copies are for storage: on screen the plan stays as the coach wrote it.
  if (saved && training.card === card) {
    training.stored = plan
    drawPlan()
  }
  return saved
}

async function selfSaveTraining(days: Day[], silent: boolean): Promise<boolean> {
  const answer = await sb.rpc('save_own_plan', { p_kind: 'training', p_plan: days })
  if (silent) return !answer.error
  const isSaved = succeeded(answer, 'שגיאה בשמירה')
  if (isSaved) toast('תוכנית נשמרה ✓')
  return isSaved
}
