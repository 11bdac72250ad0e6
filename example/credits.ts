/** Adds AI credits: what the coaches bought from the platform's owner, and what they spent them on. */
import type { ISql as Sql } from 'postgres'
import type { Settings } from '../backend/settings.ts'
import { galit, roni } from './coaches.ts'
import { hoursAgo } from './days.ts'
import { signIn } from './rows.ts'

const plan = [100, 'תוכנית אימון', 'plan'] as const
const menu = [150, 'תפריט תזונה', 'nutrition'] as const

/** Coach, hours ago, and what was built. A number is a purchase of so many credits. */
const ledger: [coach: string, hours: number, change: number | typeof plan | typeof menu][] = [
  [roni, 2100, 1100],
  [roni, 1950, plan],
  [roni, 1946, menu],
  [roni, 1300, plan],
  [galit, 1200, 500],
  [roni, 1170, menu],
  [galit, 1100, plan],
  [roni, 700, plan],
  [roni, 300, 2000],
  [roni, 290, menu],
  [roni, 27, plan],
  [roni, 26, menu],
]

export async function credits(sql: Sql, { adminEmail }: Settings) {
  for (const [coach, hours, change] of ledger) {
    if (typeof change === 'number') {
      await signIn(sql, adminEmail)
      await sql`select grant_coach_tokens(${coach}, ${change})`
    } else {
      await signIn(sql, coach)
      await sql`select spend_tokens(${change[0]}, ${change[1]}, ${change[2]})`
    }
    await sql`update token_usage set created_at = ${hoursAgo(hours)} where id = (select max(id) from token_usage)`
  }
  await sql`update private.charges set state = 'final'`
  await signIn(sql, '')
  await sql`insert into token_requests ${sql({
    coach_email: galit,
    coach_name: 'גלית אדלר',
    tokens: 500,
    price: 50,
    created_at: hoursAgo(6),
  })}`
}
