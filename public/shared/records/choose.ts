/** The controls that choose what a records board shows: strength or steps, and the exercise. */
import { html, type TemplateResult } from 'lit-html'
import type { BestSet, BoardGroups, NameRule } from '../../../domain/training/record-boards.ts'
import { selectInput } from '../../ui/field.ts'
import { choice, tabs } from '../../ui/tabs.ts'

type RecMode = 'strength' | 'steps'

export interface Chosen {
  recMode: RecMode
  recMuscle: string
  recExercise: string
}

export const modeTabs = (chosen: RecMode, choose: (mode: RecMode) => void): TemplateResult =>
  tabs<RecMode>({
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
  { recMuscle, recExercise }: Chosen,
  choose: (muscle: string, exercise: string) => void,
): TemplateResult => {
  const names = groups.get(recMuscle) ?? []
  return html`
    <div class="record-choice">
      ${choice({
        label: 'קבוצת שריר',
        unseen: true,
        chosen: recMuscle,
        choices: [...groups.keys()].map((group) => [group, group] as const),
        choose: (group) => choose(group, groups.get(group)![0]!),
      })}
      ${selectInput({
        label: 'תרגיל',
        value: recExercise,
        choices: names.map((name) => [name, name] as const),
        change: (name) => choose(recMuscle, name),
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
): Pick<Chosen, 'recMuscle' | 'recExercise'> {
  const has = new Set(results.map(({ exercise }) => nameOf(exercise)))
  const known = groups.has(muscle) ? muscle : [...groups.keys()][0]!
  for (const recMuscle of [known, ...groups.keys()]) {
    const recExercise = groups.get(recMuscle)!.find((name) => has.has(nameOf(name)))
    if (recExercise) return { recMuscle, recExercise }
  }
  return { recMuscle: known, recExercise: groups.get(known)![0]! }
}
