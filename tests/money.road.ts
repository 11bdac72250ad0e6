/** A coach manages a trainee's money on the card, and the trainee follows it in their app. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { currentDay } from '../domain/calendar.ts'
import {
  appears,
  expect,
  list,
  loseAnswer,
  notice,
  openTrainee,
  retry,
  secondTab,
  test,
  unfold,
} from './road.ts'

/**
 * Works through payments, charges, receipts and packages in the browser and checks the result
 * against the database. Most tests prepare a trainee with openMonth or newMonth, press through the
 * panel, and then compare sums, which reads the transactions, receipts and months separately.
 * Expected totals are mostly written as differences from a reading taken after the preparation, so
 * amounts that were there before don't matter. The same debt is also read from the screen with
 * balance, and in some tests from the trainee's own app. Where an answer gets lost, loseAnswer
 * returns the function that restores the connection.
 */
const roni = 'roni@example.test'
const eitan = 'eitan@example.test'
/** A trainee who can also sign in. */
const adi = 'adi@example.test'

/** Starts a new month today for 480 shekels, with no other debts. Nobody has charged it. */
async function openMonth(sql: Sql): Promise<void> {
  // The order matters. The plan is cleared, the old rows are deleted, and setting the plan again
  // is what brings the new month into client_payments, where newMonth looks for it. Receipts stay,
  // so income needn't start at zero.
  await sql`update clients set plan_type = null where email = ${adi}`
  await sql`delete from client_debt_transactions where client_email = ${adi}`
  await sql`delete from client_payments where client_email = ${adi}`
  await sql`update clients set plan_type = 'ליווי חודשי', subscription_price = 480, coaching_start = ${currentDay()} where email = ${adi}`
}

/** The same, and the coach has charged the month. */
async function newMonth(sql: Sql): Promise<void> {
  // The month must exist first, because the charge is built from its row and carries its id in
  // for_months. One month gives one charge, so 480 is owed afterwards.
  await openMonth(sql)
  await sql`insert into client_debt_transactions (client_email, coach_email, type, category, amount, for_months)
    select client_email, coach_email, 'charge', 'מנוי', 480, array[id] from client_payments where client_email = ${adi}`
}

/**
 * Takes the id of a section on the trainee's card, such as debts, payments, receipts or package.
 */
const line = (page: Page, id: string) => page.locator(`#${id}`)
const balance = (page: Page) => line(page, 'debts').locator('.key-figures').first()

/** Returns the totals that each table has for a trainee's money. They must agree. */
const sums = async (sql: Sql, email: string) =>
  (
    await sql`select
      (select sum(case type when 'charge' then amount else -amount end)::float
       from client_debt_transactions where client_email = ${email} and status = 'approved') as owed,
      (select coalesce(sum(amount), 0)::float from receipts
       where client_email = ${email} and cancelled_at is null) as income,
      (select count(*)::int from client_payments where client_email = ${email} and paid) as paid,
      (select coalesce(sum(round(amount * split_pct / 100, 2)), 0)::float from receipts
       where client_email = ${email} and cancelled_at is null and split_deputy_email is not null) as shared`
  )[0]!

