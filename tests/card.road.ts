/** A coach works on a trainee's card. */
import { expect, type Page, test } from '@playwright/test'
import postgres, { type Sql } from 'postgres'
import { connect } from '../backend/client/client.ts'
import { openAs } from './sign-in.ts'
import { startTown, type Town } from './town.ts'

const uri = 'uri@example.test'
const dana = 'dana@example.test'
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
test.beforeEach(({ page }) => openAs(page, town, 'senior', '/coach/'))

const row = async (email: string) => (await sql`select * from clients where email = ${email}`)[0]!
const openTrainee = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const notice = (page: Page, text: string) => expect(page.locator('.toasts')).toContainText(text)
const save = (page: Page) => page.getByRole('button', { name: 'שמור פרטים' }).click()

test('a save writes what was changed, and keeps what changed elsewhere meanwhile', async ({ page }) => {
  await openTrainee(page, 'אורי כהן')
  await sql`update clients set current_weight = 79.5, coaching_end = '2099-01-31' where email = ${uri}`

  await page.getByLabel('שם', { exact: true }).fill('אורי כהן-לוי')
  await page.getByLabel('מחיר לחודש (₪)').fill('0')
  await save(page)
  await notice(page, 'פרטים נשמרו ✓')
  await expect(page.getByRole('heading', { level: 1, name: 'אורי כהן-לוי' })).toBeVisible()
  expect(await row(uri)).toMatchObject({
    name: 'אורי כהן-לוי',
    subscription_price: '0.00',
    current_weight: '79.5',
  })
  await expect(page.getByLabel('סיום מנוי (אוטומטי)')).toHaveValue('2099-01-31')
})

test('a free password opens the app for the trainee, and is stored nowhere to be read', async ({ page }) => {
  await openTrainee(page, 'איתן שרון')
  const { email, phone } = (await sql`select email, phone from clients where name = 'איתן שרון'`)[0]!
  const field = page.getByLabel('טלפון (סיסמה)')
  await field.fill('gym-2024!')
  await save(page)
  await notice(page, 'לא מספר טלפון')
  await page.getByRole('button', { name: '🔑 הגדר סיסמה' }).click()
  await notice(page, '✓ סיסמה הוגדרה')
  await expect(field).toHaveValue(phone)
  expect((await row(email)).phone).toBe(phone)
  const { url, settings } = town
  const entered = await connect({ url, key: settings.publishableKey }).auth.signIn(email, 'gym-2024!')
  expect(entered.error).toBeNull()
})

test('a peak week appears with its goal, its days are kept, and no click loses what is typed', async ({
  page,
}) => {
  await openTrainee(page, 'איתן שרון')
  await page.getByLabel('מצב נוכחי / מטרה').selectOption('🏆 פייק וויק')
  await page.getByLabel('תחילת פייק וויק').fill('2027-03-01')
  await page.getByRole('tab', { name: 'יום 3' }).click()
  await page.getByLabel('מים (ליטר)').fill('4,5')
  await page.getByRole('tab', { name: 'יום 1' }).click()
  await page.locator('#peak-week').getByRole('button', { name: '💾 שמור תוכנית' }).click()
  await notice(page, '✓ תוכנית פייק וויק נשמרה')
  await save(page)
  await notice(page, 'פרטים נשמרו ✓')
  await page.reload()
  await page.getByRole('tab', { name: 'יום 3' }).click()
  await expect(page.getByLabel('מים (ליטר)')).toHaveValue('4.5')
  await expect(page.getByText('יום רביעי, 3 במרץ 2027')).toBeVisible()

  await page.getByLabel('תפריט יומי מדויק').fill('07:00 — 6 חלבונים')
  await openTrainee(page, 'דנה לוי')
  await page.getByRole('button', { name: 'הישאר' }).click()
  await expect(page.getByLabel('תפריט יומי מדויק')).toHaveValue('07:00 — 6 חלבונים')
})

