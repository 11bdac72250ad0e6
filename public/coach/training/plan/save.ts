/**
 * Saving a plan, by the way that fits: a coach writes it, a deputy proposes it to the trainee's coach, and
 * a self-serve trainee saves his own days.
 */
import { enrichPlanForSave, withOwnVideos } from '../../../../domain/training/exercise-media.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { ensureLibs } from '../../libraries.ts'
import { panel } from '../../state.ts'
import { proposeChange } from '../../team/deputies/proposals.ts'
import { exerciseLibrary } from '../exercises/library.ts'
import { changePlan, takePlan, training } from './plan.ts'

/**
 * True when the plan was stored, or proposed. Null: another one was stored meanwhile, and the coach did not put
 * his in its place; there is nothing more to say. `silent`: the caller says how it went.
 */
export async function saveTraining(silent = false): Promise<boolean | null> {
  const { card, document, plan } = training
  if (!card || !document || !requireEdit()) return false
  await ensureLibs() // the trainee gets films and cues with his plan
  const library = exerciseLibrary()
  const active = enrichPlanForSave(withOwnVideos(plan.active, library), library)
  const whole = { active, archive: plan.archive }

  let isSaved: boolean
  if (card.isDeputy) {
    const summary = `${active.length} ימי אימון`
    isSaved = await proposeChange(card, { kind: 'training_plan', payload: whole, summary, silent })
  } else {
    const answer = await document.save({ plan: panel.selfMode ? active : whole })
    if (answer.how === 'undecided') return null
    if (answer.how === 'theirs') {
      openTheirs(card, answer.stored.plan)
      return null
    }
    isSaved = answer.how === 'saved'
    const why = panel.selfMode && answer.how === 'failed' && answer.error?.message
    const failed = why ? `שגיאה בשמירה: ${why}` : 'שגיאה בשמירה'
    if (!silent) toast(isSaved ? 'תוכנית נשמרה ✓' : failed, isSaved ? 'ok' : 'err')
  }

  // The completed copies are for storage: on screen the plan stays as the coach wrote it.
  if (isSaved && training.card === card) {
    training.stored = plan
    changed()
  }
  return isSaved
}

/** What was written here is gone from the screen, not from the world. */
function openTheirs(card: Card, stored: unknown): void {
  if (training.card !== card) return
  const mine = training.plan
  takePlan(card, training.document!, stored)
  const back = () => changePlan(() => mine)
  toast('נפתחה התוכנית השמורה', 'info', {
    action: { label: 'החזר את שלי', run: back, stands: card.isOpen },
  })
}
