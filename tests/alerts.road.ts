/** What comes up around the list of trainees: a new one, one who may leave, one in pain, one who wants to join. */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, type Page, test } from '@playwright/test'
import postgres, { type Sql } from 'postgres'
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

const notice = (page: Page, text: string) => expect(page.locator('.toasts')).toContainText(text)
const trainee = (page: Page, name: string) =>
  page.getByRole('complementary', { name: 'המתאמנים שלי' }).getByRole('button', { name, exact: true })

test('a new trainee is in the list at once, his friend is thanked, and he can sign in', async ({
  page,
  browser,
}) => {
  await openAs(page, town, 'senior', '/coach/')
  await page.getByRole('button', { name: '+ הוסף' }).click()
  const form = page.getByRole('dialog')
  await form.getByLabel('שם מלא').fill('אלה נבון')
  await form.getByLabel('קוד חבר שהזמין').fill('uri4k7p')

  // Another coach's trainee, whom this one can't see.
  await form.getByLabel('אימייל').fill('dor@example.test')
  await form.getByRole('button', { name: 'הוסף מתאמן' }).click()
  await expect(form).toContainText('המייל הזה כבר רשום במערכת')

  await form.getByLabel('אימייל').fill('Ella.Navon@Example.test')
  await form.getByRole('button', { name: 'הוסף מתאמן' }).click()
  await notice(page, 'אלה נבון נוסף בהצלחה ✓ · הפניה נרשמה 🎁')
  await expect(form).toBeHidden()
  await expect(trainee(page, 'אלה נבון')).toBeVisible()

  const phone = await (await browser.newContext()).newPage()
  await phone.goto(`${town.url}/login/`)
  await phone.getByRole('tab', { name: 'קישור למייל' }).click()
  await phone.getByLabel('כתובת אימייל').fill('ella.navon@example.test')
  await phone.keyboard.press('Enter')
  await expect(phone.getByText('קישור נשלח')).toBeVisible()
  const outbox = join(town.settings.dataDir, 'outbox')
  const mail = (await readdir(outbox)).find((name) => name.includes('ella.navon'))!
  const tab = await phone.context().newPage()
  await tab.goto((await readFile(join(outbox, mail), 'utf8')).match(/href="([^"]+)"/)![1]!)
  await tab.waitForURL(`${town.url}/dashboard/`)
})

test('from the bell to a trainee who may leave: the message reaches him, and his alert is closed', async ({
  page,
}) => {
  await openAs(page, town, 'senior', '/coach/')
  const bell = page.getByRole('button', { name: 'התראות' })
  await expect(bell).toHaveText('9+')
  await bell.click()
  await page.getByRole('button', { name: 'עומר קדוש — סיכון נטישה 100%' }).click()

  const alert = page.getByRole('dialog', { name: 'עומר קדוש בסיכון נטישה' })
  const message = alert.getByLabel('הודעת החזרה מוכנה')
  await message.fill('  ')
  await alert.getByRole('button', { name: 'שלח בצ׳אט' }).click()
  await notice(page, 'אין הודעה לשליחה')
  await message.fill('עומר, 20 דקות ביום שישי?')
  await alert.getByRole('button', { name: 'שלח בצ׳אט' }).click()
  await notice(page, 'ההודעה נשלחה בצ׳אט ✓')
  await expect(alert).toBeHidden()

  const [sent] = await sql`select sender_email, content from messages
    where client_email = 'omer@example.test' order by created_at desc limit 1`
  expect(sent).toEqual({ sender_email: 'roni@example.test', content: 'עומר, 20 דקות ביום שישי?' })

  await page.reload()
  await expect(page.getByRole('button', { name: '🚨 70%' })).toBeVisible()
  await expect(page.getByRole('button', { name: '🚨 100%' })).toHaveCount(0)
  await expect(bell).toHaveText('')
})

test('pain in a journal leads to the card of whoever wrote about it', async ({ page }) => {
  await openAs(page, town, 'senior', '/coach/')
  await page.getByRole('button', { name: 'כאב חד בכתף ימין' }).click()
  await expect(page.getByRole('heading', { level: 1, name: 'דנה לוי' })).toBeVisible()
})

test('a questionnaire goes from payment to work, and from then on no tab gives the money back', async ({
  page,
  context,
}) => {
  await openAs(page, town, 'owner', '/coach/')
  const row = (tab: Page, name = 'שחר אלבז') => tab.getByRole('listitem').filter({ hasText: name })
  await row(page).getByRole('button', { name: 'שאלון מלא' }).click()
  const form = page.getByRole('dialog', { name: 'שחר אלבז' })
  await expect(form.getByRole('img', { name: 'אישור תשלום' })).toBeVisible()
  await expect(form).toContainText('התשובות · 11')
  await form.getByRole('button', { name: 'אמת תשלום' }).click()
  await notice(page, 'התשלום אומת ✓')

  const other = await context.newPage()
  await other.goto(`${town.url}/coach/`)
  await expect(row(other)).toContainText('ניתן להחזר')

  await row(page).getByRole('button', { name: 'התחלתי לעבוד' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'אישור' }).click()
  await notice(page, 'חלון ההחזר נסגר')
  await expect(row(page)).toHaveCount(0)
  await page.getByRole('button', { name: 'הצג הכל' }).click()
  await expect(row(page)).toContainText('🔒 בעבודה — אין החזר')
  await expect(row(page, 'ניר עזרא')).toContainText('🔁 הוחזר')

  await row(other).getByRole('button', { name: 'החזר' }).click()
  await other.getByRole('dialog').getByRole('button', { name: 'אישור' }).click()
  await notice(other, 'השאלון לא עודכן')
  const [stored] =
    await sql`select payment_status, refunded_at from intake_forms where full_name = 'שחר אלבז'`
  expect(stored).toEqual({ payment_status: 'verified', refunded_at: null })
})
