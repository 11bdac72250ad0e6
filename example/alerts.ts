/** Fills the senior coach's bell, and adds alerts about trainees who may leave, and trainees' notes about pain. */
import type { ISql as Sql } from 'postgres'
import { roni } from './coaches.ts'
import { at, daysTo, hoursAgo } from './days.ts'
import { addRows } from './rows.ts'
import { address, nameOf, periods, type Trainee } from './trainees.ts'

export async function alerts(sql: Sql) {
  await finishedWorkouts(sql)
  await addRows(sql, 'coach_notifications', [
    ...(await churnAlerts(sql)),
    ...renewals(),
    ...(await reportedPayments(sql)),
    ...(await leads(sql)),
  ])
  await pains(sql)
  // All but the newest twelve are read, so that the bell looks the same at every hour of the day.
  await sql`update coach_notifications set read = true where id not in (
    select id from coach_notifications where coach_email = ${roni} order by created_at desc limit 12)`
}

/** Records broken in today's workouts, with the estimated one-rep maximum. */
const records: [trainee: Trainee, exercise: string, orm: number][] = [
  ['uri', 'לחיצת חזה בשכיבה עם מוט', 103.3],
  ['amir', 'סקוואט עם מוט על הגב', 114],
]

/**
 * Adds notices as the app sends them. A workout's notes begin with its length and the planned one, in minutes. Up to
 * five minutes more than planned still counts as in time.
 */
async function finishedWorkouts(sql: Sql) {
  const broken = records.map(([trainee, exercise, orm]) => ({ email: address(trainee), exercise, orm }))
  await sql`
    insert into coach_notifications (coach_email, client_email, client_name, created_at, data)
    select coach_email, client_email, coalesce(name, split_part(email, '@', 1)), log.created_at, jsonb_build_object(
      'log_id', log.id, 'day_name', day_name, 'duration_min', took, 'exercises_count', jsonb_array_length(exercises::jsonb),
      'est_min', planned, 'pace_ok', took - planned <= 5, 'over_min', greatest(took - planned, 0),
      'prs', coalesce((
        select jsonb_agg(to_jsonb(broken) - 'email')
        from json_to_recordset(${JSON.stringify(broken)}::text::json)
          as broken (email text, exercise text, orm float)
        where broken.email = client_email and log.created_at > now() - interval '2 hours'), '[]'))
    from workout_logs log
    join clients on email = client_email,
    lateral (select (array_agg(found[1]::int))[1] as took, (array_agg(found[1]::int))[2] as planned
             from regexp_matches(notes, '\\d+', 'g') found) minutes
    where log.created_at > now() - interval '4 days'
    order by log.created_at`
}

interface Risk {
  trainee: Trainee
  score: number
  hours: number
  reasons: string[]
  message: string
}

const risks: Risk[] = [
  {
    trainee: 'omer',
    score: 100,
    hours: 7,
    reasons: ['לא נכנס לאפליקציה 17 ימים', 'לא רשם אימון 18 ימים', 'לא ענה להודעת המאמן 6 ימים'],
    message:
      'היי עומר, בטח הלילות אצלכם עדיין הפוכים 🙂 בוא נחזור בקטן: 20 דקות בבית, פעם אחת השבוע. באיזו שעה התינוקת ישנה הכי טוב?',
  },
  {
    trainee: 'tomer',
    score: 70,
    hours: 7,
    reasons: ['לא נכנס לאפליקציה 4 ימים', 'לא רשם אימון 6 ימים', 'לא ענה להודעת המאמן 4 ימים'],
    message:
      'היי תומר, שמתי לב שהמשמרות שוב לוקחות לך את השבוע. בוא נבחר שני בקרים קבועים ואני בונה עליהם את התוכנית. ראשון ורביעי עובד?',
  },
]

