/** A live workout in a gym without reception: nothing typed is lost, and what is sent arrives once. */
import type { Page } from '@playwright/test'
import { connect } from '../backend/client/client.ts'
import { currentDay } from '../domain/calendar.ts'
import { repsSet } from '../domain/training/sets.ts'
import { at } from './moments.ts'
import { expect, hang, loseAnswer, notice, secondTab, settled, test } from './road.ts'

/**
 * The trainee's address. Queries find this person's rows by it, and the app's keys in localStorage
 * end with it.
 */
const uri = 'uri@example.test'
/**
 * Counts the visible sets through all exercises in one sequence from 0, so a row number says
 * nothing of the exercise. With three sets each, row 19 is the second set of the seventh exercise
 * (6 × 3 + 1). Hidden sets are left out, because they would shift the numbers.
 */
const rows = (page: Page) => page.locator('.exercise .set:not([aria-hidden])')
/**
 * Column 0 is the weight, column 1 the repetitions.
 */
const field = (page: Page, row: number, column: 0 | 1) => rows(page).nth(row).locator('input').nth(column)
const tick = (page: Page, row: number) => rows(page).nth(row).getByRole('button', { name: /בוצע/ }).click()
/**
 * Only presses the button. Callers wait for the outcome themselves, since a test may expect the
 * report, an error, a question or a save that is still running.
 */
const finish = (page: Page) => page.getByRole('button', { name: '✓ סיים ושלח' }).click()
/**
 * The dialog that follows a successful save. Tests wait for it before they read the log from the
 * database.
 */
const report = (page: Page) => page.getByRole('dialog', { name: 'דוח אימון' })

/** Opens the trainee's app and plan. */
async function openPlan(page: Page): Promise<void> {
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  // Waiting for this button means that the plan has arrived, so a test may cut the connection
  // right afterwards.
  await expect(page.getByRole('button', { name: '▶ החל אימון' }).first()).toBeVisible()
}
/**
 * Takes the first day of the plan. Tests that need a second workout press the button with index 1
 * themselves.
 */
const start = (page: Page) => page.getByRole('button', { name: '▶ החל אימון' }).first().click()

/**
 * Fills both fields before it ticks the set. An empty weight is allowed, as for an exercise
 * without one.
 */
async function fill(page: Page, row: number, weight: string, reps: string): Promise<void> {
  await field(page, row, 0).fill(weight)
  await field(page, row, 1).fill(reps)
  await tick(page, row)
}

/**
 * A plan with a single day. Its 45 minutes come back as the goal in the notes of the log.
 */
const plan = (exercises: object[]) => ({ active: [{ day: 'רגליים', est_min: 45, exercises }], archive: [] })

