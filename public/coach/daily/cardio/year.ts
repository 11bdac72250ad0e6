/** Summarises a trainee's year: on which days they trained, and on which they did cardio. */
import { dayOf } from '../../../../domain/calendar.ts'
import { counted } from '../../../../domain/numbers.ts'
import { monthName } from '../../../ui/dates.ts'

export interface YearLog {
  /** The days with any cardio, the days with a workout, and all minutes of cardio. Null if the data failed to load. */
  cardioDays: number | null
  workoutDays: number | null
  minutes: number | null
  months: { name: string; emptyCells: number; days: YearDay[] }[]
}

export interface YearDay {
  date: string
  worked: boolean
  /** Whether the day's cardio met the target or fell short. Null without any cardio. */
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

/**
 * `target`: minutes a day. If it is 0, any cardio meets it. `cardio` or `workouts` is null if it failed to load: then
 * no day says that nothing was done. Cardio of other years is left out.
 */
export function yearLog(
  year: number,
  target: number,
  cardio: readonly CardioRow[] | null,
  workouts: readonly WorkoutRow[] | null,
): YearLog {
  const inYear = cardio?.filter(({ date }) => date.startsWith(`${year}-`))
  const minutesOn = new Map(inYear?.map(({ date, minutes }) => [date, minutes ?? 0]))
  const workoutsOn = new Map<string, string[]>()
  for (const { log_date, day_name } of workouts ?? [])
    workoutsOn.set(log_date, [...(workoutsOn.get(log_date) ?? []), day_name?.trim() || 'אימון'])

  const day = (date: string): YearDay => {
    const minutes = minutesOn.get(date) ?? 0
    const names = workoutsOn.get(date) ?? []
    const isMet = minutes >= target
    const parts = [
      ...(names.length ? [`✓ בוצע אימון — ${names.join(' + ')}`] : []),
      ...(minutes > 0 ? [`${isMet ? '✓' : '◔'} אירובי ${counted(minutes, 'דקה אחת', 'דקות')}`] : []),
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
