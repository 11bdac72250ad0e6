/** A trainee logs food during the day, on a connection that comes and goes. */
import type { Page } from '@playwright/test'
import { standIns } from '../backend/outside/stand-ins.ts'
import { addDays, currentDay } from '../domain/calendar.ts'
import { at, stayOpenOvernight } from './moments.ts'
import { expect, hang, loseAnswer, notice, retry, test } from './road.ts'

/**
 * Takes the trainee's food pages through lost connections, wrong dates, midnight and late answers,
 * and compares the page with the rows in `food_logs`. Tests of the menu share one path: `openMenu`
 * loads the page, `chooseLunch` picks an option, and `eat` is the button that logs it. Trouble is
 * set up through routes, the browser's clock or `setOffline` before the step it should hit, and
 * lifted when the page should recover. Where a write may lag behind the page, the rows are polled.
 */
const uri = 'uri@example.test'
const tile = (page: Page, name: string) => page.locator('.meals .door').filter({ hasText: name })
const meal = (page: Page) => page.getByRole('dialog', { name: 'צהריים' })
/**
 * Present only while the lunch dialog is open. Tests press it themselves, so that they can cut the
 * connection between choosing a meal and logging it.
 */
const eat = (page: Page) => meal(page).getByRole('button', { name: '✓ אכלתי את זה' })

async function openMenu(page: Page): Promise<void> {
  // A full page load, so that nothing held in the page's memory survives: what shows afterwards
  // comes from the server or from storage on the device.
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'תפריט' }).click()
  await page.getByRole('button', { name: /תפריט מוצע/ }).click()
}
async function openValues(page: Page): Promise<void> {
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'תפריט' }).click()
  await page.getByRole('button', { name: /הערכים שלי/ }).click()
}

/** Opens lunch and selects its option. One more press logs it. */
async function chooseLunch(page: Page): Promise<void> {
  await tile(page, 'צהריים').click()
  await meal(page)
    .getByRole('button', { name: /אופציה 1/ })
    .click()
}

/** Leaves the app as if it had started without a connection: no answer tells it that the device's date is wrong. */
const hideServerTime = (page: Page) =>
  page.route(/\/(auth|rest)\//, async (route) => {
    const response = await route.fetch()
    // Playwright gives header names in lower case, so this key fits however the server spells it.
    // The other headers, the status and the body pass unchanged.
    const { 'server-time': _, ...headers } = response.headers()
    await route.fulfill({ response, headers })
  })

test('the menu works without the food list, and a meal eaten offline is stored later, on the day it was eaten', async ({
  pageOf,
  sql,
}) => {
  // The limit of one hour keeps older example rows out. Grouping by day would show a meal split
  // over two days as two results.
  const lunch = () => sql`select log_date::text as day, count(*)::int as rows from food_logs
    where client_email = ${uri} and meal_type = 'plan__צהריים' and created_at > now() - interval '1 hour' group by 1`
  const page = await pageOf('trainee')
  // Installed before the page loads, so that the app's dates and timers follow this clock from the
  // start.
  await page.clock.install()
  // The function that ends the delay is not kept, because the food list stays away for the whole
  // test.
  await hang(page, 'food_items')
  await openMenu(page)
  await chooseLunch(page)
  // The Swedish locale writes dates as "YYYY-MM-DD", as `log_date::text` does. The day is read
  // before the night passes, since the meal has to be stored under it.
  const day = await page.evaluate(() => new Date().toLocaleDateString('sv'))
  await page.context().setOffline(true)
  await eat(page).click()
  await expect(tile(page, 'צהריים')).toContainText('לא נשמר')
  expect([...(await lunch())]).toEqual([])

  await stayOpenOvernight(page)
  await page.context().setOffline(false)
  // With the event sent from here, the new attempt does not depend on the browser announcing the
  // connection.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  // The lunch option has four foods, and each becomes a row.
  await expect.poll(lunch).toEqual([{ day, rows: 4 }])
})

