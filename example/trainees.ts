/** Adds the trainees: who they are, since when they train, and on what terms. Other chapters add what they did. */
import type { ISql as Sql } from 'postgres'
import { addDays, addMonths } from '../domain/calendar.ts'
import { PLAN_MONTHS } from '../domain/prices.ts'
import { amit, galit, noa, roni, sagi } from './coaches.ts'
import { calendarDay, hoursAgo } from './days.ts'
import { addRows } from './rows.ts'

/**
 * The people table is checked against this shape with `satisfies`, so its keys stay literal and
 * become the Trainee type. Fields left out here become null in the clients row, except `woman`.
 */
interface Person {
  /** Null: the trainee joined with a link and has not given a name yet. */
  name: string | null
  /**
   * Present or missing, with no third state: the row gets 'female' when it is set and 'male' when
   * it is left out.
   */
  woman?: true
  age?: number
  height?: number
  /**
   * Written to the row exactly as typed here, so the spellings differ on purpose of the table:
   * '052-5550201', '0505550209' and '+972 52-555-0208' all occur.
   */
  phone?: string
  /** How the trainee came: friend, instagram, gym. */
  came?: string
  /** Hours since the trainee last opened the app. Missing: never. */
  seen?: number
}

/**
 * Terms are counted back from the day the example is filled, not given as dates, so running,
 * frozen and ended periods keep their state whenever that is.
 */
interface Coaching {
  /** The plan's length in months, the days since the present period began, and the number of periods before it. */
  months: 1 | 3 | 4 | 6 | 12
  /**
   * A positive count of past days, negated before it goes to `calendarDay`; 0 means that the
   * period starts today. It may exceed the plan's length: Liat's 3 months began 142 days ago, so
   * her period is over.
   */
  began: number
  /**
   * Earlier periods are taken to be as long as the present one, because only their number is kept.
   * Missing counts as 0.
   */
  before?: number
  /** The monthly price, if it differs from the coach's list price. */
  price?: number
  /**
   * Missing is stored as false in `auto_renew`.
   */
  renews?: true
  /** The length of a freeze in days, and the days left of it. */
  frozen?: { days: number; left: number }
}

