/** The trainee's app, and every screen that its start can lead to. */
import type { Page } from '@playwright/test'
import { connect } from '../backend/client/client.ts'
import { currentDay } from '../domain/calendar.ts'
import { stayOpenOvernight } from './moments.ts'
import { expect, hang, notice, retry, settled, test } from './road.ts'

const home = (page: Page) => page.locator('#home-launcher')
/**
 * Its text tells the state of the coaching: days left, frozen, ended, or waiting for the coach's
 * approval. A number of days in it shows that the trainee's data has arrived.
 */
const renewCard = (page: Page) => page.locator('#hl-renew')
/** Simulates the return to the app, because a browser controlled by tests is never hidden. */
const comeBack = (page: Page) => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))

/** Makes the server refuse queries on a table. */
const refuse = (page: Page, table: string, status: number, code: string) =>
  page.route(`**/rest/v1/${table}/select`, (route) =>
    route.fulfill({ status, json: { code, message: 'canceling statement' } }),
  )

test('a trainee finds their plan, and Back leads home, as both houses do', async ({ pageOf }) => {
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  await expect(renewCard(page)).toContainText(/\d+ ימים/)
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  await page.getByText('יום א׳ — חזה ויד אחורית').click()
  await expect(page.getByRole('listitem').filter({ hasText: 'לחיצת חזה' }).first()).toContainText('ק"ג')
  await page.goBack()
  await expect(home(page)).toBeVisible()
  // The second name is contained in the first, so the match has to be exact. Waiting until the
  // home screen is hidden keeps the last check from passing on a screen that was never left.
  for (const house of ['דף הבית', 'בית']) {
    await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
    await expect(home(page)).toBeHidden()
    await page.getByRole('button', { name: house, exact: true }).click()
    await expect(home(page)).toBeVisible()
  }
})

test('the days left are the same on both cards, and every button of the home screen leads somewhere', async ({
  pageOf,
}) => {
  test.slow()
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  const days = /(\d+) ימים/.exec(await renewCard(page).innerText())![1]!
  // The locator is resolved anew after each load, so an index still finds its button. The names
  // are read once, and tell in an error message which button failed.
  const ways = home(page).locator('nav button, footer button')
  const names = await ways.allInnerTexts()
  // `allInnerTexts` doesn't wait, and an empty list would let the loop pass without a single
  // click.
  expect(names.length).toBeGreaterThan(6)
  for (const [index, name] of names.entries()) {
    await ways.nth(index).click()
    const arrived = page.locator('#detail-view section, dialog[open]').first()
    await expect(arrived, name).toBeVisible()
    if (await page.locator('#timer-card').isVisible())
      await expect(page.getByLabel(`${days} ימים נותרו`)).toBeVisible()
    await page.goto('/dashboard/')
  }
})

test('the buttons below a debt keep their place while it loads, even if nothing else is above them', async ({
  pageOf,
  sql,
}) => {
  await sql`update clients set client_type = 'studio' where email = 'adi@example.test'`
  const page = await pageOf('tired')
  await page.goto('/dashboard/')
  await expect(page.locator('#hl-debt')).toBeVisible()
  // The app stores the room of its cards for the next start. Reloading before this entry exists
  // would test a start that knows nothing of the debt.
  await expect.poll(() => page.evaluate(() => localStorage.getItem('zv_home_cards_room'))).toBeTruthy()
  const top = async () => (await home(page).locator('.shortcuts').boundingBox())!.y
  const before = await top()
  const mend = await hang(page, 'rpc/own_debts')
  await page.reload()
  await expect(home(page).locator('.shortcuts')).toBeVisible()
  expect(await top()).toBe(before)

  // The debt is deleted while the request still hangs, so the answer brings none and the buttons
  // move up, to a smaller `y`. The next start must then reserve the smaller room, again before any
  // answer.
  await sql`delete from client_debt_transactions where client_email = 'adi@example.test'`
  mend()
  await expect.poll(top).toBeLessThan(before)
  const without = await top()
  await hang(page, 'rpc/own_debts')
  await page.reload()
  await expect(home(page).locator('.shortcuts')).toBeVisible()
  expect(await top()).toBe(without)
})

