/** Adds what a coach keeps beside the plans: templates, notes and injuries, and the trainees' habits and cardio. */
import type { ISql as Sql } from 'postgres'
import { roni, yael } from './coaches.ts'
import { at, calendarDay, daysFrom, hoursAgo, weekdayOf } from './days.ts'
import { addRows } from './rows.ts'
import { address, type Trainee } from './trainees.ts'

/**
 * Runs the steps one at a time. The trainees and their training plans must be in the database
 * already: the templates are copied from the plans, and an update of a client who isn't there
 * changes nothing and raises no error.
 */
export async function cardTools(sql: Sql) {
  await templates(sql)
  await notes(sql)
  await injuries(sql)
  await habits(sql)
  await cardio(sql)
}

/** Training plans written for one trainee that the coach kept as templates. */
const favourites: [trainee: Trainee, name: string, day: number][] = [
  ['uri', 'מסה 3 ימים — חזה, גב, רגליים', -46],
  ['noam', 'עליון־תחתון 4 ימים', -90],
  ['dana', 'פול בודי לנשים, 3 פעמים בשבוע', -100],
  ['eitan', 'גיל 50 ומעלה, עדין לגב', -60],
]

/**
 * Copies the `active` part of the trainee's plan inside the database, so the template holds
 * whatever the plan holds at this moment. A trainee without a row in `training_plans` yields no
 * template, and no error either.
 */
const templates = (sql: Sql) =>
  Promise.all(
    favourites.map(
      ([trainee, name, day]) => sql`
        insert into plan_templates (coach_email, kind, name, plan, created_at)
        select ${roni}, 'training', ${name}, plan -> 'active', ${at(day, '22:30')}
        from training_plans where client_email = ${address(trainee)}`,
    ),
  )

/**
 * The diary below is typed with this, so a misspelt kind fails the type check instead of reaching
 * the table.
 */
type Kind = 'note' | 'call' | 'meeting' | 'decision'

// biome-ignore format: a table reads best with a note on each line
const diary: Partial<Record<Trainee, [day: number, time: string, kind: Kind, body: string][]>> = {
  uri: [
    [-109, '10:15', 'meeting', 'פגישת סיכום בלוק 1. רוצה 100 בלחיצת חזה עד הקיץ. ריאלי אם ישן יותר משש שעות'],
    [-48, '11:00', 'decision', 'עוברים ל־3 ימים: חזה, גב, רגליים. ארבעה לא הסתדרו לו עם המשמרות'],
    [-31, '21:58', 'note', 'נבהל כשהמשקל עומד. להראות לו גרף של חודש, לא של שבוע'],
    [-13, '09:40', 'meeting', 'מדידות: זרוע 40 בכיווץ. יצא מפה מרחף'],
    [-9, '20:35', 'note', 'מביא את בן מהעבודה. לזכור שבועיים מתנה לשניהם'],
  ],
  dana: [
    [-105, '12:20', 'decision', 'סיימנו תקופת חזרה. עולים לפול־בודי 3 פעמים בשבוע'],
    [-48, '09:10', 'meeting', 'סיפרה שהאקס מעיר לה על האוכל ליד הילדים. לא לדבר איתה במספרים, לדבר בבגדים'],
    [-6, '21:50', 'decision', 'כתף ימין: השבוע בלי לחיצות מעל הראש. אם לא עובר בשבועיים, לפיזיותרפיסט'],
  ],
  yuval: [
    [-19, '22:55', 'note', 'נשמע גמור. עבודה חדשה, תינוק בבית'],
    [-11, '13:45', 'decision', 'להציע אימון אחד של 35 דקות, רק לא להיעלם'],
    [-3, '10:20', 'call', 'לא ענה. השארתי הודעה קולית, בלי לחץ'],
  ],
  maya: [[-16, '12:00', 'decision', 'הקפאה ל־3 שבועות בגלל הברך. כשחוזרת: ארבע ראשי קודם, סקוואט רק באישור הפיזיו']],
  eitan: [
    [-66, '08:00', 'note', 'גב תחתון נתפס אחרי חתירות. לצלם אותו מהצד בפעם הבאה'],
    [-11, '11:20', 'call', 'הכרטיס הוחלף. מביך אותו לדבר על כסף, לא ללחוץ'],
  ],
  hila: [[-5, '18:00', 'meeting', 'עברנו על הפייק וויק יום אחרי יום. פוחדת מהמים יותר מהבמה']],
  tal: [[-35, '10:30', 'note', 'אחרי לידה, אישור מהרופאה. הפרדה של אצבע וחצי, בודקים שוב כל חודש']],
}

async function notes(sql: Sql) {
  // Whatever is in the diary is written as Roni's, whoever the trainee is. A note by another coach
  // can't go there.
  const ronis = Object.entries(diary).flatMap(([trainee, texts]) =>
    texts.map(([day, time, kind, body]) => ({
      coach_email: roni,
      client_email: address(trainee),
      kind,
      body,
      created_at: at(day, time),
    })),
  )
  // Kept out of the diary because it belongs to another coach. It has the same five columns as the
  // notes above, so that both fit into one call.
  const yaels = {
    coach_email: yael,
    client_email: address('zehava'),
    kind: 'note',
    body: 'אוהבת שמספרים לה על מי שצעיר ממנה ומרים פחות',
    created_at: at(-25, '16:20'),
  }
  await addRows(sql, 'client_notes', [...ronis, yaels])
}

