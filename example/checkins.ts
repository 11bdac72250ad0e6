/** Adds the weekly check-ins, with the trainees' own notes. */
import type { ISql as Sql } from 'postgres'
import { at, calendarDay, weekdayOf } from './days.ts'
import { addRows } from './rows.ts'
import { address, periods, type Trainee } from './trainees.ts'

/** Trainee, weeks ago, then energy, sleep, motivation and adherence from 1 to 10, and a note. */
// biome-ignore format: a table reads best with a check-in on each line
const weeks: [trainee: Trainee, ago: number, energy: number, sleep: number, will: number, kept: number, note?: string][] = [
  ['uri', 4, 8, 7, 9, 9],
  ['uri', 3, 7, 6, 9, 8, 'שבוע עמוס בעבודה, אבל לא ויתרתי על אף אימון'],
  ['uri', 2, 8, 8, 9, 9],
  ['uri', 1, 9, 8, 10, 9, 'מרגיש שה־100 קרוב. רעב כל הזמן, זה נורמלי?'],
  ['dana', 4, 7, 6, 8, 9, 'ארוחות שישי עדיין קשות לי, אבל פעם אחת קמתי מהשולחן לפני הקינוח'],
  ['dana', 3, 8, 7, 9, 9],
  ['dana', 2, 7, 7, 8, 8, 'שבוע טוב. האימון של הרגליים הוא האהוב עליי, מי היה מאמין'],
  ['dana', 1, 6, 6, 7, 8, 'עייפה מהעבודה, אבל לא ויתרתי על אף אימון'],
  ['shira', 4, 7, 7, 9, 10],
  ['shira', 3, 8, 7, 9, 9, 'הילדים ביקשו לבוא איתי לאימון. התאמנו בסלון עם בקבוקי מים'],
  ['shira', 2, 8, 8, 10, 10],
  ['shira', 1, 8, 7, 10, 9, 'השמלה תלויה על הדלת ואני רואה אותה כל בוקר'],
  ['hila', 3, 5, 6, 9, 10, 'רעבה ועייפה, אבל במראה יש מישהי שאני לא מכירה'],
  ['hila', 2, 4, 5, 8, 10],
  ['hila', 1, 5, 5, 9, 10, 'סופרת ימים. הפוזינג כבר זורם חוץ מהגב'],
  ['noam', 3, 7, 5, 8, 7, 'ישן מעט בגלל המבחנים'],
  ['noam', 1, 6, 4, 8, 7, 'ארבע שעות שינה לפני אלגברה. האוכל דווקא בסדר'],
  ['lior', 2, 7, 6, 7, 8],
  ['lior', 1, 7, 7, 8, 7, 'שתי ארוחות עסקים. בחרתי דג בשתיהן ולא נגעתי בלחם'],
  ['karin', 3, 6, 5, 8, 9, 'גלי חום בלילה, קמה שלוש פעמים'],
  ['karin', 2, 7, 6, 8, 9],
  ['karin', 1, 7, 7, 9, 9, 'הברזל עלה! מרגישה את זה באימונים'],
  ['amir', 2, 6, 5, 8, 8, 'ארבע משמרות לילה. האימונים היו הדבר הכי טוב בשבוע'],
  ['amir', 1, 7, 6, 9, 8],
  ['tal', 1, 5, 3, 7, 6, 'לא ישנה. חוץ מזה בסדר גמור'],
  ['svetlana', 2, 7, 7, 9, 9, 'הסוכר יורד ואני עולה'],
  ['svetlana', 1, 8, 7, 9, 9],
  ['eitan', 2, 7, 7, 7, 8, 'הגב שקט. ישנתי על הצד כמו שאמרת'],
  ['ronit', 2, 7, 7, 8, 9, 'הג׳ינס מהקיץ שעבר נסגר'],
  ['ronit', 1, 8, 7, 9, 9],
  ['meital', 1, 7, 6, 8, 8, 'השיעור של רביעי הוא שעה שלי'],
  ['tomer', 3, 5, 4, 5, 4, 'משמרות. אני יודע'],
  ['yuval', 4, 4, 4, 5, 3, 'אין לי אוויר בעבודה, האימונים נפלו'],
]

export async function checkins(sql: Sql) {
  // The offset from today to the Monday of this week, from 0 down to -6. Weekday 0 is Sunday, so
  // adding 6 counts from Monday instead: on a Wednesday (3 + 6) % 7 is 2, which gives -2. On a
  // Sunday it gives -6, so Sunday closes the week.
  const thisMonday = -((weekdayOf(0) + 6) % 7)
  await addRows(
    sql,
    'checkins',
    weeks.map(([trainee, ago, energy, sleep, will, kept, note], index) => {
      // With `ago` at 1 or more, the Thursday below is at least four days back. A 0 could put a
      // check-in in the future.
      const monday = thisMonday - 7 * ago
      // Sent on the Thursday of that week. The row's index sets the minute, so the times differ
      // and run from 20:10 to 20:42 for these 33 rows. The table has room for 50 rows before the
      // minutes would pass 59.
      const sent = at(monday + 3, `20:${10 + index}`)
      return {
        client_email: address(trainee),
        coach_email: periods.find((period) => period.trainee === trainee)!.coach,
        week_date: calendarDay(monday),
        energy_level: energy,
        sleep_quality: sleep,
        motivation: will,
        adherence: kept,
        notes: note ?? null,
        submitted_at: sent,
        created_at: sent,
      }
    }),
  )
  // Takes the last weight up to that Thursday, so the weigh-ins must be in the database before
  // this runs. It must also come before the messages below, which quote the weight. There, a
  // check-in without a note gets no blank line at its end, because joining text to null gives null
  // and `concat_ws` skips it.
  await sql`update checkins set weight = (
    select weight from progress_entries p
    where p.client_email = checkins.client_email and date <= week_date + 3 order by date desc limit 1)`
  // Each check-in is also a chat message, in the format of the trainee's app.
  await sql`insert into messages (coach_email, client_email, sender_email, created_at, content)
    select coach_email, client_email, client_email, submitted_at, concat_ws(E'\n',
      format('📋 צ''ק-אין שבועי — %s', to_char(week_date, 'FMDD.FMMM.YYYY')),
      format('⚡ אנרגיה: %s/10 | 😴 שינה: %s/10 | 🔥 מוטיבציה: %s/10 | ✅ עמידה: %s/10',
             energy_level, sleep_quality, motivation, adherence),
      format('⚖️ משקל: %s ק״ג', weight::float),
      E'\n' || notes)
    from checkins`
  // 4 is Thursday, the day on which the check-ins above were sent. This covers Hila too, as she
  // has check-ins, so her own update has to come after it.
  await sql`update clients set checkin_day = 4 where email in (select client_email from checkins)`
  // Due from Monday on, so that Hila's phone shows the reminder on any weekday.
  await sql`update clients set checkin_day = 1 where email = ${address('hila')}`
  // Hila is the only trainee who gets a push token here.
  await addRows(sql, 'push_tokens', [{ user_email: address('hila'), onesignal_player_id: 'phone-of-hila' }])
}
