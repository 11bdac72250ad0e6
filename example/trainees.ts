/**
 * The trainees of the senior coach as his list and lobby show them on an ordinary Tuesday: most do well,
 * some owe, some end soon, some were not seen for a while.
 */
import type { Sql } from 'postgres'
import { calendarDay } from './days.ts'

const coach = 'roni@example.test'
const deputy = 'yael@example.test'

interface Person {
  name: string
  woman?: true
  /** Hours since he opened his app; none: never. */
  seen?: number
  /** Days until his package ends, its price, and what he paid of it. */
  ends?: number
  price?: number
  paid?: number
  debt?: number
  unread?: string[]
  noShows?: number
  frozenFor?: number
  risk?: number
  /** Shown to the deputy. */
  exposed?: true
}

const people: Record<string, Person> = {
  uri: { name: 'אורי כהן', seen: 0.2, ends: 43, price: 2100, paid: 2100, exposed: true },
  dana: {
    name: 'דנה לוי',
    woman: true,
    seen: 26,
    ends: 4,
    price: 800,
    paid: 800,
    debt: 350,
    unread: ['היי רוני, הכתף עדיין מציקה', 'אפשר להחליף את לחיצת הכתפיים?'],
    exposed: true,
  },
  yuval: { name: 'יובל מזרחי', seen: 218, ends: -9, price: 800, paid: 800, debt: 640, noShows: 2, risk: 82 },
  maya: { name: 'מאיה אברהם', woman: true, seen: 100, ends: 60, price: 2100, paid: 2100, frozenFor: 12 },
  noam: { name: 'נועם פרץ', seen: 3, ends: 81, price: 2100, paid: 2100, noShows: 1, exposed: true },
  shira: { name: 'שירה ביטון', woman: true, seen: 0.01, ends: 150, price: 3900, paid: 3900 },
  tomer: { name: 'תומר גולן', seen: 125, ends: 25, price: 450, paid: 0, noShows: 3 },
  lior: { name: 'ליאור דהן', seen: 6, ends: 70, price: 2100, paid: 2100 },
  adi: { name: 'עדי שלום', woman: true, seen: 30, ends: 33, price: 2100, paid: 1400, debt: 200 },
  rotem: {
    name: 'רותם אזולאי',
    woman: true,
    seen: 50,
    ends: 5,
    price: 800,
    paid: 800,
    unread: ['שקלתי הבוקר: 61.4!'],
  },
  guy: { name: 'גיא חדד', seen: 0.7, ends: 110, price: 3900, paid: 3900 },
  michal: { name: 'מיכל בן־דוד רוזנבלום־אלקיים', woman: true, seen: 9, ends: 92, price: 2100, paid: 2100 },
  eitan: { name: 'איתן שרון', seen: 75, ends: 18, price: 800, paid: 800, debt: 750 },
  hila: { name: 'הילה נחום', woman: true, seen: 2, ends: 140, price: 3900, paid: 3900 },
  omer: { name: 'עומר קדוש', seen: 410, ends: 12, price: 800, paid: 800, risk: 64 },
  tal: { name: 'טל וקנין', woman: true, seen: 21, ends: 55, price: 2100, paid: 2100 },
  ido: { name: 'עידו שפירא', seen: 5, ends: 200, price: 7200, paid: 7200 },
  noga: {
    name: 'נוגה פלד',
    woman: true,
    seen: 14,
    ends: 28,
    price: 800,
    paid: 0,
    unread: ['שלחתי העברה, תבדוק?'],
  },
  amir: { name: 'אמיר חורי', seen: 1, ends: 66, price: 2100, paid: 2100 },
  karin: { name: 'קרין אוחיון', woman: true, seen: 4, ends: 6, price: 800, paid: 800 },
  ben: { name: 'בן רביבו' },
}

export async function trainees(sql: Sql) {
  const everybody = Object.entries(people).map(([name, person]) => ({
    email: `${name}@example.test`,
    ...person,
  }))

  await sql`insert into clients ${sql(
    everybody.map(({ email, name, woman, seen, ends = 30, noShows = 0, frozenFor }) => ({
      email,
      name,
      coach_email: coach,
      gender: woman ? 'female' : 'male',
      plan_type: ends > 100 ? 'ליווי 6 חודשים' : ends > 31 ? 'ליווי 3 חודשים' : 'ליווי חודשי',
      coaching_start: calendarDay(ends - 90),
      coaching_end: calendarDay(ends),
      last_seen: seen === undefined ? null : hoursAgo(seen),
      no_show_count: noShows,
      frozen_until: frozenFor ? calendarDay(frozenFor) : null,
    })),
  )}
  on conflict (email) do update set gender = excluded.gender, last_seen = excluded.last_seen`

  const withPackage = everybody.filter(({ price }) => price)
  await sql`insert into client_packages ${sql(
    withPackage.map(({ email, ends = 0, price = 0, paid = 0 }) => ({
      client_email: email,
      coach_email: coach,
      start_date: calendarDay(ends - 90),
      end_date: calendarDay(ends),
      amount_total: price,
      amount_paid: paid,
    })),
  )}`
  await sql`insert into coach_sales ${sql(
    withPackage
      .filter(({ paid }) => paid)
      .map(({ email, name, paid = 0 }, place) => ({
        coach_email: coach,
        client_email: email,
        client_name: name,
        plan_price: paid,
        status: 'paid',
        created_at: hoursAgo(place * 40),
      })),
  )}`
  await sql`insert into client_debt_transactions ${sql(
    everybody.flatMap(({ email, debt }) =>
      debt
        ? [
            {
              client_email: email,
              coach_email: coach,
              type: 'charge',
              amount: debt,
              description: 'אימון אישי',
            },
          ]
        : [],
    ),
  )}`
  await sql`insert into messages ${sql(
    everybody.flatMap(({ email, unread = [] }) =>
      unread.map((content, place) => ({
        coach_email: coach,
        client_email: email,
        sender_email: email,
        content,
        created_at: hoursAgo(3 - place / 10),
      })),
    ),
  )}`
  await sql`insert into churn_alerts ${sql(
    everybody.flatMap(({ email, name, risk }) =>
      risk
        ? [
            {
              coach_email: coach,
              client_email: email,
              client_name: name,
              risk_score: risk,
              reasons: ['לא התאמן השבוע', 'לא נכנס לאפליקציה כבר יותר משבוע'],
              suggested_message: `היי ${name.split(' ')[0]}, מה שלומך? לא ראיתי אותך השבוע. רוצה שנתאים את התוכנית?`,
            },
          ]
        : [],
    ),
  )}`

  await sql`insert into coach_deputies ${sql({ senior_email: coach, deputy_email: deputy })}`
  await sql`insert into client_deputies ${sql(
    everybody
      .filter(({ exposed }) => exposed)
      .map(({ email }) => ({ client_email: email, deputy_email: deputy, senior_email: coach })),
  )}`
}

const hoursAgo = (hours: number): Date => new Date(Date.now() - hours * 3_600_000)