test('a meal marked offline on a device that is days ahead moves to the real day, and can be marked on the later one', async ({
  pageOf,
  sql,
}) => {
  // Leaves the log empty, so that the list of days holds nothing but this test's meals.
  await sql`delete from food_logs where client_email = ${uri}`
  const days = () =>
    sql`select distinct log_date::text as day from food_logs where client_email = ${uri} order by 1`
  const page = await pageOf('trainee')
  const ahead = addDays(currentDay(), 3)
  // 86,400,000 ms are one day, so the device is three days ahead, on the day that `ahead` names.
  await page.clock.install({ time: Date.now() + 3 * 86_400_000 })
  await hideServerTime(page)
  await openMenu(page)
  await chooseLunch(page)
  // Playwright tries the newest route first, so this one takes over from `hideServerTime`, and the
  // meal cannot be sent.
  await page.route(/\/(auth|rest)\//, (route) => route.abort())
  await eat(page).click()
  await expect(tile(page, 'צהריים')).toContainText('לא נשמר')
  // Removes both routes. Answers now carry the server's time again, from which the app can learn
  // that its date is wrong before it stores the meal.
  await page.unrouteAll()
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect.poll(days).toEqual([{ day: currentDay() }])

  const later = await pageOf('trainee')
  await later.clock.install({ time: Date.now() + 3 * 86_400_000 })
  await hideServerTime(later) // so that it takes the later day for today
  await openMenu(later)
  await chooseLunch(later)
  await eat(later).click()
  // The second device logs on the later day, and the meal already moved to the real day must
  // neither block that nor disappear.
  await expect.poll(days).toEqual([{ day: currentDay() }, { day: ahead }])
})

test('the targets are those of the chosen kind of day, also beside the trainee’s own values', async ({
  pageOf,
}) => {
  const page = await pageOf('trainee')
  await openMenu(page)
  const kinds = page.locator('.day-kinds')
  for (const [kind, calories] of [
    ['יום אימון', '3,200'],
    ['יום מנוחה', '2,900'],
  ]) {
    await kinds.getByRole('button', { name: kind }).click()
    await expect(kinds.locator('[aria-pressed="true"]')).toContainText(calories!)
    await expect(page.locator('.eaten')).toContainText(`/ ${calories}`)
  }
  await page.getByRole('tab', { name: 'הערכים שלי' }).click()
  // The loop ended on the rest day, so its 2,900 must carry over to the other tab.
  await expect(page.locator('.eaten')).toContainText('/ 2,900')
})

test('in the week before a competition, the day’s amounts are the only targets beside the menu', async ({
  pageOf,
  sql,
}) => {
  // Gives the plan targets that must not show. Path indexes start at 0, so `{1,day_type}` is the
  // second entry of the plan.
  await sql`update nutrition_plans set day_targets = '{"rest": 2400, "training": 2900}',
    plan = jsonb_set(plan, '{1,day_type}', '"training"') where client_email = 'hila@example.test'`
  const page = await pageOf('peak-week')
  await openMenu(page)
  await expect(page.locator('.eaten')).toContainText('1,865')
  await expect(page.locator('.day-kinds')).toContainText('יום מנוחה')
  // Comes after the check for visible text, because a missing number proves nothing while the page
  // is still empty.
  await expect(page.locator('.day-kinds')).not.toContainText(/2,400|2,900/)
})

test('a meal whose answer got lost is stored once, even if the page was closed', async ({ pageOf, sql }) => {
  const page = await pageOf('trainee')
  await openMenu(page)
  await chooseLunch(page)
  // The insert is sent, but its answer does not reach the page, which therefore shows the meal as
  // not saved.
  const mend = await loseAnswer(page, 'food_logs/insert')
  await eat(page).click()
  await expect(tile(page, 'צהריים')).toContainText('לא נשמר')
  mend()
  await openMenu(page)
  await expect(tile(page, 'צהריים')).toContainText('✓ נאכל')
  const rows = () => sql`select from food_logs where client_email = ${uri} and meal_type = 'plan__צהריים'
    and log_date = ${currentDay()}`
  // The meal is still waiting on the device when the page is opened again. Stored a second time,
  // it would make 8 rows instead of 4.
  expect(await rows()).toHaveLength(4)

  await tile(page, 'צהריים').click()
  await meal(page).getByRole('button', { name: 'בטל סימון' }).click()
  await expect(tile(page, 'צהריים')).toContainText('בחר וסמן')
  // The tile can change before the rows are deleted, hence the polling.
  await expect.poll(rows).toHaveLength(0)
})

test('a meal marked on two devices is stored once', async ({ pageOf, sql }) => {
  const phones = [await pageOf('trainee'), await pageOf('trainee')]
  // Both pages choose lunch before either logs it, so the second one has loaded a log without the
  // meal.
  for (const page of phones) {
    await openMenu(page)
    await chooseLunch(page)
  }
  for (const page of phones) {
    await eat(page).click()
    await notice(page, 'צהריים נאכלה')
  }
  const rows = sql`select from food_logs where client_email = ${uri} and meal_type = 'plan__צהריים'
    and log_date = ${currentDay()}`
  expect(await rows).toHaveLength(4)
})

test('an eaten meal that the menu no longer has can be restored after it was unmarked', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  await openMenu(page)
  await chooseLunch(page)
  await eat(page).click()
  await notice(page, 'צהריים נאכלה')
  // Sorting by `entry` gives both readings the same order, and having it among the columns shows
  // that the restored rows keep their entries.
  const logged = () => sql`select food_name, calories::float, entry from food_logs
    where client_email = ${uri} and meal_type = 'plan__צהריים' and log_date = ${currentDay()} order by entry`
  const before = await logged()
  // Keeps the meals with another name, so lunch is gone from the menu while its rows stay in the
  // log.
  await sql`update nutrition_plans set plan = jsonb_path_query_array(plan, '$[*] ? (@.meal != "צהריים")')
    where client_email = ${uri}`
  await openMenu(page)
  await tile(page, 'צהריים').click()
  await meal(page).getByRole('button', { name: 'בטל סימון' }).click()
  await expect(tile(page, 'צהריים')).toHaveCount(0)
  // The menu can no longer supply this meal, so it has to be restored from what was logged.
  await page.getByRole('button', { name: 'החזר', exact: true }).click()
  await expect(tile(page, 'צהריים')).toContainText('✓ נאכל')
  await expect.poll(logged).toEqual(before)
})