test('a month is marked as paid, undone and marked again, and balance, schedule, receipts and shares always agree', async ({
  panel,
  pageOf,
  sql,
}) => {
  // The deputy's quarter is what makes the shared total move: 25% of 480 is 120. The seed data may
  // already hold such a split, hence the conflict clause.
  await sql`insert into coaching_splits ${sql({ client_email: adi, senior_email: roni, deputy_email: 'yael@example.test', deputy_pct: 25, active: true })}
    on conflict do nothing`
  await newMonth(sql)
  // Adds a month from two years ago that is already paid. It has to follow newMonth, which deletes
  // all months of this trainee. It has no transaction, so it changes the number of paid months but
  // not the debt.
  await sql`insert into client_payments (client_email, coach_email, seq, total, period, period_start, period_end, list_price, amount, paid)
    select ${adi}, ${roni}, 1, 1, 0, day, day + 30, 480, 480, true from (select (${currentDay()}::date - interval '2 years')::date as day) old`
  const before = await sums(sql, adi)
  const asked: string[] = []
  // Listens before the card is opened, so that the very first request is counted too.
  panel.on('request', (request) => request.url().includes('rpc/client_money') && asked.push(request.url()))
  await openTrainee(panel, 'עדי שלום')
  // Two presses from the closed line.
  await unfold(panel, 'לוח תשלומים')
  const mark = line(panel, 'payments').getByRole('button', { name: 'סמן שולם' }).first()
  await expect(mark).toBeVisible()
  expect(asked).toHaveLength(1) // this one request loads the money for all lines
  const months = () => line(panel, 'payments').getByRole('button', { name: '✓ שולם' })
  // Counting doesn't wait for anything. It is reliable here because a button of the same list is
  // already visible.
  const paidBefore = await months().count()

  // The second click of the pair must neither mark another month nor write the payment twice; the
  // exact differences below would show it.
  await mark.dblclick()
  await notice(panel, 'סומן ✓ · הונפקה קבלה R-')
  await expect(months()).toHaveCount(paidBefore + 1)
  const marked = await sums(sql, adi)
  expect(marked).toEqual({
    owed: before.owed - 480,
    income: before.income + 480,
    paid: before.paid + 1,
    shared: before.shared + 120,
  })
  await unfold(panel, 'מצב כספי')
  await expect(balance(panel)).toContainText(`${marked.owed} ₪`)

  const app = await pageOf('tired')
  // Loads the page anew each time, so the check doesn't depend on the app updating itself while
  // open.
  const told = async (owed: number) => {
    await app.goto('/dashboard/')
    await app.getByRole('button', { name: '💳 תשלומים' }).click()
    await expect(app.locator('#debt-card-client .key-figures')).toContainText(`${owed} ₪`)
  }
  await told(marked.owed)

  const oldYear = Number(currentDay().slice(0, 4)) - 2
  await expect(line(panel, 'payments').getByText(`${oldYear}`)).toBeVisible()
  // Two months are marked as paid now, and the last one is the month marked above. Undoing the old
  // one instead would leave the debt lower than before.
  await months().last().click()
  await expect(panel.getByRole('dialog')).toContainText(/התשלום של \S+\s\d{4}/)
  await panel.getByRole('dialog').getByRole('button', { name: 'בטל סימון' }).click()
  await notice(panel, 'הסימון בוטל')
  await expect(balance(panel)).toContainText(`${before.owed} ₪`)
  // Everything must return to the first reading. The receipt isn't deleted but cancelled, and sums
  // leaves cancelled receipts out of both income and shares.
  expect(await sums(sql, adi)).toEqual(before)
  await told(before.owed)

  await line(panel, 'payments').getByRole('button', { name: 'סמן שולם' }).first().click()
  await notice(panel, 'סומן ✓ · הונפקה קבלה R-')
  await expect(balance(panel)).toContainText(`${marked.owed} ₪`)
  // Comparing with the first marking shows that the undone round left nothing behind: 480 is taken
  // off once, not twice.
  expect(await sums(sql, adi)).toEqual(marked)
  await unfold(panel, 'קבלות')
  // The newest receipt stands first, so the valid one of the second marking comes before the
  // cancelled one of the first.
  const [valid, cancelled] = [0, 1].map((index) => line(panel, 'receipts').getByRole('listitem').nth(index))
  await expect(valid!).not.toContainText('מבוטלת')
  await expect(cancelled!).toContainText('מבוטלת')
  await expect(cancelled!).toContainText('סיבה: בוטל סימון התשלום')
})

