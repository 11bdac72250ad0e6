/**
 * Adds the measurements that the coach takes when meeting a trainee, hormone cycles, and a peak week before a contest.
 */
import type { ISql as Sql } from 'postgres'
import { roni } from './coaches.ts'
import { at, calendarDay } from './days.ts'
import { addRows } from './rows.ts'
import { address, type Trainee } from './trainees.ts'

// biome-ignore format: a table reads best with a meeting on each line
const columns = ['shoulders', 'chest', 'right_arm_relax', 'right_arm_flex', 'left_arm_relax', 'left_arm_flex', 'right_quad', 'left_quad', 'right_ham', 'left_ham', 'waist', 'hips']

/** Trainee, day from today, body fat in percent, then the columns above in centimetres. */
type Meeting = [trainee: Trainee, day: number, fat: number, ...circumferences: number[]]

// biome-ignore format: a table reads best with a meeting on each line
export const meetings: Meeting[] = [
  ['uri', -160, 16.2, 118, 102, 34, 37, 33.5, 36.5, 57, 56.5, 55, 55, 84],
  ['uri', -110, 15.6, 120, 104, 35, 38, 34.5, 37.5, 58.5, 58, 56, 56, 84],
  ['uri', -62, 15.1, 122, 105.5, 36, 39, 35.5, 38.5, 59.5, 59, 57, 56.5, 84.5],
  ['uri', -13, 14.6, 123.5, 107, 36.5, 40, 36, 39.5, 60.5, 60, 58, 57.5, 84],
  ['dana', -170, 33.0, 104, 95, 30, 31, 29.5, 30.5, 60, 59.5, 56, 56, 84, 106],
  ['dana', -105, 29.4, 102.5, 92.5, 29, 30.5, 28.5, 30, 58, 57.5, 54.5, 54.5, 79.5, 102.5],
  ['dana', -48, 27.1, 102, 91, 28.5, 30, 28, 29.5, 56.5, 56, 53.5, 53.5, 76, 100],
  ['dana', -9, 25.8, 101.5, 90, 28, 30, 27.5, 29.5, 56, 55.5, 53, 53, 74, 98.5],
  ['shira', -205, 39.5, 110, 106, 34, 35, 33.5, 34.5, 67, 66.5, 62, 62, 98, 117],
  ['shira', -120, 35.2, 107, 101, 32, 33.5, 31.5, 33, 63.5, 63, 59, 59, 89.5, 111],
  ['shira', -31, 31.0, 104.5, 97, 30.5, 32, 30, 31.5, 60.5, 60, 56.5, 56.5, 82, 105.5],
  ['hila', -150, 24.1, 101, 88, 27, 29, 27, 28.5, 56, 56, 53, 53, 69, 97],
  ['hila', -75, 18.3, 100.5, 85, 26.5, 29, 26.5, 28.5, 54.5, 54.5, 52, 52, 65, 93.5],
  ['hila', -5, 13.2, 100, 82.5, 26, 29, 26, 28.5, 53, 53, 51, 51, 61.5, 90],
  ['karin', -180, 36.4, 105, 101, 32, 33, 31.5, 32.5, 61, 61, 57, 57, 92, 109],
  ['karin', -60, 31.7, 103, 96, 30, 31.5, 29.5, 31, 58, 57.5, 55, 55, 83, 103],
  ['karin', -17, 30.2, 102.5, 95, 29.5, 31, 29, 30.5, 57.5, 57, 54.5, 54.5, 81, 101.5],
  ['lior', -140, 26.8, 116, 105, 34, 36, 33.5, 35.5, 56, 55.5, 54, 54, 101],
  ['lior', -20, 23.1, 117, 104, 34.5, 37, 34, 36.5, 57, 56.5, 55, 55, 94.5],
  ['guy', -120, 21.5, 128, 114, 39, 42, 38.5, 41.5, 66, 65.5, 62, 62, 95],
  ['guy', -28, 21.0, 129, 115, 39.5, 42.5, 39, 42, 67, 66.5, 63, 62.5, 95.5],
  ['ido', -160, 17.9, 130, 113, 39, 42.5, 38.5, 42, 64, 63.5, 61, 61, 89],
  ['ido', -45, 15.8, 133, 116, 40.5, 44, 40, 43.5, 66, 65.5, 62.5, 62.5, 88],
]

/**
 * Turns each meeting into a row by position: the third element, body fat, is skipped, and the rest
 * pair up with `columns` in order. So the first meeting of `uri` gives shoulders 118, chest 102
 * and, as the eleventh value, waist 84. Inserting a column in the middle of `columns` shifts all
 * values after it, unless each meeting gets a value at the same place.
 */
export async function measurements(sql: Sql) {
  // Some meetings list eleven circumferences and end at the waist. Their `hips` becomes null
  // instead of being left out, so each row has all twelve columns.
  await addRows(
    sql,
    'body_measurements',
    meetings.map(([trainee, day, , ...centimetres]) => ({
      client_email: address(trainee),
      coach_email: roni,
      date: calendarDay(day),
      ...Object.fromEntries(columns.map((column, index) => [column, centimetres[index] ?? null])),
    })),
  )
  await cycles(sql)
  await peakWeek(sql)
}

/**
 * Splits hormone cycles over two tables: the present one of each trainee goes to `cycles` and has
 * no end, while those that ended go to `cycle_history` with an `end_date`. Only `ido` has a
 * history here.
 */