test('meals can be marked only once today’s log has loaded', async ({ pageOf }) => {
  const page = await pageOf('trainee')
  // Only reading the log fails, in the form of a statement that the database cancelled. Inserts
  // would pass, so the disabled button is what prevents logging here.
  await page.route('**/rest/v1/food_logs/select', (route) =>
    route.fulfill({ status: 500, json: { code: '57014', message: 'canceling statement' } }),
  )
  await openMenu(page)
  await chooseLunch(page)
  // Without the log, the page cannot tell whether lunch has been eaten already.
  await expect(eat(page)).toBeDisabled()
  await retry(meal(page), () => page.unrouteAll())
  await eat(page).click()
  await notice(page, 'צהריים נאכלה')
})

test('a food typed before the foods have loaded is offered first, stays when the meal changes, and is logged there', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  const mend = await hang(page, 'food_items')
  await openValues(page)
  const [name, grams] = [page.getByPlaceholder('חפש מאכל...'), page.getByPlaceholder('גרם', { exact: true })]
  await name.fill('בננה')
  await grams.fill('100')
  // Pressed while the food list is still held back, so there is nothing yet to match the name
  // with. The typed text must survive until the list arrives.
  await grams.press('Enter')
  mend()
  await page.getByRole('option', { name: /^בננה/ }).first().click()
  await expect(grams).toBeFocused()
  // A decimal comma is accepted and shown as a point: '120,5' becomes '120.5', also after the
  // change of meal.
  await grams.fill('120,5')
  await page.getByRole('radio', { name: 'ערב' }).click()
  await expect(name).toHaveValue('בננה')
  await expect(grams).toHaveValue('120.5')
  await grams.press('Enter')
  await expect(page.getByText('פירוט תזונתי · ערב')).toBeVisible()
  await expect(name).toHaveValue('')
  // The form is empty and ready for the next food without a click.
  await expect(name).toBeFocused()
  // Takes the newest row, in case the example data has this food too. Comparing the calories with
  // 100 avoids tying the test to the exact value in the food list.
  const logged = sql`select meal_type, grams::float, calories > 100 as has_calories from food_logs
    where client_email = ${uri} and food_name = 'בננה' order by id desc limit 1`
  expect([...(await logged)]).toEqual([{ meal_type: 'ערב', grams: 120.5, has_calories: true }])
})

test('a page left open overnight starts a new day, with the menu that was changed in the evening', async ({
  pageOf,
  sql,
}) => {
  // The card must start from zero for the two portions of 150 to make 300.
  await sql`delete from food_logs where client_email = ${uri} and meal_type = 'מים'`
  const page = await pageOf('trainee')
  await page.clock.install()
  await openMenu(page)
  const bar = page.getByRole('navigation', { name: 'ניווט' })
  await bar.getByRole('button', { name: 'מדידות' }).click()
  const card = page.locator('#water-card')
  await card.getByRole('button', { name: 'כוס' }).dblclick() // each press adds a portion
  await expect(card).toContainText('300 מ"ל')
  const water = () => sql`select grams::int from food_logs where client_email = ${uri} and meal_type = 'מים'
    and log_date = ${currentDay()}`
  // Two rows of 150, not one of 300: neither press may replace the other.
  await expect.poll(water).toEqual([{ grams: 150 }, { grams: 150 }])

  const item = { food: 'פיתה', quantity: '80 גרם', calories: 220, protein: 7, carbs: 44, fat: 1 }
  // Changes the menu behind the open page, which is not reloaded before the new meal is expected.
  await sql`update nutrition_plans set plan = ${sql.json([{ meal: 'ארוחה חדשה', items: [item] }])}
    where client_email = ${uri}`
  await stayOpenOvernight(page)
  await expect(card).toContainText('0 מ"ל')
  await bar.getByRole('button', { name: 'תזונה' }).click()
  await expect(tile(page, 'ארוחה חדשה')).toContainText('בחר וסמן')
  // `currentDay()` runs in the test, whose clock did not move overnight. Starting a new day on the
  // page must leave the rows of the old one in place.
  expect(await water()).toHaveLength(2)
})

