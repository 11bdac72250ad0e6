/** The sheet with records in strength and steps, for coaches and the platform's owner. */
import { html } from 'lit-html'
import type { Answer } from '../../../backend/client/client.ts'
import { currentDay } from '../../../domain/calendar.ts'
import {
  type BoardGroups,
  exerciseBoard,
  type HeldSet,
  type NameRule,
} from '../../../domain/training/record-boards.ts'
import { type Incomplete, mapAnswer, reading } from '../../rows/reading.ts'
import { update } from '../../ui/draw.ts'
import { empty } from '../../ui/loading.ts'
import { openSheet } from '../../ui/sheet.ts'
import { type Chosen, exerciseChoice, firstExercise, modeTabs } from './choose.ts'
import { strengthPodium } from './podium.ts'
import { type StepsBoard, stepsView } from './steps.ts'

export interface Boards {
  holders: readonly HeldSet[]
  groups: BoardGroups
  /** Null if the steps could not be read. */
  steps: StepsBoard | null
}

interface Records {
  title: string
  read(day: string): Promise<Answer<Boards> | Incomplete<Boards>>
  nameOf: NameRule
  /** Muscle group that is shown first, if it exists. */
  group: string
  /** Shown beside the tabs for strength and steps. */
  button?(): unknown
}

interface Day {
  readonly day: string
  /** The same object is kept when the board is read again, because the user may be typing their steps into it. */
  steps?: StepsBoard
}

/**
 * Returns a function that opens the sheet. Each opening reads the boards again, and shows the earlier data until then.
 * The chosen exercise is kept.
 */
export function recordsSheet({ title, read, nameOf, group, button }: Records): () => void {
  const records = { mode: 'strength' as Chosen['mode'], chosen: null as Omit<Chosen, 'mode'> | null }
  let today: Day = { day: '' }
  const boards = reading(async (of: Day) =>
    mapAnswer(await read(of.day), (found) => {
      const { steps } = found
      if (steps) of.steps = Object.assign(of.steps ?? steps, { walkers: steps.walkers })
      const first = found.groups.size ? firstExercise(found.groups, group, found.holders, nameOf) : null
      return { ...found, steps: of.steps ?? null, first }
    }),
  )
  const set = (change: Partial<typeof records>) => update(records, change)

  const view = () => html`
    <div class="stack">
      <div class="record-tabs">${modeTabs(records.mode, (mode) => set({ mode }))}${button?.()}</div>
      ${boards.view(
        today,
        'השיאים לא נטענו',
        ({ steps, groups, holders, first }) => {
          const { mode, chosen } = records
          const shown = chosen ?? first
          if (mode === 'steps') return steps && stepsView(steps)
          if (!shown)
            return empty({ text: 'אין תרגילים מורכבים במאגר — סמן תרגילים כ"מורכב" בניהול תרגילים' })
          return html`
            ${exerciseChoice(groups, { mode, ...shown }, (muscle, exercise) => set({ chosen: { muscle, exercise } }))}
            ${strengthPodium(exerciseBoard(holders, shown.exercise, nameOf), 'אין תוצאות עדיין לתרגיל זה 💪')}`
        },
        5,
      )}
    </div>`

  return () => {
    if (today.day !== currentDay()) today = { day: currentDay() }
    openSheet({ title, layout: 'wide' }, view)
    void boards.load(today)
  }
}
