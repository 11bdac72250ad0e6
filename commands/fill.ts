/**
 * `npm run fill`: measures how fast the main screens load their data with 100,000 trainees and 3 million workouts. Fills
 * a temporary database, runs each screen's queries as coach, deputy, trainee and owner, and prints the times. Fails if a
 * list or a card takes too long. With `--keep`, it creates a large example installation instead (`filled-copy.ts`).
 */
import postgres, { type PendingQuery, type Row, type Sql, type TransactionSql } from 'postgres'
import { migrate } from '../backend/database/migrate.ts'
import { temporaryDatabase } from '../backend/database/temporary.ts'
import { asCaller } from '../backend/database/transaction.ts'
import { preparePostgres } from './system.ts'

const TRAINEES = 100_000
/**
 * Trainee n belongs to coach n % COACHES, so each coach gets 100,000 / 2,000 = 50 trainees.
 * `traineesOfCoach` relies on the same arithmetic.
 */
const COACHES = 2_000
/**
 * `fill` writes these in three inserts with k = 0, 3, … 27, then 1, 4, … 28, then 2, 5, … 29. A
 * trainee's workouts therefore lie three days apart and reach 87 days back.
 */
const WORKOUTS_EACH = 30
/** The most database time that a coach's list or a trainee's card may take, in ms. */
const LIMIT = 50

const owner = 'owner@example.test'
const coach = 'coach7@example.test'
const deputy = 'deputy@example.test'
/**
 * Belongs to `coach`, because 7 % 2,000 = 7. The card screens read this trainee as coach and as
 * deputy, so these addresses must stay linked, or the reads could time empty results.
 */
const trainee = 'trainee7@example.test'

/** The coach's trainees, as the page lists them in its queries. */
const traineesOfCoach = Array.from(
  { length: TRAINEES / COACHES },
  (_, i) => `trainee${7 + i * COACHES}@example.test`,
)

interface Screen {
  title: string
  /** The person who opens the screen. */
  email: string
  /**
   * A read gets the transaction of the person it runs as and returns its query without awaiting
   * it. `time` puts that query in parentheses as a subquery, so it has to be a single select
   * without a closing semicolon.
   */
  reads: Record<string, (sql: TransactionSql) => PendingQuery<Row[]>>
  /** The most time that all reads together may take, in ms. */
  limit?: number
}

/** Has no filter, so the row rules alone decide which rows are returned. */
const everybody: Screen['reads'] = { trainees: (sql) => sql`select * from clients order by created_at` }
const plans: Screen['reads'] = {
  plan: (sql) => sql`select plan from training_plans where client_email = ${trainee}`,
  menu: (sql) => sql`select plan, archive, day_targets from nutrition_plans where client_email = ${trainee}`,
  'last workouts': (sql) => sql`select * from workout_logs where client_email = ${trainee}
    order by log_date desc, created_at desc limit 30`,
}
/**
 * The coach and the owner also read the money on a card. The deputy's card screen uses `plans`
 * alone.
 */
const card: Screen['reads'] = { ...plans, money: (sql) => sql`select * from client_money(${trainee})` }
const account: Screen['reads'] = {
  'newest package': (sql) => sql`select * from client_packages where client_email = ${trainee}
    order by created_at desc limit 1`,
  debts: (sql) => sql`select * from client_debt_transactions where client_email = ${trainee}
    order by txn_date desc, created_at desc`,
  'what is owed': (sql) => sql`select * from own_debts()`,
}

/**
 * Measured in this order. A screen without `limit` is timed and printed but can't make the run
 * fail, which applies to the owner's list of all trainees.
 */
