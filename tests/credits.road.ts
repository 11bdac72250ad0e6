/** A coach pays for AI work with credits, reads where they went, and asks for more. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { standIns } from '../backend/outside/stand-ins.ts'
import {
  appears,
  creditsOf,
  expect,
  hang,
  loseAnswer,
  notice,
  openPlan,
  openTrainee,
  test,
  trainee,
  unfold,
} from './road.ts'

/**
 * The account that `panelOf('senior')` signs in as. The tests set her balance directly in
 * `coach_tokens`, before the page loads it.
 */
const roni = 'roni@example.test'
/**
 * Shows the current balance and, when clicked, opens the usage history.
 */
const badge = (page: Page) => page.getByTitle('היסטוריית שימוש')

/**
 * Returns right after the last press and waits for no result, because the callers expect different
 * things next: a refusal, a held request, a dialog or a finished plan.
 */
async function askForPlan(page: Page): Promise<void> {
  await openTrainee(page, 'נועם פרץ')
  await openPlan(page)
  await unfold(page, 'בנה תוכנית עם AI')
  await page.locator('#plan-ai').getByLabel('בקשה').fill('מסה')
  await page.getByRole('button', { name: 'צור תוכנית' }).click()
}

test('the history shows what was charged, what was refunded, and the balance', async ({
  panelOf,
  town,
  sql,
}) => {
  // Exactly the price of one plan, so the charge brings the balance to 0 and the refund brings it
  // back to 100.
  await sql`update coach_tokens set balance = 100 where coach_email = ${roni}`
  // A row that cost nothing. It is older than the plan, so it must be listed second, and its sign
  // is a plus: +0.
  await sql`insert into token_usage (coach_email, amount, kind, label) values (${roni}, 0, 'churn', 'התראת נטישה')`
  const page = await panelOf('senior')
  await expect(badge(page)).toContainText('100')
  // Must come before the press, since it decides how the next plan request is answered.
  standIns(town.backend.settings).ai.next({ spoil: 'refused', of: 'plan' })
  await askForPlan(page)
  await expect(page.locator('#plan-ai')).toContainText('הטוקנים הוחזרו')

  await badge(page).click()
  const rows = page.getByRole('dialog').getByRole('listitem')
  // The refund is marked on the charge's own row. It adds no row, or the churn entry could not be
  // the second one. The balance of 0 is the one right after the charge, not the current one.
  await expect(rows.nth(0)).toContainText('🏋️ תוכנית אימון')
  await expect(rows.nth(0)).toContainText('−100')
  await expect(rows.nth(0)).toContainText('יתרה: 0')
  await expect(rows.nth(0)).toContainText('הוחזרו')
  await expect(rows.nth(1)).toContainText('churn')
  await expect(rows.nth(1)).toContainText('+0')
  await page.getByRole('button', { name: 'סגור' }).click()
  await expect(badge(page)).toContainText('100')
})

/** Moves the charges back by half an hour, so that the build counts as abandoned. */
const later = (sql: Sql) => sql`update private.charges set created_at = created_at - interval '31 minutes'`

test('a build is charged once or not at all, wherever its page was closed', async ({ panel, sql }) => {
  const before = await creditsOf(sql)
  // Holds the AI request until `answer()` is called, so the page can be left in the middle of a
  // build.
  const answer = await hang(panel, 'functions/v1/ai')
  await askForPlan(panel)
  await expect(panel.locator('#plan-ai')).toContainText('Claude חושב')
  // The credits are taken before the AI has answered.
  expect(await creditsOf(sql)).toBe(before - 100)
  // A page that closes may just manage to refund the credits. Make sure that it can't.
  await sql`revoke execute on function refund_own_tokens from signed_in`
  panel.on('dialog', (dialog) => dialog.accept()) // the page warns where something would be lost
  // A reload stands for closing the page and coming back. Waiting for a digit in the badge
  // matters: before the balance has loaded, the refund of old builds may not have happened yet.
  const end = async () => {
    await panel.reload()
    await expect(badge(panel)).toContainText(/\d/) // abandoned builds are refunded by then
  }

  // The page closes while the AI is working. A recent build is not refunded, because it may still run in another tab.
  await end()
  answer()
  // The answer came too late for the page that asked, and the charge is still recent, so it
  // stands. Only the next reload, with the charge 31 minutes old, gives the 100 back.
  expect(await creditsOf(sql)).toBe(before - 100)
  await later(sql)
  await end()
  await notice(panel, '100 טוקנים הוחזרו על בנייה שלא הושלמה')
  expect(await creditsOf(sql)).toBe(before)

  // The page closes with the plan in the editor, before it is stored.
  await askForPlan(panel)
  await expect(panel.locator('#plan-ai')).toContainText('ימי אימון נבנו')
  // Two reloads are needed: the first leaves the plan while its charge is still recent, the second
  // comes back once the charge is old enough to be refunded.
  await end()
  await later(sql)
  await end()
  await notice(panel, '100 טוקנים הוחזרו על בנייה שלא הושלמה')

  // Two plans are charged: one is stored, and one is looked at and discarded.
  await askForPlan(panel)
  await expect(panel.locator('#plan-ai')).toContainText('ימי אימון נבנו')
  await panel.getByRole('button', { name: 'שמור תוכנית' }).click()
  await notice(panel, 'תוכנית נשמרה ✓')
  await panel.getByRole('button', { name: 'צור תוכנית' }).click()
  await expect(panel.locator('#training')).toContainText('יש שינויים שלא נשמרו')
  // Going to another trainee with an unsaved plan asks for confirmation, and the next press
  // confirms leaving.
  await trainee(panel, 'אורי כהן').click()
  await panel.getByRole('button', { name: 'יציאה', exact: true }).click()
  // Settling the discarded plan may take a moment after the press, so the balance is read only
  // when no charge is open any more. The select names no columns, as only the number of rows
  // counts.
  await expect.poll(() => sql`select from private.charges where state = 'open'`).toHaveLength(0)
  // Both earlier builds were refunded, so only these two count: 2 × 100. Discarding a plan the
  // coach has seen gives nothing back.
  expect(await creditsOf(sql)).toBe(before - 200)
})