test('a workout finished without a connection is kept, and sent by itself once the connection is back', async ({
  pageOf,
  sql,
}) => {
  // The 40 seconds are also part of the name of the button that starts this set.
  const timed = { ...repsSet(0, 0, 'timed'), work_seconds: 40 }
  const days = plan([
    { name: 'סקוואט', sets: [repsSet(8, 12), repsSet(8, 12)], rest_time: 90 },
    { name: 'פלאנק', sets: [timed], rest_time: 60 },
  ])
  await sql`update training_plans set plan = ${sql.json(days as never)} where client_email = ${uri}`
  // Without older logs, the query at the end needs no order or limit, and a workout sent twice
  // would show up as a second row.
  await sql`delete from workout_logs where client_email = ${uri}`
  const page = await pageOf('trainee')
  // Installed before the page loads, so that the app's dates and timers come from the clock that
  // the test moves.
  await page.clock.install()
  await openPlan(page)

  await page.context().setOffline(true)
  await start(page)
  // Typed with a decimal comma. Both the field and the log must later show 72.5 with a point.
  await fill(page, 0, '72,5', '9')
  await page.getByRole('button', { name: 'סט 1 על זמן, 40 שניות' }).click()
  // One second more than the set's 40, so that the countdown ends and the app asks for the
  // repetitions. Unlike fastForward, runFor fires all timers on the way.
  await page.clock.runFor(41_000)
  await page.getByLabel('כמה חזרות עשית?').fill('1')
  await page.getByRole('button', { name: 'שמור וסמן סט ✓' }).click()
  // The wait starts before the click, because an event that comes before anyone listens is missed.
  const choice = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '🎥 תיעוד' }).first().click()
  await (await choice).setFiles({ name: 'set.mp4', mimeType: 'video/mp4', buffer: Buffer.alloc(2000) })
  // Makes the workout last about 11 min 41 s, together with the 41 seconds above.
  await page.clock.fastForward('11:00')
  await finish(page)
  await expect(page.getByRole('dialog', { name: /^שגיאה בשמירה: / })).toBeVisible()
  await page.getByRole('button', { name: 'הבנתי' }).click()
  // A failed save leaves the workout open with its values, so it can be finished a second time
  // below.
  await expect(field(page, 0, 0)).toHaveValue('72.5')
  const waits = page.getByText('⏳ האימון שמור במכשיר ויישלח כשיהיה חיבור')
  await expect(waits).toContainText('הסרטון יישלח רק אם האפליקציה תישאר פתוחה')

  await finish(page)
  // This time the message stays open on purpose: it has to disappear by itself once the workout
  // has been sent.
  const alarm = page.getByRole('dialog', { name: /^שגיאה בשמירה: / })
  await expect(alarm).toBeVisible()
  // Five hours pass between finishing and sending. They must not count towards the duration in the
  // notes.
  await page.clock.fastForward('05:00:00')
  await page.context().setOffline(false)
  // No button is pressed between here and the report, so the sending has to start by itself.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect(report(page)).toBeVisible()
  await expect(alarm).toBeHidden()
  // toMatchObject ignores extra fields but not extra array items. So there is exactly one log, and
  // the second set of the first exercise, which was never ticked, is not in it. The notes may say
  // 11 to 13 minutes, because real time goes on passing on top of the 11:41.
  expect([
    ...(await sql`select notes, exercises from workout_logs where client_email = ${uri}`),
  ]).toMatchObject([
    {
      notes: expect.stringMatching(/^משך אימון: 1[123] דקות · יעד 45 דקות$/),
      exercises: [
        {
          name: 'סקוואט',
          sets: [{ weight: '72.5', reps: '9', completed: true, set_type: 'working', number: 0 }],
        },
        { name: 'פלאנק', sets: [{ weight: '', reps: '1', completed: true, set_type: 'timed', number: 0 }] },
      ],
    },
  ])
})

test('a workout for which the device has no room is sent too, and on the real day if the device is days ahead', async ({
  pageOf,
  sql,
}) => {
  await sql`delete from workout_logs where client_email = ${uri}`
  const page = await pageOf('trainee')
  // Three days ahead, at 86,400,000 ms a day. This moves only the page's clock, while currentDay()
  // in the test below still gives the real day.
  await page.clock.install({ time: Date.now() + 3 * 86_400_000 })
  await openPlan(page)
  await settled(page)
  // Fills localStorage to the last character. Each size is stored under new keys until setItem
  // throws, then half the size is tried: 1,000,000, 500,000 and so on down to 1. Stopping at the
  // large size would leave a gap in which a workout still fits.
  await page.evaluate(() => {
    for (let size = 1_000_000; size >= 1; size = Math.floor(size / 2))
      for (let index = 0; ; index++)
        try {
          localStorage.setItem(`full ${size} ${index}`, 'x'.repeat(size))
        } catch {
          break
        }
  })
  await page.context().setOffline(true)
  await start(page)
  await fill(page, 0, '80', '8')
  await finish(page)
  await expect(page.getByText(/אבל היום/)).toBeVisible()
  // This lookup covers the whole page, so it works while one such button is there. The next
  // message has a button of the same name, which is therefore searched within its own dialog.
  await page.getByRole('button', { name: 'הבנתי' }).click()
  await page
    .getByRole('dialog', { name: /^שגיאה בשמירה: / })
    .getByRole('button', { name: 'הבנתי' })
    .click()
  // With the storage full, the app asks to be left open. Accordingly the test sends from this same
  // page and never reloads it.
  await expect(page.getByRole('status').filter({ hasText: 'השאר את האפליקציה פתוחה' })).toBeVisible()
  await page.keyboard.press('Escape')
  await notice(page, 'אין מקום לשמור את האימון במכשיר')

  await page.context().setOffline(false)
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await notice(page, 'האימון שחיכה לחיבור נשלח ✓')
  const logs = await sql`select log_date::text, minutes from workout_logs where client_email = ${uri}`
  // The day is the real one, not the page's, and the duration is 0 minutes, because the clock was
  // set ahead before the workout started and not moved during it.
  expect([...logs]).toEqual([{ log_date: currentDay(), minutes: 0 }])
})

