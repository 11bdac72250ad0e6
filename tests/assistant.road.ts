/** The panel's assistant: what it does is done as on the card, and what it does not know yet it does not say. */
import type { Page } from '@playwright/test'
import { todayStr } from '../domain/calendar.ts'
import { expect, hang, list, test } from './road.ts'

async function ask(panel: Page, question: string): Promise<void> {
  await panel.getByLabel('שאלה לעוזר הפאנל').fill(question)
  await panel.keyboard.press('Enter')
}

const open = (panel: Page) => panel.getByRole('heading', { name: 'עוזר הפאנל' }).getByRole('button').click()

test('a freeze moves the end from what is stored by now, and the list shows it; ending it moves nothing back', async ({
  panel,
  sql,
}) => {
  const dana = () =>
    sql`select coaching_end - ${todayStr()}::date as "left", frozen_until - ${todayStr()}::date as frozen
      from clients where email = 'dana@example.test'`
  await open(panel)
  const [before] = await dana()
  await sql`update clients set coaching_end = coaching_end + 30 where email = 'dana@example.test'` // renewed meanwhile
  await ask(panel, 'הקפא את דנה 10')
  await expect(panel.getByText('דנה לוי הוקפא ל-10 ימים ❄️')).toBeVisible()
  expect(await dana()).toEqual([{ left: before!.left + 40, frozen: 10 }])
  await expect(list(panel).getByRole('listitem').filter({ hasText: 'דנה לוי' })).toContainText('❄️')

  await ask(panel, 'הפשר את דנה לוי')
  await expect(panel.getByText('דנה לוי הופשר ☀️')).toBeVisible()
  expect(await dana()).toEqual([{ left: before!.left + 40, frozen: null }])

  await ask(panel, 'הקפא דנה לוי 400')
  await expect(panel.getByText('הזן מספר ימים בין 1 ל-365')).toBeVisible()
})

test('nobody is free of debts before they were read', async ({ pageOf }) => {
  const panel = await pageOf('senior')
  const mend = await hang(panel, 'client_debt_transactions/select')
  await panel.goto('/coach/')
  await open(panel)
  await panel.getByRole('button', { name: 'מי חייב כסף' }).click()
  await expect(panel.locator('#assistant').getByRole('status')).toHaveText('טוען...')
  mend()
  await expect(panel.getByText('חייבים סה״כ')).toBeVisible()
})

test('what a deputy may not do is told as refused', async ({ panelOf, sql }) => {
  const panel = await panelOf('deputy')
  await open(panel)
  await ask(panel, 'הקפא את דנה 10')
  await expect(panel.locator('#assistant').getByRole('alert')).toContainText('אין הרשאה למתאמן הזה')
  expect(await sql`select frozen_until from clients where email = 'dana@example.test'`).toEqual([
    { frozen_until: null },
  ])
})
