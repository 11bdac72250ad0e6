/**
 * `npm run fill -- --keep`: extends the living example to 100 coaches and 20,000 trainees with two years of logs,
 * payments and classes. The example's senior coach has 500 of them. Open the copy with `npm start` to see the screens
 * as they look after years of use.
 */
import postgres, { type Sql } from 'postgres'
import { localCluster } from '../backend/database/cluster.ts'
import { migrate } from '../backend/database/migrate.ts'
import { readSettings } from '../backend/settings.ts'
import { seeAnswered } from '../example/chats.ts'
import { galit, roni } from '../example/coaches.ts'
import { fillExample, isEmpty } from '../example/example.ts'
import { signIn } from '../example/rows.ts'
import { fillLibraries } from './libraries.ts'

const COACHES = 100
/**
 * Like COACHES, a total that includes the example's own people. `addPeople` creates just the
 * difference.
 */
const TRAINEES = 20_000
/** Trainees of the example's senior coach. */
const OWN_TRAINEES = 500
/**
 * A month is 30 days here, so the logs reach 720 days back.
 */
const MONTHS = 24
/** The length of a bought period, in days: a little less than three months, so that some have just ended. */
const PERIOD = 88

/**
 * Evaluated when the module is loaded. `||` also replaces an empty DATA_DIR, which `??` would
 * keep.
 */
const settings = readSettings({ ...process.env, DATA_DIR: process.env.DATA_DIR || '.data-full' })

export async function keepFilledCopy(): Promise<boolean> {
  // A local server is started only when no database URL is set. An external one is used as it is,
  // and the `finally` leaves it running.
  const cluster = settings.databaseUrl ? null : await localCluster(settings.dataDir)
  const url = cluster?.url ?? settings.databaseUrl
  // Keeps the normal triggers. The migration, the example and the closing corrections go through
  // this connection, the bulk inserts through `sql`.
  const plain = postgres(url, { max: 1, onnotice: () => {} })
  // Disables the triggers, which would send notices about two million workouts. What they would store is written here.
  const quiet = { session_replication_role: 'replica', synchronous_commit: 'off' }
  // With `synchronous_commit` off, a commit doesn't wait for the disk. A server crash could lose
  // the last commits, but the many large inserts finish sooner.
  const sql = postgres(url, { max: 8, onnotice: () => {}, connection: quiet })
  try {
    await migrate(plain)
    // Comes after the migration, which creates the tables, and before anything is filled in. The
    // `false` becomes exit code 1 in `fill.ts`, and the `finally` still closes everything.
    if (!(await isEmpty(plain))) {
      console.error(`${settings.dataDir} already contains data. Set DATA_DIR to an empty folder.`)
      return false
    }
    await fillLibraries(plain)
    // Has to precede `addPeople`, which copies plans, workouts and best sets from the example's
    // trainees and assigns new ones to its coaches.
    await fillExample(plain, settings)
    await addPeople(sql)
    // Goes from the oldest month to the newest and waits for each one. Rows are thus stored
    // roughly by date, and receipt numbers, which come from a sequence, rise with the dates.
    for (let month = MONTHS - 1; month >= 0; month--) {
      await addMonth(sql, month)
      process.stdout.write(`\r${MONTHS - month} of ${MONTHS} months`)
    }
    await seeAnswered(sql)
    // `addMonth`, `addPayments` and `addClasses` all read these tables, so they can go only once
    // the last month is written.
    await sql`drop table private.crowd, private.crowd_days`
    // Runs the trigger that corrects the status.
    await plain`update client_packages set status = status where end_date < current_date + 7`
    // Signing in and building the schedules share one transaction, so both use the same
    // connection. The pattern matches the addresses that `addPeople` generates.
    await plain.begin(async (sql) => {
      await signIn(sql, settings.adminEmail)
      await sql`select build_payment_schedule(email) from clients where email like 'trainee%'`
    })
    await plain`vacuum analyze`
    console.log(`\nOpen it with: DATA_DIR=${settings.dataDir} npm start`)
    return true
  } finally {
    // Both pools are closed before the server stops, so that it isn't shut down under open
    // connections.
    await Promise.all([sql.end(), plain.end()])
    await cluster?.stop()
  }
}

/**
 * `private.crowd` holds everybody for whom logs are added: the new trainees, each modelled on one of the example's, and
 * the example's own. `until` is the day from which the example's own logs go on. `private.crowd_days` holds the models'
 * workouts.
 */
