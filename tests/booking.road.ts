/** Members of a studio book classes, cancel, and wait for a free spot. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { studioDay } from '../domain/studio/week.ts'
import { addClass, galit } from './classes.ts'
import { expect, notice, notices, test } from './road.ts'

const ronit = 'ronit@example.test'
const adi = 'adi@example.test'

/**
 * Adds a class with one spot that starts in so many hours. Two members have five workouts each.
 */
async function oneClass(sql: Sql, hours: number): Promise<number> {
  // Both members start with five workouts, which makes the later numbers readable: 4 means that
  // one was taken, 5 that none was.
  await sql`update clients set studio_owner_email = ${galit}, client_type = 'both', sessions_remaining = 5
    where email in ${sql([ronit, adi])}`
  // An hour is 3,600,000 milliseconds. Callers pass 2 for a class inside the 24 hours in which a
  // workout is punched, and 30 for one still outside them.
  return addClass(sql, new Date(Date.now() + hours * 3_600_000), { max_trainees: 1 })
}

/**
 * Loads the dashboard anew on each call, so calling it again for the same page also refreshes what
 * that page knows.
 */
const openStudio = async (page: Page) => {
  await page.goto('/dashboard/?go=studio')
  return page.locator('#studio-section')
}

test('a member who cancels two hours before a full class is told the cost, and the next one waiting gets the spot and can still cancel for free', async ({
  pageOf,
  sql,
  town,
}) => {
  const slot = await oneClass(sql, 2)
  // Takes the only spot for Ronit, whose page is the 'branded' one. The 'tired' page is Adi's, and
  // she can therefore only wait.
  await sql`insert into studio_bookings ${sql({ slot_id: slot, owner_email: galit, client_email: ronit })}`
  const [waits, has] = await Promise.all([pageOf('tired'), pageOf('branded')])
  const waiting = await openStudio(waits)
  await waiting.getByRole('button', { name: 'המתנה' }).click()
  await notice(waits, 'נרשמת לרשימת המתנה')
  await waits.setViewportSize({ width: 390, height: 844 })
  // The document may not be wider than the 390-pixel window, or the page would scroll sideways on
  // a phone.
  expect(await waits.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(390)

  const card = await openStudio(has)
  await expect(card.getByText('אחד משובץ')).toBeVisible()
  // The punch happens while her card is open, and the question must know about it.
  const punch = () =>
    fetch(`${town.url}/functions/v1/studio-punch`, {
      method: 'POST',
      headers: { authorization: `Bearer ${town.settings.serverKey}` },
    }).then((answer) => answer.text())
  expect(await punch()).toBe('ok — punched 1, skipped 0 frozen')
  await card.getByRole('button', { name: 'ביטול' }).click()
  const question = has.getByRole('dialog')
  // The card was loaded before the punch, so a question built from what it knew then would name
  // the wrong cost.
  await expect(question).toContainText('האימון כבר נוקב (בתוך 24 שעות) ולא יוחזר')
  await question.getByRole('button', { name: 'בטל שיבוץ' }).click()
  await notice(has, 'בוטל · האימון נשרף')
  // Late in the evening, the class is on tomorrow's list.
  const isTomorrow = studioDay(new Date(Date.now() + 2 * 3_600_000)) !== studioDay()
  const days = card.getByRole('group', { name: 'ימים' }).getByRole('button')
  // The first button is today. At 22:30 a class two hours ahead starts at 00:30, so the second
  // button has to be pressed to see it.
  await days.nth(isTomorrow ? 1 : 0).click()
  // A waiting button instead of a booking button shows that the freed spot has already gone to the
  // next member. The card then reads 4, five less the burnt one.
  await expect(card.getByRole('button', { name: 'המתנה' })).toBeVisible()
  await expect(card.locator('.punch-card')).toContainText('4')

  const [line] = await sql`select content from messages where client_email = ${adi} order by id desc limit 1`
  expect(line!.content).toMatch(/התפנה מקום![\s\S]*יוגה · יום/)
  // The class is less than 24 hours away, yet the place that came from the waiting list must not
  // be punched. Otherwise the cancellation below could not leave the card at 5.
  expect(await punch()).toBe('ok — nothing to punch')
  const hers = await openStudio(waits)
  await expect(hers.getByText('✓ יוגה')).toBeVisible()
  await hers.getByRole('button', { name: 'ביטול', exact: true }).click()
  await expect(waits.getByRole('dialog')).toContainText('לא יגרע מהכרטיסייה')
  await waits.getByRole('button', { name: 'בטל שיבוץ' }).click()
  await notice(waits, 'בוטל · לא נגרע מהכרטיסייה ✓')
  await expect(hers.locator('.punch-card')).toContainText('5')
})

test('two members press for the last spot: one gets it, the other is told why not', async ({
  pageOf,
  sql,
}) => {
  const slot = await oneClass(sql, 30)
  const pages = await Promise.all([pageOf('tired'), pageOf('branded')])
  const buttons = await Promise.all(
    pages.map(async (page) => (await openStudio(page)).getByRole('button', { name: 'שבץ אותי' })),
  )
  // Both buttons must be ready before either is pressed, or the two members would not really
  // compete.
  for (const button of buttons) await expect(button).toBeEnabled()
  // Each button is pressed twice, so the race also covers a member who sends the same booking two
  // times.
  await Promise.all(buttons.map((button) => button.dblclick()))
  const told = await Promise.all(
    pages.map(async (page) => {
      await expect.poll(() => notices(page)).toHaveLength(1)
      return (await notices(page))[0]!
    }),
  )
  // Either member may win, so the notices are sorted before they are compared.
  expect(told.toSorted()).toEqual(['השעה מלאה 😕', 'שובצת ✓ · האימון יינוקב 24 שעות לפני'])
  expect(await sql`select from studio_bookings where slot_id = ${slot}`).toHaveLength(1)
  // The notices are in the same order as the pages, so the index of the refusal also finds the
  // page of the member who lost.
  const full = pages[told.findIndex((text) => text.includes('מלאה'))]!
  await expect(full.locator('#studio-section').getByRole('button', { name: 'המתנה' })).toBeVisible()
})

test('a class that the card has already paid for can be booked again, and only packages that fit are offered', async ({
  pageOf,
  sql,
}) => {
  const slot = await oneClass(sql, 2)
  // A cancelled place that was already punched. With the card set to 0 below, the member can't pay
  // again and must get in on the workout she has already spent.
  const place = { slot_id: slot, owner_email: galit, client_email: ronit, status: 'cancelled', punched: true }
  await sql`insert into studio_bookings ${sql(place)}`
  await sql`update clients set sessions_remaining = 0, coach_email = 'roni@example.test' where email = ${ronit}`
  await sql`delete from studio_packages where owner_email = ${galit}`
  await sql`insert into studio_packages ${sql([
    { owner_email: galit, name: 'עשרה אימונים', kind: 'sessions', sessions: 10, months: null },
    { owner_email: galit, name: 'שלושה חודשי ליווי', kind: 'period', sessions: null, months: 3 },
  ])}`
  const page = await pageOf('branded')
  const card = await openStudio(page)
  await card.getByRole('button', { name: 'שבץ אותי' }).click()
  await notice(page, 'שובצת ✓ · האימון כבר ירד מהכרטיסייה')
  await card.getByRole('button', { name: 'חדש חבילה' }).click()
  await expect(page.getByRole('dialog')).toContainText('עשרה אימונים')
  // Comes after the check for the fitting package, because a dialog that was still empty would
  // pass this one at once.
  await expect(page.getByRole('dialog')).not.toContainText('ליווי')
  await page.keyboard.press('Escape')

  // On a phone, the question's buttons are above the navigation.
  await page.setViewportSize({ width: 390, height: 844 })
  await card.getByRole('button', { name: 'ביטול' }).click()
  // The second press may fall after the question has closed and land on whatever lies beneath it.
  // The studio must still be on screen afterwards.
  await page.getByRole('dialog').getByRole('button', { name: 'בטל שיבוץ' }).dblclick()
  await notice(page, 'בוטל')
  await expect(card).toBeVisible()
})