test('of two quick clicks the last one counts, and a late answer of the first changes nothing', async ({
  page,
}) => {
  await page.route('**/rest/v1/training_plans/select', async (route) => {
    if (route.request().postData()?.includes(uri)) await new Promise((done) => setTimeout(done, 600))
    await route.continue()
  })
  await openTrainee(page, 'דנה לוי')
  await page.evaluate(() => {
    const click = (name: string) =>
      [...document.querySelectorAll('button')]
        .find(({ textContent }) => textContent?.trim().startsWith(name))!
        .click()
    click('אורי כהן')
    click('דנה לוי')
  })
  const heading = page.getByRole('heading', { level: 1, name: 'דנה לוי' })
  await expect(heading).toBeVisible()
  await page.waitForTimeout(800)
  await expect(heading).toBeVisible()
  await page.getByLabel('משקל נוכחי (ק״ג)').fill('61,5')
  await save(page)
  await notice(page, 'פרטים נשמרו ✓')
  expect((await row(dana)).current_weight).toBe('61.5')
})

test("a late answer of one contact card does not show in another's", async ({ page }) => {
  let answer = () => {}
  await page.route('**/rest/v1/clients/update', async (route) => {
    await new Promise<void>((done) => {
      answer = done
    })
    await route.continue()
  })
  const contact = page.getByRole('dialog', { name: 'כרטיס קשר' })
  await openTrainee(page, 'דנה לוי')
  await page.getByRole('button', { name: '👤 כרטיס קשר' }).click()
  await contact.getByLabel('דרך הגעה').selectOption('📸 פנייה באינסטגרם')
  await contact.getByRole('button', { name: 'סגור' }).click()
  await openTrainee(page, 'איתן שרון')
  await page.getByRole('button', { name: '👤 כרטיס קשר' }).click()
  answer()
  await notice(page, '✓ דרך הגעה נשמרה')
  await expect(contact.getByRole('heading', { name: 'איתן שרון' })).toBeVisible()
  expect((await row(dana)).acq_source).toBe('instagram')
})

test('a refused save says why, claims nothing, and what was typed is not lost by a click', async ({
  page,
}) => {
  await openTrainee(page, 'דנה לוי')
  await sql`update clients set coach_email = 'amit@example.test' where email = ${dana}`
  await page.getByLabel('שם', { exact: true }).fill('דנה')
  await save(page)
  await notice(page, 'שגיאה בשמירה: אין הרשאה למתאמן הזה')

  await openTrainee(page, 'איתן שרון')
  await expect(page.getByText('יש עריכה שטרם נשמרה. לצאת מכרטיס המתאמן?')).toBeVisible()
  await page.getByRole('button', { name: 'הישאר' }).click()
  await expect(page.getByLabel('שם', { exact: true })).toHaveValue('דנה')
  await sql`update clients set coach_email = 'roni@example.test' where email = ${dana}`
})

test('a new address takes everything along, and a deletion leaves no half', async ({ page }) => {
  await sql`insert into training_plans ${sql({ client_email: dana, plan: sql.json([]) })} on conflict do nothing`
  await openTrainee(page, 'דנה לוי')
  await page.getByLabel('מייל', { exact: true }).fill('Dana.Levi@example.test ')
  await page.getByLabel('חלבון (g)').fill('120')
  await save(page)
  await notice(page, 'פרטים נשמרו ✓')
  const moved = 'dana.levi@example.test'
  expect(await row(moved)).toMatchObject({ target_protein: '120' })
  await expect(page.getByLabel('מייל', { exact: true })).toHaveValue(moved)
  const plans = () => sql`select from training_plans where client_email = ${moved}`
  expect(await plans()).toHaveLength(1)

  await page.getByRole('button', { name: '👤 כרטיס קשר' }).click()
  await page.getByRole('button', { name: '🗑 מחק לקוח' }).click()
  await page.getByRole('button', { name: 'מחק', exact: true }).click()
  await page.getByRole('button', { name: 'מחק לצמיתות' }).click()
  await notice(page, 'דנה לוי נמחק בהצלחה')
  await expect(page.getByText('← בחר לקוח מהרשימה')).toBeVisible()
  expect(await plans()).toHaveLength(0)
})
