/** A trainee's steps, habits and cardio, on pages that stay open and slow connections. */
import type { Page } from '@playwright/test'
import { addDays, currentDay } from '../domain/calendar.ts'
import { stayOpenOvernight } from './moments.ts'
import { expect, hang, notice, retry, secondTab, test, unfold } from './road.ts'

/**
 * The trainee behind `pageOf('peak-week')`, used to read and change her rows directly.
 */
const hila = 'hila@example.test'
const habit = (page: Page, name: string) => page.locator('#habits-card').getByRole('button', { name })

/**
 * Ends when a habit can be pressed, so the tests start from a day whose habits have loaded.
 */
async function openDay(page: Page): Promise<void> {
  await page.goto('/dashboard/')
  await page.locator('#hl-steps').click()
  await unfold(page, 'הרגלים היום')
  await expect(habit(page, 'מים')).toBeEnabled()
}

test('a page left open overnight starts steps, habits and cardio afresh, and leaves yesterday’s alone', async ({
  pageOf,
  sql,
}) => {
  // Kept so that the same values can be written back while the page is open.
  const [hers] = await sql`select goal, cardio_daily_min from clients where email = ${hila}`
  // With these values the page has no cardio card, which is checked below. The card can then
  // appear only through the later change.
  await sql`update clients set goal = 'cut', cardio_daily_min = null where email = ${hila}`
  const page = await pageOf('peak-week')
  // Installed before the page is loaded, so that its code runs on a clock the test can move to the
  // next day.
  await page.clock.install()
  await page.goto('/dashboard/')
  // Weighing is opened before the steps so that it lies behind them in the browser's history. The
  // last lines of the test go back to it.
  await page.locator('#hl-weigh').click()
  await page.locator('#hl-steps').click()
  await unfold(page, 'הרגלים היום')
  await expect(habit(page, 'מים')).toBeEnabled()
  await expect(page.locator('#cardio-card')).toHaveCount(0)
  // Her coach sets both while the app is open.
  await sql`update clients set ${sql(hers!)} where email = ${hila}`
  // Acts as if she returned to the app: the page fetches her details again without a reload, and
  // the cardio card turns up.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await habit(page, 'מים').click()
  await page.getByRole('button', { name: '✎ עדכן ידני' }).click()
  // Typed with a comma, stored as the number 12500.
  await page.getByRole('dialog').getByRole('textbox').fill('12,500')
  await page.getByRole('button', { name: 'אישור' }).click()
  await notice(page, 'צעדים עודכנו ✓ (נספר בליגה)')
  await unfold(page, 'אירובי היום')
  await page.getByRole('button', { name: 'התחל ספירת אירובי' }).click()
  await page.getByRole('button', { name: 'התחל', exact: true }).click()
  await notice(page, 'הספירה החלה')
  await expect(page.locator('#peak-week-client-card')).toContainText('יום 4 מתוך 7')

  // The dialog is opened on one day and confirmed on the next. The press must store nothing for
  // either day: the dialog stays open with an empty field, so that a number meant for yesterday
  // can't become today's.
  await page.getByRole('button', { name: '✎ עדכן ידני' }).click()
  await stayOpenOvernight(page)
  await page.getByRole('button', { name: 'אישור' }).click()
  await expect(page.getByRole('dialog').getByRole('textbox')).toHaveValue('')
  await page.getByRole('button', { name: 'ביטול' }).click()
  await expect(page.locator('#peak-week-client-card')).toContainText('יום 5 מתוך 7')
  await unfold(page, 'צעדים היום')
  await expect(page.locator('#steps-card .num .num')).toHaveText('0')
  await expect(page.locator('#cardio-card')).toContainText('לחץ על השעון כדי להתחיל')
  await expect(habit(page, 'מים')).toHaveAttribute('aria-pressed', 'false')
  // The first tick after midnight. It belongs to the new day, while yesterday's row keeps only the
  // water.
  await habit(page, 'שינה').click()

  // The test's own clock has not moved, so this is the day on which the page was opened. The page
  // is one day ahead.
  const day = currentDay()
  // Takes in both days, so a tick written to the wrong one would show. Dates are read as text to
  // compare them with `currentDay()`.
  const habits = () => sql`select date::text, water, sleep from daily_habits
    where client_email = ${hila} and date >= ${day} order by date`
  await expect.poll(habits).toEqual([
    { date: day, water: true, sleep: false },
    { date: addDays(day, 1), water: false, sleep: true },
  ])
  // A single row proves two things: yesterday's steps kept their value, and the dialog confirmed
  // after midnight added none for the new day.
  expect([
    ...(await sql`select date::text, steps from daily_steps where client_email = ${hila} and date >= ${day}`),
  ]).toEqual([{ date: day, steps: 12_500 }])
  // A forgotten timer stops after four hours.
  expect([
    ...(await sql`select date::text, minutes, running_since from daily_cardio
      where client_email = ${hila} and date >= ${day}`),
  ]).toEqual([{ date: day, minutes: 240, running_since: null }])
  // Going back leads to the overview. The weighing field opened yesterday must not open again.
  await page.goBack()
  await expect(page.locator('#hl-weigh')).toBeVisible()
  await expect(page.getByRole('textbox', { name: 'משקל היום' })).toHaveCount(0)
})