test('a set shows what the trainee lifted, and the heavier weight that the coach wants now', async ({
  pageOf,
  sql,
}) => {
  const timed = { ...repsSet(8, 12, 'timed'), work_seconds: 40 }
  // Both sets get a target of 95 kg, above the 80 kg in the log below, so that the two numbers
  // can't be mistaken for each other.
  const sets = [repsSet(8, 12), timed].map((set) => ({ ...set, recommended_kg: 95 }))
  const logged = ['working', 'timed'].map((set_type) => ({
    set_type,
    weight: '80',
    reps: '8',
    completed: true,
  }))
  // The log and the plan use the same exercise name, and the logged sets have the order of the
  // planned ones: row 0 is the normal set, row 1 the timed one.
  const exercises = [{ name: 'סקוואט', sets: logged }]
  await sql`insert into workout_logs ${sql({ client_email: uri, log_date: currentDay(), day_name: 'רגליים', exercises } as never)}`
  await sql`update training_plans set plan = ${sql.json(plan([{ name: 'סקוואט', sets }]) as never)}
    where client_email = ${uri}`
  const page = await pageOf('trainee')
  await openPlan(page)
  await start(page)
  for (const row of [0, 1]) {
    await expect(rows(page).nth(row)).toContainText('קודם: 80×8')
    await expect(rows(page).nth(row)).toContainText('יעד: 95 ק"ג')
    // The empty field suggests the coach's 95, not the 80 lifted last time.
    await expect(field(page, row, 0)).toHaveAttribute('placeholder', '95')
  }
  await page.getByRole('button', { name: 'סט 2 על זמן, 40 שניות' }).click()
  // The timer's dialog writes the unit with the Hebrew mark ״, the rows above with a plain
  // quotation mark, so the two texts can't be swapped.
  await expect(page.getByRole('dialog', { name: /סקוואט/ })).toContainText('95 ק״ג')
})

test('a tab closed right after a key press leaves a workout that can be continued', async ({ pageOf }) => {
  const page = await pageOf('trainee')
  await openPlan(page)
  await start(page)
  await fill(page, 0, '40', '12')
  await field(page, 1, 0).click()
  // Sends single key presses, and the set is not ticked. By default, page.close() runs no
  // beforeunload handlers, so the app can't rely on them to store the text.
  await page.keyboard.type('61.5')
  const next = await page.context().newPage()
  await page.close()

  // The functions that would release these requests are dropped, so sign-in and data stay without
  // an answer. What the new tab shows must come from the device.
  for (const part of ['auth/', 'rest/']) await hang(next, part)
  await next.goto('/dashboard/')
  // Two sets count as filled, although only the first is ticked: a typed weight is enough.
  await expect(next.getByText('2 סטים מולאו · לא נשלח עדיין')).toBeVisible()
  await next.getByRole('button', { name: 'המשך ▶' }).click()
  await expect(field(next, 0, 1)).toHaveValue('12')
  await expect(field(next, 1, 0)).toHaveValue('61.5')
  await expect(rows(next).nth(0).getByRole('button', { name: /בוצע/ })).toHaveAttribute(
    'aria-pressed',
    'true',
  )
})

