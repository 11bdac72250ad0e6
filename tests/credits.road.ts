/** A coach pays for AI work with credits, sees where they went, and asks for more. */
import type { Page } from '@playwright/test'
import { standIns } from '../backend/outside/stand-ins.ts'
import { expect, loseAnswer, openPlan, openTrainee, test, unfold } from './road.ts'

const roni = 'roni@example.test'
const badge = (page: Page) => page.getByTitle('היסטוריית שימוש')

async function askForPlan(page: Page): Promise<void> {
  await openTrainee(page, 'נועם פרץ')
  await openPlan(page)
  await unfold(page, 'בנה תוכנית עם AI')
  await page.locator('#plan-ai').getByLabel('בקשה').fill('מסה')
  await page.getByRole('button', { name: 'צור תוכנית' }).click()
}

test('the history tells what was charged, what came back, and what was left', async ({
  panelOf,
  town,
  sql,
}) => {
  await sql`update coach_tokens set balance = 100 where coach_email = ${roni}`
  await sql`insert into token_usage (coach_email, amount, kind, label) values (${roni}, 0, 'churn', 'התראת נטישה')`
  const page = await panelOf('senior')
  await expect(badge(page)).toContainText('100')
  standIns(town.backend.settings).ai.next({ spoil: 'refused', of: 'plan' })
  await askForPlan(page)
  await expect(page.locator('#plan-ai')).toContainText('הטוקנים הוחזרו')

  await badge(page).click()
  const rows = page.getByRole('dialog').getByRole('listitem')
  await expect(rows.nth(0)).toContainText('🏋️ תוכנית אימון')
  await expect(rows.nth(0)).toContainText('−100')
  await expect(rows.nth(0)).toContainText('יתרה: 0')
  await expect(rows.nth(0)).toContainText('הוחזרו')
  await expect(rows.nth(1)).toContainText('churn')
  await expect(rows.nth(1)).toContainText('+0')
  await page.getByRole('button', { name: 'סגור' }).click()
  await expect(badge(page)).toContainText('100')
})

test('who lacks credits is led to the shop, and asks once for the pack that he chose', async ({
  panelOf,
  sql,
}) => {
  await sql`update coach_tokens set balance = 99 where coach_email = ${roni}`
  const page = await panelOf('senior')
  await askForPlan(page)
  const question = page.getByRole('dialog')
  await expect(question).toContainText('אין מספיק טוקנים לבניית תוכנית אימון.')
  await expect(question).toContainText('נדרש: 100 | נותר: 99')
  await question.getByRole('button', { name: 'אישור' }).click()

  const shop = page.getByRole('dialog', { name: 'רכישת טוקנים' })
  const mend = await loseAnswer(page, 'token_requests/insert')
  await shop.getByRole('button', { name: '1,100' }).click()
  await shop.getByRole('button', { name: 'שלחתי בביט — בקש אישור' }).click()
  await expect(shop).toContainText('שגיאה — נסה שוב')
  mend()
  await shop.getByRole('button', { name: 'שגיאה — נסה שוב' }).dblclick()
  await expect(shop).toContainText('✅ הבקשה נשלחה! האדמין יאשר בקרוב')
  await expect(shop).toBeHidden()
  const asked = await sql`select tokens, price, status from token_requests where coach_email = ${roni}`
  expect([...asked]).toEqual([{ tokens: 1100, price: 100, status: 'pending' }])
})