// biome-ignore format: a table reads best with a person on each line
const people = {
  uri: { name: 'אורי כהן', age: 29, height: 178, phone: '052-5550201', came: 'gym', seen: 0.2 },
  dana: { name: 'דנה לוי', woman: true, age: 34, height: 165, phone: '054-5550202', came: 'instagram', seen: 1.1 },
  yuval: { name: 'יובל מזרחי', age: 41, height: 175, phone: '050-5550203', came: 'gym', seen: 218 },
  maya: { name: 'מאיה אברהם', woman: true, age: 31, height: 168, phone: '052-5550204', came: 'friend', seen: 78 },
  noam: { name: 'נועם פרץ', age: 24, height: 183, phone: '053-5550205', came: 'instagram', seen: 3 },
  shira: { name: 'שירה ביטון', woman: true, age: 38, height: 162, phone: '054-5550206', came: 'friend', seen: 0.01 },
  tomer: { name: 'תומר גולן', age: 26, height: 180, phone: '058-5550207', came: 'instagram', seen: 100 },
  lior: { name: 'ליאור דהן', age: 45, height: 174, phone: '+972 52-555-0208', came: 'gym', seen: 6 },
  adi: { name: 'עדי שלום', woman: true, age: 28, height: 170, phone: '0505550209', came: 'instagram', seen: 9 },
  rotem: { name: 'רותם אזולאי', woman: true, age: 20, height: 164, phone: '053-5550210', came: 'friend', seen: 2.2 },
  guy: { name: 'גיא חדד', age: 36, height: 176, phone: '052-5550211', came: 'gym', seen: 0.7 },
  michal: { name: 'מיכל בן־דוד רוזנבלום־אלקיים', woman: true, age: 43, height: 167, phone: '054-5550212', seen: 3 },
  eitan: { name: 'איתן שרון', age: 52, height: 179, phone: '050-5550213', came: 'friend', seen: 75 },
  hila: { name: 'הילה נחום', woman: true, age: 27, height: 166, phone: '052-5550214', came: 'instagram', seen: 2 },
  omer: { name: 'עומר קדוש', age: 33, height: 181, phone: '054-5550215', came: 'gym', seen: 410 },
  tal: { name: 'טל וקנין', woman: true, age: 30, height: 160, phone: '052-5550216', came: 'friend', seen: 98 },
  ido: { name: 'עידו שפירא', age: 39, height: 177, phone: '050-5550217', came: 'gym', seen: 5 },
  noga: { name: 'נוגה פלד', woman: true, age: 23, height: 172, phone: '058-5550218', came: 'instagram', seen: 2.8 },
  amir: { name: 'אמיר חורי', age: 35, height: 182, phone: '052-5550219', came: 'gym', seen: 0.8 },
  karin: { name: 'קרין אוחיון', woman: true, age: 47, height: 163, phone: '054-5550220', came: 'friend', seen: 4 },
  zehava: { name: 'זהבה פרידמן', woman: true, age: 68, height: 158, phone: '050-5550221', came: 'friend', seen: 11 },
  itamar: { name: 'איתמר לב־ארי', age: 16, height: 186, phone: '053-5550222', came: 'gym', seen: 9 },
  svetlana: { name: 'סבטלנה גורביץ׳', woman: true, age: 55, height: 161, phone: '054-5550223', seen: 31 },
  sagi: { name: 'שגיא מור', age: 32, height: 180, phone: '050-5550103', came: 'friend', seen: 150 },
  liat: { name: 'ליאת ממן', woman: true, age: 40, height: 167, phone: '054-5550224', came: 'instagram', seen: 1240 },
  ben: { name: 'בן רביבו', age: 19, came: 'friend' },
  'gal.k1990': { name: null, seen: 4.8 },

  ronit: { name: 'רונית אסולין', woman: true, age: 49, height: 164, phone: '052-5550231', came: 'gym', seen: 7 },
  efrat: { name: 'אפרת כץ', woman: true, age: 37, height: 169, phone: '054-5550232', came: 'friend', seen: 27 },
  meital: { name: 'מיטל זוהר', woman: true, age: 32, height: 166, phone: '050-5550233', came: 'instagram', seen: 3 },
  yosef: { name: 'יוסף נגאר', age: 58, height: 172, phone: '052-5550234', came: 'gym', seen: 50 },
  lihi: { name: 'ליהי רוזן', woman: true, age: 25, height: 171, phone: '053-5550235', came: 'instagram', seen: 14 },
  dor: { name: 'דור אלמוג', age: 22, height: 184, phone: '058-5550241', came: 'instagram', seen: 20 },
  hadas: { name: 'הדס טובול', woman: true, age: 29, height: 165, phone: '052-5550242', came: 'friend', seen: 44 },
  moti: { name: 'מוטי ביטון', age: 61, height: 170, phone: '050-5550251', came: 'gym', seen: 33 },
  yarden: { name: 'ירדן אזרד', woman: true, age: 26, height: 168, phone: '054-5550261', came: 'friend', seen: 5 },
} satisfies Record<string, Person>

/**
 * A union of the literal keys of `people`. The tables about plans, habits, steps and the studio
 * are keyed by it, so a misspelt key in them fails type checking, while a trainee may be absent
 * because those tables are partial.
 */
export type Trainee = keyof typeof people
/**
 * This is the key that ties the tables together: `clients.email` and the `client_email` columns
 * have to come from here, or joins and lookups find nothing. It takes any string because
 * `Object.entries` loses the narrower key type, so a misspelt name passes unnoticed.
 */
export const address = (trainee: string): string => `${trainee}@example.test`
/**
 * Only a null name falls back to the key, so 'gal.k1990' is shown as that key.
 */
export const nameOf = (trainee: Trainee): string => people[trainee].name ?? trainee

// biome-ignore format: a table reads best with a person on each line
const coaching: Record<string, Partial<Record<Trainee, Coaching>>> = {
  [roni]: {
    uri: { months: 3, began: 48, before: 4, renews: true },
    dana: { months: 1, began: 27, before: 5 },
    yuval: { months: 1, began: 40, before: 3 },
    maya: { months: 3, began: 50, before: 1, frozen: { days: 21, left: 12 } },
    noam: { months: 3, began: 10, before: 1 },
    shira: { months: 6, began: 32, before: 1, renews: true },
    tomer: { months: 1, began: 6, before: 2, price: 450 },
    lior: { months: 3, began: 21, before: 2, renews: true },
    adi: { months: 3, began: 58 },
    rotem: { months: 1, began: 26, before: 2, price: 600 },
    guy: { months: 6, began: 73, before: 1 },
    michal: { months: 3, began: 1 },
    eitan: { months: 3, began: 73, before: 1 },
    hila: { months: 6, began: 43, before: 1 },
    omer: { months: 1, began: 18, before: 4 },
    tal: { months: 3, began: 36 },
    ido: { months: 12, began: 165, before: 1 },
    noga: { months: 1, began: 2, before: 3, price: 480 },
    amir: { months: 3, began: 17, before: 1 },
    karin: { months: 1, began: 25, before: 7 },
    zehava: { months: 4, began: 62, before: 1 },
    itamar: { months: 3, began: 76, price: 550 },
    svetlana: { months: 6, began: 100 },
    sagi: { months: 3, began: 33, price: 400 },
    liat: { months: 3, began: 142 },
    ben: { months: 1, began: 1 },
    'gal.k1990': { months: 1, began: 0, price: 0 },
  },
  [galit]: {
    ronit: { months: 3, began: 30, before: 3, renews: true },
    efrat: { months: 1, began: 12, before: 6 },
    meital: { months: 3, began: 66, before: 1 },
    yosef: { months: 1, began: 21, before: 2 },
    lihi: { months: 1, began: 8, before: 1 },
  },
  [sagi]: {
    dor: { months: 3, began: 40, price: 500 },
    hadas: { months: 1, began: 15, before: 2, price: 500 },
  },
  [noa]: { yarden: { months: 3, began: 0 } },
  [amit]: { moti: { months: 1, began: 9, before: 1, price: 400 } },
}

