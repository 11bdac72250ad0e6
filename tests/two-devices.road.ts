/**
 * Each form that stores more than one field is saved on a page that has been open since the morning. Nothing that another
 * device has entered since is lost.
 */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { addDays, currentDay } from '../domain/calendar.ts'
import { addClass } from './classes.ts'
import { at } from './moments.ts'
import { expect, notice, openTrainee, settled, test, unfold } from './road.ts'

interface Form {
  /** The table, and the rows in it that belong to the form. */
  table: string
  /**
   * An SQL condition, used for the update as well as for reading back. It should match a single
   * row, as the first one found is compared.
   */
  rows: string
  /** The values that another device stores while the form is open. */
  elsewhere: Record<string, unknown>
  /**
   * Has to leave the form loaded with the values from before the other device's update.
   */
  open(page: Page): Promise<unknown>
  change(page: Page): Promise<unknown>
  /** The name of the button that saves, and the notice that follows. */
  save?: string
  /**
   * Left out if no notice is to be awaited. A form without a save button stores as soon as it is
   * changed.
   */
  saved?: string
  /** The columns that this page stores. */
  entered: Record<string, unknown>
}

/**
 * The forms run one after another on the same page, so each open() starts from what the form
 * before it left on the screen, such as a dialog.
 */
async function saveEach(page: Page, sql: Sql, forms: readonly Form[]): Promise<void> {
  for (const { table, rows, elsewhere, open, change, save, saved, entered } of forms)
    await test.step(`${table}: ${Object.keys(entered)}`, async () => {
      await open(page)
      // This must come between opening and changing. Earlier, the page would load the new values
      // itself. Later, it could not show whether a save overwrites them.
      await sql`update ${sql(table)} set ${sql(elsewhere)} where ${sql.unsafe(rows)}`
      await change(page)
      if (save) await page.getByRole('button', { name: save }).last().click()
      if (saved) await notice(page, saved)
      // As JSON, a date is plain text such as 2026-12-01, which can be compared without converting
      // it.
      const stored = () => sql`select to_jsonb(t) as row from ${sql(table)} t where ${sql.unsafe(rows)}`
      // Polling covers the forms that give no notice. The page's own values are spread last, so
      // they win where both devices store the same column. The spread is shallow: a nested object
      // in `entered` has to repeat the other device's parts.
      await expect.poll(async () => (await stored())[0]!.row).toMatchObject({ ...elsewhere, ...entered })
    })
}

const roni = `email = 'roni@example.test'`
/**
 * With client_ put in front, the same condition fits the tables that name the trainee in
 * client_email.
 */
const uri = `email = 'uri@example.test'`
/**
 * A function, so that the day is worked out when a test runs and not when the module is loaded.
 */
const urisDay = () => `client_email = 'uri@example.test' and date = '${currentDay()}'`

