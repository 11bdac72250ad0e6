/**
 * `npm run fill`: how fast the main screens read once the platform has 100,000 trainees and 3 million
 * workouts. Fills a database of its own, asks as coach, deputy, trainee and owner, prints the times and
 * removes the database. Fails when a list or a card takes too long. With `--keep` it leaves a full copy to look at.
 */
import postgres, { type PendingQuery, type Row, type Sql, type TransactionSql } from 'postgres'
import { migrate } from '../backend/database/migrate.ts'
import { temporaryDatabase } from '../backend/database/temporary.ts'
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

/** As the coach's page names them. */
const hisTrainees = Array.from(
  { length: TRAINEES / COACHES },
  (_, i) => `trainee${7 + i * COACHES}@example.test`,
)

interface Screen {
  title: string
  /** Who looks at it. */
  email: string
  reads: Record<string, (sql: TransactionSql) => PendingQuery<Row[]>>
  /** Its reads together may take this long. */
  limit?: number
}

/** Without a filter: what comes back is left to the row rules. */
const everybody: Screen['reads'] = { trainees: (sql) => sql`select * from clients order by created_at` }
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

const screens: Screen[] = [
  { title: 'Coach: his trainees', email: coach, reads: everybody, limit: LIMIT },
  {
    title: 'Coach: the rest of his lobby',
    email: coach,
    reads: {
      packages: (sql) => sql`select * from client_packages where coach_email = ${coach}`,
      debts: (sql) => sql`select client_email, type, amount from client_debt_transactions
        where coach_email = ${coach} and status = 'approved'`,
      messages: (sql) => sql`select client_email, sender_email, created_at from messages
        where coach_email = ${coach} order by created_at desc limit 1000`,
      pains: (sql) => sql`select * from recent_pains(now() - interval '21 days')`,
    },
    limit: LIMIT,
  },
  { title: 'Coach: a card', email: coach, reads: { ...plans, ...money }, limit: LIMIT },
  { title: 'Deputy: his trainees', email: deputy, reads: everybody, limit: LIMIT },
  { title: 'Deputy: a card', email: deputy, reads: plans, limit: LIMIT },
  {
    title: 'Trainee: his app starts',
    email: trainee,
    reads: {
      'coach row': (sql) => sql`select email from coaches where email = ${trainee}`,
      'own row': (sql) => sql`select * from clients where email = ${trainee}`,
      ...plans,
      ...money,
      messages: (sql) => sql`select * from messages where client_email = ${trainee}
        order by created_at desc limit 50`,
    },
    limit: LIMIT,
  },
  {
    title: 'Trainee: the records boards',
    email: trainee,
    reads: {
      'of his team': (sql) => sql`select * from record_holders('team')`,
      'his own': (sql) => sql`select * from best_sets`,
      'his rank': (sql) => sql`select record_rank('{סקוואט}', 'team')`,
      steps: (sql) => sql`select * from team_steps(current_date)`,
    },
    limit: LIMIT,
  },
  {
    title: 'Trainee: the board of everybody',
    email: trainee,
    reads: {
      records: (sql) => sql`select * from record_holders('all')`,
      'his rank': (sql) => sql`select record_rank('{סקוואט}', 'all')`,
    },
    limit: LIMIT,
  },
  {
    title: 'Coach: the records boards',
    email: coach,
    reads: {
      records: (sql) => sql`select * from record_holders('trainees')`,
      steps: (sql) => sql`select client_email, steps from steps_logs where log_date = current_date
        and client_email = any (${hisTrainees}::text[])`,
    },
    limit: LIMIT,
  },
  { title: 'Owner: a card', email: owner, reads: { ...plans, ...money }, limit: LIMIT },
  { title: 'Owner: all trainees', email: owner, reads: everybody },
]

preparePostgres()
if (process.argv.includes('--keep')) {
  const { leaveFullHouse } = await import('./full-house.ts')
  process.exit((await leaveFullHouse()) ? 0 : 1)
}
const database = await temporaryDatabase('fill')
let slow = 0
try {
  await connected({}, migrate)
  // Triggers rest while the rows are written: nobody is to be told of three million workouts.
  await connected({ session_replication_role: 'replica' }, fill)
  await connected({}, async (sql) => {
    for (const screen of screens) if (!(await isFast(sql, screen))) slow++
  })
} finally {
  await database.drop()
}
process.exit(slow ? 1 : 0)

