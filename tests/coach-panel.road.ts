/** A coach opens the panel and sees how all trainees are doing. People who may not work in it are told why. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import {
  expect,
  hang,
  list,
  notice,
  openTrainee,
  retry,
  screens,
  signedIn,
  test,
  trainee,
  unfold,
  workOf,
} from './road.ts'

/**
 * The senior coach in these tests, and the one to whom addTrainee gives a trainee unless told
 * otherwise.
 */
const roni = 'roni@example.test'

/**
 * Matches any part of the row's text, so the name must not occur in another trainee's row.
 */
const row = (page: Page, name: string) => list(page).getByRole('listitem').filter({ hasText: name })
const banner = (page: Page) => page.getByText('מצב צפייה בלבד — מאמן רגיל אינו יכול לערוך')

/**
 * Writes straight to the database, so the tests call it before they open the panel. The end date
 * is far off, to keep the coaching period from running out.
 */
const addTrainee = (sql: Sql, email: string, name: string, coach_email = roni) =>
  sql`insert into clients ${sql({ email, name, coach_email, coaching_start: '2026-01-01', coaching_end: '2099-01-01' })}`

test('a senior coach sees which trainee needs attention, and opens their card', async ({ panelOf, sql }) => {
  await addTrainee(sql, 'zohar@example.test', 'זוהר תמיר')
  // A charge without any payment leaves all 640 open. The same sum must appear in the trainee's
  // row and in the alarm.
  await sql`insert into client_debt_transactions ${sql({ client_email: 'zohar@example.test', coach_email: roni, type: 'charge', amount: 640 })}`
  // This one hasn't paid for the package, but has paid as much into the account.
  const ahead = { client_email: 'neta@example.test', coach_email: roni }
  await addTrainee(sql, ahead.client_email, 'נטע אורן')
  await sql`insert into client_packages ${sql({ ...ahead, amount_total: 700, end_date: '2099-01-01' })}`
  await sql`insert into client_debt_transactions ${sql({ ...ahead, type: 'payment', amount: 700 })}`
  const panel = await panelOf('senior')

  await expect(row(panel, 'זוהר תמיר')).toContainText('₪640')
  const attention = panel.getByRole('region', { name: 'דורשים תשומת לב' })
  await expect(attention.getByRole('listitem')).toHaveCount(12) // an alarm, ten others, and the button for the rest
  await attention.getByRole('button', { name: /^עוד \d/ }).click()
  // Checked only after the list is unfolded, since before that she could merely be among the
  // hidden rest. Her package of 700 and her payment of 700 leave nothing to pay.
  await expect(attention).not.toContainText('נטע אורן')
  await attention.getByRole('button', { name: 'זוהר תמיר חוב פתוח — 640 ₪' }).click()
  await expect(panel.getByRole('heading', { name: 'זוהר תמיר' }).first()).toBeVisible()
  await expect(trainee(panel, 'זוהר תמיר')).toHaveAttribute('aria-current', 'true')
  await expect(attention).toBeHidden()

  // A reload returns to where the coach was: here to the open card, and further down to the home
  // page.
  await panel.reload()
  await expect(panel.getByRole('heading', { name: 'זוהר תמיר' }).first()).toBeVisible()

  await panel.getByRole('button', { name: 'בית' }).click()
  await expect(attention).toBeVisible()
  await panel.reload()
  await expect(attention).toBeVisible()
})

test('the search finds a trainee while the coach types, and the list counts a trainee’s unread messages', async ({
  panelOf,
  sql,
}) => {
  await addTrainee(sql, 'alma@example.test', 'עלמה נוי')
  const panel = await panelOf('senior')
  // Capitals and an at sign show that the search ignores case and looks at the email address too,
  // not just at the name.
  await panel.getByRole('searchbox', { name: 'חיפוש מתאמן' }).fill('ALMA@')
  await expect(list(panel).getByRole('listitem')).toHaveCount(1)

  const write = () =>
    sql`insert into messages ${sql({ coach_email: roni, client_email: 'alma@example.test', sender_email: 'alma@example.test', content: 'היי' })}`
  const unread = row(panel, 'עלמה נוי').getByLabel(/שלא נקרא/)
  // Each attempt writes another message, because one that arrives before the panel listens for
  // news could go unnoticed. The number of unread messages therefore varies, and the label is
  // matched without it.
  await expect(async () => {
    await write()
    await expect(unread).toBeVisible({ timeout: 500 })
  }).toPass()
  await trainee(panel, 'עלמה נוי').click()
  // The messages have to come into view before the unread count is expected to disappear.
  await panel.locator('#chat .body').scrollIntoViewIfNeeded()
  await expect(unread).toBeHidden()

  await panel.getByRole('searchbox', { name: 'חיפוש מתאמן' }).fill('אין כזה')
  await expect(list(panel).getByText('לא נמצאו מתאמנים')).toBeVisible()
})

