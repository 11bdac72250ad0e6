/** A coach opens his panel and sees how everyone is doing; whoever may not work in it is told why. */
import { expect, type Page, test } from '@playwright/test'
import postgres, { type Sql } from 'postgres'
import { openAs } from './sign-in.ts'
import { startTown, type Town } from './town.ts'

const roni = 'roni@example.test'
let town: Town
let sql: Sql

test.beforeAll(async () => {
  town = await startTown()
  sql = postgres(town.settings.databaseUrl, { max: 2, onnotice: () => {} })
})
test.afterAll(async () => {
  await sql?.end()
  await town?.stop()
})

const open = (page: Page, role: string) => openAs(page, town, role, '/coach/')
const list = (page: Page) => page.getByRole('complementary', { name: 'המתאמנים שלי' })
const trainee = (page: Page, name: string) => list(page).getByRole('button', { name, exact: true })
const row = (page: Page, name: string) => list(page).getByRole('listitem').filter({ hasText: name })
const banner = (page: Page) => page.getByText('מצב צפייה בלבד — מאמן רגיל אינו יכול לערוך')

async function addTrainee(email: string, name: string | null, coach = roni) {
  await sql`insert into clients ${sql({ email, name, coach_email: coach, coaching_start: '2026-01-01', coaching_end: '2099-01-01' })}`
}

test('a senior coach finds who needs attention, and opens his card', async ({ page }) => {
  await addTrainee('zohar@example.test', 'זוהר תמיר')
  await sql`insert into client_debt_transactions ${sql({ client_email: 'zohar@example.test', coach_email: roni, type: 'charge', amount: 640 })}`
  await open(page, 'senior')

  await expect(row(page, 'זוהר תמיר')).toContainText('₪640')
  const attention = page.getByRole('region', { name: 'דורשים תשומת לב' })
  await attention.getByRole('button', { name: 'זוהר תמיר חוב פתוח — 640 ₪' }).click()
  await expect(page.getByRole('heading', { name: 'זוהר תמיר' }).first()).toBeVisible()
  await expect(trainee(page, 'זוהר תמיר')).toHaveAttribute('aria-current', 'true')
  await expect(attention).toBeHidden()

  await page.reload()
  await expect(page.getByRole('heading', { name: 'זוהר תמיר' }).first()).toBeVisible()

  await page.getByRole('button', { name: 'בית' }).click()
  await expect(attention).toBeVisible()
  await page.reload()
  await expect(attention).toBeVisible()
})

test('the list finds a trainee while one types, and counts the messages that he sends', async ({ page }) => {
  await addTrainee('alma@example.test', 'עלמה נוי')
  await open(page, 'senior')
  await page.getByRole('searchbox', { name: 'חיפוש מתאמן' }).fill('ALMA@')
  await expect(list(page).getByRole('listitem')).toHaveCount(1)

  const write = () =>
    sql`insert into messages ${sql({ coach_email: roni, client_email: 'alma@example.test', sender_email: 'alma@example.test', content: 'היי' })}`
  const unread = row(page, 'עלמה נוי').getByLabel('הודעות שלא נקראו')
  await expect(async () => {
    await write()
    await expect(unread).toBeVisible({ timeout: 500 })
  }).toPass()
  await trainee(page, 'עלמה נוי').click()
  await expect(unread).toBeHidden()

  await page.getByRole('searchbox', { name: 'חיפוש מתאמן' }).fill('אין כזה')
  await expect(list(page).getByText('לא נמצאו מתאמנים')).toBeVisible()
})

test('five hundred trainees are on screen within a second of the answer, and the search keeps up with typing', async ({
  page,
}) => {
  await sql`insert into clients (email, name, coach_email, coaching_start, coaching_end, last_seen)
    select 'many' || n || '@example.test', 'מתאמן ' || n, 'galit@example.test', '2026-01-01', '2099-01-01', now()
    from generate_series(1, 500) n`
  await open(page, 'studio-owner')
  const shown = await page.waitForFunction(
    () => document.querySelectorAll('.trainee').length >= 500 && performance.now(),
  )
  const answered = await page.evaluate(() => {
    const requests = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
    return requests.findLast(({ name }) => name.endsWith('/clients/select'))!.responseEnd
  })
  expect(Number(await shown.jsonValue()) - answered).toBeLessThan(1000)

  await expect(page.locator('#loader')).toBeHidden()
  const letters = await page.getByRole('searchbox').evaluate(async (input: HTMLInputElement) => {
    const times: number[] = []
    for (const text of ['4', '49', '499', '49', '4', '']) {
      const start = performance.now()
      input.value = text
      input.dispatchEvent(new Event('input'))
      await new Promise((frame) => requestAnimationFrame(() => setTimeout(frame)))
      times.push(performance.now() - start)
    }
    return times.sort((a, b) => a - b)
  })
  expect(letters[3]).toBeLessThan(100)
})

test('a list that can not be loaded keeps its trainees and offers another try', async ({ page }) => {
  await open(page, 'senior')
  await expect(trainee(page, 'אורי כהן')).toBeVisible()
  await page.route('**/rest/v1/clients/select', (route) =>
    route.fulfill({ status: 504, json: { message: 'slow' } }),
  )
  await trainee(page, 'אורי כהן').click()
  await page.getByRole('button', { name: 'בית' }).click()
  await expect(list(page).getByText('הרשימה לא נטענה')).toBeVisible()
  await expect(trainee(page, 'אורי כהן')).toBeVisible()

  await page.unroute('**/rest/v1/clients/select')
  await list(page).getByRole('button', { name: 'נסה שוב' }).click()
  await expect(list(page).getByText('הרשימה לא נטענה')).toBeHidden()
})

