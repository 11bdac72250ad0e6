/** Shows how many sets each muscle group gets in a week, if every day of the plan is trained once. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted } from '../../../../domain/numbers.ts'
import type { StoredDay } from '../../../../domain/training/plan.ts'
import { fold } from '../../../ui/fold.ts'
import { bar } from '../../../ui/progress.ts'
import { withRanges } from '../../../ui/range.ts'
import { findExercise } from '../exercises/library.ts'
import { type PlanExercise, weeklyMuscleSets } from './sets.ts'

/** The plan names the muscle group, or else the exercise library, which may not have loaded yet. */
const groupOf = ({ muscle_group, name }: PlanExercise): string =>
  muscle_group || findExercise(name)?.muscle_group || 'אחר'

const toneOf = (sets: number): string => (sets < 10 ? 'calm' : sets > 20 ? 'gold' : 'accent')

export function weekLine(days: readonly StoredDay[]): TemplateResult | typeof nothing {
  const groups = [...weeklyMuscleSets(days, groupOf)]
    .filter(([, sets]) => sets > 0)
    .sort(([, a], [, b]) => b - a)
  if (!groups.length) return nothing
  return fold({
    id: 'plan-week',
    icon: '📊',
    title: 'נפח שבועי — סטים לכל שריר',
    level: 3,
    body: () => html`
      <ul class="week">${groups.map(
        ([group, sets]) => html`
          <li>
            <span>${group}</span>
            ${bar({ label: group, value: sets, max: groups[0]![1], tone: toneOf(sets) })}
            <b class=${`num tone ${toneOf(sets)}`}>${counted(sets, 'סט אחד', 'סטים')}</b>
          </li>`,
      )}</ul>
      <small class="quiet">${withRanges('מתחת ל-10 נמוך · 10–20 טוב · מעל 20 גבוה')}</small>`,
  })
}
