/** The controls that choose what a records board shows: strength or steps, and the exercise. */
import { html, type TemplateResult } from 'lit-html'
import type { BestSet, BoardGroups, NameRule } from '../../../domain/training/record-boards.ts'
import { selectInput } from '../../ui/field.ts'
import { choice, tabs } from '../../ui/tabs.ts'

type RecordsMode = 'strength' | 'steps'

export interface Chosen {
  mode: RecordsMode
  muscle: string
  exercise: string
}

export const modeTabs = (chosen: RecordsMode, choose: (mode: RecordsMode) => void): TemplateResult =>
  tabs<RecordsMode>({
    label: 'טבלת שיאים',
    chosen,
    choices: [
      ['strength', '💪 שיאי כוח'],
      ['steps', '🚶 צעדים יומיים'],
    ],
    choose,
  })

export const exerciseChoice = (
  groups: BoardGroups,
  { muscle, exercise }: Chosen,
  choose: (muscle: string, exercise: string) => void,
): TemplateResult => {
  const names = groups.get(muscle) ?? []
  return html`
    <div class="stack record-choice">
      ${choice({
        label: 'קבוצת שריר',
        unseen: true,
        chosen: muscle,
        choices: [...groups.keys()].map((group) => [group, group] as const),
        choose: (group) => choose(group, groups.get(group)![0]!),
      })}
      ${selectInput({
        label: 'תרגיל',
        value: exercise,
        choices: names.map((name) => [name, name] as const),
        change: (name) => choose(muscle, name),
      })}
    </div>`
}

/**
 * Returns the exercise that a board shows first: one with results, if possible from the muscle group `muscle`. If there
 * are no results, returns the first exercise of that group.
 */
export function firstExercise(
  groups: BoardGroups,
  muscle: string,
  results: readonly Pick<BestSet, 'exercise'>[],
  nameOf: NameRule,
): Pick<Chosen, 'muscle' | 'exercise'> {
  const has = new Set(results.map(({ exercise }) => nameOf(exercise)))
  const known = groups.has(muscle) ? muscle : [...groups.keys()][0]!
  for (const muscle of [known, ...groups.keys()]) {
    const exercise = groups.get(muscle)!.find((name) => has.has(nameOf(name)))
    if (exercise) return { muscle, exercise }
  }
  return { muscle: known, exercise: groups.get(known)![0]! }
}
