/** The small tools on a trainee's card: freeze, notes, injuries, photos. */
import { type BrowserContext, expect, type Page, test } from '@playwright/test'
import postgres, { type Sql } from 'postgres'
import { addDays, todayStr } from '../domain/calendar.ts'
import { openAs } from './sign-in.ts'
import { startTown, type Town } from './town.ts'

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

async function openTrainee(page: Page, name: string, role = 'senior') {
  await openAs(page, town, role, '/coach/')
  await page.getByRole('button', { name, exact: true }).click()
  await expect(page.getByRole('heading', { level: 1, name })).toBeVisible()
}

async function secondTab(context: BrowserContext, name: string) {
  const page = await context.newPage()
  await page.goto(`${town.url}/coach/`)
  await expect(page.getByRole('heading', { level: 1, name })).toBeVisible()
  return page
}

const notice = (page: Page, text: string) => expect(page.locator('.toasts')).toContainText(text)

async function freeze(page: Page, days: string) {
  await page.getByRole('button', { name: '❄️ הקפא לתקופה' }).click()
  await page.getByLabel('ימי הקפאה').fill(days)
  await page.getByRole('button', { name: '❄️ הקפא', exact: true }).click()
}

const periodOf = async (email: string) => {
  const [row] = await sql`
    select frozen_until::text as frozen, coaching_end::text as end from clients where email = ${email}`
  return row as unknown as { frozen: string | null; end: string }
}
const lastMessage = async (email: string) => {
  const [row] = await sql`
    select sender_email, content from messages where client_email = ${email} order by created_at desc, id desc limit 1`
  return row as unknown as { sender_email: string; content: string }
}

test('a freeze moves the end of coaching once, also from two tabs, and ending it moves it back', async ({
  page,
  context,
}) => {
  const noam = 'noam@example.test'
  const { end } = await periodOf(noam)
  await openTrainee(page, 'נועם פרץ')
  const other = await secondTab(context, 'נועם פרץ')

  await freeze(page, '10 ימים')
  await notice(page, 'המנוי הוקפא ל-10 ימים ❄️')
  await freeze(other, '366')
  await expect(other.getByText('הזן מספר ימים בין 1 ל-365')).toBeVisible()
  await other.getByLabel('ימי הקפאה').fill('10')
  await other.keyboard.press('Enter')
  await notice(other, 'המנוי הוקפא ל-10 ימים ❄️')
  expect(await periodOf(noam)).toEqual({ frozen: addDays(todayStr(), 10), end: addDays(end, 10) })
  expect((await lastMessage(noam)).content).toContain('המנוי שלך הוקפא ל-10 ימים')

  await page.getByRole('button', { name: 'בטל הקפאה — הפשר עכשיו' }).click()
  await notice(page, 'המנוי הופשר ☀️')
  await expect(page.getByRole('button', { name: '❄️ הקפא לתקופה' })).toBeVisible()
  expect(await periodOf(noam)).toEqual({ frozen: null, end })
  expect((await lastMessage(noam)).content).toContain('המנוי הופשר')
})

test('a freeze that is refused is told to the coach, and the trainee hears nothing of it', async ({
  page,
  browser,
}) => {
  const zehava = 'zehava@example.test'
  const before = [await periodOf(zehava), await lastMessage(zehava)]
  const deputy = await (await browser.newContext()).newPage()
  await openTrainee(deputy, 'זהבה פרידמן', 'deputy')
  await deputy.getByRole('button', { name: '❄️ הקפא לתקופה' }).click()
  await notice(deputy, 'אין הרשאה למתאמן הזה')
  await expect(deputy.getByRole('dialog')).toHaveCount(0)
  await deputy.context().close()

  await openTrainee(page, 'זהבה פרידמן')
  await sql`update clients set coach_email = 'galit@example.test' where email = ${zehava}`
  await freeze(page, '14')
  await notice(page, 'אין הרשאה למתאמן הזה')
  await expect(page.getByRole('button', { name: '❄️ הקפא לתקופה' })).toBeVisible()
  expect([await periodOf(zehava), await lastMessage(zehava)]).toEqual(before)
  await sql`update clients set coach_email = 'roni@example.test' where email = ${zehava}`
})

