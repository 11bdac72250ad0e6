/** People move in with the date on which their coaching really began, go from the self-serve track to a coach and back, and leave. */
import { addDays, addMonths, currentDay } from '../domain/calendar.ts'
import { expect, notice, openTrainee, test, unfold } from './road.ts'

/**
 * Read once when the file loads, so the dates of the first test can't straddle midnight.
 */
const today = currentDay()
/** As people type it. */
const typed = (day: string) => day.split('-').map(Number).reverse().join('.')

test('a trainee who moves in with a past period gets the running one at one touch, on the form or later on the card', async ({
  panel,
  sql,
}) => {
  // Ten days back and then three months more. If today is 20 June, coaching began on 10 March, and
  // the running period goes from 10 June to 10 July.
  const first = addMonths(addDays(today, -10), -3)
  const running = [addMonths(first, 3), addMonths(first, 4)]
  // Sorting by email puts a.moves before b.moves, and the comparisons below rely on that order.
  // The dates are cast to text so that they compare with the calendar's strings.
  const rows = () => sql`
    select coached_since::text, coaching_start::text, coaching_end::text, periods from clients where email like '%moves@example.test' order by email`
  const expected = { coached_since: first, coaching_start: running[0], coaching_end: running[1], periods: 1 }
  // Both trainees are typed in the same way. With touches set, the form moves the period to the
  // running one before it is sent; otherwise the past period is saved as typed.
  const add = async (name: string, email: string, touches: boolean) => {
    await panel.getByRole('button', { name: '+ הוסף' }).click()
    const form = panel.getByRole('dialog', { name: 'הוסף מתאמן חדש' })
    await form.getByLabel('שם מלא').fill(name)
    await form.getByLabel('אימייל').fill(email)
    await form.getByLabel('תחילת מנוי').fill(typed(first))
    // Leaves the field, so that a form which reacts to a finished date gets to see this one.
    await form.getByLabel('תחילת מנוי').press('Tab')
    await expect(form.getByText('התקופה הזו הסתיימה')).toBeVisible()
    if (touches) await form.getByRole('button', { name: 'לתקופה הנוכחית' }).click()
    await form.getByRole('button', { name: 'הוסף מתאמן' }).click()
    await notice(panel, `${name} נוסף בהצלחה ✓`)
  }
  await add('אביב עובר', 'a.moves@example.test', true)
  await add('בר עובר', 'b.moves@example.test', false)
  // Without the touch the first month stays the period: 10 March to 10 April in the example above.
  // The beginning of the coaching is the same in both rows.
  expect(await rows()).toEqual([
    expected,
    { ...expected, coaching_start: first, coaching_end: addMonths(first, 1) },
  ])

  // The nights don't renew such a period, so the lobby asks for the running one, however long ago it ended.
  await sql`update clients set auto_renew = true where email = 'b.moves@example.test'`
  await panel.reload()
  const attention = panel.getByRole('region', { name: 'דורשים תשומת לב' })
  await expect(attention.getByRole('button', { name: 'בר עובר' })).toContainText('הליווי הסתיים')

  // Nobody has paid or charged anything yet, so the card corrects the period without a question.
  await openTrainee(panel, 'בר עובר')
  await unfold(panel, 'פרופיל ומנוי')
  await panel.getByRole('button', { name: 'לתקופה הנוכחית' }).click()
  await panel.getByRole('button', { name: 'שמור פרטים' }).click()
  await notice(panel, 'פרטים נשמרו ✓')
  // The later correction on the card ends in the same row as the touch on the form, and the period
  // count stays at 1.
  expect(await rows()).toEqual([expected, expected])
})