async function churnAlerts(sql: Sql) {
  const rows = await sql<{ id: number; client_email: string }[]>`
    insert into churn_alerts ${sql(
      risks.map(({ trainee, score, hours, reasons, message }) => ({
        coach_email: roni,
        client_email: address(trainee),
        client_name: nameOf(trainee),
        risk_score: score,
        reasons,
        suggested_message: message,
        created_at: hoursAgo(hours),
      })),
    )} returning id, client_email`
  return risks.map(({ trainee, score, hours, reasons }) => {
    const alert = rows.find(({ client_email }) => client_email === address(trainee))!
    return bell(address(trainee), nameOf(trainee), hours, {
      kind: 'churn_risk',
      score,
      reasons,
      alert_id: alert.id,
    })
  })
}

/** Renewal notices: a week before a period ends, and the day after its end. */
function renewals() {
  return periods
    .filter(({ coach, frozen }) => coach === roni && !frozen)
    .flatMap(({ email, trainee, to }) => {
      const left = daysTo(to)
      const tell = (daysAgo: number, data: object) =>
        bell(email, nameOf(trainee), daysAgo * 24 + 5, { kind: 'renewal_due', coaching_end: to, ...data })
      if (left >= 0 && left <= 7) return [tell(7 - left, { reason: 'period', days_left: 7 })]
      return left < 0 && left > -14 ? [tell(-left - 1, { reason: 'period_ended' })] : []
    })
}

async function reportedPayments(sql: Sql) {
  const claims = await sql`
    select t.id::int as payment_id, client_email, c.name, amount::float, category as method, note, extract(epoch from now() - t.created_at) / 3600 as hours
    from client_debt_transactions t join clients c on c.email = client_email
    where t.coach_email = ${roni} and type = 'payment' and status = 'pending'`
  return claims.map(({ client_email, name, hours, ...claim }) =>
    bell(client_email, name, Number(hours), { kind: 'payment_claim', ...claim }),
  )
}

async function leads(sql: Sql) {
  const found = await sql`
    select client_name, lead_phone, lead_note, extract(epoch from now() - created_at) / 3600 as hours
    from coach_sales where coach_email = ${roni} and lead_phone is not null`
  return found.map(({ client_name, lead_phone, lead_note, hours }) =>
    bell('', client_name, Number(hours), {
      kind: 'new_lead',
      source: 'chat',
      phone: lead_phone,
      note: lead_note,
    }),
  )
}

const bell = (client_email: string, client_name: string, hours: number, data: object) => ({
  coach_email: roni,
  client_email,
  client_name,
  created_at: hoursAgo(hours),
  data,
  read: false,
})

// biome-ignore format: a table reads best with a note on each line
const painNotes: [trainee: Trainee, when: string, exercise: string, note: string][] = [
  ['dana', hoursAgo(1.4), 'לחיצת חזה במכונה בישיבה', 'כאב חד בכתף ימין גם עם מושב נמוך. עצרתי אחרי סט אחד'],
  ['dana', at(-7, '08:40'), 'לחיצת חזה במכונה בישיבה', 'הכתף הימנית צובטת בדחיפה, בעיקר בסט האחרון'],
  ['guy', at(-4, '20:10'), 'דדליפט רומני', 'הגב התחתון נתפס, ירדתי ל־90 וזה עבר'],
  ['svetlana', at(-15, '10:50'), 'תאומים ברגל אחת על מדרגה', 'כואב בקרסול שמאל כשיורדים עד הסוף'],
  ['ronit', at(-5, '10:05'), 'היפ טראסט עם מוט', 'לחץ בברך ימין כשהרגליים קרובות מדי. עם רגליים רחוקות זה עבר'],
  ['eitan', at(-66, '07:10'), 'חתירה בישיבה עם גומייה', 'הגב התחתון תפוס מאתמול'],
]

const pains = (sql: Sql) =>
  addRows(
    sql,
    'exercise_notes',
    painNotes.map(([trainee, created_at, exercise, note]) => ({
      client_email: address(trainee),
      exercise_key: exercise,
      exercise_name: exercise,
      kind: 'pain',
      note,
      done: false,
      created_at,
    })),
  )