test('a coach’s forms', async ({ panel, sql }) => {
  // The first form clicks a switch and expects it to be on afterwards, so it has to start switched
  // off.
  await sql`update coaches set referral_enabled = false where ${sql.unsafe(roni)}`
  // The update from the other device needs a row of today to land in. If there already is one, it
  // will do.
  await sql`insert into body_measurements (client_email, coach_email, date)
    values ('uri@example.test', 'roni@example.test', ${currentDay()}) on conflict do nothing`
  await sql`insert into coach_meetings (client_email, coach_email, starts_at)
    values ('uri@example.test', 'roni@example.test', ${at(2, '18:00')})`
  // Some forms leave their dialog open after the save, so the next form that needs the page behind
  // it calls this first.
  const close = () =>
    panel.getByRole('dialog').last().getByRole('button', { name: 'סגור', exact: true }).click()
  await saveEach(panel, sql, [
    {
      table: 'coaches',
      rows: roni,
      elsewhere: { referral_reward: 'חודש חינם' },
      open: (page) => unfold(page, 'חבר מביא חבר'),
      change: (page) => page.locator('#referral-settings').getByRole('switch').click(),
      save: 'שמור הגדרות',
      saved: '✓ נשמר',
      entered: { referral_enabled: true },
    },
    {
      table: 'coaches',
      rows: roni,
      elsewhere: { biz_address: 'הרצל 1, חיפה' },
      async open(page) {
        await page.getByRole('button', { name: 'ניהול חשבונות' }).click()
        await page.getByRole('dialog').getByText('פרטי העסק').click()
      },
      // The dialog stays open after this save. The next form closes it.
      change: (page) => page.getByLabel('מספר עוסק').fill('516789012'),
      save: 'שמור פרטי עסק',
      saved: '✓ נשמר — יופיע',
      entered: { biz_number: '516789012' },
    },
    {
      table: 'coaches',
      rows: roni,
      elsewhere: { tagline: 'חזק' },
      async open(page) {
        await close()
        await page.getByRole('navigation').getByRole('button', { name: 'ניהול' }).click()
        await page.getByRole('menuitem', { name: 'מיתוג' }).click()
        await unfold(page, 'שם וסלוגן')
      },
      change: (page) => page.getByLabel('שם האפליקציה').fill('רוני פיט'),
      save: 'שמור מיתוג',
      saved: 'מיתוג נשמר',
      entered: { app_name: 'רוני פיט' },
    },
    {
      table: 'coaches',
      rows: roni,
      elsewhere: { phone: '050-1112223' },
      open: (page) => unfold(page, 'פרטים אישיים'),
      change: (page) => page.getByLabel('שם מלא / שם עסק').fill('רוני'),
      save: 'שמור פרטים אישיים',
      saved: '✓ פרטים נשמרו',
      entered: { name: 'רוני' },
    },
    {
      table: 'clients',
      rows: uri,
      elsewhere: { target_protein: 141, coaching_start: addDays(currentDay(), -2) },
      async open(page) {
        await close()
        await openTrainee(page, 'אורי כהן')
        await unfold(page, 'פרופיל ומנוי')
      },
      async change(page) {
        // A price of 0 must be stored as zero and not be taken for an empty field.
        await page.getByLabel('מחיר לחודש (₪)').fill('0')
        await page.getByLabel('סוג מנוי').selectOption('ליווי חצי שנה') // its end follows the start
      },
      save: 'שמור פרטים',
      saved: 'פרטים נשמרו ✓',
      entered: { subscription_price: 0, plan_type: 'ליווי חצי שנה' },
    },
    {
      table: 'client_packages',
      rows: `id = (select max(id) from client_packages where client_${uri})`,
      elsewhere: { amount_paid: 301, plan_months: 12 },
      async open(page) {
        await unfold(page, 'חבילת מנוי')
        await unfold(page, 'ערוך חבילה')
      },
      async change(page) {
        // The page enters a start but no length. The end has to come from the 12 months stored
        // elsewhere: 1.12.2026 plus 12 months gives 2027-12-01.
        await page.locator('#package').getByLabel('תאריך התחלה').fill('1.12.2026')
        await page.locator('#package').getByLabel('הערות').fill('שילם מראש')
      },
      save: 'עדכן חבילה',
      saved: 'חבילה נשמרה',
      entered: { notes: 'שילם מראש', start_date: '2026-12-01', end_date: '2027-12-01' },
    },
    {
      table: 'body_measurements',
      rows: urisDay(),
      elsewhere: { waist: 80, notes: 'אחרי אימון' },
      // Adding a measurement on a day that already has one must fill in the same row: the chest is
      // expected beside the waist of 80 from the other device.
      async open(page) {
        await unfold(page, 'מדידות היקפים')
        await page.getByRole('button', { name: '+ הוסף מדידה' }).click()
      },
      change: (page) => page.getByRole('dialog').getByLabel('חזה').fill('101'),
      save: 'שמור מדידה',
      saved: 'מדידה נשמרה',
      entered: { chest: 101 },
    },
    {
      table: 'coach_meetings',
      rows: `client_${uri}`,
      elsewhere: { duration_min: 60, location: 'הבריכה', starts_at: at(3, '10:00') },
      async open(page) {
        await unfold(page, 'פגישות')
        await page.getByRole('button', { name: 'עריכת הפגישה' }).click()
      },
      async change(page) {
        await page.getByLabel('מטרת הפגישה').fill('שחייה')
        // Both devices change starts_at. The other one moves the meeting to at(3, '10:00') and
        // this page enters just the time, so at(3, '17:45') is expected: the day from there, the
        // time from here. The expected text is rewritten to end in +00:00, as the database's JSON
        // has it.
        await page.getByLabel('שעה', { exact: true }).fill('17:45')
      },
      save: 'עדכן',
      saved: 'הפגישה עודכנה',
      entered: { topic: 'שחייה', starts_at: at(3, '17:45').toISOString().replace('.000Z', '+00:00') },
    },
    {
      table: 'peak_week_plans',
      rows: `client_email = 'hila@example.test'`,
      elsewhere: { peak_week_start: '2027-03-01', stage_date: '2027-03-07' },
      async open(page) {
        await openTrainee(page, 'הילה נחום')
        await unfold(page, 'פייק וויק — 7 ימים')
        await page.getByRole('tab', { name: 'יום 2' }).click()
      },
      // All days share one column, and the expected value asks for some day with this menu,
      // whichever its place in the array.
      change: (page) => page.getByLabel('תפריט יומי מדויק').fill('דג ואורז'),
      save: 'שמור תוכנית',
      saved: 'תוכנית פייק וויק נשמרה',
      entered: { days: expect.arrayContaining([expect.objectContaining({ menu: 'דג ואורז' })]) },
    },
    {
      table: 'cycles',
      rows: `client_email = 'ido@example.test'`,
      elsewhere: { details: 'בדיקות דם בראשון' },
      async open(page) {
        await openTrainee(page, 'עידו שפירא')
        await unfold(page, 'הסייקל שלי')
      },
      // The date is typed as day, month and year, and stored as 2026-12-01.
      change: (page) => page.locator('#cycle').getByLabel('תאריך התחלה').fill('1.12.2026'),
      save: 'שמור סייקל',
      saved: 'סייקל נשמר',
      entered: { start_date: '2026-12-01' },
    },
  ])
  // The newest message to the trainee is the one about the changed meeting. It must combine the
  // length and place from the other device with the topic entered here.
  const [told] =
    await sql`select content from messages where client_${sql.unsafe(uri)} order by id desc limit 1`
  expect(told!.content).toMatch(/60 דק׳\) — שחייה\n.*הבריכה/)
})