test('a card that fails does not affect the others', async ({ pageOf }) => {
  const page = await pageOf('trainee')
  const failures: Error[] = []
  page.on('console', (said) => said.type() === 'error' && failures.push(new Error(said.text())))
  page.on('pageerror', (failure) => failures.push(failure))
  // A successful answer whose only row is null, so code that reads a field of the row throws
  // instead of meeting a refused request.
  for (const table of ['progress_entries', 'peak_week_plans', 'daily_cardio'])
    await page.route(`**/rest/v1/${table}/select`, (route) => route.fulfill({ json: [null] }))
  await page.goto('/dashboard/')
  await expect(renewCard(page)).toContainText(/\d+ ימים/)
  // At least one failure must have been seen. Without it, the broken rows would have harmed no
  // card, and the test would say nothing about the others.
  await expect.poll(() => failures).not.toEqual([])
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  await expect(page.getByText('יום א׳ — חזה ויד אחורית')).toBeVisible()
})

test('a trainee with a thousand logs causes no more requests than one with a few', async ({
  pageOf,
  sql,
}) => {
  const questions = async () => {
    let count = 0
    const page = await pageOf('trainee')
    page.on('request', (request) => {
      if (request.url().includes('/rest/v1/')) count++
    })
    // The clock has to be replaced before the page loads, so that the page's timers run on it. Two
    // seconds can then pass at once instead of being waited for.
    await page.clock.install()
    await page.goto('/dashboard/')
    await expect(page.locator('#home-launcher')).toBeVisible()
    await settled(page)
    await page.clock.runFor(2000) // some data is loaded only once the page has time for it
    await settled(page)
    return count
  }
  // The result of the first visit is dropped, so requests that occur just once don't raise the
  // number compared with.
  await questions()
  const before = await questions()
  expect(before).toBeGreaterThan(5)
  // Copies one log a thousand times, on the 1st to the 1000th day before it, so no two copies
  // share a date.
  await sql`insert into workout_logs (client_email, log_date, exercises, total_volume)
    select client_email, log_date - n, exercises, total_volume
    from (select * from workout_logs where client_email = 'uri@example.test' limit 1) one, generate_series(1, 1000) n`
  expect(await questions()).toBeLessThanOrEqual(before)
})

test('a coach who also trains can switch to their panel and back', async ({ pageOf }) => {
  const page = await pageOf('coach-trainee')
  await page.goto('/dashboard/')
  await page.getByRole('link', { name: 'מצב מאמן' }).click()
  await page.waitForURL('/coach/')
  await page.getByText('מצב מאמן').click()
  await page.waitForURL('/dashboard/')
  await expect(home(page)).toBeVisible()
})

test('data that failed to load is named as missing, and loads by itself once the connection is back', async ({
  pageOf,
}) => {
  const page = await pageOf('trainee')
  for (const table of ['active_plans', 'nutrition_plans', 'workout_logs', 'client_packages', 'coaches'])
    await refuse(page, table, 500, '57014')
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  await expect(page.getByText('התוכנית לא נטענה')).toBeVisible()
  // Removing the refusals tells the page nothing, and its connection was never cut. The event that
  // a browser fires on reconnecting is therefore sent by hand, and there is no reload.
  await page.unrouteAll()
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect(page.getByText('יום א׳ — חזה ויד אחורית')).toBeVisible()
})

test('a hanging request delays neither the start nor other screens, and is answered later', async ({
  pageOf,
}) => {
  const page = await pageOf('trainee')
  await page.clock.install()
  // A handler that does nothing leaves the request unanswered. It applies once, so a repeated
  // request for the trainee's row gets through.
  await page.route('**/rest/v1/clients/select', () => {}, { times: 1 })
  const mend = await hang(page, 'active_plans/select')
  await page.goto('/dashboard/')
  await expect(home(page)).toBeVisible()
  await expect(page.locator('#hl-steps')).not.toContainText('—')
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  // Lets 31 seconds of the replaced clock pass, by which time the app must have given up on the
  // plan and said so.
  await page.clock.runFor(31_000)
  await expect(page.getByText('התוכנית לא נטענה')).toBeVisible()
  mend()
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect(page.getByText('יום א׳ — חזה ויד אחורית')).toBeVisible()
})