async function cycles(sql: Sql) {
  // The two entries with status `natural` have null for `compounds`, not an empty list. Doses are
  // text that includes the unit, and `inj_per_week` is text too.
  await addRows(sql, 'cycles', [
    {
      client_email: address('ido'),
      coach_email: roni,
      status: 'trt',
      goal: 'mass',
      details: 'בפיקוח אנדוקרינולוג. בדיקות דם כל 8 שבועות, הבאות בתחילת החודש. לחץ דם פעם בשבוע.',
      start_date: calendarDay(-110),
      compounds: [{ name: 'טסטוסטרון אננטט', dose: '125 מ״ג', inj_per_week: '1' }],
    },
    {
      client_email: address('hila'),
      coach_email: roni,
      status: 'natural',
      goal: 'competition',
      details: 'הכנה טבעית לקטגוריית ביקיני. נבדקת לפי תקנון ההתאחדות.',
      start_date: calendarDay(-150),
      compounds: null,
    },
    {
      client_email: address('uri'),
      coach_email: roni,
      status: 'natural',
      goal: 'mass',
      details: 'קריאטין 5 גרם ביום, בלי הפסקות.',
      start_date: calendarDay(-200),
      compounds: null,
    },
  ])
  // Serves twice: as the oldest row of the history, and as the template that the later rows
  // spread. Those rows replace everything but the two email addresses, so a field added here also
  // shows up in them unless they override it.
  const past = {
    client_email: address('ido'),
    coach_email: roni,
    status: 'natural',
    goal: 'general',
    details: 'לפני האבחון. טסטוסטרון נמוך בשתי בדיקות, הופנה לאנדוקרינולוג.',
    start_date: calendarDay(-420),
    end_date: at(-300, '12:00'),
    compounds: null as object[] | null,
  }
  // The periods join without a gap: days -420 to -300, -300 to -200 and -200 to -110, where the
  // present cycle in `cycles` begins. Moving one of these dates means moving its neighbour as
  // well.
  await addRows(sql, 'cycle_history', [
    past,
    {
      ...past,
      status: 'trt',
      goal: 'recomp',
      details: 'מינון פתיחה. תופעות לוואי: אין.',
      start_date: calendarDay(-300),
      end_date: at(-200, '12:00'),
      compounds: [{ name: 'טסטוסטרון אננטט', dose: '100 מ״ג', inj_per_week: '1' }],
    },
    {
      ...past,
      status: 'cruise',
      goal: 'best_condition',
      details: '',
      start_date: calendarDay(-200),
      end_date: at(-110, '12:00'),
      compounds: [
        { name: 'טסטוסטרון אננטט', dose: '125 מ״ג', inj_per_week: '1' },
        { name: 'hCG', dose: '500 יחב״ל', inj_per_week: '2' },
      ],
    },
  ])
}

/** Puts Hila in the middle of the week that ends with her contest. */
async function peakWeek(sql: Sql) {
  // Day -3 to day 3 makes seven days with both ends included, one for each entry of `days`. Today
  // is therefore the fourth entry, the first with high carbs (280 after 50), and the contest falls
  // on the seventh. If either offset changes, the number of entries has to change with it.
  const start = calendarDay(-3)
  const stage = calendarDay(3)
  // biome-ignore format: a table reads best with a day on each line
  const days: [sodium: number, protein: number, carbs: number, fat: number, water: number, menu: string][] = [
    [2300, 150, 60, 40, 6, '5 ארוחות: חזה עוף או אמנון, ירקות ירוקים, 10 שקדים. בלי פחמימה בערב.'],
    [2300, 150, 50, 40, 6, 'כמו אתמול. אימון רוקן: גוף שלם, חזרות גבוהות.'],
    [2300, 150, 50, 40, 6, 'כמו אתמול. אימון רוקן אחרון, ופוזינג 20 דקות.'],
    [2000, 130, 280, 25, 5, 'טעינה: אורז לבן 5 × 60 גרם יבש, חזה עוף, דבש. בלי ירקות גסים.'],
    [2000, 120, 320, 25, 4, 'טעינה: אורז ובטטה, אמנון. פוזינג 15 דקות, בלי אימון.'],
    [1600, 120, 220, 30, 2.5, 'ארוחות קטנות כל 3 שעות: אורז, ביצים, פריכיות וריבה. שיזוף בערב.'],
    [1500, 90, 180, 35, 1.5, 'בוקר: פריכיות, חמאת בוטנים וריבה. לפני העלייה: 2 פריכיות ודבש. לוגמים, לא שותים.'],
  ]
  // The same two dates go to the client and to the plan below. They are computed once, so both
  // places agree even if midnight passes between the statements.
  await sql`update clients set peak_week_start = ${start}, stage_date = ${stage} where email = ${address('hila')}`
  // The days are stored as one JSON value, numbered from 1, with the amounts as text: the sixth
  // entry becomes day 6 with `water_l` '2.5'. The position in `days` is the only thing that sets
  // the number, so the entries must stay in order.
  await sql`insert into peak_week_plans ${sql({
    client_email: address('hila'),
    coach_email: roni,
    peak_week_start: start,
    stage_date: stage,
    days: sql.json(
      days.map(([sodium, protein, carbs, fat, water, menu], index) => ({
        day: index + 1,
        sodium_mg: String(sodium),
        protein_g: String(protein),
        carbs_g: String(carbs),
        fat_g: String(fat),
        water_l: String(water),
        menu,
      })),
    ),
  })}`
}