test('a charge whose answer got lost is not repeated by the next press', async ({ panel, sql }) => {
  const before = await creditsOf(sql)
  const mend = await loseAnswer(panel, 'rest/v1/transaction')
  await askForPlan(panel)
  // The page can't tell whether the charge went through, so it reports an error and builds
  // nothing. The dialog has to be closed before the button can be pressed again.
  await panel.getByRole('dialog', { name: 'שגיאה בעדכון טוקנים' }).getByRole('button').click()
  mend()
  await panel.getByRole('button', { name: 'צור תוכנית' }).click()
  await expect(panel.locator('#plan-ai')).toContainText('ימי אימון נבנו')
  // Two presses and one finished plan cost 100, not 200.
  expect(await creditsOf(sql)).toBe(before - 100)
})

test('a coach without enough credits is sent to the shop, requests the chosen pack once, and builds as soon as it is granted', async ({
  panelOf,
  sql,
}) => {
  // One credit short of the price, the closest balance that must still be turned away.
  await sql`update coach_tokens set balance = 99 where coach_email = ${roni}`
  const page = await panelOf('senior')
  await askForPlan(page)
  const question = page.getByRole('dialog')
  await expect(question).toContainText('אין מספיק טוקנים לבניית תוכנית אימון.')
  await expect(question).toContainText('נדרש: 100 | נותר: 99')
  await question.getByRole('button', { name: 'אישור' }).click()

  const shop = page.getByRole('dialog', { name: 'רכישת טוקנים' })
  // Set up only now, so that the request for the pack is the one whose answer is lost, and no
  // earlier call.
  const mend = await loseAnswer(page, 'rest/v1/transaction')
  await shop.getByRole('button', { name: '1,100' }).click()
  await shop.getByRole('button', { name: 'שלחתי בביט — בקש אישור' }).click()
  await expect(shop).toContainText('שגיאה — נסה שוב')
  mend()
  // Starts watching before the press, because the shop closes by itself and the message could be
  // gone before a later check looked for it.
  const sent = appears(shop, '✅ הבקשה נשלחה! האדמין יאשר בקרוב')
  // With the first attempt this makes three presses for the same pack, yet the table must hold a
  // single request.
  await shop.getByRole('button', { name: 'שגיאה — נסה שוב' }).dblclick()
  await sent
  await expect(shop).toBeHidden()
  const asked = await sql`select tokens, price, status from token_requests where coach_email = ${roni}`
  expect([...asked]).toEqual([{ tokens: 1100, price: 100, status: 'pending' }])

  // Stands for the grant: 99 + 1,100 = 1,199. The page isn't reloaded, so the next press must go
  // by the stored balance and not by the 99 the page showed before.
  await sql`update coach_tokens set balance = balance + 1100 where coach_email = ${roni}`
  await page.getByRole('button', { name: 'צור תוכנית' }).click()
  await expect(page.locator('#plan-ai')).toContainText('ימי אימון נבנו')
})

test('a request whose answer got lost is shown to a coach who has chosen another pack since, and is the only one', async ({
  panelOf,
  sql,
}) => {
  await sql`update coach_tokens set balance = 99 where coach_email = ${roni}`
  const page = await panelOf('senior')
  await askForPlan(page)
  await page.getByRole('dialog').getByRole('button', { name: 'אישור' }).click()
  const shop = page.getByRole('dialog', { name: 'רכישת טוקנים' })
  const mend = await loseAnswer(page, 'rest/v1/transaction')
  await shop.getByRole('button', { name: '1,100' }).click()
  await shop.getByRole('button', { name: 'בקש אישור' }).click()
  await expect(shop).toContainText('שגיאה — נסה שוב')
  mend()
  // With another pack chosen, the button offers a new request again instead of a retry. The press
  // below therefore asks for 3,000 while the request for 1,100 may already be stored.
  await shop.getByRole('button', { name: '3,000' }).click()
  // The shop closes a moment later.
  const seen = [
    shop.getByRole('button', { name: '1,100', pressed: true }).waitFor(),
    appears(shop, '✅ הבקשה נשלחה!'),
  ]
  // Both watchers are already running, since the selection jumps back to 1,100 only until the shop
  // closes.
  await shop.getByRole('button', { name: 'בקש אישור' }).click()
  await Promise.all(seen)
  await notice(page, 'הבקשה ל-1,100 טוקנים נשלחה כבר בלחיצה הקודמת. לא נשלחה עוד אחת.')
  // The 3,000 pack was never requested: the earlier request was found and shown in its place.
  expect([...(await sql`select tokens from token_requests where coach_email = ${roni}`)]).toEqual([
    { tokens: 1100 },
  ])
})
