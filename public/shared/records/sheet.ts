/** The sheet of records that coaches and the platform's owner open: strength or steps, among the people whom they read. */
import { html } from 'lit-html'
import type { Answer } from '../../../backend/client/client.ts'
import { todayStr } from '../../../domain/calendar.ts'
import {
  type BoardGroups,
  buildExBoard,
  type HeldSet,
  type NameRule,
} from '../../../domain/training/record-boards.ts'
import { type Incomplete, made, reading } from '../../rows/reading.ts'
import { changed } from '../../ui/draw.ts'
import { empty } from '../../ui/loading.ts'
import { openSheet } from '../../ui/sheet.ts'
import { type Chosen, exerciseChoice, firstExercise, modeTabs } from './choose.ts'
import { strengthPodium } from './podium.ts'
import { type StepsBoard, stepsView } from './steps.ts'

export interface Boards {
  holders: readonly HeldSet[]
  groups: BoardGroups
  /** Null: not read. */
  steps: StepsBoard | null
}

interface Records {
  title: string
  read(day: string): Promise<Answer<Boards> | Incomplete<Boards>>
  nameOf: NameRule
  /** The group on which it opens, if there is one of this name. */
  group: string
  /** Stands beside the modes. */
  way?(): unknown
}

interface Day {
  readonly day: string
  /** It stays while it is read anew: somebody may be typing his own steps into it. */
  steps?: StepsBoard
}

/** Opens it. The boards are read at each opening, with what was read before in sight, and what was chosen stays. */
export function recordsSheet({ title, read, nameOf, group, way }: Records): () => void {
  const records = { recMode: 'strength' as Chosen['recMode'], chosen: null as Omit<Chosen, 'recMode'> | null }
  let today: Day = { day: '' }
  const boards = reading(async (of: Day) =>
    made(await read(of.day), (found) => {
      const { steps } = found
      if (steps) of.steps = Object.assign(of.steps ?? steps, { walkers: steps.walkers })
      const first = found.groups.size ? firstExercise(found.groups, group, found.holders, nameOf) : null
      return { ...found, steps: of.steps ?? null, first }
    }),
  )
  const set = (change: Partial<typeof records>) => {
    Object.assign(records, change)
    changed()
  }

  const view = () => html`
    <div class="stack">
      <div class="record-ways">${modeTabs(records.recMode, (recMode) => set({ recMode }))}${way?.()}</div>
      ${boards.view(
        today,
        'השיאים לא נטענו',
        ({ steps, groups, holders, first }) => {
          const { recMode, chosen } = records
          const shown = chosen ?? first
          if (recMode === 'steps') return steps && stepsView(steps)
          if (!shown)
            return empty({ text: 'אין תרגילים מורכבים במאגר — סמן תרגילים כ"מורכב" בניהול תרגילים' })
          return html`
            ${exerciseChoice(groups, { recMode, ...shown }, (recMuscle, recExercise) => set({ chosen: { recMuscle, recExercise } }))}
            ${strengthPodium(buildExBoard(holders, shown.recExercise, nameOf), 'אין תוצאות עדיין לתרגיל זה 💪')}`
        },
        5,
      )}
    </div>`

  return () => {
    if (today.day !== todayStr()) today = { day: todayStr() }
    openSheet({ title, place: 'wide' }, view)
    void boards.load(today)
  }
}