async function addPeople(sql: Sql) {
  // Fills up to COACHES: if the example had 4 coaches, this would add coach1 to coach96. If there
  // are already enough, the series is empty and nothing is added.
  await sql`insert into coaches (email, name, role, phone, created_at)
    select 'coach' || n || '@example.test', ${nameOf(sql)}, 'senior', '053-' || 1000000 + n, now() - interval '3 years'
    from generate_series(1, ${COACHES}::int - (select count(*)::int from coaches)) n`
  // `unsafe` without parameters can send several statements at once. Models need workouts and both
  // plans, so that a new trainee has something to copy from each. `place` starts at 0 and `days`
  // is the model's number of workouts, so `addMonth` can pick one with a remainder. Unlogged
  // tables skip the write-ahead log, which suits data that is dropped at the end.
  await sql.unsafe(`
    create unlogged table private.crowd_days as
      select client_email as model, day_name, exercises, minutes, notes, total_volume,
        row_number() over (partition by client_email order by log_date) - 1 as place,
        count(*) over (partition by client_email) as days
      from workout_logs where client_email in
        (select client_email from training_plans join nutrition_plans using (client_email) where training_plans.plan is not null);
    create unlogged table private.crowd (email text primary key, coach text, n int, model text, logs_all boolean,
      until date)`)
  // The first new trainees fill the senior coach's group: if she had 6, n = 1 to 494 would go to
  // her and log everything. The rest are dealt out in turn to the other coaches, except pending
  // ones. Runs before the new clients are inserted, because it counts the existing ones to see how
  // many are missing.
  await sql`
    with models as (select array_agg(distinct model order by model) as all from private.crowd_days),
      others as (select array_agg(email order by email) as all from coaches where email <> ${roni} and role <> 'pending'),
      missing as (select ${OWN_TRAINEES}::int - count(*)::int as own from clients where coach_email = ${roni})
    insert into private.crowd
    select 'trainee' || n || '@example.test', case when n <= own then ${roni} else others.all[1 + n % cardinality(others.all)] end,
      n, models.all[1 + n % cardinality(models.all)], n <= own, current_date
    from models, others, missing, generate_series(1, ${TRAINEES}::int - (select count(*)::int from clients)) n`
  // The start lies 0 to 89 days back and the end PERIOD days later. With n % 90 = 89, coaching
  // ended yesterday, and with 88 it ends today. Trainees of the studio's owner become studio
  // members too, and `addClasses` books them.
  await sql`insert into clients (email, name, phone, coach_email, created_at, plan_type, coaching_start, coaching_end,
      gender, goal, age, height, current_weight, target_calories, target_protein, target_carbs, target_fat, target_water,
      last_seen, client_type, studio_owner_email, sessions_remaining)
    select email, ${nameOf(sql)}, '050-' || 1000000 + n, coach, now() - interval '2 years', 'ליווי 3 חודשים',
      current_date - n % 90, current_date - n % 90 + ${PERIOD}::int, (array['male', 'female'])[1 + n % 2],
      (array['mass', 'cut', 'recomp'])[1 + n % 3], 20 + n % 40, 155 + n % 40, 55 + n % 50, 2200, 160, 220, 70, 3,
      now() - n % 200 * interval '1 hour', case when coach = ${galit} then 'both' else 'coaching' end,
      case when coach = ${galit} then coach end, 10
    from private.crowd`
  await Promise.all([
    // No trigger builds their payment schedules here. The months that have begun are paid.
    sql`insert into client_payments (client_email, coach_email, seq, total, period, period_start, period_end, list_price, amount, paid)
      select email, coach, place, 3, 1, day + 30 * (place - 1), day + 30 * place, 700, 700, day + 30 * (place - 1) <= current_date
      from generate_series(1, 3) place, (select *, current_date - n % 90 as day from private.crowd) crowd`,
    sql`insert into training_plans (client_email, plan)
      select email, plan from private.crowd join training_plans on client_email = model`,
    sql`insert into nutrition_plans (client_email, plan, day_targets)
      select email, plan, day_targets from private.crowd join nutrition_plans on client_email = model`,
    sql`insert into best_sets (client_email, exercise_name, weight, reps, kilos, orm, log_date)
      select email, exercise_name, weight, reps, kilos, orm, log_date from private.crowd join best_sets on client_email = model`,
  ])
  // Has to come after the copying above. These people are their own models, so they would
  // otherwise get their own plans and best sets a second time. `until` is their first real
  // workout, so generated workouts, meals and messages stop the day before it.
  await sql`insert into private.crowd
    select email, coach_email, row_number() over (order by email), email, true, min(log_date)
    from clients join workout_logs on client_email = email
    where coach_email = ${roni} and email in (select model from private.crowd_days) group by email`
  // The helper tables and clients have just been filled. Fresh statistics let the planner choose
  // sensible joins for the monthly inserts.
  await sql`analyze`
}

