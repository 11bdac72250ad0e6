/** How long his coaching runs, and what its end closes. */
import { app, type Trainee } from '../../state.ts'

type Period = Pick<Trainee, 'coaching_start' | 'coaching_end'>

const DAY = 86_400_000

/** It ends at 00:00 UTC of its last date, so that date counts as ended already. Below 0 once it has passed. */
export const daysLeft = ({ coaching_end }: Pick<Period, 'coaching_end'>, now = Date.now()): number =>
  Math.ceil((Date.parse(coaching_end.slice(0, 10)) - now) / DAY)

/** All its days; at least one. */
export const daysInAll = ({ coaching_start, coaching_end }: Period): number =>
  Math.max(
    1,
    Math.ceil((Date.parse(coaching_end.slice(0, 10)) - Date.parse(coaching_start.slice(0, 10))) / DAY),
  )

export const isLastWeek = (days: number): boolean => days <= 7

/** The plan and the nutrition tab stay closed until he renews. */
export const contentIsLocked = (): boolean => !!app.clientData?.coaching_end && daysLeft(app.clientData) <= 0