test('after a lost answer, another press makes no second charge, receipt, payment or month', async ({
  panel,
  sql,
}) => {
  // The newest package is read as well, because marking a month also raises what was paid for it.
  // Pending or rejected transactions don't count in owed, as sums takes approved ones only.
  const counts = async () => {
    const [{ owed, income, paid }, [bought]] = await Promise.all([
      sums(sql, eitan),
      sql`select amount_paid from client_packages where client_email = ${eitan} order by created_at desc limit 1`,
    ])
    return { owed, income, paid, bought: bought!.amount_paid }
  }
  const before = await counts()
  await openTrainee(panel, 'איתן שרון')
  const dialog = panel.getByRole('dialog')
  // Runs the same press twice, with the first answer lost and the second let through. The error
  // must be visible before the connection is restored; otherwise the second press could come
  // before the first has failed. The press has to work both times, so the form or the button must
  // still be there after the failure.
  const twice = async (words: string, press: () => Promise<unknown>) => {
    const mend = await loseAnswer(panel, words)
    await press()
    await expect(panel.getByText(/אין חיבור לשרת/).first()).toBeVisible()
    mend()
    await press()
  }

  await unfold(panel, 'מצב כספי')
  await panel.getByRole('button', { name: 'הוסף חיוב' }).click()
  // A decimal comma has to be read as 99.9, the amount that the final comparison expects.
  await dialog.getByLabel('סכום (₪)').fill('99,9')
  await dialog.getByRole('button', { name: 'משהו אחר' }).click()
  await twice('rest/v1/transaction', () => dialog.getByRole('button', { name: 'שמור' }).click())
  await notice(panel, '✓ חיוב נוסף')
  await expect(dialog).toBeHidden()

  await unfold(panel, 'לוח תשלומים')
  const open = panel.getByRole('button', { name: 'סמן שולם' })
  const month = line(panel, 'payments').getByRole('listitem').filter({ has: open }).first()
  // Has to be read before the month is marked, since the locator would then move on to the next
  // open month. Stripping everything but digits turns 1,200 ₪ into 1200, and works for whole
  // shekels only.
  const price = Number((await month.locator('.num').textContent())!.replace(/\D/g, ''))
  // Both presses go to the first open month. If the card already showed it as paid after the lost
  // answer, the second press would mark the following month, and paid would rise by two.
  await twice('rest/v1/transaction', () => open.first().click())
  await notice(panel, 'סומן ✓ · הונפקה קבלה R-')

  await unfold(panel, 'חבילת מנוי')
  await panel.getByRole('button', { name: 'עדכן תשלום' }).click()
  await dialog.getByLabel('סכום חדש ששולם (₪)').fill('12')
  // The helper above doesn't fit here, because another payment is written between the two
  // attempts. The repeated 12 must still be recognised after the form was closed and a different
  // one was used.
  const mend = await loseAnswer(panel, 'rest/v1/transaction')
  await dialog.getByRole('button', { name: 'שמור' }).click()
  await notice(panel, 'אין חיבור לשרת')
  mend()
  await dialog.getByRole('button', { name: 'ביטול' }).click()
  // This 10 lowers the debt but has no receipt and isn't entered on the package, so below it
  // appears in owed alone.
  await panel.getByRole('button', { name: 'הוסף תשלום' }).click()
  await dialog.getByLabel('סכום ששולם (₪)').fill('10')
  await dialog.getByRole('radio', { name: 'מה שפתוח' }).click()
  await dialog.getByRole('button', { name: 'שמור' }).click()
  await notice(panel, '✓ תשלום נוסף')
  await panel.getByRole('button', { name: 'עדכן תשלום' }).click()
  await dialog.getByLabel('סכום חדש ששולם (₪)').fill('12')
  await dialog.getByRole('button', { name: 'שמור' }).click()
  await dialog.getByRole('button', { name: 'לא, זה הכול' }).click() // the window shows the first 12 by now
  await notice(panel, '✓ תשלום עודכן')
  await expect(dialog).toBeHidden()

  await unfold(panel, 'קבלות')
  await panel.getByRole('button', { name: '+ הנפק קבלה' }).click()
  await dialog.getByRole('button', { name: 'הנפק והדפס' }).click()
  await expect(dialog).toContainText('יש להזין סכום תקין')
  await dialog.getByLabel('סכום (₪) *').fill('50')
  await dialog.getByRole('radio', { name: 'מה שפתוח' }).click()
  await dialog.getByLabel('תיאור השירות *').fill('גומיות התנגדות')
  // The message stands in a dialog that closes soon afterwards, so the watch begins before the
  // press and is awaited after it.
  const saved = appears(dialog, 'נשמרה · קוזז מהחוב')
  await twice('rest/v1/transaction', () => dialog.getByRole('button', { name: 'הנפק והדפס' }).click())
  await saved
  await expect(dialog).toBeHidden()

  // Each amount counts once. With 500 owed before and a month of 300, the debt is 500 + 99.9 - 10
  // - 300 - 50 = 239.9. Rounding to two places removes the binary remainder that 99.9 brings in.
  // The 12 went only to the package, so it changes neither the debt nor the income.
  expect(await counts()).toEqual({
    owed: Math.round((before.owed + 99.9 - 10 - price - 50) * 100) / 100,
    income: before.income + price + 50,
    paid: before.paid + 1,
    bought: before.bought + price + 12, // the package counts its paid months
  })
})