test('a log whose answer got lost is stored once, with one notice and its records', async ({
  pageOf,
  sql,
}) => {
  // The best set of the second exercise is older than the last 100 workouts.
  const [row] = await sql`select plan from training_plans where client_email = ${uri}`
  const second = row!.plan.active[0].exercises[1].name
  const old = [{ name: second, sets: [{ weight: '200', reps: '5', completed: true, set_type: 'working' }] }]
  await sql`insert into workout_logs (client_email, log_date, exercises) values (${uri}, '2020-01-01', ${sql.json(old)})`
  // A hundred empty workouts from yesterday push the one of 2020 out of the newest 100.
  await sql`insert into workout_logs (client_email, log_date, exercises)
    select ${uri}, current_date - 1, '[]' from generate_series(1, 100)`

  const page = await pageOf('trainee')
  await openPlan(page)
  await start(page)
  await fill(page, 3, '150', '5')
  // The last set of the second exercise. It is filled below but not ticked.
  const inSecond = page.locator('.exercise').nth(1).locator('.set:not([aria-hidden])').last().locator('input')
  await inSecond.nth(0).fill('190')
  await inSecond.nth(1).fill('5')
  // A select without columns returns empty rows, which is enough to count them.
  const before = await sql`select from workout_logs where client_email = ${uri}`
  // A function, because the same query runs before and after the workout. It takes notices of the
  // last minute that hold at least one record.
  const notices =
    () => sql`select data from coach_notifications where client_email = ${uri} and data ->> 'kind' is null
    and created_at > now() - interval '1 minute' and data -> 'prs' <> '[]'`
  const noticesBefore = (await notices()).length

  // From here until mend() is called, the page doesn't get the answer to its save, so it must take
  // the save for failed and try again.
  const mend = await loseAnswer(page, 'rest/v1/transaction')
  await finish(page)
  // The page knows only the newest workouts, and asks whether this was meant to be 19 kg.
  const question = page.getByRole('dialog', { name: `${second}: לשמור 190 ק"ג?` })
  // Declining the weight stops the save and puts the focus back into the field in question.
  await question.getByRole('button', { name: 'תקן' }).click()
  await expect(inSecond.nth(0)).toBeFocused()
  await finish(page)
  await question.getByRole('button', { name: 'שמור' }).click()
  await page.getByRole('button', { name: 'הבנתי' }).click()
  mend()
  // Sends the same workout again. The question isn't answered this time, so a weight that was
  // confirmed once must not hold up the save again.
  await finish(page)
  await expect(page.getByRole('heading', { name: 'שיא אישי חדש!' })).toBeVisible()
  // One more than before, although the workout was sent twice.
  expect(await sql`select from workout_logs where client_email = ${uri}`).toHaveLength(before.length + 1)
  // Polled, because the notice may be stored a moment after the page shows the record.
  await expect.poll(async () => (await notices()).length).toBe(noticesBefore + 1)
  const [log] = await sql`select max(id)::int as id from workout_logs where client_email = ${uri}`
  // One record only. The 150 × 5 gives 150 × (1 + 5 / 30) = 175. By the same formula, 190 × 5
  // gives about 222 and stays below the 233 of the old 200 × 5, which the page itself doesn't
  // know.
  expect((await notices()).at(-1)!.data).toMatchObject({
    log_id: log!.id,
    prs: [{ exercise: 'לחיצת חזה בשכיבה עם מוט', orm: 175 }],
  })
  await expect
    .poll(
      () =>
        sql`select note from exercise_notes where client_email = ${uri} and kind = 'pr' order by id desc limit 1`,
    )
    .toEqual([{ note: '🏆 שיא חדש! 150×5 (≈175 ק"ג 1RM)' }])

  await page.getByRole('button', { name: 'סגור' }).last().click()
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: '📤 שתף לאינסטגרם' }).click()
  // In this browser, sharing ends in a download of the picture.
  expect((await download).suggestedFilename()).toBe('workout-summary.png')
})

test('a workout is stored under the new address if the coach corrects it in the meantime', async ({
  pageOf,
  sql,
  town,
}) => {
  const page = await pageOf('trainee')
  await openPlan(page)
  await start(page)
  await fill(page, 3, '20', '5')
  // The coach acts through a client of their own, outside the browser, so the trainee's open page
  // isn't told of the change by the test.
  const coach = connect({ url: town.url, key: town.settings.publishableKey })
  const { email, password } = town.account('senior')
  await coach.auth.signIn(email, password)
  const names = { p_old: uri, p_new: 'uri.cohen@example.test' }
  // The address changes after the set was ticked and before the workout is finished, while the
  // page still works with the old one.
  expect((await coach.rpc('rename_client_email', names)).error).toBeNull()

  await finish(page)
  await expect(report(page)).toBeVisible()
  // The weight isn't a record, because the trainee's history has moved to the new address.
  const [log] = await sql`select client_email from workout_logs order by id desc limit 1`
  // Takes the newest log of all people, because the address is the very thing to be checked.
  expect(log).toEqual({ client_email: 'uri.cohen@example.test' })
  await expect
    .poll(
      () => sql`select client_email, data -> 'prs' as prs from coach_notifications order by id desc limit 1`,
    )
    .toEqual([{ client_email: 'uri.cohen@example.test', prs: [] }])
  // Looks for any key with this word, so a workout left under the old address would be found as
  // well as one under the new.
  expect(
    await page.evaluate(() => Object.keys(localStorage).filter((key) => key.includes('workout'))),
  ).toEqual([])
})

