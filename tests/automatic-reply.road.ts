/** A coach buys hours of autopilot, in which the AI answers trainees, reads its answers, and switches it off. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { expect, loseAnswer, notice, openTrainee, settled, test } from './road.ts'
import type { Town } from './town.ts'

const roni = 'roni@example.test'
const uri = 'uri@example.test'
/**
 * Found by its title, which stays the same whether the autopilot is on or off. The text of the
 * button shows the hours that are left.
 */
const button = (page: Page) => page.getByTitle('AI עונה ללקוחות כשאתה לא זמין')
/**
 * The trainee is the sender here, so the message counts as one the coach has yet to answer.
 */
const write = (sql: Sql, content: string) =>
  sql`insert into messages ${sql({ coach_email: roni, client_email: uri, sender_email: uri, content })}`
/**
 * Clears the hours of the coach, so each test starts from an autopilot that is off, whatever the
 * town's data holds.
 */
const neverBought = (sql: Sql) =>
  sql`update coaches set autopilot_active = false, autopilot_until = null where email = ${roni}`

/** Runs the autopilot as if two minutes had passed without an answer from the coach. */
async function workerRuns({ url, settings }: Town, sql: Sql): Promise<void> {
  // Makes every waiting entry due at once, so the worker doesn't have to be called again minutes
  // later.
  await sql`update autopilot_queue set process_after = now()`
  const headers = { authorization: `Bearer ${settings.serverKey}` }
  await fetch(`${url}/functions/v1/autopilot`, { method: 'POST', headers })
}

test('hours are charged once, three short lines get one answer in the log, and after switching off none is sent', async ({
  panelOf,
  town,
  sql,
}) => {
  await neverBought(sql)
  // With a price of 40, a single charge leaves the 10 that is checked below. A second one would
  // not even be covered.
  await sql`update coach_tokens set balance = 50 where coach_email = ${roni}`
  const page = await panelOf('senior')
  await expect(button(page)).not.toContainText('שעות')
  await button(page).click()
  const shop = page.getByRole('dialog', { name: 'הפעלת מאמן אוטומטי' })
  await expect(shop).toContainText('עלות: 40 טוקנים')
  // The first purchase may have been stored although the page reports an error. With the double
  // click after it there are three presses, and they may cost 40 credits only once.
  const mend = await loseAnswer(page, 'rest/v1/transaction')
  await shop.getByRole('button', { name: 'שלם והפעל' }).click()
  await notice(page, 'שגיאה בחיוב')
  mend()
  await shop.getByRole('button', { name: 'שלם והפעל' }).dblclick()
  await notice(page, 'מאמן אוטומטי הופעל ל-3 שעות — יענה ללקוחות תוך כמה דקות')
  await expect(button(page)).toContainText('3 שעות')
  await expect(page.getByTitle('היסטוריית שימוש')).toContainText('10')
  expect(
    await sql`select amount from token_usage where kind = 'subscription' and created_at > now() - interval '1 hour'`,
  ).toEqual([{ amount: 40 }])

  // Each line is stored before the next one, which keeps their order. The worker runs only after
  // the third, so it finds all of them and must answer them together.
  for (const line of ['היי', 'מה לאכול', 'הערב?']) await write(sql, line)
  await workerRuns(town, sql)
  await button(page).click()
  await page.getByRole('button', { name: 'יומן שיחות' }).click()
  const log = page.getByRole('dialog', { name: 'יומן מאמן אוטומטי' })
  // The s flag lets the dots cross line breaks, and the three lines must stand in one entry, in
  // the order they were sent.
  await expect(log.getByRole('listitem').first()).toContainText(
    /אורי כהן.*שאל:\s+היי\s+מה לאכול\s+הערב\?.*ענה:.*מהתפריט שלך/s,
  )
  await expect(log).toContainText('🚨 הוסלם')
  await log.getByRole('button', { name: 'סגור' }).click()

  // This question is already waiting when the autopilot is switched off. The worker then runs once
  // more and must leave it unanswered.
  await write(sql, 'ומחר?')
  await button(page).click()
  await page.getByRole('button', { name: 'כבה מנוי' }).click()
  await page.getByRole('dialog', { name: 'לכבות' }).getByRole('button', { name: 'כבה' }).click()
  await notice(page, 'מאמן אוטומטי כובה')
  await expect(button(page)).not.toContainText('שעות')
  await workerRuns(town, sql)
  // Selects no columns, as only the number of rows matters: the one answer to the three lines.
  expect(await sql`select from messages where client_email = ${uri} and is_ai_reply`).toHaveLength(1)
  // The hours keep running, and new ones are added to them.
  await button(page).click()
  await expect(shop).toContainText('פעיל עוד 3 שעות (רכישה תאריך אותו)')
})

test('a coach without enough credits is sent to the credit shop, and nothing is charged', async ({
  panelOf,
  sql,
}) => {
  await neverBought(sql)
  // One credit less than the price of three hours, the closest case that must be refused.
  await sql`update coach_tokens set balance = 39 where coach_email = ${roni}`
  const page = await panelOf('senior')
  await button(page).click()
  const hours = page.getByLabel('כמה שעות תרצה?')
  // An empty field and 721, the first number above the limit, are each refused with a message of
  // their own before the price plays any part.
  await hours.fill('')
  await page.getByRole('button', { name: 'שלם והפעל' }).click()
  await notice(page, 'הזן מספר שעות תקין')
  await hours.fill('721')
  await page.getByRole('button', { name: 'שלם והפעל' }).click()
  await notice(page, 'מקסימום 720 שעות')
  await page.getByRole('radio', { name: '3', exact: true }).click()
  await page.getByRole('button', { name: 'שלם והפעל' }).click()
  const question = page.getByRole('dialog', { name: 'אין מספיק טוקנים ל-3 שעות.' })
  await expect(question).toContainText('נדרש: 40 | נותר: 39')
  await question.getByRole('button', { name: 'אישור' }).click()
  await expect(page.getByRole('dialog', { name: 'רכישת טוקנים' })).toBeVisible()
  expect(await sql`select balance from coach_tokens where coach_email = ${roni}`).toEqual([{ balance: 39 }])
})

test('after a lost answer, the same number of hours can be bought again', async ({ panelOf, sql }) => {
  await neverBought(sql)
  await sql`update coach_tokens set balance = 500 where coach_email = ${roni}`
  const page = await panelOf('senior')
  // Buys the number of hours the dialog offers by itself, so both purchases are the same.
  const buy = async () => {
    await button(page).click()
    await page.getByRole('button', { name: 'שלם והפעל' }).click()
  }
  // This purchase is charged although the page shows an error. Together with the confirmed one
  // below that makes two: 500 - 40 - 40 = 420.
  const mend = await loseAnswer(page, 'rest/v1/transaction')
  await buy()
  await notice(page, 'שגיאה בחיוב')
  mend()
  await page.keyboard.press('Escape')
  await openTrainee(page, 'דנה לוי') // what is shown from now on may follow from the purchase
  await settled(page)
  await buy()
  // The same purchase again could be a repeat of the lost one or a new wish. The page asks, and
  // only the confirmation charges a second time.
  const question = page.getByRole('dialog', { name: 'הלחיצה הקודמת כבר נשמרה' })
  await question.getByRole('button', { name: 'כן, שמור' }).click()
  await notice(page, 'מאמן אוטומטי הופעל')
  expect(await sql`select balance from coach_tokens where coach_email = ${roni}`).toEqual([{ balance: 420 }])
})
