/** Sets the trainees' goals, and adds their weight from the first day until now. */
import type { ISql as Sql } from 'postgres'
import { at, calendarDay, daysFrom, daysTo, hoursAgo, weekdayOf } from './days.ts'
import { meetings } from './measurements.ts'
import { addRows } from './rows.ts'
import { address, periods, type Trainee } from './trainees.ts'

interface Body {
  goal: 'mass' | 'cut' | 'recomp' | 'peak_week' | 'powerlifting'
  /** Kilograms on the trainee's first day, and now. */
  kg: [then: number, now: number]
  /** The daily calorie target. */
  kcal: number
  activity: 'sedentary' | 'light' | 'moderate' | 'high' | 'athlete'
  /** The weekdays on which the trainee weighs themselves. 0 is Sunday. */
  weighs?: string
}

// biome-ignore format: a table reads best with a person on each line
export const bodies: Partial<Record<Trainee, Body>> = {
  uri: { goal: 'mass', kg: [76.4, 84.9], kcal: 3100, activity: 'high', weighs: '0135' },
  dana: { goal: 'cut', kg: [74.8, 66.2], kcal: 1650, activity: 'moderate', weighs: '024' },
  yuval: { goal: 'cut', kg: [101.5, 97.8], kcal: 2300, activity: 'sedentary', weighs: '0' },
  maya: { goal: 'recomp', kg: [63.2, 61.9], kcal: 1900, activity: 'light', weighs: '03' },
  noam: { goal: 'mass', kg: [68.1, 72.6], kcal: 3200, activity: 'moderate', weighs: '04' },
  shira: { goal: 'cut', kg: [88.3, 74.1], kcal: 1700, activity: 'moderate', weighs: '01234' },
  tomer: { goal: 'mass', kg: [70.5, 71.3], kcal: 2900, activity: 'light', weighs: '0' },
  lior: { goal: 'recomp', kg: [86.2, 83.5], kcal: 2350, activity: 'sedentary', weighs: '03' },
  adi: { goal: 'cut', kg: [68.9, 66.4], kcal: 1700, activity: 'moderate', weighs: '02' },
  rotem: { goal: 'cut', kg: [64.7, 61.4], kcal: 1750, activity: 'high', weighs: '04' },
  guy: { goal: 'powerlifting', kg: [91.8, 93.2], kcal: 3300, activity: 'athlete', weighs: '03' },
  michal: { goal: 'recomp', kg: [71.0, 71.0], kcal: 1800, activity: 'light' },
  eitan: { goal: 'cut', kg: [96.7, 92.4], kcal: 2200, activity: 'light', weighs: '05' },
  hila: { goal: 'peak_week', kg: [62.5, 55.3], kcal: 1550, activity: 'athlete', weighs: '0123456' },
  omer: { goal: 'cut', kg: [92.0, 88.9], kcal: 2300, activity: 'sedentary', weighs: '0' },
  tal: { goal: 'recomp', kg: [69.4, 66.8], kcal: 2050, activity: 'light', weighs: '03' },
  ido: { goal: 'mass', kg: [88.0, 95.6], kcal: 3600, activity: 'athlete', weighs: '0135' },
  noga: { goal: 'recomp', kg: [60.8, 60.1], kcal: 1900, activity: 'moderate', weighs: '0' },
  amir: { goal: 'recomp', kg: [84.6, 82.7], kcal: 2500, activity: 'moderate', weighs: '14' },
  karin: { goal: 'cut', kg: [79.2, 70.6], kcal: 1600, activity: 'moderate', weighs: '024' },
  zehava: { goal: 'recomp', kg: [66.3, 65.4], kcal: 1650, activity: 'light', weighs: '0' },
  itamar: { goal: 'mass', kg: [71.2, 74.8], kcal: 3400, activity: 'athlete', weighs: '0' },
  svetlana: { goal: 'cut', kg: [84.4, 79.0], kcal: 1650, activity: 'light', weighs: '03' },
  sagi: { goal: 'recomp', kg: [82.5, 81.9], kcal: 2700, activity: 'athlete', weighs: '0' },
  ronit: { goal: 'cut', kg: [77.5, 72.3], kcal: 1650, activity: 'moderate', weighs: '03' },
  meital: { goal: 'recomp', kg: [62.4, 61.8], kcal: 1850, activity: 'moderate', weighs: '0' },
  dor: { goal: 'mass', kg: [74.0, 76.2], kcal: 3100, activity: 'moderate', weighs: '04' },
}