test('four quick ticks on a slow connection are all kept, and a double click counts once', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('peak-week')
  await openDay(page)
  // Set up after the day has loaded, so only the saves are slow. At 700 ms each, the next ticks
  // are made while earlier saves are still on their way.
  await page.route('**/rest/v1/daily_habits/*', async (route) => {
    await new Promise((done) => setTimeout(done, 700))
    await route.continue()
  })
  const names = ['מים', 'תזונה', 'שינה', 'תנועה']
  for (const name of names) await habit(page, name).click()
  // If the second click counted as a press of its own, it could undo the first. The stored mood
  // must be 4.
  await page.getByRole('button', { name: 'טוב', exact: true }).dblclick()
  const pressed = page.locator('#habits-card .habit[aria-pressed="true"]')
  await expect(pressed).toHaveCount(4)
  await expect
    .poll(
      () => sql`select water, nutrition, sleep, activity, mood from daily_habits
        where client_email = ${hila} and date = ${currentDay()}`,
    )
    .toEqual([{ water: true, nutrition: true, sleep: true, activity: true, mood: 4 }])
  // Checked again now that the saves are stored: an answer to an early save knows fewer ticks and
  // must not clear the later ones on the page.
  await expect(pressed).toHaveCount(4)

  // The closed line sums them up.
  const line = page.locator('#habits-card')
  await line.getByRole('button', { name: 'הרגלים היום' }).click()
  await expect(line).toContainText('😃 4/4')
  await line.getByRole('button', { name: 'הרגלים היום' }).click()
  // A tick can still be taken back after all this, which leaves three.
  await habit(page, 'מים').click()
  await expect(pressed).toHaveCount(3)
})

test('a save that is delayed and arrives after a newer one replaces nothing', async ({ pageOf, sql }) => {
  const page = await pageOf('peak-week')
  await openDay(page)
  // Reads habits and height in one row, so each check also shows that a late save changed nothing
  // in the other table. Until the height is edited, any value will do.
  const stored = () => sql`
    select water, sleep, height::int from daily_habits join clients on email = client_email
    where email = ${hila} and date = ${currentDay()}`

  // The page sees the water tick fail and takes it back, so the next save holds sleep alone. When
  // the first request then reaches the server, its water tick must not be added.
  let late = await holdUp(page, '**/rest/v1/daily_habits/*', () => habit(page, 'מים').click())
  await notice(page, 'שגיאה בשמירה')
  await habit(page, 'שינה').click()
  await expect.poll(stored).toEqual([{ water: false, sleep: true, height: expect.anything() }])
  await late()
  // Needs no polling, because `late()` resolves only after the server has answered.
  expect(await stored()).toEqual([{ water: false, sleep: true, height: expect.anything() }])

  await page.getByRole('navigation', { name: 'ניווט' }).getByRole('button', { name: 'בית' }).click()
  await page.locator('#hl-weigh').click()
  const weigh = async (kilograms: number) => {
    await page.getByRole('textbox', { name: 'משקל היום' }).fill(String(kilograms))
    await page.keyboard.press('Enter')
  }
  // 55 is held up, 56 is saved, then 55 arrives. The stored weight must stay 56. It is compared as
  // text because the driver returns decimals as strings.
  late = await holdUp(page, '**/rest/v1/progress_entries/*', () => weigh(55))
  await weigh(56)
  await notice(page, 'נשמר ✓ 56 ק"ג')
  await late()
  const weighed =
    await sql`select weight from progress_entries where client_email = ${hila} and date = ${currentDay()}`
  expect(weighed).toEqual([{ weight: '56.00' }])

  // Read from the database, as the following saves are chosen relative to it. From 165, for
  // example, 166 is held up, 167 and 165 are saved, and then 166 arrives and must be ignored.
  const [{ height: before }] = (await stored()) as unknown as [{ height: number }]
  const open = () => page.getByRole('button', { name: '👤 הפרטים שלי' }).click()
  const save = async (height: number) => {
    await page.getByRole('textbox', { name: 'גובה' }).fill(String(height))
    await page.getByRole('button', { name: 'שמור', exact: true }).click()
  }
  await open()
  late = await holdUp(page, '**/rest/v1/clients/update', () => save(before + 1))
  await expect(page.getByText('לא נשמר: אין חיבור לשרת')).toBeVisible()
  // The last save returns to the value from before the late one, so values alone can't tell which save is newer.
  for (const height of [before + 2, before]) {
    // After the failed save the dialog is still open, so only the second round has to open it.
    if (height === before) await open()
    await save(height)
    await expect(page.getByRole('dialog', { name: 'הפרטים שלי' })).toBeHidden()
  }
  await late()
  expect(await stored()).toEqual([{ water: false, sleep: true, height: before }])
})