test('a list of five hundred trainees is built and searched with little work', async ({ pageOf, sql }) => {
  await sql`insert into clients (email, name, coach_email, coaching_start, coaching_end, last_seen)
    select 'many' || n || '@example.test', 'מתאמן ' || n, 'galit@example.test', '2026-01-01', '2099-01-01', now()
    from generate_series(1, 500) n`
  // A single debt is enough. Its sum on the page shows later that the debts have arrived, so that
  // their loading isn't measured as part of the typing.
  const debt = {
    client_email: 'many1@example.test',
    coach_email: 'galit@example.test',
    type: 'charge',
    amount: 640,
  }
  await sql`insert into client_debt_transactions ${sql(debt)}`
  const panel = await pageOf('studio-owner')
  const { run, ratioOf } = await workOf(panel)
  // Waits inside the page, looking every 50 milliseconds. The condition is source text that is
  // evaluated there. If it never becomes true, only a time limit from outside ends the wait.
  const until = (condition: string) =>
    run(`new Promise((done) => {
      const look = () => (${condition} ? done() : setTimeout(look, 50))
      look()
    })`)
  const listed = await ratioOf(async () => {
    // Returns as soon as the new document begins to arrive, so the next line waits in that
    // document and not in the old one.
    await panel.goto('/coach/', { waitUntil: 'commit' })
    await until(`document.querySelectorAll('.trainee').length >= 500`)
  })
  // The limit is about three times the usual value, which leaves room for slow machines but not
  // for work that grows much faster than the list.
  expect(listed).toBeLessThan(30) // about 9

  await until(`document.body.textContent.includes('₪640')`) // packages and debts have loaded
  // Returns a function, so that nothing runs until the measurement calls it. It sets the text,
  // fires the event itself, and waits past the next frame so that drawing is included. The text is
  // put between single quotes and must not contain one.
  const type = (text: string) => () =>
    run(`(async () => {
      const input = document.querySelector('input[type=search]')
      input.value = '${text}'
      input.dispatchEvent(new Event('input'))
      await new Promise((frame) => requestAnimationFrame(() => setTimeout(frame)))
    })()`)
  // The search narrows, widens again and ends empty. Of the 500 numbers, fifteen contain 49 (49,
  // 149, 249, 349, 449 and 490 to 499), and only one contains 499.
  const typed = await ratioOf(...['4', '49', '499', '49', '4', ''].map(type))
  expect(typed).toBeLessThan(4) // about 1
  await expect(panel.locator('.trainee:visible').first()).toBeVisible()
})

test('a list that fails to reload keeps its trainees and offers a retry', async ({ panel }) => {
  // The list must be there before its request is made to fail, or there would be nothing to keep.
  await expect(trainee(panel, 'אורי כהן')).toBeVisible()
  await panel.route('**/rest/v1/clients/select', (route) =>
    route.fulfill({ status: 504, json: { message: 'slow' } }),
  )
  await trainee(panel, 'אורי כהן').click()
  await expect(panel.locator('#card')).toBeVisible()
  // Coming back to the home page from a card makes the panel ask for the list again, and this time
  // the request fails.
  await panel.getByRole('button', { name: 'בית' }).click()
  await expect(list(panel).getByText('הרשימה לא נטענה')).toBeVisible()
  await expect(trainee(panel, 'אורי כהן')).toBeVisible()

  await retry(list(panel), () => panel.unroute('**/rest/v1/clients/select'))
  await expect(list(panel).getByText('הרשימה לא נטענה')).toBeHidden()
})

