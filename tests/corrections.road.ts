/** A coach mistypes a trainee's period, plan or price and corrects it. All screens ask for what was agreed. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { addMonths, currentDay } from '../domain/calendar.ts'
import { expect, notice, notices, openTrainee, test, unfold } from './road.ts'

/** A trainee who can also sign in. */
const adi = 'adi@example.test'

/** The present period, without anything from before. Nobody has charged its months. */
async function begin(sql: Sql, start: string, months: 1 | 3, price: number): Promise<void> {
  const plan_type = { 1: 'ליווי חודשי', 3: 'ליווי 3 חודשים' }[months]
  await sql`update clients set plan_type = null where email = ${adi}`
  await sql`delete from client_debt_transactions where client_email = ${adi}`
  await sql`delete from client_payments where client_email = ${adi}`
  const period = { plan_type, coaching_start: start, coaching_end: addMonths(start, months) }
  await sql`update clients set ${sql({ ...period, subscription_price: price })} where email = ${adi}`
}

async function openProfile(panel: Page): Promise<void> {
  await openTrainee(panel, 'עדי שלום')
  await unfold(panel, 'פרופיל ומנוי')
}

const save = (panel: Page) => panel.getByRole('button', { name: 'שמור פרטים' }).click()

test('saving the profile tells what the trainee is asked for now, if that has changed', async ({
  panel,
  sql,
}) => {
  await begin(sql, currentDay(), 1, 480)
  await openProfile(panel)
  await panel.getByLabel('מחיר לחודש (₪)').fill('95')
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓ · לגבייה: 95 ₪ במקום 480 ₪')
  await panel.getByLabel('שם', { exact: true }).fill('עדי שלום־לוי')
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓')
  expect(await notices(panel)).toEqual(['פרטים נשמרו ✓'])
})

test('a reported payment that the coach has also written down counts once', async ({
  panel,
  pageOf,
  sql,
}) => {
  await begin(sql, currentDay(), 1, 800)
  const app = await pageOf('tired')
  await app.goto('/dashboard/')
  await app.getByRole('button', { name: '💳 תשלומים' }).click()
  const account = app.locator('#debt-card-client')
  await account.getByRole('button', { name: '💰 שילמתי' }).click()
  await app.getByLabel('סכום ששולם (₪)').fill('800')
  await app.getByRole('button', { name: 'שלח לאישור' }).click()
  await notice(app, '✓ הדיווח נשלח למאמן לאישור')

  await openTrainee(panel, 'עדי שלום')
  await unfold(panel, 'מצב כספי')
  const dialog = panel.getByRole('dialog').last()
  await panel.getByRole('button', { name: 'הוסף תשלום' }).click()
  await dialog.getByLabel('סכום ששולם (₪)').fill('800')
  await expect(dialog).toContainText('ומחכה לאישור. אם זה אותו תשלום, אשר את הדיווח')
  await dialog.getByRole('button', { name: 'שמור' }).click()
  await notice(panel, '✓ תשלום נוסף')

  const debts = panel.locator('#debts')
  await expect(debts).toContainText('⚠️ כבר רשום תשלום של 800 ₪')
  await debts.getByRole('button', { name: '✓ אשר' }).click()
  await dialog.getByRole('button', { name: 'כן, אותו תשלום' }).click()
  await notice(panel, 'התשלום נשאר רשום פעם אחת')
  await expect(debts.locator('.key-figures').first()).toContainText('🟢 אין חוב')
  await expect(debts).not.toContainText('זכות')
  await app.reload()
  await app.getByRole('button', { name: '💳 תשלומים' }).click()
  await expect(account).toContainText('🟢 אין חוב')
  await expect(account).not.toContainText(/זכות|בבדיקה/)
})