async function connected(connection: Record<string, string>, work: (sql: Sql) => Promise<unknown>) {
  const sql = postgres(database.url, { max: 8, onnotice: () => {}, connection })
  try {
    await work(sql)
  } finally {
    await sql.end()
  }
}

async function fill(sql: Sql) {
  const started = performance.now()
  const { workout, plan, menu } = documents()
  const people = sql`(select n, 'trainee' || n || '@example.test' as email,
    'coach' || n % ${COACHES} || '@example.test' as coach from generate_series(1, ${TRAINEES}::int) n) people`
  // As they came in over the weeks: the workouts of one trainee lie far from each other.
  const workouts = (first: number) => sql`
    insert into workout_logs (client_email, log_date, day_name, exercises, notes, total_volume, created_at)
    select email, current_date - 3 * k, 'יום א׳ — PUSH', ${sql.json(workout)}::jsonb, 'משך אימון: 55 דקות', 6480,
      now() - 3 * k * interval '1 day'
    from generate_series(${first}::int, ${WORKOUTS_EACH - 1}::int, 3) k, ${people}`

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
    sql`insert into client_debt_transactions (client_email, coach_email, type, amount, txn_date)
      select email, coach, (array['charge', 'payment'])[1 + k % 2], 400, current_date - 15 * k
      from generate_series(1, 8) k, ${people}`,
    sql`insert into messages (coach_email, client_email, sender_email, content, created_at)
      select coach, email, (array[coach, email])[1 + k % 2], 'איך היה האימון היום? ספר לי על התחושה בברך',
        now() - k * interval '5 hours' from generate_series(1, 10) k, ${people}`,
    sql`insert into exercise_notes (client_email, exercise_key, note, kind, created_at)
      select email, 'סקוואט', 'הברך מציקה בירידה', (array['pain', 'note'])[1 + least(1, (n / ${COACHES} + k) % 20)],
        now() - k * interval '9 days' from generate_series(0, 9) k, ${people}`,
    // Everybody squats and presses; the other exercises are some out of three hundred.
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
  await sql`insert into coaches (email, name, role) values (${deputy}, 'סגן', 'regular')`
  await sql`insert into coach_deputies (senior_email, deputy_email) values (${coach}, ${deputy})`
  await sql`insert into client_deputies (senior_email, deputy_email, client_email)
    select coach_email, ${deputy}, email from clients where coach_email = ${coach}
    order by email <> ${trainee} limit 20`
  await sql`vacuum analyze`
  const seconds = Math.round((performance.now() - started) / 1000)
  console.log(`${TRAINEES} trainees, ${TRAINEES * WORKOUTS_EACH} workouts, written in ${seconds} s\n`)
}

/** Of a usual length. What they say does not matter here. */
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
  return {
    workout,
    plan: { active: ['PUSH', 'PULL', 'LEGS'].map((day) => ({ day, exercises })), archive: [] },
    menu: ['בוקר', 'צהריים', 'ביניים', 'ערב'].map((meal) => ({ meal, day_type: 'any', items })),
  }
}

/** Prints how long a screen's reads take, and tells whether together they keep to its limit. */
async function isFast(sql: Sql, { title, email, reads, limit = Infinity }: Screen): Promise<boolean> {
  const lines: string[] = []
  let total = 0
  for (const [name, read] of Object.entries(reads)) {
    const { ms, rows } = await asCaller(sql, { role: 'signed_in', email }, (sql) => time(sql, read))
    total += ms
    lines.push(`  ${name.padEnd(28)}${ms.toFixed(1).padStart(8)} ms ${String(rows).padStart(7)} rows`)
  }
  const verdict = total > limit ? `  more than ${limit} ms` : ''
  console.log(`${title.padEnd(30)}${total.toFixed(1).padStart(8)} ms${verdict}`)
  console.log(lines.join('\n'))
  return total <= limit
}

/** The middle one of five times, after a first read that fetches the pages. The answer is JSON, as pages get it. */
async function time(sql: TransactionSql, read: Screen['reads'][string]) {
  const times: number[] = []
  let rows = 0
  for (let run = 0; run < 6; run++) {
    const started = performance.now()
    const [answer] = await sql`
      select count(*)::int as rows, json_agg(answer)::text from (${read(sql)}) answer`
    times.push(performance.now() - started)
    rows = answer!.rows
  }
  return { rows, ms: times.slice(1).sort((a, b) => a - b)[2]! }
}