test('a note is written, and deleted; what could not be read is not shown as an empty diary', async ({
  page,
}) => {
  await openTrainee(page, 'גיא חדד')
  const diary = page.locator('#notes')
  await expect(diary).toContainText('אין הערות עדיין')
  await diary.getByLabel('סוג').selectOption('📞 שיחה')
  await diary.getByLabel('הערה חדשה').fill('מתחתן ביוני, <b>חיטוב</b> מאפריל')
  await diary.getByLabel('הערה חדשה').press('Enter')
  await notice(page, 'נשמר ביומן ✓')
  await expect(diary).toContainText('יומן הערות פרטי (1)')
  await expect(diary.getByRole('listitem')).toContainText('מתחתן ביוני, <b>חיטוב</b> מאפריל')
  await expect(diary.getByRole('listitem')).toContainText('שיחה ·')

  await page.route('**/rest/v1/client_notes/select', (route) => route.abort())
  await page.reload()
  await expect(diary).toContainText('ההערות לא נטענו')
  await page.unroute('**/rest/v1/client_notes/select')
  await diary.getByRole('button', { name: 'נסה שוב' }).click()
  await diary.getByRole('button', { name: 'מחק הערה' }).click()
  await expect(diary).toContainText('אין הערות עדיין')
  expect(await sql`select from client_notes where client_email = 'guy@example.test'`).toHaveLength(0)
})

test('injuries that were added in two tabs are both kept', async ({ page, context }) => {
  await openTrainee(page, 'עידו שפירא')
  const other = await secondTab(context, 'עידו שפירא')
  for (const [tab, injury] of [
    [page, 'כתף שמאל'],
    [other, 'ברך ימין'],
  ] as const) {
    await tab.locator('#injuries').getByRole('button', { name: '+ הוסף' }).click()
    await tab.getByRole('textbox', { name: 'תיאור הפציעה' }).fill(injury)
    await tab.keyboard.press('Enter')
    await notice(tab, 'פציעה נוספה')
  }
  await expect(other.locator('#injuries')).toContainText('פציעות (2)')
  await page.getByRole('button', { name: 'הסר: כתף שמאל' }).click()
  await notice(page, 'הוסר')
  await expect(page.locator('#injuries')).toContainText('ברך ימין')
  await expect(page.locator('#injuries')).not.toContainText('כתף שמאל')
})

test('a plan kept as a template goes on another trainee, and waits there for a save', async ({ page }) => {
  await openTrainee(page, 'עידו שפירא')
  await page.getByRole('button', { name: '💾 שמור כתבנית' }).click()
  await page.getByRole('textbox', { name: 'שם התבנית' }).fill('כוח לחורף')
  await page.keyboard.press('Enter')
  await notice(page, 'התבנית נשמרה 📚 ✓')

  await page.getByRole('button', { name: 'בן רביבו', exact: true }).click()
  await expect(page.getByRole('heading', { level: 1, name: 'בן רביבו' })).toBeVisible()
  await page.getByRole('button', { name: '📚 תבניות' }).click()
  const template = page.getByRole('listitem').filter({ hasText: 'כוח לחורף' })
  await template.getByRole('button', { name: '↧ החל על המתאמן' }).click()
  await notice(page, 'התבנית הוחלה — בדוק ולחץ שמור ✓')
  await expect(page.locator('#training')).toContainText('יש שינויים שלא נשמרו')
  expect(await sql`select from training_plans where client_email = 'ben@example.test'`).toHaveLength(0)

  await page.getByRole('button', { name: '📚 תבניות' }).click()
  await template.getByRole('button', { name: 'מחק את כוח לחורף' }).click()
  await page.getByRole('button', { name: 'מחק', exact: true }).click()
  await expect(template).toHaveCount(0)
})

test('photos of a body open for the coach, and not for his deputy', async ({ page, browser }) => {
  await openTrainee(page, 'זהבה פרידמן')
  await expect(page.locator('#album')).toContainText('אין תמונות עדיין')
  await page.getByRole('button', { name: 'אורי כהן', exact: true }).click()
  await page.locator('#album').scrollIntoViewIfNeeded()
  const photo = page.locator('#album a').first()
  await expect(photo.locator('img')).toHaveJSProperty('naturalWidth', 450)
  expect((await page.request.get((await photo.getAttribute('href'))!)).headers()['content-type']).toBe(
    'image/webp',
  )

  const deputy = await (await browser.newContext()).newPage()
  await openTrainee(deputy, 'אורי כהן', 'deputy')
  await deputy.locator('#album').scrollIntoViewIfNeeded()
  await expect(deputy.locator('#album')).toContainText('התמונות אינן זמינות')
  await deputy.context().close()
})
