/** Adds steps: those counted by phones, and those that the coach and some trainees typed in for the records board. */
import type { ISql as Sql } from 'postgres'
import { roni } from './coaches.ts'
import { calendarDay, daysFrom, hoursAgo, weekdayOf } from './days.ts'
import { addRows } from './rows.ts'
import { address, type Trainee } from './trainees.ts'

/** A trainee's steps on a usual day. */
// biome-ignore format: a table reads best in one piece
const usual: Partial<Record<Trainee, number>> = {
  uri: 8200, dana: 9100, shira: 10400, noam: 7600, lior: 5200, adi: 8800, rotem: 11800, hila: 12300,
  tal: 6900, ido: 9300, amir: 12900, karin: 9700, zehava: 5600, svetlana: 10900, eitan: 6100,
  ronit: 9800, meital: 8300, lihi: 11200, yosef: 4700,
}

/** Factors from Sunday to Saturday: fewer steps on Fridays, and a rest on Saturdays. */
const week = [1, 1.05, 0.95, 1.1, 1, 0.8, 0.6]

/** The people who compete on the board, with their steps of the last days. The last number is today's so far. */
const board = [
  { who: address('svetlana'), steps: [11000, 12150, 10480, 13020, 11640, 5230] },
  { who: address('amir'), steps: [12400, 9800, 14100, 8900, 11200, 6870] },
  { who: roni, steps: [9100, 10300, 8700, 9900, 10050, 4410] },
]

export async function steps(sql: Sql) {
  await addRows(
    sql,
    'daily_steps',
    Object.entries(usual).flatMap(([trainee, count], index) =>
      daysFrom(-60, -1).map((day) => ({
        client_email: address(trainee),
        date: calendarDay(day),
        steps: Math.round(
          count * week[weekdayOf(day)]! * (0.85 + (((day + 60) * 7 + index * 5) % 11) * 0.03),
        ),
        source: index % 3 ? 'health' : 'sensor',
        updated_at: `${calendarDay(day + 1)} Asia/Jerusalem`,
      })),
    ),
  )
  // Today's steps so far.
  const [uri, shira, hila] = [address('uri'), address('shira'), address('hila')]
  await addRows(sql, 'daily_steps', [
    { client_email: uri, date: calendarDay(0), steps: 5120, source: 'sensor', updated_at: hoursAgo(0.4) },
    { client_email: shira, date: calendarDay(0), steps: 6340, source: 'health', updated_at: hoursAgo(0.1) },
    { client_email: hila, date: calendarDay(0), steps: 7460, source: 'sensor', updated_at: hoursAgo(2) },
  ])
  await addRows(
    sql,
    'steps_logs',
    board.flatMap(({ who, steps }) =>
      steps.map((count, index) => ({ client_email: who, log_date: calendarDay(index - 5), steps: count })),
    ),
  )
}