test('a food typed around midnight belongs to the day on which it was added, and a focused field keeps no old day', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  await page.clock.install({ time: at(-1, '23:59') }) // the app logs nothing on days to come
  await openValues(page)
  const today = () => page.evaluate(() => new Date().toLocaleDateString('he-IL'))
  const evening = await today()
  // From 23:59:00 this leads to about 23:59:50, just before the food is typed. The 20 seconds
  // further down then lead to about 00:00:10, with the entry still unfinished.
  await page.clock.runFor(50_000)
  await page.getByPlaceholder('חפש מאכל...').fill('פומלה')
  await page.keyboard.press('Enter')
  await page.keyboard.type('100')
  await page.clock.runFor(20_000)
  // The half-typed entry keeps the old date on screen. Adding it moves the page to the new day and
  // to that day's breakfast.
  await expect(page.getByText(`📅 ${evening}`)).toBeVisible()
  await page.keyboard.press('Enter')
  await expect(page.getByText(`📅 ${await today()}`)).toBeVisible()
  await expect(page.getByText('פירוט תזונתי · בוקר')).toBeVisible()
  const logged = () => sql`select log_date::text as day from food_logs where client_email = ${uri}
    and food_name = 'פומלה'`
  const morning = await page.evaluate(() => new Date().toLocaleDateString('sv'))
  await expect.poll(logged).toEqual([{ day: morning }])

  // An empty field that merely has the focus must not hold the day back as the half-typed entry
  // did.
  await page.getByPlaceholder('חפש מאכל...').focus()
  await stayOpenOvernight(page)
  await expect(page.getByText(`📅 ${await today()}`)).toBeVisible()
})

test('the AI suggests a meal within the remaining calories from a short request, and estimates a meal from its photo', async ({
  pageOf,
  sql,
  town,
}) => {
  await sql`update nutrition_plans set avoid = '{חלב (אלרגיה)}' where client_email = 'uri@example.test'`
  const page = await pageOf('trainee')
  await openValues(page)
  await page.getByRole('button', { name: /תמליץ לי על ארוחה/ }).click()
  const chat = page.getByRole('dialog', { name: /עוזר תזונה/ })
  await expect(chat).toContainText('הנה מה שנשאר לך להיום')
  // The wait starts before the message is sent, so that the request cannot be missed.
  const asked = page.waitForRequest('**/functions/v1/ai')
  await chat.getByPlaceholder('שאל את עוזר התזונה...').fill('בשרית')
  await page.keyboard.press('Enter')
  expect((await asked).postDataBuffer()!.length).toBeLessThan(40 * 1024)
  await expect(chat).toContainText('📊 סה"כ ארוחה')

  // Draws a picture of 4000 × 3000 pixels in the browser, as large as a camera's, so no image file
  // is needed. The bytes return as a plain array, and `Buffer.from` turns them into a file for the
  // chooser.
  const large = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(4000, 3000)
    canvas.getContext('2d')!.fillRect(0, 0, 4000, 3000)
    const bytes = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer())
    return [...bytes]
  })
  const chooser = page.waitForEvent('filechooser')
  await chat.getByRole('button', { name: /צלם ארוחה/ }).click()
  await (await chooser).setFiles({ name: 'plate.png', mimeType: 'image/png', buffer: Buffer.from(large) })
  await expect(chat).toContainText('🍽️ מה זיהיתי')
  const systems = standIns(town.backend.settings).ai.sent.map(({ body }) => body.system)
  // Exactly two requests are expected, one for the suggestion and one for the photo, and both must
  // name the food that the trainee avoids. A third request would fail the comparison.
  expect(systems).toEqual([1, 2].map(() => expect.stringContaining('המתאמן לא אוכל: חלב (אלרגיה)')))
})