test('a receipt or a charge that is corrected after a lost answer is not written a second time', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'איתן שרון')
  const dialog = panel.getByRole('dialog')
  // Unlike the helper in the previous test, it presses once and leaves the dialog open, so that
  // the form can be changed before the next press.
  const loseOne = async (button: string) => {
    const mend = await loseAnswer(panel, 'rest/v1/transaction')
    await dialog.getByRole('button', { name: button }).click()
    await expect(panel.getByText(/אין חיבור לשרת/).first()).toBeVisible()
    mend()
  }
  await unfold(panel, 'קבלות')
  await panel.getByRole('button', { name: '+ הנפק קבלה' }).click()
  await dialog.getByLabel('סכום (₪) *').fill('77')
  await dialog.getByRole('radio', { name: 'מה שפתוח' }).click()
  await dialog.getByLabel('תיאור השירות *').fill('רצועות')
  await loseOne('הנפק והדפס')
  // The first press was saved without this note. The second one now differs from it and must still
  // be recognised as the same receipt.
  await dialog.getByLabel('הערות').fill('שולם בביט')
  await dialog.getByRole('button', { name: 'הנפק והדפס' }).click()
  await notice(panel, 'הקבלה הונפקה כבר בלחיצה הקודמת')
  await expect(dialog).toBeHidden()
  // One row proves that no second receipt was written, and the empty note proves that the saved
  // one wasn't changed either.
  expect(await sql`select notes from receipts where client_email = ${eitan} and amount = 77`).toEqual([
    { notes: null },
  ])

  await unfold(panel, 'מצב כספי')
  await panel.getByRole('button', { name: 'הוסף חיוב' }).click()
  await dialog.getByLabel('סכום (₪)').fill('66')
  await dialog.getByRole('button', { name: 'משהו אחר' }).click()
  await loseOne('שמור')
  // The same with a charge: the description is added only after the first press was saved, and one
  // row for 66 must remain.
  await dialog.getByLabel('תיאור').fill('בקבוק')
  await dialog.getByRole('button', { name: 'שמור' }).click()
  await notice(panel, 'הלחיצה הקודמת נשמרה')
  await expect(dialog).toBeHidden()
  expect(
    await sql`select from client_debt_transactions where client_email = ${eitan} and amount = 66`,
  ).toHaveLength(1)
})

test('a month whose mark got no answer can be unmarked and marked again', async ({ panel, sql }) => {
  await newMonth(sql)
  const before = await sums(sql, adi)
  await openTrainee(panel, 'עדי שלום')
  await unfold(panel, 'לוח תשלומים')
  const mark = line(panel, 'payments').getByRole('button', { name: 'סמן שולם' }).first()
  const mend = await loseAnswer(panel, 'rest/v1/transaction')
  await mark.click()
  await notice(panel, 'אין חיבור לשרת')
  mend()
  // Going to another trainee and back makes the card show what was really saved. The month then
  // appears as paid although its answer never arrived, which is what allows the unmarking below.
  await openTrainee(panel, 'איתן שרון')
  await openTrainee(panel, 'עדי שלום')
  await line(panel, 'payments').getByRole('button', { name: '✓ שולם' }).last().click()
  await panel.getByRole('dialog').getByRole('button', { name: 'בטל סימון' }).click()
  await notice(panel, 'הסימון בוטל')
  await mark.click()
  await notice(panel, 'סומן ✓ · הונפקה קבלה R-')
  // The debt falls by a single 480, although the month was marked twice with one undo between.
  expect(await sums(sql, adi)).toMatchObject({ owed: before.owed - 480, paid: before.paid + 1 })
})

test('a receipt for a payment that is already recorded takes nothing more off the debt', async ({
  panel,
  sql,
}) => {
  await newMonth(sql)
  await openTrainee(panel, 'עדי שלום')
  const dialog = panel.getByRole('dialog')
  await unfold(panel, 'מצב כספי')
  await panel.getByRole('button', { name: 'הוסף תשלום' }).click()
  await dialog.getByLabel('סכום ששולם (₪)').fill('130')
  await dialog.getByRole('radio', { name: 'מה שפתוח' }).click()
  await dialog.getByRole('button', { name: 'שמור' }).click()
  // Of the 480 charged, 130 is paid and 350 remains. Waiting for this also makes sure that the
  // payment is stored before the page is reloaded.
  await expect(balance(panel)).toContainText('350 ₪')

  // Until the payments have loaded, there is no form: it couldn't ask whether the receipt is for one of them.
  let isDown = true
  // The handler stays in place and reads the flag at each request, so clearing the flag is enough
  // to let the next attempt through.
  await panel.route(/rpc\/client_money/, (route) =>
    isDown ? route.fulfill({ status: 500 }) : route.fallback(),
  )
  await panel.reload()
  await unfold(panel, 'פרופיל ומנוי')
  await panel.getByRole('button', { name: '🧾 הנפק קבלה' }).click()
  await expect(dialog).toContainText('התשלומים של המתאמן לא נטענו')
  await retry(dialog, () => {
    isDown = false
  })
  await dialog.getByLabel('סכום (₪) *').fill('130')
  await dialog.getByLabel('תיאור השירות *').fill('ליווי')
  const issue = dialog.getByRole('button', { name: 'הנפק והדפס' })
  await issue.click()
  // A payment of 130 is already on record, so the form refuses to issue until the coach says
  // whether the receipt is for that one.
  await expect(dialog).toContainText('יש לבחור אם התשלום כבר רשום')
  await dialog.getByRole('button', { name: /^130 ₪/ }).click()
  await issue.click()
  await expect(dialog).toBeHidden()
  await expect(balance(panel)).toContainText('350 ₪')
  // Had the receipt been taken as new money, the debt would be 350 - 130 = 220.
  expect((await sums(sql, adi)).owed).toBe(350)
})

