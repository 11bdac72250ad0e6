/**
 * `npm run fill`: how fast the main screens read once the platform has 100,000 trainees and 3 million
 * workouts. Fills a database of its own, asks as coach, deputy, trainee and owner, prints the times and
 * removes the database; with `--keep` it stays, under the name that is printed.
 */
import postgres, { type PendingQuery, type Row, type Sql, type TransactionSql } from 'postgres'
import { temporaryCluster, withDatabase } from '../backend/database/cluster.ts'
import { migrate } from '../backend/database/migrate.ts'
import { asCaller } from '../backend/database/transaction.ts'
import { preparePostgres } from './system.ts'

const TRAINEES = 100_000
const COACHES = 2_000
const WORKOUTS_EACH = 30
/** What a coach's list and a trainee's card may take of the database's time, in milliseconds. */
const LIMIT = 50

const owner = 'owner@example.test'
const coach = 'coach7@example.test'
const deputy = 'deputy@example.test'
const trainee = 'trainee7@example.test'

// Documents of a usual length: what they say does not matter here, how much they say does.
const names = ['לחיצת חזה', 'חתירה בכבל', 'סקוואט', 'מתח', 'כתפיים בעמידה', 'כפיפת מרפקים']
const sets = (count: number) =>
  Array.from({ length: count }, () => ({ weight: '60', reps: '10', completed: true, set_type: 'working' }))
const workout = names.slice(0, 4).map((name) => ({ name, sets: sets(3) }))
const exercises = names.map((name) => ({
  name,
  sets_reps: '4x8-12',
  rest: 90,
  tip: 'להחזיק שנייה למעלה',
  sets: sets(4),
}))
const trainingPlan = {
  active: ['PUSH', 'PULL', 'LEGS'].map((day) => ({ day, muscles: ['חזה', 'גב'], exercises })),
  archive: [],
}
const items = names.map((food) => ({
  food,
  quantity: '150 גרם',
  calories: 240,
  protein: 30,
  carbs: 12,
  fat: 6,
}))
const menu = ['בוקר', 'צהריים', 'ביניים', 'ערב'].map((meal) => ({ meal, day_type: 'any', items }))

async function withConnections(
  url: string,
  connection: Record<string, string>,
  work: (sql: Sql) => Promise<unknown>,
) {
  const sql = postgres(url, { max: 8, onnotice: () => {}, connection })
  try {
    await work(sql)
  } finally {
    await sql.end()
  }
}

async function fill(sql: Sql) {
  const started = performance.now()
  const people = sql`(select n, 'trainee' || n || '@example.test' as email,
    'coach' || n % ${COACHES} || '@example.test' as coach from generate_series(1, ${TRAINEES}::int) n) people`

  await sql`update private.settings set admin_email = ${owner}`
  await Promise.all([
    sql`insert into coaches (email, name, role)
      select 'coach' || n || '@example.test', 'מאמן ' || n, 'senior' from generate_series(0, ${COACHES - 1}::int) n`,
    sql`insert into clients (email, name, phone, coach_email, created_at, plan_type, coaching_start, coaching_end,
        gender, goal, age, height, current_weight, target_calories, target_protein, target_carbs, target_fat, last_seen)
      select email, 'מתאמן מספר ' || n, '050-' || 1000000 + n, coach, now() - n % 700 * interval '1 day',
        'ליווי 3 חודשים', current_date - n % 80, current_date - n % 80 + 90, (array['male', 'female'])[1 + n % 2],
        (array['mass', 'cut', 'recomp'])[1 + n % 3], 20 + n % 40, 155 + n % 40, 55 + n % 50,
        2200, 160, 220, 70, now() - n % 200 * interval '1 hour' from ${people}`,
    sql`insert into training_plans (client_email, plan, updated_at)
      select email, ${sql.json(trainingPlan)}::jsonb, now() from ${people}`,
    sql`insert into nutrition_plans (client_email, plan, updated_at)
      select email, ${sql.json(menu)}::jsonb, now() from ${people}`,
    sql`insert into client_packages (client_email, coach_email, plan_months, start_date, end_date, amount_total,
        amount_paid, status, created_at)
      select email, coach, 3, current_date - 90 * k, current_date - 90 * k + 90, 1200, 1200, 'active',
        now() - k * interval '90 days' from generate_series(0, 2) k, ${people}`,
    sql`insert into client_debt_transactions (client_email, coach_email, type, amount, txn_date)
      select email, coach, (array['charge', 'payment'])[1 + k % 2], 400, current_date - 15 * k
      from generate_series(1, 8) k, ${people}`,
    sql`insert into messages (coach_email, client_email, sender_email, content, created_at)
      select coach, email, (array[coach, email])[1 + k % 2], 'איך היה האימון היום? ספר לי על התחושה בברך',
        now() - k * interval '5 hours' from generate_series(1, 10) k, ${people}`,
    // As they came in over the weeks: the workouts of one trainee lie far from each other.
    ...[0, 1, 2].map(
      (
        part,
      ) => sql`insert into workout_logs (client_email, log_date, day_name, exercises, notes, total_volume, created_at)
        select email, current_date - 3 * k, 'יום א׳ — PUSH', ${sql.json(workout)}::jsonb, 'משך אימון: 55 דקות', 6480,
          now() - 3 * k * interval '1 day'
        from generate_series(${part}::int, ${WORKOUTS_EACH - 1}::int, 3) k, ${people}`,
    ),
  ])
  // One coach has a deputy for twenty of his trainees, and one studio.
  await sql`insert into coaches (email, name, role) values (${deputy}, 'סגן', 'regular')`
  await sql`insert into coach_deputies (senior_email, deputy_email) values (${coach}, ${deputy})`
  await sql`insert into client_deputies (senior_email, deputy_email, client_email)
    select coach_email, ${deputy}, email from clients where coach_email = ${coach} order by email <> ${trainee} limit 20`
  await sql`vacuum analyze`
  const seconds = Math.round((performance.now() - started) / 1000)
  console.log(`${TRAINEES} trainees, ${TRAINEES * WORKOUTS_EACH} workouts, written in ${seconds} s\n`)
}