test('without the packages nobody’s health score is shown as good, and a retry brings the scores', async ({
  panel: page,
}) => {
  await page.route('**/rest/v1/client_packages/select', (route) =>
    route.fulfill({ status: 504, json: { message: 'slow' } }),
  )
  await page.reload()
  const yuval = row(page, 'יובל מזרחי')
  // A dash stands for an unknown score. Without the packages the panel can't tell that this
  // trainee is at risk, and must not suggest otherwise.
  await expect(yuval.getByTitle('ציון בריאות: לא ידוע')).toHaveText('—')
  await expect(page.locator('#business')).toContainText('חלק מהנתונים לא נטענו')
  await trainee(page, 'יובל מזרחי').click()
  await expect(page.getByRole('img', { name: 'ציון בריאות: —' })).toBeVisible()

  await retry(page, () => page.unrouteAll())
  // The open card and the row in the list both get the score from the same retry, without a
  // reload.
  await expect(page.getByRole('img', { name: 'ציון בריאות: בסיכון' })).toBeVisible()
  await expect(yuval.getByTitle('ציון בריאות: בסיכון')).toBeVisible()
})

test('a regular coach is told that they can only view, and nothing they try is written', async ({
  panelOf,
  sql,
}) => {
  // This trainee belongs to the regular coach, who thus has a card to open and something to try to
  // change.
  await addTrainee(sql, 'gili@example.test', 'גילי שחר', 'amit@example.test')
  const panel = await panelOf('regular')
  const writes: string[] = []
  // Listens before the reload, so that writes made while the panel starts are caught too. An
  // address with rest/v1/clients/update counts, and one with rest/v1/coaches/update doesn't.
  panel.on('request', (request) => {
    // Two writes are expected: the activity log, and the referral code, which is created when it is first shown.
    const isWrite = /rest\/v1\/(?!coach_activity|coaches\/update)\w+\/(insert|update|upsert|delete)/.test(
      request.url(),
    )
    if (isWrite) writes.push(request.url())
  })
  await panel.reload()
  await expect(banner(panel)).toBeVisible()
  await expect(panel.getByRole('button', { name: '+ הוסף' })).toBeHidden()

  await trainee(panel, 'גילי שחר').click()
  await unfold(panel, 'הקפאת מנוי')
  await panel.getByRole('button', { name: 'הקפא לתקופה' }).click()
  await notice(panel, 'מצב צפייה בלבד — אין הרשאת עריכה')
  // Read after the refusal has appeared, when the click has surely been handled.
  expect(writes).toEqual([])
})

test('a deputy sees only the trainees whom the senior coach has shared', async ({ panelOf, sql }) => {
  // The expected names come from the database, so the test holds for any number of shared
  // trainees, as long as there is at least one.
  const exposed = await sql`select name from clients join client_deputies on client_email = email
    where deputy_email = 'yael@example.test'`
  const panel = await panelOf('deputy')
  await expect(trainee(panel, exposed[0]!.name)).toBeVisible()
  // The equal count proves that no other trainee of the senior coach slips into the list.
  await expect(list(panel).getByRole('listitem')).toHaveCount(exposed.length)
  await expect(banner(panel)).toBeHidden()
  await expect(panel.getByRole('button', { name: '+ הוסף' })).toBeHidden()
})

test('a regular coach who becomes a deputy while the panel is open gets the shared trainees, and no longer only views', async ({
  panelOf,
  sql,
}) => {
  // Takes all trainees away from the regular coach, so whoever appears later can only have come
  // through the appointment.
  await sql`update clients set coach_email = ${roni} where coach_email = 'amit@example.test'`
  const panel = await panelOf('regular')
  await panel.getByRole('button', { name: '→ חזרה' }).click() // without trainees, the panel opens on the timetable
  await expect(banner(panel)).toBeVisible()
  const appointment = { senior_email: roni, deputy_email: 'amit@example.test' }
  // The first row makes the coach a deputy, and the second shares one trainee with them. Both are
  // written while the panel is open.
  await sql`insert into coach_deputies ${sql(appointment)}`
  await sql`insert into client_deputies ${sql({ ...appointment, client_email: 'uri@example.test' })}`
  await expect(async () => {
    // Imitates a return to the tab, which makes the panel look for changes. It is repeated until
    // the trainee shows up.
    await panel.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
    await expect(trainee(panel, 'אורי כהן')).toBeVisible({ timeout: 500 })
  }).toPass()
  await expect(banner(panel)).toBeHidden()
})

