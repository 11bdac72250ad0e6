/** Fills the owner's console: how coaches came, what sponsors are owed for them, and who opened too many cards. */
import type { ISql as Sql } from 'postgres'
import { amit, galit, roni, sagi, yael } from './coaches.ts'
import { at, calendarDay, hoursAgo } from './days.ts'
import { addRows } from './rows.ts'
import { alon } from './self-serve.ts'
import { address } from './trainees.ts'

/**
 * Gives the first day of the month that lies the given number of months back. Date.UTC rolls a
 * month below zero into the year before: in January, 1 back gives index -1, which is 1 December.
 * Building and printing both in UTC keeps the time zone from shifting the day.
 */
const firstOfMonth = (back: number): string => {
  const [year, month] = calendarDay(0).split('-').map(Number)
  return new Date(Date.UTC(year!, month! - 1 - back, 1)).toISOString().slice(0, 10)
}

/**
 * Needs the coaches to be in the table already, since sponsor changes them with updates, and an
 * update that matches no row passes without an error.
 */
export async function platform(sql: Sql) {
  await sponsor(sql)
  await activity(sql)
  await sql`insert into token_requests ${sql({
    coach_email: alon,
    coach_name: 'אלון ברגר',
    tokens: 250,
    price: 100,
    requester_kind: 'freelancer',
    created_at: hoursAgo(30),
  })}`
}

/** Galit brings coaches and gets a share of what they pay: cash for the first package, credits for each later month. */
async function sponsor(sql: Sql) {
  await sql`update coaches set ${sql({
    is_presenter: true,
    presenter_first_pct: 20,
    presenter_recurring_pct: 10,
    presenter_recurring_type: 'tokens',
  })} where email = ${galit}`
  await sql`update coaches set acq_source = 'ads' where email = ${amit}`
  await sql`update coaches set acq_source = 'friend', acq_ref = ${roni} where email = ${yael}`
  // Sagi came 1500 hours ago, about 62 days, and the second coach 700 hours ago, about 29 days.
  await addRows(sql, 'presenter_referrals', [
    { presenter_email: galit, referred_email: sagi, referred_name: 'שגיא מור', created_at: hoursAgo(1500) },
    {
      presenter_email: galit,
      referred_email: 'liora@example.test',
      referred_name: 'ליאורה גל',
      created_at: hoursAgo(700),
    },
  ])
  // Each entry holds the coach, the amount, the kind and how many months back it counts. The const
  // assertion keeps these as tuples, so that each destructured value below has its own type rather
  // than a mix of string and number.
  const payments = [
    [sagi, 900, 'first', 1],
    [sagi, 450, 'recurring', 0],
    ['liora@example.test', 600, 'first', 0],
  ] as const
  // The months back set both dates: 1 gives last month's first day and a row made 605 hours ago, 0
  // gives this month's first day and a row made 5 hours ago.
  await addRows(
    sql,
    'presenter_payments',
    payments.map(([referred_email, amount, kind, back]) => ({
      presenter_email: galit,
      referred_email,
      amount,
      kind,
      pay_month: firstOfMonth(back),
      created_at: hoursAgo(back * 600 + 5),
    })),
  )
}

/** A quiet week in Roni's panel, and an evening on which Sagi opened one card after another. */
async function activity(sql: Sql) {
  // The index serves as both day and hour: uri is viewed yesterday at 10:20, ido five days ago at
  // 14:20. It has to stay a single digit, as an index of 10 would make the hour 110.
  const quiet = ['uri', 'rotem', 'dana', 'hila', 'ido'].map((name, day) => ({
    coach_email: roni,
    coach_role: 'senior',
    event: 'view_client',
    severity: 'info',
    meta: { client: address(name) },
    created_at: at(-day - 1, `1${day}:20`),
  }))
  const evening = { coach_email: sagi, coach_role: 'senior' }
  await addRows(sql, 'coach_activity', [
    ...quiet,
    {
      ...evening,
      event: 'tracker_start',
      severity: 'info',
      meta: { clients: 3 },
      created_at: at(-2, '21:40'),
    },
    {
      ...evening,
      event: 'rapid_access',
      severity: 'alert',
      meta: { count: 14, window_s: 60 },
      created_at: at(-2, '21:44'),
    },
    { ...evening, event: 'copy', severity: 'warn', meta: { chars: 2450 }, created_at: at(-2, '21:46') },
    { ...evening, event: 'print', severity: 'warn', meta: {}, created_at: at(-2, '21:47') },
  ])
}