const screens: Screen[] = [
  { title: 'Coach: list of trainees', email: coach, reads: everybody, limit: LIMIT },
  {
    title: 'Coach: rest of the lobby',
    email: coach,
    reads: {
      packages: (sql) => sql`select * from client_packages where coach_email = ${coach}`,
      debts: (sql) => sql`select * from client_debts(${traineesOfCoach}::text[])`,
      messages: (sql) => sql`select client_email, sender_email, created_at from messages
        where coach_email = ${coach} order by created_at desc limit 1000`,
      pains: (sql) => sql`select * from recent_pains(now() - interval '21 days')`,
    },
    limit: LIMIT,
  },
  { title: 'Coach: a card', email: coach, reads: card, limit: LIMIT },
  { title: 'Deputy: list of trainees', email: deputy, reads: everybody, limit: LIMIT },
  { title: 'Deputy: a card', email: deputy, reads: plans, limit: LIMIT },
  {
    title: 'Trainee: start of the app',
    email: trainee,
    reads: {
      'coach row': (sql) => sql`select email from coaches where email = ${trainee}`,
      'own row': (sql) => sql`select * from clients where email = ${trainee}`,
      ...plans,
      ...account,
      messages: (sql) => sql`select * from messages where client_email = ${trainee}
        order by created_at desc limit 50`,
    },
    limit: LIMIT,
  },
  {
    title: 'Trainee: the records boards',
    email: trainee,
    reads: {
      'the best of the team': (sql) => sql`select * from record_holders('team')`,
      'own records': (sql) => sql`select * from best_sets`,
      'own rank': (sql) => sql`select record_rank('{סקוואט}', 'team')`,
      steps: (sql) => sql`select * from team_steps(current_date)`,
    },
    limit: LIMIT,
  },
  {
    title: 'Trainee: the board of everybody',
    email: trainee,
    reads: {
      records: (sql) => sql`select * from record_holders('all')`,
      'own rank': (sql) => sql`select record_rank('{סקוואט}', 'all')`,
    },
    limit: LIMIT,
  },
  {
    title: 'Coach: the records boards',
    email: coach,
    reads: {
      records: (sql) => sql`select * from record_holders('trainees')`,
      steps: (sql) => sql`select client_email, steps from steps_logs where log_date = current_date
        and client_email = any (${traineesOfCoach}::text[])`,
    },
    limit: LIMIT,
  },
  { title: 'Owner: a card', email: owner, reads: card, limit: LIMIT },
  { title: 'Owner: all trainees', email: owner, reads: everybody },
]

preparePostgres()
// The module is imported here and not at the top because it reads its settings as soon as it is
// loaded, which a normal measurement doesn't need. Both outcomes end the process, so nothing below
// runs with `--keep`.
if (process.argv.includes('--keep')) {
  const { keepFilledCopy } = await import('./filled-copy.ts')
  process.exit((await keepFilledCopy()) ? 0 : 1)
}
/**
 * Created before the `try`, so the `finally` has a database to drop whenever it runs, also after a
 * failed migration, fill or read.
 */
const database = await temporaryDatabase('fill')
let slow = 0
try {
  // The three steps use separate connections because the replica setting belongs to a session.
  // Migrating and measuring have to run with the normal setting.
  await withConnection({}, migrate)
  // Disables triggers while filling, or they would create notifications for three million workouts.
  await withConnection({ session_replication_role: 'replica' }, fill)
  // Screens are awaited one after another, so that they don't compete for the server and distort
  // each other's times. A slow screen is only counted, and the rest are still measured.
  await withConnection({}, async (sql) => {
    for (const screen of screens) if (!(await isFast(sql, screen))) slow++
  })
} finally {
  await database.drop()
}
// Has to stay after the `finally`: `process.exit` inside the `try` would end the process before
// the database is dropped.
process.exit(slow ? 1 : 0)

async function withConnection(connection: Record<string, string>, work: (sql: Sql) => Promise<unknown>) {
  // `connection` is sent when a connection is opened, so all of the up to eight connections in the
  // pool get the setting. A `set` statement would reach just the one that happened to run it.
  const sql = postgres(database.url, { max: 8, onnotice: () => {}, connection })
  try {
    await work(sql)
  } finally {
    // Also runs when `work` throws. The connections are closed before the caller goes on, and so
    // before the database is dropped.
    await sql.end()
  }
}