test('a hanging request doesn’t block the panel, and missing shared trainees are mentioned and join the list later', async ({
  pageOf,
  sql,
}) => {
  const [exposed] = await sql`select name from clients join client_deputies on client_email = email
    where deputy_email = 'yael@example.test'`
  const panel = await pageOf('deputy')
  // Set before the first visit to the panel, so that even the first request for the team stays
  // unanswered. The page must appear all the same.
  await hang(panel, 'rpc/own_team')
  await panel.goto('/coach/')
  await expect(panel.locator('#business')).toBeVisible()
  await panel.unrouteAll()
  // Now the request fails at once instead of hanging, and the panel can say what is missing.
  await panel.route('**/rpc/own_team', (route) => route.abort())
  await panel.reload()
  await expect(list(panel).getByText('המתאמנים שהונגשו לך לא נטענו')).toBeVisible()
  // Not knowing the team must not turn a deputy into a coach who can only view.
  await expect(banner(panel)).toBeHidden()
  await panel.unrouteAll()
  // The browser's signal that the connection is back is enough to fetch the shared trainees,
  // without a reload.
  await panel.evaluate(() => dispatchEvent(new Event('online')))
  await expect(trainee(panel, exposed!.name)).toBeVisible()
})

test('when another coach signs in on another tab, the panel switches to them', async ({ panel, town }) => {
  await trainee(panel, 'אורי כהן').click()
  const tab = await panel.context().newPage()
  // A plain file from the same site gives access to the shared storage without starting a second
  // panel.
  await tab.goto('/manifest.webmanifest')
  // A browser reports changes in storage to the other tabs and not to the one that made them, so
  // they have to be written from here for the panel to notice.
  await tab.evaluate((kept) => Object.assign(localStorage, kept), await signedIn(town, 'studio-owner'))
  await expect(panel.getByRole('heading', { name: 'גלית אדלר' })).toBeVisible()
  await expect(trainee(panel, 'אורי כהן')).toBeHidden()
})

test('a session ended elsewhere locks the panel, and what was being written is sent after signing in again', async ({
  panel,
  sql,
  town,
}) => {
  await openTrainee(panel, 'אורי כהן')
  await panel.getByRole('navigation', { name: 'ניווט בכרטיס' }).getByRole('button', { name: "צ'אט" }).click()
  const field = panel.locator('.chat-composer textarea')
  await field.fill('נמשיך מחר עם')
  // Ends every session on the server while the text is still in the field. The panel finds out
  // only when it tries to send.
  await sql`delete from identity.sessions`
  await field.press('Enter')
  const cover = panel.getByRole('dialog', { name: 'צריך להיכנס שוב' })
  await cover.getByLabel('סיסמה').fill('לא זאת')
  await panel.keyboard.press('Enter')
  await expect(cover.getByText('הסיסמה שגויה')).toBeVisible()
  for (let i = 0; i < 4; i++) await panel.keyboard.press('Escape') // a browser lets a page refuse this only once
  await cover.getByLabel('סיסמה').fill(town.account('senior').password)
  await panel.keyboard.press('Enter')
  await expect(cover).toBeHidden()
  // The message arrives once, without being typed again, although the first attempt to send it was
  // refused.
  await expect(panel.getByRole('article').filter({ hasText: 'נמשיך מחר עם' })).toHaveCount(1)

  // A tab gets no event for its own change to the storage, so the panel first hears of the new
  // coach from the second tab. It must switch even though its own session entry is gone.
  await panel.evaluate(() => localStorage.removeItem('sb-session'))
  const tab = await panel.context().newPage()
  await tab.goto('/manifest.webmanifest')
  await tab.evaluate((kept) => Object.assign(localStorage, kept), await signedIn(town, 'studio-owner'))
  await expect(panel.getByRole('heading', { name: 'גלית אדלר' })).toBeVisible()
})