test('a regular coach sees that he may only look, and nothing he tries is written', async ({ page }) => {
  await addTrainee('gili@example.test', 'גילי שחר', 'amit@example.test')
  const writes: string[] = []
  page.on('request', (request) => {
    const isWrite = /rest\/v1\/(?!coach_activity)\w+\/(insert|update|upsert|delete)/.test(request.url())
    if (isWrite) writes.push(request.url())
  })
  await open(page, 'regular')
  await expect(banner(page)).toBeVisible()
  await expect(page.getByRole('button', { name: '+ הוסף' })).toBeHidden()

  await trainee(page, 'גילי שחר').click()
  await page.getByRole('button', { name: 'הקפא לתקופה' }).click()
  await expect(page.locator('.toasts')).toContainText('מצב צפייה בלבד — אין הרשאת עריכה')
  expect(writes).toEqual([])
})

test('a deputy sees the trainees that his senior exposed, and no others', async ({ page }) => {
  const exposed = await sql`select name from clients join client_deputies on client_email = email
    where deputy_email = 'yael@example.test'`
  await open(page, 'deputy')
  await expect(trainee(page, exposed[0]!.name)).toBeVisible()
  await expect(list(page).getByRole('listitem')).toHaveCount(exposed.length)
  await expect(banner(page)).toBeHidden()
  await expect(page.getByRole('button', { name: '+ הוסף' })).toBeHidden()
})

test('when somebody else signs in on another tab, the panel becomes his', async ({ page, context }) => {
  await open(page, 'senior')
  await trainee(page, 'אורי כהן').click()
  await open(await context.newPage(), 'studio-owner')
  await expect(page.getByRole('heading', { name: 'גלית אדלר' })).toBeVisible()
  await expect(trainee(page, 'אורי כהן')).toBeHidden()
})

test('a coach who awaits approval sees how far he is, and nothing of the panel', async ({ page }) => {
  await open(page, 'pending')
  await expect(page.getByRole('heading', { name: 'ממתין לאישור' })).toBeVisible()
  await expect(page.getByText('שלום נועה שקד! הבקשה שלך התקבלה.')).toBeVisible()
  await expect(page.getByRole('link', { name: 'שלח הודעה לאישור מהיר' })).toHaveAttribute(
    'href',
    /^https:\/\/\D+\/972\d+$/,
  )
  await expect(list(page)).toBeHidden()
  await page.getByRole('button', { name: 'יציאה מהמערכת' }).click()
  await page.waitForURL('**/login/')
})

test('a start that fails says so, and never sends a coach away as a stranger', async ({ page }) => {
  const fail = (status: number, code: string) =>
    page.route('**/rest/v1/coaches/select', (route) =>
      route.fulfill({ status, json: { code, message: '<b>no answer</b>' } }),
    )
  await fail(500, '57014')
  await open(page, 'senior')
  await expect(page.getByRole('heading', { name: 'הטעינה לא הושלמה' })).toBeVisible()
  await expect(page.getByText('57014 · <b>no answer</b>')).toBeVisible()
  await page.unroute('**/rest/v1/coaches/select')
  await page.getByRole('button', { name: 'נסה שוב' }).click()
  await expect(trainee(page, 'אורי כהן')).toBeVisible()

  await fail(401, 'PGRST302')
  await page.reload()
  await page.getByRole('button', { name: 'התחבר מחדש' }).click()
  await page.waitForURL('**/login/')
  expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('sb-')))).toEqual(
    [],
  )
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })

  test('a thumb opens the list, Back closes it, and the bar can be put away', async ({ page }) => {
    await open(page, 'senior')
    const bar = page.getByRole('navigation', { name: 'ניווט' })
    await expect(list(page)).toBeHidden()
    await bar.getByRole('button', { name: 'מתאמנים' }).tap()
    await expect(trainee(page, 'אורי כהן')).toBeInViewport()
    await page.goBack()
    await expect(list(page)).toBeHidden()

    await bar.getByRole('button', { name: 'ניהול' }).tap()
    await expect(
      page.getByRole('dialog', { name: 'ניהול' }).getByRole('button', { name: 'התנתק' }),
    ).toBeVisible()
    await page.goBack()

    await page.getByRole('button', { name: 'הסתר את סרגל הניווט' }).tap()
    await expect(bar).toBeHidden()
    await page.reload()
    await page.getByRole('button', { name: 'הצג את סרגל הניווט' }).tap()
    await expect(bar).toBeVisible()
  })

  test('nothing is wider than the smallest screen', async ({ page }) => {
    await page.setViewportSize({ width: 320, height: 640 })
    const width = () => page.evaluate(() => document.documentElement.scrollWidth)
    await open(page, 'coach-trainee')
    await expect(page.getByLabel('מצב מאמן')).toBeVisible()
    expect(await width()).toBe(320)

    await open(page, 'senior')
    for (const name of ['תומר גולן', 'דנה לוי']) {
      await page.getByRole('navigation', { name: 'ניווט' }).getByRole('button', { name: 'מתאמנים' }).tap()
      await trainee(page, name).tap()
      await expect(page.getByText('הצהרת בריאות:')).toBeHidden() // "being checked": the widest comes after it
      await expect(page.getByText('תוכנית אימונים')).toBeVisible()
      expect(await width()).toBe(320)
    }
  })
})
