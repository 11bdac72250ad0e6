/*
 * Checks the yearly log through its public function alone: rows of cardio and workouts go in, and
 * the tests read back single days, totals and month layouts. The first tests go through a helper
 * that builds a year around one date, while the later ones call the function directly because they
 * need several rows, the totals or a failed load. No clock is read, so each expected date and text
 * is fixed.
 */
import { expect, test } from 'vitest'
import { yearLog } from './year.ts'

const day = (date: string, target: number, minutes: number, workouts: (string | null)[] = []) =>
  yearLog(
    Number(date.slice(0, 4)),
    target,
    [{ date, minutes }],
    workouts.map((day_name) => ({ log_date: date, day_name })),
  )
    .months.flatMap(({ days }) => days)
    .find((found) => found.date === date)

// With a target of 30, 20 minutes fall short and exactly 30 meet it. A target of 0 is met by 5
// minutes, but a row with 0 minutes counts as no cardio.
test.each([
  { target: 30, minutes: 20, cardio: 'short', text: '◔ אירובי 20 דקות' },
  { target: 30, minutes: 30, cardio: 'met', text: '✓ אירובי 30 דקות' },
  { target: 0, minutes: 5, cardio: 'met', text: '✓ אירובי 5 דקות' },
  { target: 30, minutes: 0, cardio: null, text: 'אין פעילות' },
])('$minutes minutes of cardio against a target of $target: $cardio', ({ target, minutes, cardio, text }) => {
  expect(day('2026-03-05', target, minutes)).toEqual({
    date: '2026-03-05',
    worked: false,
    cardio,
    text: `2026-03-05 — ${text}`,
  })
})

test('a day lists all of its workouts and its cardio', () => {
  // The null name must still appear as a workout, under the general word for one.
  const found = day('2026-12-31', 30, 20, ['רגליים', null])
  expect(found).toMatchObject({ worked: true, cardio: 'short' })
  expect(found!.text).toBe('2026-12-31 — ✓ בוצע אימון — רגליים + אימון  |  ◔ אירובי 20 דקות')
})

test('totals count days with workouts, not workouts', () => {
  const log = yearLog(
    2026,
    30,
    [
      { date: '2025-12-31', minutes: 99 }, // loaded for the chart of the last days
      { date: '2026-01-01', minutes: 40 },
      { date: '2026-01-02', minutes: 0 },
      { date: '2026-01-03', minutes: 15 },
    ],
    [
      { log_date: '2026-01-01', day_name: 'A' },
      { log_date: '2026-01-01', day_name: 'B' },
    ],
  )
  // The row of 2025 is dropped, so the minutes are 40 + 0 + 15 = 55. The day with 0 minutes is no
  // cardio day, and the two workouts share one date.
  expect(log).toMatchObject({ cardioDays: 2, workoutDays: 1, minutes: 55 })
})

test('dates are aligned with their weekdays, in leap years too', () => {
  const { months } = yearLog(2028, 0, [], [])
  expect(months[1]!.days).toHaveLength(29)
  expect(months[0]).toMatchObject({ name: 'ינואר', emptyCells: 6 }) // 1 January 2028 is a Saturday
})

test('a day whose data failed to load never looks like a day without activity', () => {
  // Null means a failed load, unlike an empty list, which would give totals of 0.
  const log = yearLog(2026, 30, null, [{ log_date: '2026-01-01', day_name: 'רגליים' }])
  expect(log).toMatchObject({ cardioDays: null, workoutDays: 1, minutes: null })
  const [first, second] = log.months[0]!.days
  expect(first!.text).toBe('2026-01-01 — ✓ בוצע אימון — רגליים  |  האירובי לא נטען')
  expect(second!.text).toBe('2026-01-02 — האירובי לא נטען')
})