test('a reported payment is approved once, from its notice, and pays its month', async ({
  panelOf,
  pageOf,
  sql,
}) => {
  test.slow() // three pages in turn
  await newMonth(sql)
  const app = await pageOf('tired')
  await app.goto('/dashboard/')
  await app.locator('#hl-debt').click()
  await app.getByRole('button', { name: 'שילמתי' }).click()
  await app.getByLabel('סכום ששולם (₪)').fill('480')
  // The double click must send one report, and so one notice to the coach.
  await app.getByRole('button', { name: 'שלח לאישור' }).dblclick()
  await notice(app, '✓ הדיווח נשלח למאמן לאישור')
  await expect(app.locator('#debt-card-client')).toContainText('⏳ 480 ₪ בבדיקה אצל המאמן')
  // Counts only notices whose data has a payment_id key, which leaves out other notices about this
  // trainee.
  const told = () =>
    sql`select 1 from coach_notifications where client_email = ${adi} and data ? 'payment_id'`
  await expect.poll(told).toHaveLength(1)

  const panel = await panelOf('senior')
  await panel.getByRole('button', { name: /^התראות/ }).click()
  await panel
    .getByRole('button', { name: /עדי שלום.*דיווח על תשלום 480 ₪ \(ביט\)/ })
    .first()
    .click()
  const approve = panel.getByRole('button', { name: '✓ אשר' })
  // The whole button must be on the screen: pressing the notice has to lead the coach right to it,
  // without scrolling.
  await expect(approve).toBeInViewport({ ratio: 1 })
  // This tab has to load the payment while it is still pending. Its reject button then stays on
  // the screen after the approval, and pressing it tests a decision based on old data.
  const late = await secondTab(panel)
  await unfold(late, 'מצב כספי')
  await expect(late.getByRole('button', { name: '✗ דחה' })).toBeVisible()

  await approve.click()
  await notice(panel, '✓ התשלום אושר וירד מהחוב')
  await expect(balance(panel)).toContainText('0 ₪')
  await late.getByRole('button', { name: '✗ דחה' }).click()
  await late.getByRole('dialog').getByRole('button', { name: 'דחה' }).click()
  await notice(late, 'התשלום כבר אושר')
  // The late rejection must not bring the 480 back.
  expect((await sums(sql, adi)).owed).toBe(0)
  // The same sum is reported again: the notice of the approved payment isn't about that one.
  await sql`insert into client_debt_transactions (client_email, coach_email, type, status, amount, category)
    values (${adi}, ${roni}, 'payment', 'pending', 480, 'ביט')`
  await panel.getByRole('button', { name: /^התראות/ }).click()
  await expect(panel.getByRole('button', { name: /480 ₪ \(ביט\) — ✓ טופל/ })).toBeVisible()
  await panel.keyboard.press('Escape')
  // Removes the extra report again, so that the schedule below reflects the approved payment
  // alone.
  await sql`delete from client_debt_transactions where status = 'pending' and client_email = ${adi}`

  await unfold(panel, 'לוח תשלומים')
  // Nobody pressed the mark here; approving the report is what marked the month.
  await expect(line(panel, 'payments').getByRole('button', { name: '✓ שולם' })).toHaveCount(1)
})

test('a month that the coach hasn’t marked is shown beside debts, until a reported payment covers it', async ({
  panelOf,
  pageOf,
  sql,
}) => {
  test.slow() // two pages in turn
  await openMonth(sql)

  const app = await pageOf('tired')
  await app.goto('/dashboard/')
  await app.getByRole('button', { name: '💳 תשלומים' }).click()
  const account = app.locator('#debt-card-client')
  // Nothing was charged, so there is no debt. The 480 must appear separately, as a month that
  // isn't marked yet.
  await expect(account.getByRole('button').first()).toHaveText('💳 מצב כספי 🟢 אין חוב')
  await expect(account).toContainText('חודשי ליווי שעוד לא סומנו כשולמו · 480 ₪')

  const panel = await panelOf('senior')
  const row = list(panel).getByRole('listitem').filter({ hasText: 'עדי שלום' })
  await expect(row.getByRole('img', { name: 'חודשים שלא סומנו: 480 ₪' })).toBeVisible()
  // The sum is only in the accessible name of the picture. As text in the row it would look like a
  // debt.
  await expect(row).not.toContainText('₪')
  await panel.getByRole('button', { name: /מצב כספי כללי.*480 ₪ חודשים שלא סומנו/ }).click()
  await panel.getByRole('dialog').getByRole('button', { name: 'עדי שלום 480 ₪' }).click()
  await expect(line(panel, 'payments').getByRole('button', { name: 'סמן שולם' }).first()).toBeInViewport()

  await app.getByRole('button', { name: 'שילמתי' }).click()
  await app.getByLabel('סכום ששולם (₪)').fill('480')
  await app.getByRole('button', { name: 'שלח לאישור' }).click()
  await notice(app, '✓ הדיווח נשלח למאמן לאישור')
  // The panel was opened before the trainee's report, so it is loaded again to show it. The row's
  // locator survives the reload because it is looked up at each use.
  await panel.reload()
  await panel.getByRole('button', { name: '✓ אשר' }).click()
  await notice(panel, '✓ התשלום אושר וירד מהחוב')
  await expect(row).not.toContainText('480')
})

