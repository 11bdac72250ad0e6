/** Adds what the senior coach sells and spends: closed deals, leads, other income, expenses, and referrals. */
import type { ISql as Sql } from 'postgres'
import { roni } from './coaches.ts'
import { at, calendarDay, hoursAgo } from './days.ts'
import { addRows } from './rows.ts'
import { address, nameOf } from './trainees.ts'

// biome-ignore format: a table reads best with an entry on each line
const otherIncome: [daysAgo: number, amount: number, what: string][] = [
  [0, 350, 'ייעוץ תזונה חד־פעמי'],
  [6, 1800, 'סדנת כוח לעובדים — חברת סייבר'],
  [13, 420, 'תוכנית אימונים לטריאתלט'],
  [24, 900, 'הרצאה בבית ספר תיכון'],
  [47, 1800, 'סדנת כוח לעובדים — חברת סייבר'],
  [79, 350, 'ייעוץ תזונה חד־פעמי'],
]

// biome-ignore format: a table reads best with an entry on each line
const leads: { hours: number; name: string; phone: string; note: string }[] = [
  { hours: 4, name: 'אסף רגב', phone: '052-5550301', note: 'רוצה לרדת 15 ק״ג עד החתונה במאי' },
  { hours: 29, name: 'ענבל שדה', phone: '054-5550302', note: 'מתאמנת לבד שנה ותקועה. שאלה על ליווי 3 חודשים' },
  { hours: 120, name: 'מיכאל ברונשטיין', phone: '053-5550303', note: 'אחרי ניתוח מניסקוס, צריך להתחיל לאט' },
]

// biome-ignore format: a table reads best with an entry on each line
const expenses: [daysAgo: number, category: string, amount: number, what: string][] = [
  [3, 'שכירות', 2200, 'שעות מכון'],
  [8, 'פרסום', 640, 'קמפיין באינסטגרם'],
  [15, 'השתלמות', 480, 'כנס תזונת ספורט'],
  [21, 'ביטוח', 310, 'אחריות מקצועית'],
  [33, 'שכירות', 2200, 'שעות מכון'],
  [41, 'פרסום', 520, 'קמפיין באינסטגרם'],
  [52, 'ציוד', 390, 'סרטי מדידה, גומיות וקליפר'],
  [63, 'שכירות', 2200, 'שעות מכון'],
  [82, 'ביטוח', 310, 'אחריות מקצועית'],
]

export async function sales(sql: Sql) {
  await sql`insert into coach_sales
      (coach_email, client_email, client_name, plan_months, plan_price, status, created_at)
    select p.coach_email, p.client_email, c.name, p.plan_months, p.amount_total, 'paid', p.created_at
    from client_packages p join clients c on c.email = p.client_email
    where p.amount_paid > 0 order by p.created_at`
  await addRows(
    sql,
    'coach_sales',
    otherIncome.map(([daysAgo, amount, what]) => ({
      coach_email: roni,
      client_email: 'manual',
      client_name: what,
      plan_price: amount,
      status: 'manual',
      created_at: at(-daysAgo, '00:00'),
    })),
  )
  await addRows(
    sql,
    'coach_sales',
    leads.map(({ hours, name, phone, note }) => ({
      coach_email: roni,
      client_email: '',
      client_name: name,
      lead_phone: phone,
      lead_note: note,
      source: 'chat',
      created_at: hoursAgo(hours),
    })),
  )
  // Dana has seen that her month is ending, and asks for three more.
  await sql`insert into coach_sales ${sql({
    coach_email: roni,
    client_email: address('dana'),
    client_name: nameOf('dana'),
    plan_months: 3,
    plan_price: 2100,
    created_at: hoursAgo(1.2),
  })}`

  await addRows(
    sql,
    'coach_expenses',
    expenses.map(([daysAgo, category, amount, description]) => ({
      coach_email: roni,
      expense_date: calendarDay(-daysAgo),
      category,
      amount,
      description,
    })),
  )
  await friends(sql)
}

/** Uri referred Ben yesterday. Karin referred Shira long ago, and that referral has been rewarded. */
async function friends(sql: Sql) {
  const codes = { uri: 'URI4K7P', karin: 'KARI9X2' }
  for (const [trainee, code] of Object.entries(codes)) {
    await sql`update clients set referral_code = ${code} where email = ${address(trainee)}`
  }
  await sql`update clients set referred_by_code = ${codes.uri} where email = ${address('ben')}`
  await sql`update clients set referred_by_code = ${codes.karin} where email = ${address('shira')}`
  const brought = (referrer: 'uri' | 'karin', referee: 'ben' | 'shira') => ({
    coach_email: roni,
    referrer_email: address(referrer),
    referee_email: address(referee),
    referee_name: nameOf(referee),
  })
  await sql`insert into referrals ${sql({ ...brought('uri', 'ben'), created_at: hoursAgo(26) })}`
  await sql`insert into referrals ${sql({
    ...brought('karin', 'shira'),
    status: 'rewarded',
    reward_note: 'שבועיים מתנה',
    created_at: at(-212, '10:00'),
    rewarded_at: at(-205, '10:00'),
  })}`
}