interface Screen {
  title: string
  /** Who looks at it. */
  email: string
  reads: Record<string, (sql: TransactionSql) => PendingQuery<Row[]>>
  /** Its reads together may take this long. */
  limit?: number
}

const plans: Screen['reads'] = {
  plan: (sql) => sql`select plan from training_plans where client_email = ${trainee}`,
  menu: (sql) => sql`select plan, archive, day_targets from nutrition_plans where client_email = ${trainee}`,
  'last workouts': (sql) => sql`select * from workout_logs where client_email = ${trainee}
    order by log_date desc, created_at desc limit 30`,
}
const money: Screen['reads'] = {
  'newest package': (sql) => sql`select * from client_packages where client_email = ${trainee}
    order by created_at desc limit 1`,
  debts: (sql) => sql`select * from client_debt_transactions where client_email = ${trainee}
    order by txn_date desc, created_at desc`,
}
const everybody: Screen['reads'] = { trainees: (sql) => sql`select * from clients order by created_at` }

const screens: Screen[] = [
  { title: 'Coach: his list', email: coach, reads: everybody, limit: LIMIT },
  {
    title: 'Coach: what the list adds',
    email: coach,
    reads: {
      packages: (sql) => sql`select * from client_packages where coach_email = ${coach}`,
      debts: (sql) => sql`select client_email, type, amount from client_debt_transactions
        where coach_email = ${coach} and status = 'approved'`,
      messages: (sql) => sql`select client_email, sender_email, created_at from messages
        where coach_email = ${coach} order by created_at desc limit 1000`,
    },
  },
  { title: "Coach: a trainee's card", email: coach, reads: { ...plans, ...money }, limit: LIMIT },
  { title: 'Deputy: his list', email: deputy, reads: everybody, limit: LIMIT },
  { title: "Deputy: a trainee's card", email: deputy, reads: plans, limit: LIMIT },
  {
    title: 'Trainee: the app starts',
    email: trainee,
    reads: {
      'coach row': (sql) => sql`select email from coaches where email = ${trainee}`,
      'own row': (sql) => sql`select * from clients where email = ${trainee}`,
      ...plans,
      ...money,
      messages: (sql) =>
        sql`select * from messages where client_email = ${trainee} order by created_at desc limit 50`,
    },
    limit: LIMIT,
  },
  { title: "Owner: a trainee's card", email: owner, reads: { ...plans, ...money }, limit: LIMIT },
  { title: 'Owner: everybody', email: owner, reads: everybody },
]

/** Prints how long each read of a screen takes, and tells whether together they took too long. */
async function time(sql: Sql, { title, email, reads, limit }: Screen): Promise<number> {
  const lines: string[] = []
  let total = 0
  for (const [what, read] of Object.entries(reads)) {
    const { rows, ms } = await asCaller(sql, { role: 'signed_in', email }, (tx) => median(tx, read))
    total += ms
    lines.push(line(`  ${what}`, ms, rows))
  }
  const tooSlow = limit !== undefined && total > limit
  console.log(line(title, total) + (tooSlow ? `  more than ${limit} ms` : ''))
  console.log(lines.join('\n'))
  return tooSlow ? 1 : 0
}

/** The middle one of five times, after a first read that fetches the pages. The answer is JSON, as pages get it. */
async function median(sql: TransactionSql, read: Screen['reads'][string]) {
  const times: number[] = []
  let rows = 0
  for (let run = 0; run < 6; run++) {
    const started = performance.now()
    const [answer] =
      await sql`select count(*)::int as rows, json_agg(answer)::text from (${read(sql)}) answer`
    times.push(performance.now() - started)
    rows = answer!.rows
  }
  return { rows, ms: times.slice(1).sort((a, b) => a - b)[2]! }
}

function line(what: string, ms: number, rows?: number): string {
  return `${what.padEnd(28)}${ms.toFixed(1).padStart(8)} ms${rows === undefined ? '' : `${String(rows).padStart(8)} rows`}`
}

preparePostgres()
const keep = process.argv.includes('--keep')
const cluster = process.env.DATABASE_URL ? null : await temporaryCluster()
const server = cluster?.url ?? process.env.DATABASE_URL!
const name = `fill_${process.pid}`
const admin = postgres(server, { max: 1, onnotice: () => {} })
let slow = 0
try {
  await admin`create database ${admin(name)}`
  const url = withDatabase(server, name)
  await withConnections(url, {}, migrate)
  // Triggers rest while the rows are written: nobody is to be told of three million workouts.
  await withConnections(url, { session_replication_role: 'replica' }, fill)
  await withConnections(url, {}, async (sql) => {
    for (const screen of screens) slow += await time(sql, screen)
  })
} finally {
  if (keep && !cluster) console.log(`\nKept: ${name}`)
  else await admin`drop database if exists ${admin(name)} with (force)`
  await admin.end()
  await cluster?.stop()
}
process.exit(slow ? 1 : 0)