// biome-ignore format: a table reads best with an injury on each line
const hurts: [trainee: Trainee, by: 'client' | 'coach', hours: number, note: string][] = [
  ['dana', 'client', 145, 'כתף ימין צובטת בדחיפה למעלה'],
  ['maya', 'coach', 384, 'ברך ימין — אחרי ארתרוסקופיה'],
  ['eitan', 'coach', 1584, 'גב תחתון, נתפס בכפיפות'],
  ['eitan', 'client', 1100, 'מרפק טניס ביד שמאל'],
  ['hila', 'client', 210, 'ברך שמאל כואבת בירידה עמוקה'],
  ['tal', 'coach', 840, 'היפרדות בטנית, אצבע וחצי'],
]

/**
 * Sends one update per trainee, not one per injury, because each update replaces the whole
 * `injuries` column. Eitan has two injuries: with an update for each, only one of them would
 * remain. The set removes the repeated names.
 */
const injuries = (sql: Sql) =>
  Promise.all(
    [...new Set(hurts.map(([trainee]) => trainee))].map((trainee) => {
      const own = hurts.filter(([who]) => who === trainee)
      // The hours count back from now, so 384 puts Maya's knee 16 days ago. The list keeps the
      // order of the table above.
      const list = own.map(([, by, hours, note]) => ({ note, by, at: hoursAgo(hours) }))
      return sql`update clients set injuries = ${sql.json(list)} where email = ${address(trainee)}`
    }),
  )

/** How many of the four habits a trainee kept, for each day up to yesterday. A dot is a day without a report. */
const kept: Partial<Record<Trainee, string>> = {
  uri: '4434.34344.434344344',
  dana: '3343433.3432334',
  shira: '44444344444444444',
  hila: '444444444444444',
  karin: '3.433.43.3433',
  noam: '21.2.1232.',
  rotem: '323.3223',
  ido: '444.44.4344',
  tal: '2.12.21',
  amir: '3..3.3..',
  eitan: '1....1.',
}

async function habits(sql: Sql) {
  const days = Object.entries(kept).flatMap(([trainee, reports]) =>
    [...reports].flatMap((count, index) => {
      // Lines up the end of the string with yesterday, whatever its length. Amir's eight
      // characters run from day -8 to day -1, so adding a character at the end moves all the
      // earlier reports back by a day.
      const day = index - reports.length
      // Spreads the missed habits over the days instead of always dropping the same one. For the
      // four habits, the remainder takes each value from 0 to 3 once, so exactly `count` of them
      // are true. With a count of 3, index 0 misses activity (3 + 0 = 3) and index 1 misses sleep
      // (2 + 1 = 3). A dot never gets this far, since the day is skipped first.
      const has = (habit: number) => (habit + index) % 4 < Number(count)
      return count === '.'
        ? []
        : [
            {
              client_email: address(trainee),
              date: calendarDay(day),
              water: has(0),
              nutrition: has(1),
              sleep: has(2),
              activity: has(3),
              mood: Math.min(5, Number(count) + 1),
              updated_at: at(day, '22:10'),
            },
          ]
    }),
  )
  await addRows(sql, 'daily_habits', days)
}

/**
 * One trainee's cardio routine, from which `cardio` works out both the daily target and the
 * history of past days.
 */
interface Cardio {
  /** The minutes a day that the coach asks for. */
  target: number
  /** The days on which the trainee does cardio. 0 is Sunday: "14" is Monday and Thursday. */
  weekdays: string
  /** How many days ago the trainee began. */
  since: number
}

const walks: Partial<Record<Trainee, Cardio>> = {
  uri: { target: 20, weekdays: '14', since: 200 },
  dana: { target: 30, weekdays: '0135', since: 170 },
  shira: { target: 40, weekdays: '012345', since: 205 },
  hila: { target: 45, weekdays: '0123456', since: 150 },
  karin: { target: 30, weekdays: '024', since: 180 },
  lior: { target: 25, weekdays: '13', since: 140 },
  zehava: { target: 20, weekdays: '0246', since: 120 },
}

/** How many minutes above or below the target each day was, repeated from the start. Null is a missed day. */
const deviations = [2, 0, -9, 5, 1, null, 12, 0, -14, 3, null]

async function cardio(sql: Sql) {
  // Sets the target on the client's own row. The history below holds only the time done, so the
  // target appears nowhere in it.
  for (const [trainee, { target }] of Object.entries(walks))
    await sql`update clients set cardio_daily_min = ${target} where email = ${address(trainee)}`
  // Walks through each calendar day from the trainee's start, ending at yesterday, so that today
  // has no cardio yet.
  const days = Object.entries(walks).flatMap(([trainee, { target, weekdays, since }]) =>
    daysFrom(-since, -1).flatMap((day) => {
      // The index is the number of days before today, so days off use up a deviation too. Day -3
      // takes -9 and day -11 wraps round to the first, 2. The minus sign matters: the remainder of
      // a negative number is negative in JavaScript, which would find nothing in the list and drop
      // the day without an error.
      const more = deviations[-day % deviations.length]
      // Tests the type and not the truth of the value, because a deviation of 0 is a day exactly
      // on target and must stay. Null is dropped here, as is a weekday on which the trainee does
      // no cardio.
      if (!weekdays.includes(String(weekdayOf(day))) || typeof more !== 'number') return []
      // Keeps a day from falling below six minutes. The lowest target, 20, with the largest
      // shortfall, 14, lands exactly on 6, so the limit would first matter with a lower target.
      const minutes = Math.max(6, target + more)
      return [
        {
          client_email: address(trainee),
          date: calendarDay(day),
          seconds: minutes * 60 + 20,
          updated_at: at(day, '19:45'),
        },
      ]
    }),
  )
  await addRows(sql, 'daily_cardio', days)
}