test('the coach is notified while a video is still uploading, and the next workout is left alone', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  await openPlan(page)
  await start(page)
  await fill(page, 0, '20', '5')
  const choice = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '🎥 תיעוד' }).first().click()
  await (await choice).setFiles({ name: 'סט כבד.mp4', mimeType: 'video/mp4', buffer: Buffer.alloc(2000) })
  // Holds back the upload alone; the log and the notice can still get through. Calling arrive()
  // lets it go on.
  const arrive = await hang(page, 'storage/v1/files')
  await finish(page)
  await expect(page.getByRole('button', { name: '🎥 שולח סרטונים למאמן...' })).toBeVisible()
  await expect
    .poll(() => sql`select client_email from coach_notifications order by id desc limit 1`)
    .toEqual([{ client_email: uri }])

  // Leaves the finished workout during the upload and starts the second day, so that the end of
  // the upload meets another active workout.
  await page.getByRole('button', { name: 'יציאה מהאימון' }).click()
  await page.getByRole('button', { name: '▶ החל אימון' }).nth(1).click()
  await fill(page, 0, '', '10')
  arrive()
  await expect(page.getByText('הסרטון נשלח למאמן ✓')).toBeVisible()
  const [message] = await sql`select content, file_url, file_name from messages order by id desc limit 1`
  // The message belongs to the first workout, though the second is open by now. The name of the
  // chosen file is gone: file_name is made of the exercise, with hyphens for spaces. In the URL,
  // the @ of the address is written as %40.
  expect(message).toEqual({
    content: '🎥 תיעוד סט לבדיקה — לחיצת חזה בשכיבה עם מוט (יום א׳ — חזה ויד אחורית)',
    file_url: expect.stringMatching(
      /\/client-files\/set-videos\/uri%40example.test\/\d+_[0-9a-f]{32}_0\.mp4$/,
    ),
    file_name: 'לחיצת-חזה-בשכיבה-עם-מוט.mp4',
  })
  await expect(field(page, 0, 1)).toHaveValue('10')
  const kept = await page.evaluate((key) => localStorage.getItem(key), `ql_active_workout_${uri}`)
  // The end of the upload must neither remove nor replace the stored second workout.
  expect(JSON.parse(kept!).dayName).toBe('יום ב׳ — גב ויד קדמית')
})

test('a workout with a video but no set is kept until the trainee cancels it', async ({ pageOf }) => {
  const page = await pageOf('trainee')
  await openPlan(page)
  await start(page)
  const choice = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '🎥 תיעוד' }).nth(1).click()
  await (await choice).setFiles({ name: 'set.mp4', mimeType: 'video/mp4', buffer: Buffer.alloc(2000) })
  await page.getByRole('button', { name: 'יציאה מהאימון' }).click()
  await expect(page.getByRole('dialog', { name: /^לצאת מהאימון/ })).toContainText('הסרטון יישמר רק אם')
  // Needs the exact name, because the button that opened this dialog contains the same word.
  await page.getByRole('button', { name: 'יציאה', exact: true }).last().click()
  const offer = page.getByRole('complementary', { name: 'אימון פעיל' })
  await expect(offer).toContainText('סרטון אחד צולם · לא נשלח עדיין')

  // Starting while a workout is kept brings up a question. Choosing to keep the old one must leave
  // its video attached, as the last line checks.
  await start(page)
  await page.getByRole('button', { name: 'השאר' }).click()
  await offer.getByRole('button', { name: 'המשך ▶' }).click()
  await expect(page.getByRole('button', { name: '🎥 ✓' })).toBeVisible()
})

