/** A line that swallows one request: the rest of the screen stands, and its buttons are free again in time. */
import type { Locator, Page } from '@playwright/test'
import { expect, openTrainee, test, unfold } from './road.ts'

/** What the page shows without one of its questions, and that all of it is there once the line is back. */
async function lacks(page: Page, screen: Locator, missing: string, without: readonly string[]) {
  const note = screen.getByText(`לא נטענו: ${missing}`)
  await expect(note).toBeVisible()
  for (const text of without) await expect(screen).toContainText(text)
  await page.unrouteAll()
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect(note).toHaveCount(0)
}

const lose = (page: Page, table: string) => page.route(`**/${table}/select`, (route) => route.abort())

test('a coach’s books show what came in without what went out, and no profit; his report shows who stays without what they paid', async ({
  panel,
}) => {
  await lose(panel, 'coach_expenses')
  await panel.getByRole('button', { name: 'ניהול חשבונות' }).click()
  const books = panel.getByRole('dialog')
  await expect(books.getByRole('listitem').first()).toContainText('R-')
  await expect(books.getByRole('button', { name: 'הדפס / ייצא מאזן' })).toHaveCount(0)
  await lacks(panel, books, 'ההוצאות', ['—רווח נקי', '—הוצאות'])
  await expect(books.locator('.leads')).not.toContainText('—')
  await panel.keyboard.press('Escape')

  await lose(panel, 'coach_sales')
  await panel.getByRole('button', { name: 'דוח LTV' }).click()
  const report = panel.getByRole('dialog')
  await expect(report.locator('.cohorts tbody tr').first()).toContainText('%')
  await lacks(panel, report, 'מכירות הליווי', ['—LTV ממוצע ללקוח'])
  await expect(report.locator('.leads')).toContainText('₪')
})

test('a trainee’s year shows his workouts without his cardio', async ({ panel }) => {
  await lose(panel, 'daily_cardio')
  await openTrainee(panel, 'אורי כהן')
  await unfold(panel, 'אירובי ויומן שנה')
  const year = panel.locator('#cardio')
  await expect(year.locator('.tile').filter({ hasText: 'ימי אימון בשנה' })).toContainText(/\d/)
  await lacks(panel, year, 'האירובי', ['—ימי אירובי בשנה', '—דקות אירובי בשנה'])
  await expect(year.locator('.figures')).not.toContainText('—')
})

test('a studio sells its packages while the requests for them can not be read', async ({
  panelOf,
  pageOf,
}) => {
  const owner = await panelOf('studio-owner')
  await lose(owner, 'studio_package_orders')
  await owner.getByRole('navigation', { name: 'ניהול' }).getByRole('button', { name: 'מצב סטודיו' }).click()
  await owner.getByRole('tab', { name: 'חבילות' }).click()
  const studio = owner.locator('#studio')
  await expect(studio.getByRole('button', { name: 'מחק:' }).first()).toBeVisible()
  await lacks(owner, studio, 'הבקשות', ['הבקשות לא נטענו'])

  const app = await pageOf('branded')
  await lose(app, 'studio_package_orders')
  await app.goto('/dashboard/?go=studio')
  await app.getByRole('button', { name: 'חדש חבילה' }).click()
  const sale = app.getByRole('dialog')
  await expect(sale.getByRole('button', { name: 'בקש' }).first()).toBeVisible()
  await lacks(app, sale, 'הבקשות ששלחת', [])
})