test('a coach waiting for approval sees the state of their application, and nothing of the panel', async ({
  panelOf,
}) => {
  const panel = await panelOf('pending')
  await expect(panel.getByRole('heading', { name: 'ממתין לאישור' })).toBeVisible()
  await expect(panel.getByText('שלום נועה שקד! הבקשה שלך התקבלה.')).toBeVisible()
  await expect(panel.getByRole('link', { name: 'שלח הודעה לאישור מהיר' })).toHaveAttribute(
    'href',
    /^https:\/\/\D+\/972\d+$/,
  )
  await expect(list(panel)).toBeHidden()
  await panel.getByRole('button', { name: 'יציאה מהמערכת' }).click()
  await panel.waitForURL('**/login/')
})

test('a failed start says so, and never sends the coach away as a stranger', async ({ panel }) => {
  // Makes the request for the coach fail with a chosen status and code. The message contains tags,
  // to show how the panel treats them.
  const fail = (status: number, code: string) =>
    panel.route('**/rest/v1/coaches/select', (route) =>
      route.fulfill({ status, json: { code, message: '<b>אין תשובה</b>' } }),
    )
  await fail(500, '57014')
  await panel.reload()
  await expect(panel.getByRole('heading', { name: 'הטעינה לא הושלמה' })).toBeVisible()
  // The tags are visible as characters, so the server's message is shown as text and isn't read as
  // markup.
  await expect(panel.getByText('57014 · <b>אין תשובה</b>')).toBeVisible()
  await retry(panel, () => panel.unroute('**/rest/v1/coaches/select'))
  await expect(trainee(panel, 'אורי כהן')).toBeVisible()

  // A rejected sign-in gets another way out than a server error: the coach is offered a new
  // sign-in, and leaves only by pressing the button.
  await fail(401, 'PGRST302')
  await panel.reload()
  await panel.getByRole('button', { name: 'התחבר מחדש' }).click()
  await panel.waitForURL('**/login/')
  // Nothing of the old session may stay in the storage once the login page is reached.
  expect(
    await panel.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('sb-'))),
  ).toEqual([])
})

test.describe('on a phone', () => {
  // Applies to the tests in this group. Playwright allows a tap only where the screen settings
  // include touch.
  test.use(screens.phone)

  test('the list opens with a tap and closes with Back, and the navigation bar can be hidden', async ({
    panel,
  }) => {
    const bar = panel.getByRole('navigation', { name: 'ניווט' })
    await expect(list(panel)).toBeHidden()
    await bar.getByRole('button', { name: 'מתאמנים' }).tap()
    await expect(trainee(panel, 'אורי כהן')).toBeInViewport()
    // Opening the list must add a step to the browser's history, or Back would leave the panel
    // instead of closing the list.
    await panel.goBack()
    await expect(list(panel)).toBeHidden()

    await bar.getByRole('button', { name: 'ניהול' }).tap()
    await expect(
      panel.getByRole('dialog', { name: 'ניהול' }).getByRole('button', { name: 'התנתק' }),
    ).toBeVisible()
    await panel.goBack()

    await panel.getByRole('button', { name: 'הסתר את סרגל הניווט' }).tap()
    await expect(bar).toBeHidden()
    // The choice to hide the bar outlives a reload, which is why the button that shows it again
    // can be found here.
    await panel.reload()
    await panel.getByRole('button', { name: 'הצג את סרגל הניווט' }).tap()
    await expect(bar).toBeVisible()
  })

  test('no page is wider than the smallest screen', async ({ panel, panelOf }) => {
    // Narrows the window to 320 pixels and returns the width of the content. Anything that sticks
    // out makes the result larger than 320, and the page could then be scrolled sideways.
    const width = async (page: Page) => {
      await page.setViewportSize({ width: 320, height: 640 })
      return page.evaluate(() => document.documentElement.scrollWidth)
    }
    const trainingCoach = await panelOf('coach-trainee')
    // The switch for the coach mode has to be on the page before the measurement, or its width
    // would be left out.
    await expect(trainingCoach.getByLabel('מצב מאמן')).toBeVisible()
    expect(await width(trainingCoach)).toBe(320)

    for (const name of ['תומר גולן', 'דנה לוי']) {
      await openTrainee(panel, name)
      await expect(panel.getByText('הצהרת בריאות: בודק')).toBeHidden() // the widest part comes after it
      await expect(panel.getByText('תוכנית אימונים')).toBeVisible()
      expect(await width(panel)).toBe(320)
    }
  })
})