async function fill(sql: Sql) {
  const started = performance.now()
  const { workout, plan, menu } = documents()
  // A fragment for the `from` clause of the inserts below, with its alias included. It yields the
  // same addresses wherever it is used, which keeps the tables consistent: n = 2007 is trainee2007
  // of coach7 in each of them.
  const people = sql`(select n, 'trainee' || n || '@example.test' as email,
    'coach' || n % ${COACHES} || '@example.test' as coach from generate_series(1, ${TRAINEES}::int) n) people`
  // Inserts by date, as in real use, so that one trainee's workouts are spread over the whole table.
  const workouts = (first: number) => sql`
    insert into workout_logs (client_email, log_date, day_name, exercises, minutes, notes, total_volume, created_at)
    select email, current_date - 3 * k, 'יום א׳ — PUSH', ${sql.json(workout)}::jsonb, 55, 'משך אימון: 55 דקות', 6480,
      now() - 3 * k * interval '1 day'
    from generate_series(${first}::int, ${WORKOUTS_EACH - 1}::int, 3) k, ${people}`

  // The inserts run side by side on the pool, and those beyond eight wait for a free connection.
  // Their order doesn't matter, although workouts may be written before their trainee exists: with
  // the replica role, PostgreSQL doesn't run the triggers that check foreign keys. A wrong address
  // would therefore go unnoticed here.
  await Promise.all([
    workouts(0),
    workouts(1),
    workouts(2),
    sql`insert into clients (email, name, phone, coach_email, created_at, plan_type, coaching_start, coaching_end,
        gender, goal, age, height, current_weight, target_calories, target_protein, target_carbs, target_fat)
      select email, 'מתאמן מספר ' || n, '050-' || 1000000 + n, coach, now() - n % 700 * interval '1 day',
        'ליווי 3 חודשים', current_date - n % 80, current_date - n % 80 + 90, (array['male', 'female'])[1 + n % 2],
        (array['mass', 'cut', 'recomp'])[1 + n % 3], 20 + n % 40, 155 + n % 40, 55 + n % 50, 2200, 160, 220, 70
      from ${people}`,
    sql`insert into training_plans (client_email, plan) select email, ${sql.json(plan)}::jsonb from ${people}`,
    sql`insert into nutrition_plans (client_email, plan) select email, ${sql.json(menu)}::jsonb from ${people}`,
    sql`insert into client_packages (client_email, coach_email, plan_months, end_date, amount_total, status, created_at)
      select email, coach, 3, current_date + 90 - 90 * k, 1200, 'active', now() - k * interval '90 days'
      from generate_series(0, 2) k, ${people}`,
    sql`insert into client_payments (client_email, coach_email, seq, total, period, period_start, period_end, list_price, amount, paid)
      select email, coach, k, 3, 1, day + 30 * (k - 1), day + 30 * k, 400, 400, k = 1
      from generate_series(1, 3) k, (select *, current_date - n % 80 as day from ${people}) started`,
    sql`insert into client_debt_transactions (client_email, coach_email, type, amount, txn_date)
      select email, coach, (array['charge', 'payment'])[1 + k % 2], 400, current_date - 15 * k
      from generate_series(1, 8) k, ${people}`,
    sql`insert into messages (coach_email, client_email, sender_email, content, created_at)
      select coach, email, (array[coach, email])[1 + k % 2], 'איך היה האימון היום? ספר לי על התחושה בברך',
        now() - k * interval '5 hours' from generate_series(1, 10) k, ${people}`,
    sql`insert into exercise_notes (client_email, exercise_key, note, kind, created_at)
      select email, 'סקוואט', 'הברך מציקה בירידה', (array['pain', 'note'])[1 + least(1, (n / ${COACHES} + k) % 20)],
        now() - k * interval '9 days' from generate_series(0, 9) k, ${people}`,
    // Two exercises are common to all trainees. The others are spread over three hundred names.
    sql`insert into best_sets (client_email, exercise_name, weight, reps, kilos, orm, log_date)
      select email, coalesce((array['סקוואט', 'לחיצת חזה'])[k], 'תרגיל ' || (7 * n + 13 * k) % 300), kilos, '6', kilos,
        kilos * 1.2, current_date - n % 90
      from generate_series(1, 20) k, ${people}, lateral (select 20 + n * (k + 3) % 120 as kilos) typed`,
    sql`insert into steps_logs (client_email, log_date, steps) select email, current_date - k, 4000 + n * (k + 7) % 9000
      from generate_series(0, 4) k, ${people}`,
    sql`insert into coaches (email, name, role) select 'coach' || n || '@example.test', 'מאמן ' || n, 'senior'
      from generate_series(0, ${COACHES - 1}::int) n`,
  ])
  await sql`update private.settings set admin_email = ${owner}`
  // The generated coaches are coach0 to coach1999, so the deputy needs a row of their own.
  await sql`insert into coaches (email, name, role) values (${deputy}, 'סגן', 'regular')`
  await sql`insert into coach_deputies (senior_email, deputy_email) values (${coach}, ${deputy})`
  // Gives the deputy 20 of the coach's 50 trainees. `email <> …` is false for the trainee whose
  // card is measured, and false sorts first, so that trainee is certain to be among the 20. Reads
  // `clients`, so it has to follow the inserts above.
  await sql`insert into client_deputies (senior_email, deputy_email, client_email)
    select coach_email, ${deputy}, email from clients where coach_email = ${coach}
    order by email <> ${trainee} limit 20`
  // Gives the planner statistics on the new rows. Without it, the times would depend on whether
  // autovacuum had already come by. VACUUM can't run inside a transaction, so this stays a plain
  // query.
  await sql`vacuum analyze`
  const seconds = Math.round((performance.now() - started) / 1000)
  console.log(`${TRAINEES} trainees, ${TRAINEES * WORKOUTS_EACH} workouts, written in ${seconds} s\n`)
}