test('a row that failed to load is never taken for a missing one', async ({ pageOf }) => {
  const page = await pageOf('trainee')
  // A refused query must lead to an alert with its code. Taken for an empty result, it would bring
  // up the screen for a trainee who waits for a coach.
  await refuse(page, 'clients', 500, '57014')
  await page.goto('/dashboard/')
  await expect(page.getByRole('alert')).toContainText('לא הצלחנו לטעון את הנתונים שלך כרגע.')
  await expect(page.getByRole('alert')).toContainText('57014 · השרת לא ענה')
  await retry(page, () => page.unrouteAll())
  await expect(home(page)).toBeVisible()

  await refuse(page, 'clients', 401, 'PGRST301')
  await page.reload()
  await page.getByRole('button', { name: 'התחבר מחדש' }).click()
  await page.waitForURL('/login/')
})

test('returning to the app shows what the coach has just saved, and does not disturb a workout', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  await page.getByRole('button', { name: '▶ החל אימון' }).first().click()
  await page
    .getByRole('textbox', { name: /^ק"ג, סט 1/ })
    .first()
    .fill('61')
  // The new plan has no exercises, so a form rendered again from it would lose the field with the
  // 61 that was typed.
  const active = [{ day: 'יום חדש', muscles: [], exercises: [] }]
  await sql`update training_plans set plan = ${sql.json({ active, archive: [] })} where client_email = 'uri@example.test'`
  // The app counts the days left in UTC, and so does the database.
  await sql`update clients set coaching_end = current_date + 300 where email = 'uri@example.test'`
  await comeBack(page)
  // The new day is merely expected in the document, since the running workout may cover it.
  await expect(page.getByText('יום חדש')).toBeAttached()
  await expect(page.getByRole('textbox', { name: /^ק"ג, סט 1/ }).first()).toHaveValue('61')
  await page.getByRole('button', { name: 'יציאה מהאימון' }).click()
  await page.locator('dialog.ask').getByRole('button', { name: 'יציאה' }).click()
  await expect(page.locator('#timer-card')).toContainText('300')
})

test('a trainee who waits for a coach is let in on returning to the app', async ({ pageOf, sql }) => {
  // Renaming the row leaves the account without a trainee row, as if no coach had added them yet.
  // Restoring the address later plays the coach's part.
  await sql`update clients set email = 'later@example.test' where email = 'uri@example.test'`
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  await expect(page.getByText('ממתין לאישור מאמן')).toBeVisible()
  await sql`update clients set email = 'uri@example.test' where email = 'later@example.test'`
  await comeBack(page)
  await expect(home(page)).toBeVisible()
})

test('a studio member who returns to the classes finds the coach to whom the owner has moved her', async ({
  pageOf,
  sql,
}) => {
  const ronit = 'ronit@example.test'
  await sql`update clients set studio_owner_email = 'galit@example.test', client_type = 'both' where email = ${ronit}`
  const page = await pageOf('branded')
  await page.goto('/dashboard/?go=studio')
  const card = page.locator('#studio-section')
  await expect(card).toContainText('נשארו')
  await settled(page)
  await sql`update clients set coach_email = 'roni@example.test' where email = ${ronit}`
  // The wait starts before the event that causes the reload, because a `load` that fired earlier
  // would be missed.
  const restarted = page.waitForEvent('load')
  await comeBack(page)
  await restarted
  await expect(home(page)).toBeVisible()

  // She may also stay in the app, and only open the classes.
  await sql`update clients set coach_email = 'galit@example.test' where email = ${ronit}`
  // No return to the app is simulated this time: opening the classes has to be enough to notice
  // the changed coach and load the page again.
  const again = page.waitForEvent('load')
  await home(page).getByRole('button', { name: 'שיעורי הסטודיו' }).click()
  await again
})

test('a coach whom another coach asks agrees only after signing in by a mailed link, or declines', async ({
  pageOf,
  sql,
}) => {
  const sagi = 'sagi@example.test'
  const page = await pageOf('coach-trainee')
  await page.goto('/dashboard/')
  await expect(home(page)).toBeVisible()
  await sql`update clients set coach_email = 'galit@example.test', is_asked = true, agreed_at = null where email = ${sagi}`
  // With a lender on the sessions, saying yes isn't enough: the app has to offer a sign-in link by
  // mail first.
  await sql`update identity.sessions set lender = 'platform'
    where account_id = (select id from identity.accounts where email = ${sagi})`
  await comeBack(page)
  await page.getByRole('button', { name: 'כן', exact: true }).click()
  await expect(page.getByRole('button', { name: 'שלח קישור כניסה' })).toBeVisible()
  // Nothing was agreed, so the question is there again after the reload. Declining deletes the
  // trainee row, and a select without columns is enough to count what is left.
  await page.reload()
  await page.getByRole('button', { name: 'לא', exact: true }).click()
  await expect(page.getByText('ממתין לאישור מאמן')).toBeVisible()
  expect(await sql`select from clients where email = ${sagi}`).toHaveLength(0)
})

test('a coach without a trainee row is told to wait for a coach, and has a link to their panel until the owner removes them', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('senior')
  await page.goto('/dashboard/')
  await expect(page.getByText('ממתין לאישור מאמן — צור קשר עם המאמן שלך')).toBeVisible()
  await page.getByRole('link', { name: 'מצב מאמן' }).click()
  await page.waitForURL('/coach/')
  // The coach is removed while the panel is open, so a reload has to lead back to the app with the
  // reason. The general request to wait for a coach must not appear beside it.
  await sql`delete from coaches where email = 'roni@example.test'`
  await page.reload()
  await page.waitForURL('/dashboard/')
  await expect(page.getByText('מנהל המערכת הסיר את חשבון המאמן שלך.')).toBeVisible()
  await expect(page.getByText('ממתין לאישור מאמן')).toBeHidden()
})

test('a trainee whom a coach asked to be a deputy gets a link to the panel', async ({ pageOf, sql }) => {
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  await expect(home(page)).toBeVisible()
  await sql`insert into coach_deputies (senior_email, deputy_email, agreed_at)
    values ('galit@example.test', 'uri@example.test', null)`
  await comeBack(page)
  await expect(page.getByText('הוזמנת להיות סגן של גלית אדלר')).toBeVisible()
  await page.getByRole('link', { name: 'לפאנל המאמן' }).click()
  await page.waitForURL('/coach/')
})

test('a visitor who is not signed in is sent to the sign-in page', async ({ page }) => {
  await page.goto('/dashboard/')
  await page.waitForURL('/login/')
})

test('ending a freeze keeps a renewal that was made since the trainee opened the app', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('frozen')
  await page.goto('/dashboard/')
  await expect(renewCard(page)).toContainText('הליווי שלך מוקפא')
  const maya = sql`email = 'maya@example.test'`
  // Extends the coaching by 90 days behind the open page, which still holds the old end. The end
  // is returned as text, so the driver makes no `Date` of it and the later query can cast it back.
  const [before] = await sql`update clients set coaching_end = coaching_end + 90 where ${maya}
    returning coaching_end::text as end, frozen_until - ${currentDay()}::date as unused`

  await renewCard(page).getByRole('button', { name: '☀️ הפשר ליווי' }).click()
  await page.getByRole('button', { name: 'הפשר', exact: true }).click()
  await notice(page, 'הליווי הופשר ☀️ — הספירה ממשיכה')
  await expect(renewCard(page)).toContainText('נותרו לסיום הליווי')
  // Ending a freeze takes its unused days off the end. With 10 of them left, the end must lie 10
  // days before the renewed one; an end computed from the page's old copy would make it 100.
  const [after] = await sql`select frozen_until, ${before!.end}::date - coaching_end as taken,
    freeze_blocked_until - ${currentDay()}::date as blocked from clients where ${maya}`
  expect(after).toEqual({ frozen_until: null, taken: before!.unused, blocked: 30 })
  await expect
    .poll(
      () =>
        sql`select content, is_automatic from messages where client_email = 'maya@example.test' order by id desc limit 1`,
    )
    .toEqual([{ content: '☀️ הפשרתי את הליווי — חזרתי לפעילות מלאה 💪', is_automatic: true }])
})

test('after the trainee’s last day the plan is locked, for touch and for the keyboard', async ({
  pageOf,
}) => {
  const page = await pageOf('ended')
  await page.goto('/dashboard/')
  await expect(renewCard(page)).toContainText('הליווי הסתיים')
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  await expect(page.getByText('תוכנית נעולה')).toBeVisible()
  // The plan has to be in the document under the cover first. Otherwise the twenty presses of Tab
  // would find nothing there to focus, and prove nothing.
  await expect(page.locator('#plan-training-section button').first()).toBeAttached()
  for (let key = 0; key < 20; key++) {
    await page.keyboard.press('Tab')
    const isUnderCover = () => !!document.activeElement?.closest('#plan-training-section')
    expect(await page.evaluate(isUnderCover)).toBe(false)
  }
  await page.getByRole('button', { name: 'תזונה' }).click()
  await notice(page, '🔒 התוכן נעול')
  await page.getByRole('button', { name: 'אימונים' }).click()
  await expect(page.locator('#timer-card')).toContainText('הליווי הסתיים')
})

test('a trainee whose coach waits for approval is told so', async ({ pageOf }) => {
  const page = await pageOf('coach-pending')
  await page.goto('/dashboard/')
  await expect(renewCard(page)).toContainText('הליווי מוקפא עד להודעה חדשה')
  await expect(renewCard(page)).toContainText('חשבון המאמן ממתין לאישור')
})

test('a page left open overnight shows the plan that was changed in the evening', async ({ pageOf, sql }) => {
  const page = await pageOf('trainee')
  await page.clock.install()
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  await expect(page.getByText('יום א׳ — חזה ויד אחורית')).toBeVisible()
  const days = [{ day: 'יום חדש', muscles: [], exercises: [] }]
  await sql`update training_plans set plan = ${sql.json({ active: days, archive: [] })}
    where client_email = 'uri@example.test'`
  // The test doesn't load the page again itself, so the new day has to appear through what the
  // page does overnight.
  await stayOpenOvernight(page)
  await expect(page.getByText('יום חדש')).toBeVisible()
})

test('a trainee whose address is corrected by the coach goes on under the new one, with the data on their device', async ({
  pageOf,
  town,
}) => {
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  // The key contains the trainee's address, so this half-done workout would be out of reach after
  // the change unless the app moves it to the new key.
  await page.evaluate(() => localStorage.setItem('ql_active_workout_uri@example.test', 'half'))
  // The coach acts through a client of the server with their own sign-in, rather than through SQL,
  // so the renaming runs as it would for a coach.
  const coach = connect({ url: town.url, key: town.settings.publishableKey })
  const { email, password } = town.account('senior')
  await coach.auth.signIn(email, password)
  const names = { p_old: 'uri@example.test', p_new: 'uri.cohen@example.test' }
  expect((await coach.rpc('rename_client_email', names)).error).toBeNull()

  await page.reload()
  await expect(page.getByText('uri.cohen@example.test')).toBeVisible()
  await expect(renewCard(page)).toContainText(/\d+ ימים/)
  expect(await page.evaluate(() => localStorage.getItem('ql_active_workout_uri.cohen@example.test'))).toBe(
    'half',
  )
})

test('signing out ends the notices on this device, and keeps those on another one', async ({
  pageOf,
  sql,
}) => {
  // In the first round the registered device is the one being signed out, and its row must go. In
  // the second it is another one, and the row must stay.
  for (const registered of ['this device', 'another one']) {
    await sql`insert into push_tokens (user_email, onesignal_player_id) values ('uri@example.test', ${registered})`
    const page = await pageOf('trainee')
    await page.goto('/dashboard/')
    await page.evaluate(() => localStorage.setItem('zv_push_device', 'this device'))
    await page.getByRole('button', { name: 'יציאה' }).click()
    await page.waitForURL('/login/')
    // Deleting with `returning` reads what is left and clears the rows for the next round at once.
    const left =
      await sql`delete from push_tokens where user_email = 'uri@example.test' returning onesignal_player_id as id`
    expect(left.map(({ id }) => id)).toEqual(registered === 'this device' ? [] : [registered])
  }
})

test('at most 120 KB of script load before the home screen', async ({ pageOf }) => {
  const page = await pageOf('trainee')
  // Runs before the page's own scripts. The observer marks the moment at which the home screen
  // enters the document, then stops, so there is just one mark.
  await page.addInitScript(() => {
    const watch = new MutationObserver(() => {
      if (!document.getElementById('home-launcher')) return
      performance.mark('home')
      watch.disconnect()
    })
    watch.observe(document, { childList: true, subtree: true })
  })
  await page.goto('/dashboard/')
  await expect(home(page)).toBeVisible()
  // Counts scripts whose last byte came before the mark, by the size of their bodies while still
  // compressed, without headers.
  const bytes = await page.evaluate(() => {
    const isThere = performance.getEntriesByName('home')[0]!.startTime
    return (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name, responseEnd }) => name.endsWith('.js') && responseEnd < isThere)
      .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0)
  })
  // The lower bound catches a measurement that found no scripts. The upper one is 122,880 bytes.
  expect(bytes).toBeGreaterThan(10_000)
  expect(bytes).toBeLessThan(120 * 1024)
})
