/** The platform's owner decides what waits for him. */
import type { Page } from '@playwright/test'
import { expect, notice, secondTab, test } from './road.ts'

const way = (page: Page, name: string) =>
  page
    .getByRole('navigation', { name: 'ניהול', exact: true })
    .getByRole('button', { name: new RegExp(`^${name}`) })
    .click()

test('a coach who waits stands on the first screen; approved, he enters his panel', async ({
  pageOf,
  panelOf,
}) => {
  const page = await pageOf('owner')
  await page.goto('/admin/')
  await page.getByRole('button', { name: 'מאמנים שממתינים לאישור' }).click()
  const waiting = page.locator('.waiting')
  await waiting.getByRole('button', { name: '✓ אשר' }).click()
  await notice(page, 'המאמן אושר כמאמן רגיל (צפייה) ✓')
  await expect(waiting).toBeHidden()
  const panel = await panelOf('pending')
  await expect(panel.getByRole('heading', { name: 'המתאמנים שלי' })).toBeAttached()
})

test('credits are granted once, though two pages approve the request; an old page sets no balance', async ({
  pageOf,
  sql,
}) => {
  const galit = 'galit@example.test'
  const balance = async () => {
    const [row] = await sql`select balance from coach_tokens where coach_email = ${galit}`
    return row!.balance
  }
  const before = await balance()
  const page = await pageOf('owner')
  await page.goto('/admin/')
  const old = await secondTab(page)
  for (const tab of [page, old]) await way(tab, 'בקשות')
  for (const tab of [page, old]) await expect(tab.getByText('גלית אדלר').last()).toBeVisible()
  await Promise.all(
    [page, old].map((tab) => tab.getByRole('button', { name: '✓ אשר', exact: true }).first().click()),
  )
  await expect.poll(balance).toBe(before + 500)

  await way(page, 'מאמנים')
  await page.locator('.line-table').getByRole('button', { name: 'גלית אדלר' }).click()
  await expect(page.getByRole('textbox', { name: 'קבע יתרה' })).toBeVisible()
  await sql`update coach_tokens set balance = balance + 100 where coach_email = ${galit}`
  await page.getByRole('textbox', { name: 'קבע יתרה' }).fill('50')
  await page.getByRole('button', { name: 'קבע', exact: true }).click()
  await notice(page, 'היתרה השתנתה בינתיים')
  expect(await balance()).toBe(before + 600)
})