test('marking a month writes only what isn’t recorded yet', async ({ panel, sql }) => {
  await openMonth(sql)
  // Only the income is taken. There are no transactions at this point, and a sum over no rows is
  // null, not 0.
  const { income } = await sums(sql, adi)
  await openTrainee(panel, 'עדי שלום')
  // Another dialog may lie beneath the one in use, and the last in the page is the one opened on
  // top.
  const dialog = panel.getByRole('dialog').last()
  await unfold(panel, 'מצב כספי')
  await panel.getByRole('button', { name: 'הוסף תשלום' }).click()
  await dialog.getByLabel('סכום ששולם (₪)').fill('300')
  await dialog.getByRole('radio', { name: 'מה שפתוח' }).click()
  await dialog.getByRole('button', { name: 'שמור' }).click()
  await unfold(panel, 'לוח תשלומים')
  await panel.getByRole('button', { name: 'סמן שולם' }).first().click()
  await dialog.getByRole('button', { name: 'רק 300 ₪' }).click()
  await notice(panel, 'סומן ✓ · הונפקה קבלה R-')
  // The month's charge is written now, together with the missing part of the payment: 480 - 300 -
  // 180 = 0. The receipt covers only the new 180, so the income doesn't include the 300 recorded
  // earlier.
  expect(await sums(sql, adi)).toMatchObject({ owed: 0, income: income + 180 })
})

test('a month that is paid a few days early is recorded with one answer, and nobody asks for it again', async ({
  panel,
  pageOf,
  sql,
}) => {
  await openMonth(sql)
  await sql`insert into client_debt_transactions ${sql({ client_email: adi, coach_email: roni, type: 'payment', amount: 480, txn_date: '2026-12-04' })}`
  await openTrainee(panel, 'עדי שלום')
  await unfold(panel, 'קבלות')
  await panel.getByRole('button', { name: '+ הנפק קבלה' }).click()
  const dialog = panel.getByRole('dialog')
  // Differs on purpose from the recorded 480, so the form asks what the money is for. Once the
  // amount is changed to 480 below, it also has to ask whether this is the same payment.
  await dialog.getByLabel('סכום (₪) *').fill('490')
  await dialog.getByLabel('תיאור השירות *').fill('ליווי')
  await expect(dialog).toContainText('הכול שולם. התשלום האחרון: 480 ₪, 4.12.2026')
  await dialog.getByRole('button', { name: 'הנפק והדפס' }).click()
  await expect(dialog).toContainText('יש לבחור על מה התשלום')
  await dialog.getByRole('radio', { name: 'תשלום מראש' }).click()
  await dialog.getByLabel('סכום (₪) *').fill('480')
  await dialog.getByRole('button', { name: 'לא, זה תשלום נוסף' }).click()
  await dialog.getByRole('button', { name: 'הנפק והדפס' }).click()
  await expect(dialog).toContainText('נשמרה')
  // Money paid in advance has no charge to be set against yet.
  await expect(dialog).not.toContainText('קוזז מהחוב')

  // Moves the plan into the past so that the renewal finds it ended yesterday. On 10 March 2027 it
  // would run from 7 February to 9 March. The renewal then opens a month that the advance payment
  // has to cover.
  await sql`update clients set auto_renew = true, coaching_start = coaching_start - 31, coaching_end = ${currentDay()}::date - 1 where email = ${adi}`
  await sql`select run_auto_renewals()`
  await panel.reload()
  await unfold(panel, 'מצב כספי')
  await expect(balance(panel)).toContainText('אין חוב')
  await expect(list(panel).getByRole('listitem').filter({ hasText: 'עדי שלום' })).not.toContainText('₪')
  await unfold(panel, 'לוח תשלומים')
  // Two payments of 480 stand against two months, so none may be left to mark.
  await expect(line(panel, 'payments').getByRole('button', { name: 'סמן שולם' })).toHaveCount(0)
  const app = await pageOf('tired')
  await app.goto('/dashboard/')
  await app.getByRole('button', { name: '💳 תשלומים' }).click()
  await expect(app.locator('#debt-card-client .key-figures')).toContainText('🟢 אין חוב')
})

