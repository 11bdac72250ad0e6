/** A trainee's year, day by day: when he trained, and when he did his cardio. */
import { dayOf } from '../../../../domain/calendar.ts'
import { monthName } from '../../../ui/dates.ts'

export interface YearLog {
  /** Days on which he did any cardio, days on which he trained, and all minutes of cardio together. Null: not read. */
  cardioDays: number | null
  workoutDays: number | null
  minutes: number | null
  months: { name: string; emptyCells: number; days: YearDay[] }[]
}

export interface YearDay {
  date: string
  worked: boolean
  /** Cardio as much as the target asks, or less; null without any. */
  cardio: 'met' | 'short' | null
  text: string
}

export interface CardioRow {
  date: string
  minutes: number | null
}

export interface WorkoutRow {
  log_date: string
  day_name: string | null
}

/** Without a target, 0, any cardio meets it. Null: not read, and no day says that nothing was done on it. */
export function yearLog(
  year: number,
  target: number,
  cardio: readonly CardioRow[] | null,
  workouts: readonly WorkoutRow[] | null,
): YearLog {
  const minutesOn = new Map(cardio?.map(({ date, minutes }) => [date, minutes ?? 0]))
  const workoutsOn = new Map<string, string[]>()
  for (const { log_date, day_name } of workouts ?? [])
    workoutsOn.set(log_date, [...(workoutsOn.get(log_date) ?? []), day_name?.trim() || 'אימון'])

  const day = (date: string): YearDay => {
    const minutes = minutesOn.get(date) ?? 0
    const names = workoutsOn.get(date) ?? []
    const isMet = minutes >= target
    const parts = [
      ...(names.length ? [`✓ בוצע אימון — ${names.join(' + ')}`] : []),
      ...(minutes > 0 ? [`${isMet ? '✓' : '◔'} אירובי ${minutes} דקות`] : []),
      ...(workouts ? [] : ['האימונים לא נטענו']),
      ...(cardio ? [] : ['האירובי לא נטען']),
    ]
    return {
      date,
      worked: names.length > 0,
      cardio: minutes > 0 ? (isMet ? 'met' : 'short') : null,
      text: `${date} — ${parts.join('  |  ') || 'אין פעילות'}`,
    }
  }

  return {
    cardioDays: cardio && [...minutesOn.values()].filter((minutes) => minutes > 0).length,
    workoutDays: workouts && workoutsOn.size,
    minutes: cardio && [...minutesOn.values()].reduce((sum, minutes) => sum + minutes, 0),
    months: Array.from({ length: 12 }, (_, month) => ({
      name: monthName(new Date(year, month)),
      emptyCells: new Date(year, month, 1).getDay(),
      days: Array.from({ length: new Date(year, month + 1, 0).getDate() }, (_, index) =>
        day(dayOf(new Date(year, month, index + 1, 12))),
      ),
    })),
  }
}
