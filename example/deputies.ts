/** Adds the deputy: the trainees she sees, and how she and the senior coach share their payments. */
import type { ISql as Sql } from 'postgres'
import { roni, yael } from './coaches.ts'
import { at, calendarDay } from './days.ts'
import { addRows } from './rows.ts'
import { address } from './trainees.ts'

/** The deputy's share of the payments, in percent. 0 for trainees whom she only looks after while Roni is away. */
const exposed = { uri: 0, dana: 0, noam: 0, zehava: 40, svetlana: 50 }

export async function deputies(sql: Sql) {
  await sql`insert into coach_deputies ${sql({
    senior_email: roni,
    deputy_email: yael,
    note: 'יעל סגל',
    created_at: at(-130, '10:00'),
  })}`
  const pairs = Object.entries(exposed).map(([trainee, pct]) => ({
    client_email: address(trainee),
    senior_email: roni,
    deputy_email: yael,
    pct,
  }))
  await addRows(
    sql,
    'client_deputies',
    pairs.map(({ pct: _, ...pair }) => pair),
  )
  await addRows(
    sql,
    'coaching_splits',
    pairs
      .filter(({ pct }) => pct)
      .map(({ pct, ...pair }) => ({
        ...pair,
        deputy_pct: pct,
        collector: pair.client_email === address('svetlana') ? 'deputy' : 'senior',
      })),
  )
  await sql`insert into split_settlements ${sql({
    senior_email: roni,
    deputy_email: yael,
    amount: 2400,
    direction: 'to_deputy',
    settled_at: calendarDay(-35),
    note: 'תשלום חלקי',
    created_by: 'רוני לביא',
  })}`
}