/** Returns a workout, a plan and a menu of typical length. Their content doesn't matter. */
function documents() {
  const names = ['לחיצת חזה', 'חתירה בכבל', 'סקוואט', 'מתח', 'כתפיים בעמידה', 'כפיפת מרפקים']
  const set = { weight: '60', reps: '10', completed: true, set_type: 'working' }
  const workout = names.slice(0, 4).map((name) => ({ name, sets: [set, set, set] }))
  const exercises = names.map((name) => ({ name, sets_reps: '4x8-12', rest: 90, sets: [set, set, set, set] }))
  const items = names.map((food) => ({
    food,
    quantity: '150 גרם',
    calories: 240,
    protein: 30,
    carbs: 12,
    fat: 6,
  }))
  // The sizes are what counts: a workout has 4 exercises of 3 sets, a plan 3 days of 6 exercises
  // with 4 sets, and a menu 4 meals of 6 foods.
  return {
    workout,
    plan: { active: ['PUSH', 'PULL', 'LEGS'].map((day) => ({ day, exercises })), archive: [] },
    menu: ['בוקר', 'צהריים', 'ביניים', 'ערב'].map((meal) => ({ meal, day_type: 'any', items })),
  }
}

/** Prints how long a screen's reads take, and returns whether their total is within the limit. */
async function isFast(sql: Sql, { title, email, reads, limit = Infinity }: Screen): Promise<boolean> {
  const lines: string[] = []
  let total = 0
  for (const [name, read] of Object.entries(reads)) {
    // The inner `sql` hides the outer one on purpose. A read sent through the outer one would run
    // outside the transaction that carries this person's role and address.
    const { ms, rows } = await asCaller(sql, { role: 'signed_in', email }, (sql) => time(sql, read))
    total += ms
    lines.push(`  ${name.padEnd(28)}${ms.toFixed(1).padStart(8)} ms ${String(rows).padStart(7)} rows`)
  }
  const verdict = total > limit ? `  more than ${limit} ms` : ''
  // Printed after the reads because the heading contains their total, which is why `lines`
  // collects the details first.
  console.log(`${title.padEnd(30)}${total.toFixed(1).padStart(8)} ms${verdict}`)
  console.log(lines.join('\n'))
  // Has to agree with `verdict`: a total of exactly `limit` passes in both. The total is a sum, so
  // four reads of 15 ms make 60 ms and exceed a limit of 50.
  return total <= limit
}

/** Returns the median of five runs, after a first one that fills the cache. The result is JSON, as pages get it. */
async function time(sql: TransactionSql, read: Screen['reads'][string]) {
  const times: number[] = []
  let rows = 0
  for (let run = 0; run < 6; run++) {
    const started = performance.now()
    // `json_agg` makes the server produce all columns of the rows, which a bare count could skip.
    // The cast to text keeps the driver from parsing the JSON within the measured time. An
    // aggregate without `group by` returns one row even when nothing matches, so `answer` exists
    // and `rows` is then 0.
    const [answer] = await sql`
      select count(*)::int as rows, json_agg(answer)::text from (${read(sql)}) answer`
    times.push(performance.now() - started)
    rows = answer!.rows
  }
  // Times of 40, 9, 12, 10, 30 and 11 lose the leading 40 and sort to 9, 10, 11, 12, 30, which
  // gives 11. The comparison function is needed because `sort` otherwise compares numbers as text.
  // Index 2 fits five values, so it has to change with the number of runs.
  return { rows, ms: times.slice(1).sort((a, b) => a - b)[2]! }
}