/** Thirty days, `back` months ago, each with a number `d` that counts on from day to day. */
const daysOf = (sql: Sql, back: number) => sql`(select day::date, day::date - date '2000-01-01' as d from
  generate_series(current_date - 30 * (${back}::int + 1), current_date - 30 * ${back}::int - 1, '1 day') day) days`

/** The senior coach's trainees log everything, the others only some of it. */
async function addMonth(sql: Sql, back: number) {
  // Pairs each of the 30 days with everybody, roughly 600,000 rows before the conditions thin them
  // out. Adding `n` to `d` in those conditions spreads people over different weekdays.
  const each = sql`from ${daysOf(sql, back)} cross join private.crowd`
  const evening = sql`day + interval '18 hours'`
  // `d` counts on across months, so the rhythm doesn't restart with each call. For n = 5, the days
  // 100, 102, 104 and 107 are training days, and `d / 2` gives 50, 51, 52 and 53, the next workout
  // each time. Weigh-ins, steps and check-ins don't look at `until`; `on conflict do nothing`
  // keeps existing rows instead. Weight drops by 0.2 a month and ends at 55 + n % 50, the current
  // weight of a new trainee.
  await Promise.all([
    sql`insert into workout_logs (client_email, log_date, day_name, exercises, minutes, notes, total_volume, created_at)
      select email, day, day_name, exercises, minutes, notes, total_volume, ${evening}
      ${each} join private.crowd_days done on done.model = crowd.model and place = d / 2 % done.days
      where (d + n) % 7 = any (case when logs_all then '{0,2,4}' else '{0}' end::int[]) and day < until`,
    sql`insert into food_logs (client_email, log_date, meal_type, food_name, grams, calories, protein, carbs, fat, created_at)
      select email, day, meal, food, 150, 240, 30, 12, 6, ${evening}
      ${each}, (values ('בוקר', 'יוגורט חלבון'), ('צהריים', 'חזה עוף צלוי'), ('ערב', 'סלט טונה'), ('מים', '💧 מים')) eaten (meal, food)
      where (logs_all or (${back} = 0 and (d + n) % 3 = 0)) and day < until`,
    sql`insert into progress_entries (client_email, coach_email, date, weight, entry_type, created_at)
      select email, coach, day, 55 + n % 50 + ${back}::int / 5.0, 'home', ${evening} ${each} where (d + n) % 7 = 1 on conflict do nothing`,
    sql`insert into daily_steps (client_email, date, steps, source, updated_at)
      select email, day, 4000 + (n + d) * 37 % 9000, 'sensor', ${evening} ${each} where logs_all or ${back} = 0 on conflict do nothing`,
    sql`insert into checkins (client_email, coach_email, week_date, energy_level, sleep_quality, motivation, adherence, notes, submitted_at, created_at)
      select email, coach, day, 5 + d % 5, 4 + n % 6, 7, 8, 'שבוע טוב, קצת עייף בסופו', ${evening}, ${evening}
      ${each} where extract(isodow from day) = 1 and (logs_all or ${back} < 3) on conflict do nothing`,
    sql`insert into messages (coach_email, client_email, sender_email, content, created_at)
      select coach, email, (array[coach, email])[1 + d % 2], 'איך היה האימון היום? ספר לי על התחושה בברך', ${evening}
      ${each} where (d + n) % (case when logs_all then 3 else 15 end) = 0 and day < until`,
    addPayments(sql, back),
    addClasses(sql, back),
  ])
}