test('whoever lost their coach after a self-serve track asks for it again, and keeps the credits and the days', async ({
  pageOf,
  sql,
}) => {
  const alon = 'alon@example.test'
  const row = async () =>
    (await sql`select client_type, tokens_balance, coaching_end::text from clients where email = ${alon}`)[0]!
  // Taken before the first move, as the baseline for the credits and the end date at the end of
  // the test.
  const before = await row()
  // The database counts months: three months from 31 March end on 30 June.
  const [later] =
    await sql`select (${before.coaching_end}::date + interval '3 months')::date::text as coaching_end`
  const owner = await pageOf('owner')
  await owner.goto('/admin/')
  // Saving a changed coach asks for confirmation. Waiting for the notice keeps the trainee's app
  // from being opened or reloaded before the move is stored.
  const move = async (coach: string) => {
    await owner.getByLabel('מאמן אחראי').selectOption({ label: coach })
    await owner.getByRole('button', { name: 'שמור פרטים' }).click()
    await owner.getByRole('button', { name: 'העבר', exact: true }).click()
    await notice(owner, 'פרטים נשמרו ✓')
  }
  await owner.getByRole('searchbox', { name: 'חיפוש לקוח' }).fill(alon)
  await owner.locator('.pick').first().click()
  await move('רוני לביא')
  const app = await pageOf('self-serve')
  await app.goto('/dashboard/')
  // Shows that the dashboard has been drawn. The check for hidden text below would also pass on a
  // page that is still empty.
  await expect(app.getByRole('button', { name: 'קהילה' }).first()).toBeVisible()
  await expect(app.getByText('נותרו לסיום')).toBeHidden() // these were the days of the track

  await move('— ללא מאמן —')
  await app.reload()
  // The credits have to survive both moves, to the coach and away again.
  await expect(app.locator('#hl-renew')).toContainText(`${before.tokens_balance} טוקנים`)
  await app.getByRole('button', { name: 'בקש מסלול עצמאי' }).click()
  await app.getByRole('checkbox', { name: 'קראתי את התקנון' }).check()
  await app.getByRole('button', { name: 'שליחת בקשה' }).click()
  await expect(app.getByText('הבקשה ממתינה לאישור')).toBeVisible()

  await owner.getByRole('navigation', { name: 'ניהול' }).getByRole('button', { name: 'בקשות' }).click()
  await owner
    .getByRole('listitem')
    .filter({ hasText: alon })
    .getByRole('button', { name: 'אשר והפעל' })
    .click()
  // The name must be exact, because the button pressed just before contains the same word.
  await owner.getByRole('button', { name: 'אשר', exact: true }).click()
  await notice(owner, 'הופעל')
  // The new track adds 750 credits to the old balance, so 100 would become 850. Its three months
  // count from the old end date, not from today.
  expect(await row()).toEqual({
    client_type: 'freelancer',
    tokens_balance: before.tokens_balance + 750,
    ...later,
  })
})

test('a trainee deletes the account, and the coach reads so on the open card and in the bell', async ({
  panel,
  pageOf,
  sql,
}) => {
  await sql`update clients set plan_type = null where email = 'uri@example.test'` // owes nothing for months
  // Clears the debts and payments from the prepared data, so that the open amount is exactly the
  // 480 inserted next.
  await sql`delete from client_debt_transactions where client_email = 'uri@example.test'`
  await sql`delete from client_payments where client_email = 'uri@example.test'`
  await sql`insert into client_debt_transactions (client_email, coach_email, type, status, amount)
    values ('uri@example.test', 'roni@example.test', 'charge', 'approved', 480)`
  // The card is opened before the account goes, since the test is about a card that is already on
  // the screen.
  await openTrainee(panel, 'אורי כהן')
  const app = await pageOf('trainee')
  await app.goto('/dashboard/')
  await app.getByRole('button', { name: 'מחיקת החשבון שלי' }).click()
  await app.getByLabel('אישור המחיקה').fill('מחק')
  await app.getByRole('button', { name: 'מחק לצמיתות' }).click()
  await expect(app.getByText('החשבון נמחק')).toBeVisible()

  // Stands in for the coach coming back to the tab. The panel isn't reloaded, so the open card has
  // to learn of the deletion by itself.
  await panel.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect(panel.locator('#deleted')).toContainText('המתאמן מחק את החשבון שלו')
  await expect(panel.locator('#deleted')).toContainText('נשאר פתוח: 480 ₪')
  await panel.getByRole('button', { name: /^התראות/ }).click()
  await expect(panel.locator('.bell-notice', { hasText: 'נשאר פתוח: 480 ₪' })).toBeVisible()
})