test('money that came in two halves gets one receipt, and another payment of the same sum gets its own', async ({
  panel,
  sql,
}) => {
  await openMonth(sql)
  const half = { client_email: adi, coach_email: roni, type: 'payment', amount: 240, category: 'מזומן' }
  // Two halves and one full payment, with no receipt for any of them. The first reading comes
  // after this insert, so only receipts can change the totals from here on.
  await sql`insert into client_debt_transactions ${sql([half, half, { ...half, amount: 480 }])}`
  const before = await sums(sql, adi)
  await openTrainee(panel, 'עדי שלום')
  await unfold(panel, 'לוח תשלומים')
  await line(panel, 'payments').getByRole('button', { name: 'בלי קבלה' }).click()
  const dialog = panel.getByRole('dialog').last()
  const halves = dialog.getByRole('button', { name: /^240 ₪/ })
  // One half is already chosen when the form opens, and this picks the other. A click fails if
  // several elements match, so it also shows that exactly one half was left.
  await halves.and(dialog.locator('[aria-pressed=false]')).click()
  await expect(dialog.getByLabel('סכום (₪) *')).toHaveValue('480')
  await dialog.getByRole('button', { name: 'הנפק והדפס' }).click()
  await expect(dialog).toBeHidden()
  // The receipt is tied to payments that exist, so the income rises by 480 while the debt and the
  // paid months stay as they were.
  expect(await sums(sql, adi)).toEqual({ ...before, income: before.income + 480 })

  await unfold(panel, 'מצב כספי')
  await panel.getByRole('button', { name: 'הצג פירוט' }).click()
  // Both halves show the receipt they share, which makes two mentions. The separate 480 still has
  // none, and its own receipt brings the mentions to three.
  await expect(dialog.getByText(/קבלה R-/)).toHaveCount(2)
  await dialog.getByRole('button', { name: 'בלי קבלה' }).click()
  await dialog.getByLabel('תיאור השירות *').fill('ליווי')
  await dialog.getByRole('button', { name: 'הנפק והדפס' }).click()
  await expect(dialog.getByText(/קבלה R-/)).toHaveCount(3)
  await expect(dialog.getByRole('button', { name: 'בלי קבלה' })).toHaveCount(0)
})

test('a receipt prints on one page with the data of its day, and a cancelled one has a stamp', async ({
  panel,
  sql,
}) => {
  // Prices include the tax: 100 / 1.18 is 84.75, and the other 15.25 is tax.
  await sql`update coaches set biz_type = 'licensed', vat_rate = 18 where email = ${roni}`
  await openTrainee(panel, 'איתן שרון')
  await unfold(panel, 'קבלות')
  await panel.getByRole('button', { name: '+ הנפק קבלה' }).click()
  const dialog = panel.getByRole('dialog')
  await dialog.getByLabel('סכום (₪) *').fill('100')
  await dialog.getByRole('radio', { name: 'משהו חדש, שלא חויב' }).click()
  // The tags must be printed as plain characters and not act as markup. The repeated text and the
  // long note also put the one-page limit to the test.
  await dialog.getByLabel('תיאור השירות *').fill('<b>ליווי</b> '.repeat(9))
  await dialog.getByLabel('הערות (אופציונלי)').fill('שורה ארוכה מאוד '.repeat(12))
  // The wait for the new window starts before the press that opens it, or the event could be
  // missed.
  const opened = panel.waitForEvent('popup')
  await dialog.getByRole('button', { name: 'הנפק והדפס' }).click()
  const paper = await opened
  await expect(paper.locator('body')).toContainText('סכום לפני מע״מ: 84.75 ₪')
  await expect(paper.locator('body')).toContainText('מע״מ 18%: 15.25 ₪')
  await expect(paper.locator('body')).toContainText('<b>ליווי</b>')
  // Reads the PDF as latin1, one character for each byte, and counts its page objects. The word
  // boundary keeps the /Pages entry, which holds the tree of pages, out of the count.
  const pages = async (page: Page) =>
    (await page.pdf({ preferCSSPageSize: true })).toString('latin1').match(/\/Type\s*\/Page\b/g)?.length
  expect(await pages(paper)).toBe(1)
  await paper.close()
  await expect(dialog).toBeHidden()

  // Changes the coach's data after the receipt was issued. The reprint below must still show the
  // old name and the tax amount from the day of issue.
  await sql`update coaches set biz_type = 'exempt', name = 'שם אחר' where email = ${roni}`
  const row = line(panel, 'receipts').getByRole('listitem').first()
  const choose = async (what: string) => {
    await row.getByRole('button').click()
    await panel.getByRole('menuitem', { name: what }).click()
  }
  await choose('✕ בטל')
  await expect(dialog).toContainText('• גם החיוב שנרשם עם הקבלה יימחק')
  // Backing out of the dialog must leave the receipt valid, so the cancelling starts again from
  // the menu.
  await dialog.getByRole('button', { name: 'השאר' }).click()
  await expect(row).not.toContainText('מבוטלת')
  await choose('✕ בטל')
  await dialog.getByRole('textbox').fill('סכום שגוי')
  await dialog.getByRole('button', { name: 'בטל קבלה' }).click()
  await expect(row).toContainText('סיבה: סכום שגוי')

  const again = panel.waitForEvent('popup')
  await choose('🖨 הדפס')
  const cancelled = await again
  await expect(cancelled.locator('body')).toContainText('✕ קבלה מבוטלת')
  await expect(cancelled.locator('body')).toContainText('רוני לביא')
  await expect(cancelled.locator('body')).toContainText('84.75 ₪')
  // The stamp takes up space too and must not push the text onto a second page.
  expect(await pages(cancelled)).toBe(1)
})