test('a trainee’s forms', async ({ pageOf, sql }) => {
  // The page opens with one measurement, and the other device then stores two different ones. The
  // row is reset even if today's exists, so that the form starts from a known state.
  await sql`insert into progress_entries (client_email, coach_email, date, measurements)
    values ('uri@example.test', 'roni@example.test', ${currentDay()}, '{"hips": 90}')
    on conflict (client_email, date) do update set measurements = excluded.measurements`
  // Water has to start unmarked, because the form below presses its button once and expects it to
  // be marked.
  await sql`insert into daily_habits (client_email, date) values ('uri@example.test', ${currentDay()})
    on conflict (client_email, date) do update set sleep = false, water = false, mood = null`
  await sql`insert into daily_cardio (client_email, date) values ('uri@example.test', ${currentDay()})`
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  await saveEach(page, sql, [
    {
      table: 'clients',
      rows: uri,
      elsewhere: { target_calories: 2150 },
      // These forms use the page from the enclosing test and ignore the argument, which is the
      // same page.
      open: () => page.getByRole('button', { name: '👤 הפרטים שלי' }).click(),
      change: () => page.getByLabel('גובה').fill('183'),
      save: 'שמור',
      entered: { height: 183 },
    },
    {
      table: 'daily_habits',
      rows: urisDay(),
      elsewhere: { sleep: true },
      async open() {
        await page.locator('#hl-steps').click()
        await unfold(page, 'הרגלים היום')
      },
      // The press alone stores the habit. There is no button to save and no notice, so the polling
      // in saveEach does the waiting.
      change: () => page.locator('#habits-card').getByRole('button', { name: 'מים' }).click(),
      entered: { water: true },
    },
    {
      table: 'progress_entries',
      rows: urisDay(),
      elsewhere: { measurements: { waist: 80, shoulders: 120 } },
      async open() {
        await page.getByRole('button', { name: 'מדידות' }).click()
        await unfold(page, 'מדידת היקפים')
      },
      // The decimal comma must arrive as the number 33.5, next to the waist and shoulders inside
      // the same JSON column.
      change: () => page.getByLabel('יד ימין — רפוי').fill('33,5'),
      save: 'שמור מדידות',
      saved: 'מדידות נשמרו ✓',
      entered: { measurements: { waist: 80, shoulders: 120, right_arm_relax: 33.5 } },
    },
    {
      table: 'daily_cardio',
      rows: urisDay(),
      elsewhere: { seconds: 1200 },
      // Load the page again and let it settle, so that its counter is known to date from before
      // the other device's 1200 seconds.
      async open() {
        await page.goto('/dashboard/')
        await page.getByRole('button', { name: 'התחל ספירת אירובי' }).waitFor()
        await settled(page)
      },
      async change() {
        await page.getByRole('button', { name: 'התחל ספירת אירובי' }).click()
        // Matched exactly, since the button pressed just before also has this word in its name.
        await page.getByRole('button', { name: 'התחל', exact: true }).click()
      },
      saved: 'הספירה החלה',
      entered: { running_since: expect.any(String) },
    },
  ])
  await page.getByRole('button', { name: 'עצור ספירת אירובי' }).click()
  // 1200 seconds make 20 minutes. The count on this page ran for moments, so the total shows that
  // it was added to the other device's time and didn't replace it.
  await notice(page, 'אירובי נעצר — 20 דקות')
})

test('a class: its coach has left the studio, and can be taken off it', async ({ panelOf, sql }) => {
  // The class belongs to a coach who is no longer in the studio. Its unusual time serves to find
  // it in the week below.
  const id = await addClass(sql, at(0, '11:11'), { coach_email: 'left@example.test' })
  const page = await panelOf('studio-owner')
  await saveEach(page, sql, [
    {
      table: 'studio_slots',
      rows: `id = ${id}`,
      elsewhere: { max_trainees: 11 },
      async open() {
        await page.getByRole('button', { name: 'מצב סטודיו' }).click()
        await page.locator('#studio .week-grid .slot', { hasText: '11:11' }).click()
        await page.getByRole('button', { name: 'מאמן ותפוסה' }).click()
        // The former coach must still be shown as the current choice. Waiting for that also
        // ensures that the form is filled before the other device changes the row.
        await expect(page.getByLabel('מאמן', { exact: true })).toContainText('לשעבר: left')
      },
      // Choosing nobody has to store null, although the coach it replaces is not among the present
      // ones.
      change: () => page.getByLabel('מאמן', { exact: true }).selectOption('— ללא —'),
      save: '💾 שמור',
      saved: 'נשמר ✓',
      entered: { coach_email: null },
    },
  ])
})
