/**
 * Decides which kind of day the menu shows, such as a training or rest day. The trainee's own choice for today comes
 * first, then whether they trained today. The device keeps both for the day, so that the app can explain an automatic
 * change.
 */
import { DAY_KINDS, type DayKind, dayKindsOf, type Meal } from '../../../../domain/nutrition/menu.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf } from '../../../ui/sections.ts'
import { logs, workoutLogs } from '../../read.ts'
import { app, type Today } from '../../state.ts'

type Kept = 'pick' | 'shown'

const keyOf = (kind: Kept, { date }: Today): string => `zv_nutri_${kind}_${date}`

const readKind = (kind: Kept, today: Today): DayKind | null => {
  const kept = remembered(keyOf(kind, today))
  return kept !== null && Object.hasOwn(DAY_KINDS, kept) ? (kept as DayKind) : null
}
const keepKind = (kind: Kept, today: Today, value: DayKind): void => remember(keyOf(kind, today), value)

interface Chosen {
  kind: DayKind | null
  /** Tells the trainee why the kind of day has changed. */
  notice: string
}

const chosenOf = recordOf((today: Today): Chosen => ({ kind: readKind('pick', today), notice: '' }))

export const dayNotice = (today: Today): string => chosenOf(today).notice

/** Returns the kind of day. An automatic choice is made once, as soon as the workouts have loaded. */
export function dayKind(today: Today): DayKind {
  const chosen = chosenOf(today)
  if (chosen.kind) return chosen.kind
  const hasTrained = workoutLogs().some(({ log_date }) => log_date === today.date)
  const kind = hasTrained ? 'training' : 'rest'
  if (!logs.of(app)) return kind
  chosen.kind = kind
  const before = readKind('shown', today)
  if (before && before !== kind)
    chosen.notice = hasTrained
      ? 'התאמנת היום — עברנו ליום אימון. אפשר לשנות בכפתורים.'
      : 'עברנו ליום מנוחה. אפשר לשנות בכפתורים.'
  keepKind('shown', today, kind)
  return kind
}

export function chooseDayKind(today: Today, kind: DayKind): void {
  Object.assign(chosenOf(today), { kind, notice: '' })
  keepKind('pick', today, kind)
  changed()
}

/** Returns the kinds of day to choose from. None if all days are the same. */
export const offeredKinds = (menu: readonly Meal[]): DayKind[] => dayKindsOf(menu, app.clientData?.goal)