/** Daily ups and downs, in kilograms: salt, sleep and yesterday's dinner show on the scale. */
const wobble = [0, 0.4, -0.2, 0.3, -0.4, 0.1, 0.5, -0.3, 0.2, -0.1, -0.5]

export async function weighIns(sql: Sql) {
  const people = await sql<{ email: string; joined: string; seen: string }[]>`
    select email, to_char(created_at at time zone 'Asia/Jerusalem', 'YYYY-MM-DD') as joined,
      to_char(last_seen at time zone 'Asia/Jerusalem', 'YYYY-MM-DD') as seen
    from clients where last_seen is not null`
  const rows = people.flatMap(({ email, joined, seen }) => {
    const { trainee, coach } = periods.find((period) => period.email === email)!
    const body = bodies[trainee]
    if (!body) return []
    const [then, now] = body.kg
    const [first, last] = [daysTo(joined), daysTo(seen)]
    const measured = new Map(meetings.filter(([who]) => who === trainee).map(([, day, fat]) => [day, fat]))
    const weighed = (day: number) => measured.has(day) || body.weighs?.includes(String(weekdayOf(day)))
    return daysFrom(first, last)
      .filter((day) => day === first || day === last || weighed(day))
      .map((day, index) => {
        // Most of the change happens in the first months.
        const progress = first < last ? 1 - ((last - day) / (last - first)) ** 1.5 : 1
        const atEitherEnd = day === first || day === last
        const kilograms = then + (now - then) * progress + (atEitherEnd ? 0 : wobble[index % wobble.length]!)
        return {
          client_email: email,
          coach_email: coach,
          date: calendarDay(day),
          weight: Math.round(kilograms * 10) / 10,
          body_fat_pct: measured.get(day) ?? null,
          entry_type: measured.has(day) ? 'meeting' : null,
          created_at: at(day, '00:00'),
        }
      })
  })
  await addRows(sql, 'progress_entries', rows)
  await addMeasurements(sql)

  const goals = Object.entries(bodies).map(([trainee, { goal, kg, kcal, activity }]) => ({
    email: address(trainee),
    goal,
    activity,
    kcal,
    water: Math.round(kg[1] / 15) / 2,
  }))
  await sql`update clients set goal = body.goal, activity_level = body.activity,
      target_calories = body.kcal, target_water = body.water,
      current_weight = last.weight, body_fat = (
        select body_fat_pct from progress_entries
        where client_email = clients.email and body_fat_pct > 0 order by date desc limit 1)
    from json_to_recordset(${JSON.stringify(goals)}::text::json) as body
      (email text, goal text, activity text, kcal int, water numeric)
    join lateral (
      select weight from progress_entries where client_email = body.email order by date desc limit 1) last on true
    where clients.email = body.email`
  // Menstrual periods, which these two track in the app.
  await sql`update clients set period_active = true, period_updated_at = ${hoursAgo(40)}
    where email in ${sql(['adi', 'hila'].map(address))}`
}

/** Measurements that trainees took at home, on a day on which they also weighed themselves. */
// biome-ignore format: a table reads best with a day on each line
const measurementsAtHome: [trainee: Trainee, day: number, ...centimetres: number[]][] = [
  ['uri', -118, 34.5, 37.5, 34, 37, 58, 57.5, 55.5, 55, 119, 85],
  ['uri', -64, 36, 39, 35.5, 38.5, 59.5, 59, 57, 56.5, 121.5, 86],
  ['uri', -20, 36.5, 40, 36, 39.5, 60.5, 60, 57.5, 57.5, 123, 85],
  ['uri', 0, 37, 40, 36.5, 39.5, 61, 60.5, 58, 57.5, 123.5, 84.5],
  ['ido', -90, 39.5, 43, 39, 42.5, 65, 64.5, 61.5, 61.5, 131, 89.5],
  ['ido', 0, 40.5, 44.5, 40, 44, 66.5, 66, 62.5, 62.5, 133.5, 88],
]
// biome-ignore format: one line, in the order of the trainee's form
const girths = ['right_arm_relax', 'right_arm_flex', 'left_arm_relax', 'left_arm_flex', 'right_quad', 'left_quad', 'right_ham', 'left_ham', 'shoulders', 'waist']

async function addMeasurements(sql: Sql) {
  for (const [trainee, day, ...centimetres] of measurementsAtHome) {
    const measurements = Object.fromEntries(girths.map((girth, index) => [girth, centimetres[index]!]))
    await sql`update progress_entries set measurements = ${sql.json(measurements)} where id = (
      select id from progress_entries where client_email = ${address(trainee)} and date <= ${calendarDay(day)}
      order by date desc limit 1)`
  }
}