/**
 * Adds to the terms what is derived from them and from the trainee's place in the coaching table.
 * Workouts also read it, to learn who owns a plan and when a freeze began.
 */
export interface Period extends Coaching {
  trainee: Trainee
  /**
   * Equals `address(trainee)`; the workouts find a plan's period by comparing it with
   * `client_email`.
   */
  email: string
  /**
   * The outer key of the coaching table, stored as the client's `coach_email`.
   */
  coach: string
  plan: string
  /** The first day, and the last one as agreed. A freeze moves only the end in the trainee's row. */
  from: string
  /**
   * Excludes any freeze. For Maya the row's `coaching_end` is 21 days later than this, and her
   * `frozen_until` is 12 days from today, which puts the start of the freeze 9 days ago.
   */
  to: string
}

/**
 * Looks up PLAN_MONTHS backwards, from a length to its key; if two plans had the same length, the
 * first would win. The `!` hides a failed search, so each length allowed in `Coaching` needs an
 * entry there, or `plan` would be undefined.
 */
const planOf = (months: number) => Object.keys(PLAN_MONTHS).find((plan) => PLAN_MONTHS[plan] === months)!

/** Every trainee's present period. */
export const periods: readonly Period[] = Object.entries(coaching).flatMap(([coach, trainees]) =>
  Object.entries(trainees).map(([trainee, terms]) => {
    const from = calendarDay(-terms.began)
    // Counted in months from the start, so the number of days in a period varies with the
    // calendar.
    const to = addMonths(from, terms.months)
    const plan = planOf(terms.months)
    // The cast restores the key type that `Object.entries` widened to string. The terms are spread
    // last and would replace derived values of the same name, so a new field in `Coaching` must
    // not be called `plan`, `from`, `to` or the like.
    return { trainee: trainee as Trainee, email: address(trainee), coach, plan, from, to, ...terms }
  }),
)

/**
 * Needs to run before the workouts, which join plans to clients and read `created_at` and
 * `last_seen`, and before the punch cards are filled, since that updates existing clients.
 */
export async function trainees(sql: Sql) {
  // One row for each period, so a trainee listed under two coaches would be inserted twice. The
  // `??` on the price matters: the 0 of 'gal.k1990' is kept as a real price, while a missing one
  // becomes null.
  await addRows(
    sql,
    'clients',
    periods.map(({ trainee, email, coach, plan, from, to, ...terms }) => {
      // Widened to Person because the entries have different literal types: Ben has no phone and
      // 'gal.k1990' has no age, so those fields could not be read from the union.
      const person: Person = people[trainee]
      // Steps back over the earlier periods from the present start. Uri has 3 months and 4 periods
      // before, so he joined 12 months before `from`; without `before`, this equals `from`. It
      // also becomes `created_at`, before which no workouts are logged.
      const since = addMonths(from, -terms.months * (terms.before ?? 0))
      return {
        email,
        name: person.name,
        phone: person.phone ?? null,
        gender: person.woman ? 'female' : 'male',
        age: person.age ?? null,
        height: person.height ?? null,
        acq_source: person.came ?? null,
        last_seen: person.seen === undefined ? null : hoursAgo(person.seen),
        coach_email: coach,
        plan_type: plan,
        coaching_start: from,
        coached_since: since,
        coaching_end: addDays(to, terms.frozen?.days ?? 0),
        frozen_until: terms.frozen ? calendarDay(terms.frozen.left) : null,
        subscription_price: terms.price ?? null,
        auto_renew: terms.renews ?? false,
        created_at: `${since} Asia/Jerusalem`,
      }
    }),
  )
}