test('two tabs show one workout, and finishing it in one ends it in the other', async ({ pageOf }) => {
  const page = await pageOf('trainee')
  await openPlan(page)
  await start(page)
  await fill(page, 0, '20', '5')
  const other = await secondTab(page)
  await other.getByRole('button', { name: 'המשך ▶' }).click()
  // Typed without a tick, and still it has to reach the first tab.
  await field(other, 1, 0).fill('30')
  await expect(field(page, 1, 0)).toHaveValue('30')
  await finish(other)
  await expect(report(other)).toBeVisible()
  await expect(rows(page)).toHaveCount(0)
  // The tabs share localStorage. Reading it after the first tab has closed also shows whether that
  // tab wrote the ended workout back.
  await page.close()
  expect(
    await other.evaluate(() => Object.keys(localStorage).filter((key) => key.includes('workout'))),
  ).toEqual([])
})

test('the end of a workout loads no code of the coach’s panel', async ({ pageOf }) => {
  const page = await pageOf('trainee')
  await openPlan(page)
  await start(page)
  await fill(page, 0, '20', '5')
  await finish(page)
  await expect(report(page)).toBeVisible()
  // The browser's own list of what the page has loaded, scripts included.
  const files = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  // Matches files whose names start with "panel-", except those that go on with "lent-":
  // /assets/panel-x.js would fail the test, /assets/panel-lent-x.js would not.
  expect(files.filter((name) => /\/assets\/panel-(?!lent-)/.test(name))).toEqual([])
})

test('a workout finished after a sign-out from elsewhere is sent once the trainee has signed in again', async ({
  pageOf,
  sql,
  town,
}) => {
  const page = await pageOf('trainee')
  await openPlan(page)
  await start(page)
  await fill(page, 3, '150', '5')
  // Counts the recent logs before and after, since other tests may have left some for the same
  // trainee.
  const logs = () =>
    sql`select from workout_logs where client_email = ${uri} and created_at > now() - interval '5 minutes'`
  const before = (await logs()).length
  // Ends the sessions of all accounts on the server, while the open page still believes that it is
  // signed in.
  await sql`delete from identity.sessions`
  await finish(page)
  const cover = page.getByRole('dialog', { name: 'צריך להיכנס שוב' })
  await cover.getByLabel('סיסמה').fill(town.account('trainee').password)
  await page.keyboard.press('Enter')
  // The button to finish isn't pressed again: signing in has to resume the save.
  await expect(report(page)).toBeVisible()
  expect(await logs()).toHaveLength(before + 1)
})

test('a workout finished offline is sent after the app restarts, and does not disturb the next one', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  await page.clock.install()
  await openPlan(page)
  await start(page)
  await fill(page, 3, '150', '5')
  // Requests for sign-in get neither an answer nor an error, so the save hangs instead of failing
  // at once.
  const mend = await hang(page, 'auth/')
  await finish(page)
  await expect(page.getByRole('button', { name: 'שומר...' })).toBeVisible()
  // Moves the page's clock far enough for the app to give up waiting and show its message.
  await page.clock.runFor(31_000)
  await page.getByRole('button', { name: 'הבנתי' }).click()
  await page.getByRole('button', { name: 'יציאה מהאימון' }).click()
  await notice(page, 'האימון שמור במכשיר ויישלח כשיהיה חיבור')
  await expect(page.getByText('אימון פעיל')).toBeHidden()
  await page.getByRole('button', { name: '▶ החל אימון' }).nth(1).click()
  await fill(page, 0, '10', '10')

  // Finished workouts wait in a list under a key of their own, apart from the active one, so the
  // next workout can't overwrite them.
  const key = `ql_finished_workouts_${uri}`
  // Moves the waiting workout to yesterday, from 18:00 to 18:47. These 47 minutes must appear in
  // the notice and the notes, whatever the time of sending.
  const yesterday = { startTime: at(-1, '18:00').getTime(), endedAt: at(-1, '18:47').getTime() }
  // The function runs in the page and sees no variables of the test, so the key and the times are
  // handed over as an argument.
  await page.evaluate(
    ([key, times]) => {
      const [workout] = JSON.parse(localStorage.getItem(key)!)
      localStorage.setItem(key, JSON.stringify([{ ...workout, ...times }]))
    },
    [key, yesterday] as const,
  )
  const restarted = await secondTab(page)
  mend()
  await page.close()
  await notice(restarted, 'האימון שחיכה לחיבור נשלח ✓')
  await expect(restarted.getByText('סט אחד מולא · לא נשלח עדיין')).toBeVisible()
  await expect
    .poll(
      () => sql`
    select data ->> 'duration_min' as minutes, data -> 'prs' -> 0 ->> 'orm' as record
    from coach_notifications where client_email = ${uri} order by id desc limit 1`,
    )
    .toEqual([{ minutes: '47', record: '175' }])
  // Compares the log's day with the day on which the workout started in Israel's time zone. A log
  // dated by the moment of sending would give false here.
  const [log] = await sql`
    select notes, log_date = (started_at at time zone 'Asia/Jerusalem')::date as of_its_day, day_name
    from workout_logs where client_email = ${uri} order by id desc limit 1`
  expect(log).toEqual({
    notes: expect.stringContaining('47 דקות'),
    of_its_day: true,
    day_name: 'יום א׳ — חזה ויד אחורית',
  })
  // Once nothing waits any more, the key itself is gone, not just its list emptied.
  expect(await restarted.evaluate((key) => localStorage.getItem(key), key)).toBeNull()
})