test('of two devices, the last press wins: neither the last to arrive, nor the one that had loaded more', async ({
  pageOf,
  sql,
}) => {
  const phone = await pageOf('peak-week')
  await phone.clock.install()
  await phone.goto('/dashboard/')
  // The second device, with the same trainee signed in. It loads before any weight is entered
  // here.
  const desk = await secondTab(phone)
  const weigh = async (page: Page, kilograms: number) => {
    await page.locator('#hl-weigh').click()
    await page.getByRole('textbox', { name: 'משקל היום' }).fill(String(kilograms))
    await page.keyboard.press('Enter')
  }
  // Gives the weight as a number, or undefined if there is no entry for the day.
  const stored = async () => {
    const [row] = await sql`
      select weight::float from progress_entries where client_email = ${hila} and date = ${currentDay()}`
    return row?.weight
  }
  await weigh(phone, 54)
  await notice(phone, 'נשמר ✓ 54 ק"ג')

  // The phone's 55 is pressed first but waits on its way, so it reaches the server after the
  // desk's 56.
  const mend = await hang(phone, 'progress_entries')
  await weigh(phone, 55)
  await phone.clock.fastForward(1000) // presses closer together count as simultaneous
  await weigh(desk, 56)
  await notice(desk, 'נשמר ✓ 56 ק"ג')
  mend()
  // The server turns down the older press, and the phone says so instead of showing 55 as saved.
  await notice(phone, 'שגיאה בשמירה')
  expect(await stored()).toBe(56)
  await phone.getByRole('button', { name: 'ביטול' }).click()
  // After cancelling, the phone shows the desk's value and not its own rejected one.
  await expect(phone.locator('#hl-weigh')).toContainText('56')

  await weigh(phone, 57)
  await notice(phone, 'נשמר ✓ 57 ק"ג')
  // The desk has not loaded the phone's 57 and still wins with 58, since the time of the press
  // decides and not how much a device knew.
  await weigh(desk, 58)
  await notice(desk, 'נשמר ✓ 58 ק"ג')
  expect(await stored()).toBe(58)
})

/** Loses the next matching request. Returns a function that delivers it to the server late. */
async function holdUp(page: Page, path: string, press: () => Promise<void>): Promise<() => Promise<unknown>> {
  // The route is registered while the promise is being created, so it is in place before `press()`
  // runs. It catches one request only, and later saves go through.
  const held = new Promise<() => Promise<unknown>>((done) =>
    page.route(
      path,
      async (route) => {
        const request = route.request()
        // The length is left out because the request is sent anew and gets its own. The other
        // headers are kept, so the server sees the same sender.
        const { 'content-length': _, ...headers } = await request.allHeaders()
        // The page gets a network error at once and can carry on, while the copy waits for the
        // caller. Sent through `page.request`, it doesn't pass the page's routes again.
        await route.abort()
        done(() => page.request.post(request.url(), { headers, data: request.postData()! }))
      },
      { times: 1 },
    ),
  )
  // The press must cause a matching request, otherwise the promise returned next never resolves
  // and the test hangs.
  await press()
  return held
}

test('data that failed to load is not overwritten, and data that failed to save is not shown as saved', async ({
  pageOf,
}) => {
  const page = await pageOf('peak-week')
  // Answers in the server's place, so a failed save really leaves nothing stored.
  const fail = (path: string) =>
    page.route(path, (route) => route.fulfill({ status: 500, json: { code: '57014', message: 'canceled' } }))
  // Must be in place before the day is opened, as that is when the steps are loaded.
  await fail('**/rest/v1/daily_steps/select')
  await openDay(page)
  await expect(page.locator('#steps-card')).toContainText('הצעדים של היום לא נטענו')
  // The failure is lifted as part of the retry. The stored 7,460 then appears, so the failed load
  // had not been taken for zero steps and saved.
  await retry(page.locator('#steps-card'), () => page.unrouteAll())
  await expect(page.locator('#steps-card')).toContainText('7,460')

  // Only saving fails here. The tick must go out again, or the page would show a habit that was
  // never stored.
  await fail('**/rest/v1/daily_habits/upsert')
  await habit(page, 'מים').click()
  await notice(page, 'שגיאה בשמירה')
  await expect(habit(page, 'מים')).toHaveAttribute('aria-pressed', 'false')
})
