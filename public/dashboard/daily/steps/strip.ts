/** The home screen's line for steps, with the progress towards the daily goal. */
import type { TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { jumpTo } from '../../../ui/fold.ts'
import { goDetail } from '../../go.ts'
import { homeLine } from '../../home-line.ts'
import type { AppSection } from '../../parts.ts'
import { STEPS_GOAL, stepsReading, stepsToday } from './steps.ts'

export const stepsStrip: AppSection = { id: 'hl-steps', view }

function view(): TemplateResult {
  // Until the row is read, the value is a dash and the progress stands at 0. A failed read also
  // replaces the unit with a message.
  const isKnown = stepsReading() === 'read'
  const steps = isKnown ? stepsToday() : 0
  return homeLine({
    id: 'hl-steps',
    icon: '🚶',
    value: isKnown ? number(steps) : '—',
    unit: stepsReading() === 'failed' ? 'הצעדים לא נטענו' : 'צעדים',
    progress: { label: 'צעדים', value: steps, max: STEPS_GOAL },
    // The page is opened first and the jump follows, as the target is a card with this id and not
    // part of this line.
    go() {
      goDetail('workouts')
      jumpTo('steps-card')
    },
  })
}