test('a set ticked while the workout is being saved is in its log, and two tabs notify the coach once', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  await openPlan(page)
  await start(page)
  await fill(page, 0, '20', '5')
  const other = await secondTab(page)
  await other.getByRole('button', { name: 'המשך ▶' }).click()
  // Keeps the first tab's save under way until mend(), so that the next tick and the second tab's
  // finish both fall into it.
  const mend = await hang(page, 'rest/v1/transaction')
  await finish(page)
  await expect(page.getByRole('button', { name: 'שומר...' })).toBeVisible()
  await fill(page, 1, '22.5', '6')
  await expect(field(other, 1, 0)).toHaveValue('22.5') // each tab hears of the other's ticks a moment later
  await finish(other)
  mend()
  await expect(report(page)).toBeVisible()
  await expect(rows(other)).toHaveCount(0)
  const [log] =
    await sql`select exercises from workout_logs where client_email = ${uri} order by id desc limit 1`
  // The set of 22.5 was ticked after the save had begun, and still belongs to the log.
  expect(log!.exercises[0].sets.map(({ weight }: { weight: string }) => weight)).toEqual(['20', '22.5'])
  // Both tabs come to rest before the count, because a second notice that arrives late would
  // otherwise be missed.
  for (const tab of [page, other]) await settled(tab)
  // In Postgres, the ? operator asks whether the JSON has this key.
  const told = await sql`
    select id from coach_notifications
    where client_email = ${uri} and data ? 'duration_min' and created_at > now() - interval '1 minute'`
  expect(told).toHaveLength(1)
})

test('on a phone, the lowest visible tick takes the tap', async ({ pageOf }) => {
  const page = await pageOf('trainee')
  const phone = await page.context().newCDPSession(page)
  await phone.send('Emulation.setTouchEmulationEnabled', { enabled: true })
  await openPlan(page)
  await start(page)
  const lowest = rows(page).nth(8).getByRole('button', { name: /בוצע/ })
  await lowest.click({ trial: true }) // wait, because a window that has just opened ignores presses
  await lowest.evaluate((tick) => {
    const list = tick.closest('.exercises')!
    // Scrolls until the button's lower edge meets that of the list. With edges at 900 and 700, for
    // example, the list moves on by 200.
    list.scrollTop += tick.getBoundingClientRect().bottom - list.getBoundingClientRect().bottom
  })
  const { x, y } = (await lowest.boundingBox())!
  // A click at bare coordinates neither scrolls nor checks what lies there, so anything that
  // covers the button would take it. A locator's click would hide that.
  await page.mouse.click(x + 20, y + 20)
  await expect(lowest).toHaveAttribute('aria-pressed', 'true')
})