/** Trainees pay at the start of each month, except a few who are behind. Every third month they buy the next three. */
async function addPayments(sql: Sql, back: number) {
  // Each trainee has a payment day of their own: n = 45 with `back` = 2 gives 15 + 60 = 75 days
  // ago. The example's own trainees are in the crowd too, and the pattern leaves them out.
  const crowd = sql`(select *, current_date - n % 30 - 30 * ${back}::int as day from private.crowd where email like 'trainee%') crowd`
  // Earlier months are all paid. In the latest one, trainees whose n is divisible by 12 haven't
  // paid, so they get a charge without a payment and no receipt.
  const isPaid = sql`(${back}::int > 0 or n % 12 > 0)`
  await sql`insert into client_debt_transactions (client_email, coach_email, type, category, amount, description, txn_date, created_at)
    select email, coach, type, category, 700, 'ליווי 3 חודשים', day, day
    from ${crowd}, (values ('charge', 'מנוי'), ('payment', 'ביט')) line (type, category)
    where type = 'charge' or ${isPaid}`
  // The id is drawn first because the receipt number contains it, and `overriding system value`
  // lets it be stored in an identity column. `lpad` cuts text that is too long, hence `greatest`:
  // 42 becomes 0042, while 123456 stays whole.
  await sql`insert into receipts (id, receipt_number, coach_email, client_email, client_name, amount, description, payment_method,
      receipt_date, coach_name, business_name, biz_type, created_at)
    overriding system value
    select id, format('R-%s-%s', extract(year from day), lpad(id::text, greatest(4, length(id::text)), '0')), coach, email, name, 700,
      'ליווי חודשי', 'ביט', day, coach_name, coach_name, 'exempt', day
    from (select nextval(pg_get_serial_sequence('receipts', 'id')) as id, crowd.*, c.name, coaches.name as coach_name
      from ${crowd} join clients c using (email) join coaches on coaches.email = coach where ${isPaid} order by day) paid`
  // `n % 90 / 30` is 0, 1 or 2 and selects every third month. For n = 45 it is 1, so the latest
  // purchase is at `back` = 1, 15 + 30 = 45 days ago. That equals n % 90, the `coaching_start`
  // from `addPeople`, and the two have to stay in step. Each new package also yields one sale
  // through `returning`.
  await sql`
    with bought as (
      insert into client_packages (client_email, coach_email, plan_months, start_date, end_date, amount_total, amount_paid, status, created_at)
      select email, coach, 3, day, day + ${PERIOD}::int, 2100, 2100, 'active', day
      from ${crowd} where n % 90 / 30 = ${back}::int % 3 returning *)
    insert into coach_sales (coach_email, client_email, client_name, plan_months, plan_price, status, created_at)
    select b.coach_email, client_email, name, plan_months, amount_total, 'paid', b.created_at
    from bought b join clients on email = client_email`
}

/** Six studio classes a day, each booked by eight members. */
async function addClasses(sql: Sql, back: number) {
  // `members / 8` is the distance between booked members, and the slot's id shifts the choice from
  // class to class. With 200 members the distance is 25, so slot 3 takes places 22, 47, … 197,
  // which are eight. The owner needs at least eight members, or the distance would be 0 and the
  // remainder would fail.
  await sql`
    with slots as (
      insert into studio_slots (owner_email, slot_start, slot_end, max_trainees, class_type_id, coach_email, status, booked_count)
      select ${galit}, day + hour * interval '1 hour', day + (hour + 1) * interval '1 hour', 10,
        (select min(id) from studio_class_types where owner_email = ${galit}), ${galit}, 'done', 8
      from ${daysOf(sql, back)}, unnest('{5,7,9,14,15,17}'::int[]) hour returning id, slot_start),
    members as (select email, row_number() over (order by n) as place, count(*) over () as members
      from private.crowd where coach = ${galit})
    insert into studio_bookings (slot_id, owner_email, client_email, coach_email, punched, created_at)
    select id, ${galit}, email, ${galit}, true, slot_start - interval '3 days'
    from slots join members on (place + id) % (members / 8) = 0`
}

/**
 * Expects a number `n` in the surrounding query. The two remainders go through all 17 × 19 = 323
 * pairs before a name repeats: n = 20 takes the fourth first name and the second surname. They
 * have to match the lengths of the lists, since an index past the end gives null and so a null
 * name.
 */
const nameOf = (sql: Sql) => sql`
  (array['נועה','איתי','מאיה','יונתן','תמר','עידו','שירה','אורי','יעל','דניאל','הדר','רועי','ליאור','גיל','עדי','ניר','מיכל'])[1 + n % 17] || ' ' ||
  (array['כהן','לוי','מזרחי','פרץ','ביטון','דהן','אברהם','פרידמן','מלכה','אזולאי','כץ','יוסף','עמר','חדד','גבאי','שפירא','סגל','ברק','רגב'])[1 + n / 17 % 19]`