test('nothing is written while the data has not loaded, and two devices create one package', async ({
  panelOf,
  sql,
}) => {
  await sql`insert into clients ${sql({ email: 'gal@example.test', name: 'גל חדש', coach_email: roni, coaching_start: currentDay(), coaching_end: '2099-01-01' })}`
  const panel = await panelOf('senior')
  // Makes the money request fail. Without its answer the card can't know whether a package exists,
  // so it must not offer to create one.
  await panel.route('**/rpc/client_money', (route) =>
    route.fulfill({ status: 504, json: { message: 'slow' } }),
  )
  await openTrainee(panel, 'גל חדש')
  await unfold(panel, 'חבילת מנוי')
  await expect(line(panel, 'debts')).toContainText('לא נטען')
  await expect(panel.getByRole('button', { name: 'צור חבילה' })).toBeHidden()
  await retry(line(panel, 'package'), () => panel.unrouteAll())
  await expect(panel.getByRole('button', { name: 'צור חבילה' })).toBeVisible()

  // The second tab loads before either has created a package, so both show the empty form. The
  // first to save wins with 900, and the other's 700 is refused.
  const other = await secondTab(panel)
  await unfold(other, 'חבילת מנוי')
  for (const [page, price] of [
    [panel, '900'],
    [other, '700'],
  ] as const) {
    await page.getByLabel('מחיר חבילה (₪)').fill(price)
    await page.getByRole('button', { name: 'צור חבילה' }).click()
  }
  await notice(other, 'כבר נוצרה חבילה למתאמן הזה ממכשיר אחר')

  // Each tab adds to what the other has added, and a form saves only the fields that were changed.
  await panel.getByRole('button', { name: '✓ פגישה בוצעה' }).click()
  await notice(panel, '✓ פגישה תועדה')
  // This tab may still show the count from before the other's press. Both meetings must be
  // counted, so the result is 2 and not 1.
  await other.getByRole('button', { name: '✓ פגישה בוצעה' }).click()
  await notice(other, '✓ פגישה תועדה')
  // Changes the paid amount behind the open form. Saving the form must not write its older value
  // back, because that field wasn't touched.
  await sql`update client_packages set amount_paid = 300 where client_email = 'gal@example.test'`
  await unfold(other, 'ערוך חבילה')
  await other.getByLabel('הערות').last().fill('שילם מראש')
  // A slow phone may render only after the second of two changes.
  await other.locator('.package-fields').evaluate((fields) => {
    for (const [field, value] of [
      ['select', '3'],
      ['.date input', '1.2.27'],
    ] as const) {
      // Setting a value from code fires no event, so it is dispatched by hand. Both changes happen
      // in one go with no rendering between them, and the second must not discard the first.
      const input = fields.querySelector<HTMLInputElement>(field)!
      input.value = value
      input.dispatchEvent(new Event('change'))
    }
  })
  await other.getByRole('button', { name: 'עדכן חבילה' }).click()
  await notice(other, '✓ חבילה נשמרה!')
  // The end date is read as text, so that no time zone can shift the day.
  const rows = await sql`select amount_total, amount_paid, sessions_used, notes, plan_months, end_date::text
    from client_packages where client_email = 'gal@example.test'`
  // The 900 is from the tab that saved first, and the 300 from the direct update. Three months
  // from 1 February 2027 end on 1 May 2027, which needs both changed fields to have been kept.
  expect([...rows]).toEqual([
    {
      amount_total: 900,
      amount_paid: 300,
      sessions_used: 2,
      notes: 'שילם מראש',
      plan_months: 3,
      end_date: '2027-05-01',
    },
  ])
})