test('on a phone that shows pages at 200 %, the workout fits on the screen, and a message has room for words', async ({
  pageOf,
}) => {
  const page = await pageOf('trainee')
  // A screen 390 by 844 pixels large has half as many in each direction at 200 %.
  await page.setViewportSize({ width: 195, height: 422 })
  await page.goto('/dashboard/')
  await page.locator('#chat-button').click()
  const message = page.getByRole('dialog').getByRole('textbox')
  await expect.poll(async () => (await message.boundingBox())?.width).toBeGreaterThan(100)

  await openPlan(page)
  await start(page)
  await tick(page, 0)
  // Ticking a set starts the rest, whose skip button takes up room too. A ratio of 1 demands that
  // both buttons are visible as a whole.
  for (const name of ['דלג', '✓ סיים ושלח'])
    await expect(page.getByRole('button', { name })).toBeInViewport({ ratio: 1 })
  await field(page, 1, 0).focus()
  await page.setViewportSize({ width: 195, height: 170 }) // as above a phone's keyboard
  // The field had the focus before the window shrank, and must still be in full view.
  await expect(field(page, 1, 0)).toBeInViewport({ ratio: 1 })
})

test('with twelve exercises, typing and ticking change one row, and keep the focus, caret and scroll position', async ({
  pageOf,
  sql,
}) => {
  // Twelve exercises with three sets make 36 rows, enough to scroll. The fifth is linked to the
  // sixth.
  const exercises = Array.from({ length: 12 }, (_, i) => ({
    name: `תרגיל מספר ${i + 1}`,
    sets: [repsSet(8, 12), repsSet(8, 12), repsSet(8, 12)],
    linked_next: i === 4,
  }))
  await sql`update training_plans set plan = ${sql.json(plan(exercises) as never)} where client_email = ${uri}`
  const page = await pageOf('trainee')
  await openPlan(page)
  await start(page)
  const row = rows(page).nth(19)
  // Wait, because a window that has just opened ignores presses. Playwright would scroll around for a free spot.
  await row.getByRole('button', { name: /בוצע/ }).click({ trial: true })
  await row.evaluate((element) => element.scrollIntoView({ block: 'center' }))
  await field(page, 19, 0).fill('1234')
  // Starts to watch only after the first text is filled in, so that it records just the later
  // typing and ticking.
  await page.evaluate(() => {
    const touched = new Set<string>()
    Object.assign(globalThis, { touched })
    const all = [...document.querySelectorAll('.exercise .set:not([aria-hidden])')]
    const watch = new MutationObserver((changes) => {
      for (const { target } of changes) {
        // A change of text is reported on the text node, which has no closest(), so its parent is
        // asked instead.
        const row = (target instanceof Element ? target : target.parentElement)!.closest('.set')
        // A row that was replaced by a new element isn't in the list and counts as -1, which fails
        // the test as well.
        if (row) touched.add(String(all.indexOf(row)))
      }
    })
    const everything = { subtree: true, childList: true, attributes: true, characterData: true }
    watch.observe(document.querySelector('.exercises')!, everything)
  })
  const place = () => page.locator('.exercises').evaluate((list) => list.scrollTop)
  const before = await place()
  // Without this, a list that hasn't scrolled at all would pass the later comparison with 0 = 0.
  expect(before).toBeGreaterThan(1000)

  await page.keyboard.press('ArrowRight')
  // Puts the caret between 12 and 34. Typing ".5" there gives 12.534 with the caret at 4; a field
  // that is rewritten as a whole would typically throw the caret to the end.
  await page.evaluate(() => (document.activeElement as HTMLInputElement).setSelectionRange(2, 2))
  await page.keyboard.type('.5')
  await expect(field(page, 19, 0)).toHaveValue('12.534')
  const caret = () => page.evaluate(() => (document.activeElement as HTMLInputElement).selectionStart)
  expect(await caret()).toBe(4)
  await page.clock.install()
  await tick(page, 19)
  await expect(row).toHaveClass(/done/)
  await page.clock.runFor(1000) // the set is stored, and the rest begins
  expect(await place()).toBe(before)
  // The Set is spread into an array to be handed from the page to the test. Row 19 must be the
  // only one touched.
  expect(await page.evaluate(() => [...(globalThis as never as { touched: Set<string> }).touched])).toEqual([
    '19',
  ])
})
