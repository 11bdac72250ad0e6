/** A coach mistypes a trainee's period, plan or price and corrects it. All screens ask for what was agreed. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { addDays, addMonths, currentDay, daysBetween } from '../domain/calendar.ts'
import { number } from '../domain/numbers.ts'
import { date, monthYear } from '../public/ui/dates.ts'
import { expect, list, notice, notices, openTrainee, test as road, secondTab, unfold } from './road.ts'

/**
 * Adds the trainee's app to the fixtures. Playwright prepares it for those tests that name it in
 * their parameters, so the others open no extra page.
 */
const test = road.extend<{ app: Page }>({
  /** The trainee's own app. */
  app: async ({ pageOf }, use) => use(await pageOf('tired')),
})

/** A trainee who can also sign in. */
const adi = 'adi@example.test'
/**
 * Has a name of its own because one test also picks this plan in the form.
 */
const monthly = 'ליווי חודשי'
/**
 * The key is the number of months, from which `begin` derives the end of the period.
 */
const plans = { 1: monthly, 3: 'ליווי 3 חודשים' }

/** Begins the trainee's first period. Nobody has charged its months, and nobody else owes anything. */
async function begin(sql: Sql, start: string, months: 1 | 3, price: number): Promise<void> {
  // A trainee who was added today has no renewal yet.
  await sql`update clients set plan_type = null, created_at = now() - interval '1 year' where email = ${adi}`
  // Empties both tables for everybody, not just for this trainee. The lobby adds up what all
  // trainees owe, and `allAsk` compares that sum with this one trainee's.
  await sql`delete from client_debt_transactions`
  await sql`delete from client_payments`
  // The end is the same day of the month as the start: three months from 1 March end on 1 June,
  // which is also the day a next period would begin.
  const period = { plan_type: plans[months], coaching_start: start, coaching_end: addMonths(start, months) }
  // The `sql(...)` helper turns the object into the list of columns to set. The months aren't
  // inserted here; this sets the dates and the price they follow from. The plan was cleared above,
  // so the period is entered as a first one.
  await sql`update clients set ${sql({ ...period, subscription_price: price })} where email = ${adi}`
}

/**
 * A reload closes the card, so tests that reload the panel call this again before they touch the
 * form.
 */
async function openProfile(panel: Page): Promise<void> {
  await openTrainee(panel, 'עדי שלום')
  await unfold(panel, 'פרופיל ומנוי')
}

/**
 * Returns after the click. A save may end in a notice, a question or a refusal, and the caller
 * waits for the one it expects.
 */
const save = (panel: Page) => panel.getByRole('button', { name: 'שמור פרטים' }).click()

/** What the form says that a typed start means. */
const meaning = (panel: Page) => panel.getByRole('radiogroup', { name: 'תאריך ההתחלה החדש הוא' })

/** Types the start of the period, and reads what the form says about it. */
async function typeStart(panel: Page, day: string, says: string): Promise<void> {
  // `date` writes the day the way the form's fields show it. Leaving the field with Tab makes the
  // form work out the meaning. A test that saves without having left the field is told to look
  // first.
  await panel.getByLabel('תחילת מנוי').fill(date(day))
  await panel.keyboard.press('Tab')
  // Expects an option that the form has chosen by itself. Where it leaves the choice open, tests
  // fill in the field and pick the option themselves.
  await expect(meaning(panel).getByRole('radio', { checked: true })).toHaveText(says)
}

/**
 * For starts whose preselected meaning is the wanted one: it saves without touching the options.
 */
async function moveStart(panel: Page, day: string, says: string): Promise<void> {
  await typeStart(panel, day, says)
  await save(panel)
}

async function pay(panel: Page, amount: number, what?: string): Promise<void> {
  await unfold(panel, 'מצב כספי')
  await panel.getByRole('button', { name: 'הוסף תשלום' }).click()
  // The dialog opened last is the one meant, in case another is still on the page.
  const dialog = panel.getByRole('dialog').last()
  await dialog.getByLabel('סכום ששולם (₪)').fill(`${amount}`)
  // The dialog asks what the payment is for just in some cases, so the choice is made when a
  // caller names it.
  if (what) await dialog.getByRole('radio', { name: what }).click()
  await dialog.getByRole('button', { name: 'שמור' }).click()
  await notice(panel, '✓ תשלום נוסף')
  // Waits until the dialog has gone, or a later search for the last dialog could still find this
  // one.
  await expect(dialog).toBeHidden()
}

/** Records a payment without the coach's page, which would ask about another one of the same sum. */
const received = (sql: Sql, amount: number, txn_date = currentDay()) =>
  sql`insert into client_debt_transactions ${sql({ client_email: adi, coach_email: 'roni@example.test', type: 'payment', amount, txn_date })}`

/** Expects the card, the list, the lobby and the trainee's app to ask for the same. `months`: what nobody has charged. */
async function allAsk(panel: Page, app: Page, { debt = 0, months = 0 }): Promise<void> {
  // With `{}`, nothing may be open on any of the four screens. The screens are read one after the
  // other, so a caller must wait for its save to finish first.
  await unfold(panel, 'מצב כספי')
  const account = panel.locator('#debts')
  await expect(account.locator('.key-figures').first()).toContainText(`${number(debt)} ₪`)
  // A credit would also leave the debt at 0, so its absence is checked separately. This is how a
  // payment counted twice comes to light.
  await expect(account).not.toContainText('זכות')
  const row = list(panel).getByRole('listitem').filter({ hasText: 'עדי שלום' })
  const unmarked = row.getByRole('img', { name: `חודשים שלא סומנו: ${number(months)} ₪` })
  // The mark is missing altogether when no month is open, instead of showing 0 ₪.
  await expect(unmarked).toHaveCount(months ? 1 : 0)
  // The amount of the unmarked months is the name of an image and not text. A row without debt can
  // therefore be checked for having no ₪ in it, even if months are open.
  if (debt) await expect(row).toContainText(`₪${number(debt)}`)
  else await expect(row).not.toContainText('₪')

  // The lobby is read in a tab of its own, so the panel keeps the card that the test goes on with.
  const lobby = await secondTab(panel)
  await lobby.getByRole('button', { name: 'בית' }).first().click()
  // The `\D` in front makes sure that a number is matched from its first digit: 0 ₪ must not be
  // found at the end of 500 ₪. `[^]*` skips whatever stands between the two figures, line breaks
  // included.
  await expect(lobby.getByRole('button', { name: 'מצב כספי כללי' })).toContainText(
    new RegExp(`(^|\\D)${number(debt)} ₪\\s*חוב פתוח כולל[^]*\\D${number(months)} ₪\\s*חודשים שלא סומנו`),
  )
  await lobby.close()

  // Loading the app again makes it read the state after the coach's last save.
  await app.goto('/dashboard/')
  await app.getByRole('button', { name: '💳 תשלומים' }).click()
  const own = app.locator('#debt-card-client')
  await expect(own.locator('.key-figures')).toContainText(`${number(debt)} ₪`)
  const open = own.getByText('חודשי ליווי שעוד לא סומנו כשולמו')
  // As in the list, the line about open months disappears when there are none.
  if (months) await expect(open).toContainText(`${number(months)} ₪`)
  else await expect(open).toHaveCount(0)
}

test('saving the profile tells what the trainee is asked for now, if that has changed', async ({
  panel,
  sql,
}) => {
  const today = currentDay()
  // One month of 480 that begins today. Lowering the price to 95 changes what is asked for, so the
  // notice names both sums.
  await begin(sql, today, 1, 480)
  await openProfile(panel)
  await panel.getByLabel('מחיר לחודש (₪)').fill('95')
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓ · לגבייה: 95 ₪ במקום 480 ₪')
  await received(sql, 95)
  // The payment was written straight to the database, and the open card doesn't know it yet.
  await panel.reload()
  await openProfile(panel)
  await panel.getByLabel('מחיר לחודש (₪)').fill('80')
  await save(panel)
  // The month has been paid at 95, so a new price needs a decision on whether it applies there,
  // too. With yes, 95 paid for a month of 80 leaves a credit of 15.
  const question = panel.getByRole('dialog').filter({ hasText: 'כבר שולמו חודשים לפי 95 ₪' })
  await question.getByRole('button', { name: 'כן' }).click()
  await notice(panel, 'פרטים נשמרו ✓ · זכות: 15 ₪')
  // A change that has nothing to do with money. The notice must then come without a sum.
  await panel.getByLabel('שם', { exact: true }).fill('עדי שלום־לוי')
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓')
  // Compares the whole text of the notices, so a sum appended to the message would be found.
  expect(await notices(panel)).toEqual(['פרטים נשמרו ✓'])
})

test('whoever leaves early isn’t asked for the rest and isn’t renewed, and after a save only the coach renews them again', async ({
  panel,
  sql,
}) => {
  const today = currentDay()
  await begin(sql, today, 3, 500)
  // Renewal is on at the start, so that the form has something to switch off when the end moves
  // forward.
  await sql`update clients set auto_renew = true where email = ${adi}`
  const tick = panel.getByLabel('חידוש אוטומטי')
  const endField = panel.locator('#profile .field').filter({ hasText: 'סיום מנוי' })
  // Types an end and checks that the tick and the hint beside the field agree with each other. The
  // tick isn't clicked here: it has to follow the date.
  const typeEnd = async (end: string, renews: boolean) => {
    await panel.getByLabel('סיום מנוי').fill(date(end))
    await panel.keyboard.press('Tab')
    await expect(tick).toBeChecked({ checked: renews })
    await expect(endField.locator('.hint')).toHaveText(renews ? 'יתחדש אוטומטית' : 'לא יתחדש אוטומטית')
  }
  await openProfile(panel)
  await typeEnd(addDays(today, 20), false)
  // Going back to the stored end, before anything is saved, brings the renewal back as well.
  await typeEnd(addMonths(today, 3), true)
  await typeEnd(addDays(today, 20), false)
  // The form announces the new sum before the save. In 20 days just the first of the three months
  // begins, so 500 remain of 3 × 500 = 1,500.
  await expect(panel.locator('#profile .foot')).toContainText('לגבייה: 500 ₪ במקום 1,500 ₪')
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓ · לא יתחדש · לגבייה: 500 ₪ במקום 1,500 ₪')
  // After the save, the renewal is off in the database. The same later end that switched it on
  // before now leaves it off, and the coach has to tick it.
  await typeEnd(addMonths(today, 3), false)
  await tick.click()
  await save(panel)
  // The longer period asks for 1,500 again. Of these, 500 are due now, as the other two months
  // haven't begun.
  await notice(panel, 'פרטים נשמרו ✓ · לגבייה: 1,500 ₪ במקום 500 ₪ · עכשיו: 500 ₪')
})

test('on the last day, months without coaching can be dropped, unless the night renews the trainee', async ({
  panel,
  app,
  sql,
}) => {
  const today = currentDay()
  // Starts on the first day of a month, three months back: on 15 June this gives 1 March. The
  // three months are then March, April and May, and their names can be checked in the question.
  const start = addMonths(`${today.slice(0, 7)}-01`, -3)
  await begin(sql, start, 3, 500)
  // The period now ends today and would be renewed by the night. As long as that is so, the button
  // for dropping months must stay hidden.
  await sql`update clients set coaching_end = ${today}, auto_renew = true where email = ${adi}`
  // Pays the first of the three months, which the schedule shows as 1/3.
  await received(sql, 500)
  await openTrainee(panel, 'עדי שלום')
  await unfold(panel, 'לוח תשלומים')
  const drop = panel.getByRole('button', { name: 'מחק מהלוח את מה שלא חויב' })
  await expect(panel.locator('#payments')).toContainText('1/3')
  await expect(drop).toBeHidden()
  await unfold(panel, 'פרופיל ומנוי')
  await panel.getByLabel('חידוש אוטומטי').click()
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓ · לא יתחדש')
  // With the renewal switched off, the button appears without a reload.
  await drop.click()
  const question = panel.getByRole('dialog')
  // The question names the second and third month. The first is paid and must not be offered.
  await expect(question).toContainText(`${monthYear(addMonths(start, 1))}, ${monthYear(addMonths(start, 2))}`)
  await question.getByRole('button', { name: 'מחק' }).click()
  await expect(drop).toBeHidden()
  await expect(panel.locator('#payments')).toContainText('לא לגבייה')
  await allAsk(panel, app, {})
})

test('a reported payment that the coach has also written down counts once', async ({ panel, app, sql }) => {
  const today = currentDay()
  await begin(sql, today, 1, 800)
  // The trainee reports the payment first, and the report then waits for the coach.
  await app.goto('/dashboard/')
  await app.getByRole('button', { name: '💳 תשלומים' }).click()
  const account = app.locator('#debt-card-client')
  await account.getByRole('button', { name: '💰 שילמתי' }).click()
  await app.getByLabel('סכום ששולם (₪)').fill('800')
  await app.getByRole('button', { name: 'שלח לאישור' }).click()
  await notice(app, '✓ הדיווח נשלח למאמן לאישור')

  await openTrainee(panel, 'עדי שלום')
  await unfold(panel, 'מצב כספי')
  // A locator is evaluated anew at each use. The same constant therefore stands for the payment
  // form here and for the question about the two payments further down.
  const dialog = panel.getByRole('dialog').last()
  await panel.getByRole('button', { name: 'הוסף תשלום' }).click()
  await dialog.getByLabel('סכום ששולם (₪)').fill('800')
  await expect(dialog).toContainText('ומחכה לאישור. אם זה אותו תשלום, אשר את הדיווח')
  // The form has warned that a report of the same sum is waiting. The coach saves nevertheless,
  // and now the payment exists as an entry and as a report.
  await dialog.getByRole('button', { name: 'שמור' }).click()
  await notice(panel, '✓ תשלום נוסף')

  const debts = panel.locator('#debts')
  await expect(debts).toContainText('⚠️ כבר רשום תשלום של 800 ₪')
  await debts.getByRole('button', { name: '✓ אשר' }).click()
  // Confirming that both are the same payment settles the report without adding 800 a second time.
  // Counted twice, the sum would show as a credit, which `allAsk` rules out.
  await dialog.getByRole('button', { name: 'כן, אותו תשלום' }).click()
  await notice(panel, 'התשלום נשאר רשום פעם אחת')
  await allAsk(panel, app, {})
  // `allAsk` has loaded the app again, so this reads the trainee's account after the coach's
  // decision.
  await expect(account).not.toContainText('בבדיקה')
})

test('a start that is put off takes along what was paid, and one near the last day renews', async ({
  panel,
  app,
  sql,
}) => {
  const today = currentDay()
  test.slow() // two pages in turn
  const row = async () =>
    (
      await sql`select coaching_start::text as start, coaching_end::text as end from clients where email = ${adi}`
    )[0]!
  // 23 days ago, so the first month is nearly over and a start of today may be a correction or a
  // renewal.
  const first = addDays(today, -23)
  await begin(sql, first, 3, 500)
  await openProfile(panel)
  // Pays all three months, 3 × 500 = 1,500, so that the two meanings of the new start differ in
  // what they still ask for.
  await pay(panel, 1500, 'מה שפתוח')

  // The field isn't left with Tab, so the coach can't have read the meaning yet. The first save
  // has to stop and show it.
  await panel.getByLabel('תחילת מנוי').fill(date(today))
  await save(panel)
  await notice(panel, 'בדוק מה אומר תאריך ההתחלה החדש, ולחץ שוב על שמור פרטים')
  expect((await row()).start, 'nothing is saved that the coach hasn’t seen').toBe(first)
  // A renewal today means three new months for 1,500. One of the paid months has been used and
  // two, worth 1,000, carry over, so 500 are still to be paid. A correction moves the same three
  // months and costs nothing.
  await expect(meaning(panel).getByRole('radio')).toHaveText([
    'תיקון התאריך · אין גבייה נוספת',
    'חידוש · עוד 500 ₪ לגבייה', // two of the months that were paid go on
  ])
  // Now that the meaning has been shown, the second save accepts the preselected correction. The
  // end moves along with the start, to three months from today.
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓')
  expect(await row()).toEqual({ start: today, end: addMonths(today, 3) })
  await allAsk(panel, app, {})

  // Two ways to the same renewal: typing today's date, and the button that fills it in. Each
  // begins with a fresh period and must end with the same sums.
  for (const renew of [
    () => moveStart(panel, today, 'חידוש · עוד 500 ₪ לגבייה'),
    () =>
      panel
        .getByRole('button', { name: 'חדש מהיום' })
        .click()
        .then(() => save(panel)),
  ]) {
    await begin(sql, addMonths(today, -1), 1, 500)
    // Sets the end to today explicitly. Going one month back and one forward needn't return to the
    // same day when the months differ in length.
    await sql`update clients set coaching_end = ${today} where email = ${adi}`
    await received(sql, 500)
    await panel.reload()
    await openProfile(panel)
    await renew()
    await notice(panel, 'פרטים נשמרו ✓ · לגבייה: 500 ₪ במקום 0 ₪')
    // The old month is paid, so what is open is the one new month of 500.
    await allAsk(panel, app, { months: 500 })
  }
})

test('the first dates of a new coach begin a period, so the form asks nothing', async ({ pageOf, sql }) => {
  const today = currentDay()
  // Begun 40 days ago, so a start of today would raise the question of its meaning if the coach
  // stayed the same.
  await begin(sql, addDays(today, -40), 3, 500)
  const owner = await pageOf('owner')
  await owner.goto('/admin/')
  await owner.getByRole('searchbox', { name: 'חיפוש לקוח' }).fill(adi)
  await owner.locator('.pick').first().click()
  await owner.getByLabel('מאמן אחראי').selectOption({ label: 'עמית ברק' })
  await owner.getByLabel('תחילת מנוי').fill(date(today))
  await owner.keyboard.press('Tab')
  // The form derives the end from the plan of three months, although just the start was typed.
  await expect(owner.getByLabel('סיום מנוי')).toHaveValue(date(addMonths(today, 3)))
  await expect(meaning(owner)).toBeHidden()
  await save(owner)
  await owner.getByRole('button', { name: 'העבר', exact: true }).click()
  await notice(owner, 'פרטים נשמרו ✓')
  // The new coach has a month that begins today, numbered as the second period. So the old period
  // wasn't moved: a new one was begun after it.
  const rows = await sql`
    select coach_email, period from client_payments where client_email = ${adi} and period_start = ${today} and hidden_by is null`
  expect(rows).toEqual([{ coach_email: 'amit@example.test', period: 2 }])
})

test('two tabs that renew the same period begin one, and both show its months', async ({ panel, sql }) => {
  await begin(sql, addMonths(currentDay(), -1), 1, 500)
  await openProfile(panel)
  // Opened before the first tab saves, so both tabs show the old period when their button is
  // pressed.
  const other = await secondTab(panel)
  await openProfile(other)
  for (const tab of [panel, other]) {
    await tab.getByRole('button', { name: 'חדש מהיום' }).click()
    await save(tab)
    await notice(tab, 'פרטים נשמרו ✓')
    // Both tabs must end with the schedule of the new period, one month and none paid. This
    // includes the second, whose renewal had already happened.
    await expect(tab.locator('#payments')).toContainText('0/1')
  }
  const [open] = await sql`select count(*)::int as months from client_payments where client_email = ${adi}`
  // One month of the old period and one of the new. Had the second tab renewed again, there would
  // be three.
  expect(open!.months).toBe(2)
})

test('if the night renews a trainee while the form is open, the coach looks again before anything is saved', async ({
  panel,
  sql,
}) => {
  const today = currentDay()
  // Together with the end set below, the period is over since yesterday, which makes it due for
  // the nightly renewal.
  const first = addDays(addMonths(today, -1), -1)
  await begin(sql, first, 1, 500)
  await sql`update clients set auto_renew = true, coaching_end = ${addDays(today, -1)} where email = ${adi}`
  await openProfile(panel)
  await typeStart(panel, today, 'חידוש · עוד 500 ₪ לגבייה')
  // Does the night's work at this moment, between typing the date and saving it.
  await sql`select run_auto_renewals()`
  await save(panel)
  // The coach agreed to a renewal of the old period. It has been renewed since, so saving now
  // would begin yet another one, and the form asks again.
  await notice(panel, 'המנוי התחדש בינתיים. בדוק מה אומר תאריך ההתחלה החדש, ולחץ שוב על שמור פרטים')
  const stored = () => sql`select coaching_start::text as start, periods from clients where email = ${adi}`
  const [renewed] = await stored()
  // The night's period starts where the old one ended, which was yesterday.
  expect(renewed!.start).toBe(addDays(today, -1))
  // Its first period was entered late, so the page doesn't know which of the two begins today.
  await meaning(panel).getByRole('radio', { name: 'תיקון התאריך · אין גבייה נוספת' }).click()
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓')
  // As a correction, the save moves the start by one day and leaves the number of periods alone.
  expect(await stored()).toEqual([{ ...renewed, start: today }])
})

test('if the night renews a trainee while the owner is asked about a price, the owner looks again, too', async ({
  pageOf,
  sql,
}) => {
  const today = currentDay()
  const first = addDays(addMonths(today, -1), -1)
  await begin(sql, first, 1, 500)
  await received(sql, 500)
  await sql`update clients set auto_renew = true, coaching_end = ${addDays(today, -1)} where email = ${adi}`
  // Marks the month as paid, which is what makes the form ask whether a new price applies to it.
  // That question is the pause in which the renewal happens.
  await sql`update client_payments set paid = true where client_email = ${adi}`
  const owner = await pageOf('owner')
  await owner.goto('/admin/')
  await owner.getByRole('searchbox', { name: 'חיפוש לקוח' }).fill(adi)
  await owner.locator('.pick').first().click()
  await owner.getByLabel('מחיר לחודש (₪)').fill('550')
  // Two days after the first start, this is taken for a correction of a period that the night is
  // about to replace.
  await typeStart(owner, addDays(first, 2), 'תיקון התאריך · אין גבייה נוספת')
  await save(owner)
  const question = owner.getByRole('dialog').filter({ hasText: 'כבר שולמו חודשים לפי 500 ₪' })
  await expect(question).toBeVisible()
  // Runs while the question is open: the save has been started but not finished.
  await sql`select run_auto_renewals()`
  // The wait begins before the event, and the answer is awaited before the question is settled. By
  // then the page has read the renewed period, and the save must still notice that the owner
  // decided on the earlier one.
  const loaded = owner.waitForResponse('**/rest/v1/clients/select')
  await owner.evaluate(() => document.dispatchEvent(new Event('visibilitychange'))) // back from another tab
  await loaded
  await question.getByRole('button', { name: 'לא' }).click()
  await notice(owner, 'המנוי התחדש בינתיים. בדוק מה אומר תאריך ההתחלה החדש')
  const [stored] = await sql`select coaching_start::text as start from clients where email = ${adi}`
  // Neither the typed start nor anything else has replaced the one that the renewal set.
  expect(stored!.start).toBe(addDays(today, -1))
})

test('typing the old start takes a renewal back', async ({ panel, app, sql }) => {
  const today = currentDay()
  const first = addDays(today, -19)
  await begin(sql, first, 1, 850)
  await openProfile(panel)
  await pay(panel, 850)
  await panel.getByRole('button', { name: 'חדש מהיום' }).click()
  await save(panel)
  // Nothing is preselected 19 days into a month, so the save is refused until the coach has
  // chosen.
  await notice(panel, 'בחר קודם מה אומר תאריך ההתחלה החדש') // long before the end, it may also be a correction
  await meaning(panel).getByRole('radio', { name: 'חידוש · עוד 850 ₪ לגבייה' }).click()
  await save(panel)
  await notice(panel, 'לגבייה: 850 ₪ במקום 0 ₪')
  // Cuts the year off the date, as in 5.3.2026 to 5.3, because the option names the day of the
  // renewal without it.
  const day = date(today).replace(/\.\d+$/, '')
  await moveStart(panel, first, `ביטול החידוש מ-${day} · בלי הגבייה שלו`)
  // Typing the old start removes the renewal together with its 850. The first month was paid with
  // 850, so nothing stays open and no credit arises.
  await notice(panel, 'לגבייה: 0 ₪ במקום 850 ₪')
  await allAsk(panel, app, {})
})

test('a first start that was typed too early, and renewed by a night, can be corrected', async ({
  panel,
  app,
  sql,
}) => {
  const today = currentDay()
  // Say that today is 20 June: the wrong start is 14 May, and its month would end on 14 June.
  const wrong = addDays(addMonths(today, -1), -6)
  await begin(sql, wrong, 1, 500)
  const ends = addDays(today, -1) // after a freeze
  await sql`update clients set auto_renew = true, coaching_end = ${ends} where email = ${adi}`
  // Begins a second period on the day the first one ended, so the trainee is now charged for two
  // months.
  await sql`select run_auto_renewals()`
  await openProfile(panel)
  const right = addDays(today, -4)
  await panel.getByLabel('תחילת מנוי').fill(date(right))
  await panel.keyboard.press('Tab')
  // The right start lies between the wrong one and the renewal. It could belong to either, so the
  // form offers both readings and chooses neither.
  await expect(meaning(panel).getByRole('radio')).toHaveCount(2)
  await expect(meaning(panel).getByRole('radio', { checked: true })).toHaveCount(0)
  await save(panel)
  await notice(panel, 'בחר קודם מה אומר תאריך ההתחלה החדש')
  await meaning(panel).getByRole('radio', { name: 'ביטול החידוש' }).click()
  await save(panel)
  // Without the renewal, one month of 500 is left of two.
  await notice(panel, 'לגבייה: 500 ₪ במקום 1,000 ₪')
  // The days of the freeze must survive the correction. In the example, the end moved from 14 June
  // to 19 June, which makes 5 days. The right start is 16 June, so the corrected period ends on 16
  // July plus 5 days, on 21 July.
  const frozen = daysBetween(addMonths(wrong, 1), ends)
  await expect(panel.getByLabel('סיום מנוי')).toHaveValue(date(addDays(addMonths(right, 1), frozen)))
  await allAsk(panel, app, { months: 500 })
})

test('a first start and a price that were mistyped are corrected together, also for a month that is paid', async ({
  panel,
  app,
  sql,
}) => {
  const today = currentDay()
  // The price was entered as 85 instead of 850. The 850 received next therefore pay for more than
  // the first month, and the renewed one counts as paid, too.
  await begin(sql, addDays(addMonths(today, -1), -2), 1, 85)
  await received(sql, 850)
  await sql`update clients set auto_renew = true where email = ${adi}`
  await sql`select run_auto_renewals()`
  await openProfile(panel)
  await panel.getByLabel('מחיר לחודש (₪)').fill('850')
  await panel.getByLabel('תחילת מנוי').fill(date(addDays(today, -4)))
  await panel.keyboard.press('Tab')
  // Both corrections go into one save: the renewal is cancelled, and the price changes with it.
  await meaning(panel).getByRole('radio', { name: 'ביטול החידוש' }).click()
  await save(panel)
  const question = panel.getByRole('dialog').filter({ hasText: 'כבר שולמו חודשים לפי 85 ₪' })
  // Yes applies the right price to the paid month. One month at 850 against 850 received leaves
  // nothing to ask for.
  await question.getByRole('button', { name: 'כן' }).click()
  await notice(panel, 'פרטים נשמרו ✓')
  await allAsk(panel, app, {})
})

test('whoever hasn’t paid a period that is over still owes it when the coach enters the running one', async ({
  panel,
  app,
  sql,
}) => {
  // The period ended about ten days ago. Renewal isn't switched on, so no new one has begun, and
  // the month was never paid.
  await begin(sql, addDays(addMonths(currentDay(), -1), -10), 1, 500)
  await openProfile(panel)
  // Fills in the dates of the period that runs now. The month that is over keeps its 500, so with
  // the new one 1,000 are open.
  await panel.getByRole('button', { name: 'לתקופה הנוכחית' }).click()
  await save(panel)
  await notice(panel, 'לגבייה: 1,000 ₪ במקום 500 ₪')
  await allAsk(panel, app, { months: 1000 })
})

test('a shorter plan keeps the months that have begun', async ({ panel, app, sql }) => {
  const today = currentDay()
  // The third month ends in about five days, so all three have begun by today.
  const start = addDays(addMonths(today, -3), 5)
  await begin(sql, start, 3, 500)
  await openProfile(panel)
  await pay(panel, 500)
  // A monthly plan would end one month after the start. That would cancel months that have already
  // begun, so the end has to stay where three months put it.
  await panel.getByLabel('סוג מנוי').selectOption(monthly)
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓')
  const [row] = await sql`select coaching_end::text as end from clients where email = ${adi}`
  expect(row!.end).toBe(addMonths(start, 3))
  // One of the three months was paid with 500, and the other two make 1,000.
  await allAsk(panel, app, { months: 1000 })
})

test('a price that was mistyped and corrected pays nothing, also if the night came between', async ({
  panel,
  app,
  sql,
}) => {
  const today = currentDay()
  test.slow() // two pages in turn
  const price = panel.getByLabel('מחיר לחודש (₪)')
  // Runs once without and once with the nightly job between the wrong price and its correction.
  // The sums at the end must be the same.
  for (const hasSlept of [false, true]) {
    await begin(sql, today, 1, 850)
    await received(sql, 400)
    await panel.reload()
    await openProfile(panel)
    // At 95, the 400 received cover the month, so nothing is asked for instead of 850 − 400 = 450.
    await price.fill('95')
    await save(panel)
    await notice(panel, 'לגבייה: 0 ₪ במקום 450 ₪')
    if (hasSlept) {
      // After the night, the schedule shows the month as paid, although the price that made it so
      // was a mistake.
      await sql`select run_auto_renewals()`
      await panel.reload()
      await openProfile(panel)
      await unfold(panel, 'לוח תשלומים')
      await expect(panel.locator('#payments')).toContainText('✓ שולם')
    }
    await price.fill('950')
    await save(panel)
    // The question comes just after a night, because a month that is marked as paid keeps its
    // price unless the coach says otherwise.
    if (hasSlept) {
      const question = panel.getByRole('dialog')
      await expect(question).toContainText('כבר שולמו חודשים לפי 95 ₪. המחיר החדש חל גם עליהם?')
      await question.getByRole('button', { name: 'כן' }).click()
    }
    // Either way, the 400 count as what they are: 950 − 400 = 550 stay open, and the month is no
    // longer paid.
    await notice(panel, 'לגבייה: 550 ₪ במקום 0 ₪')
    await allAsk(panel, app, { months: 550 })
  }
})

test('whichever of two equal payments is deleted, the last month is open', async ({ panel, app, sql }) => {
  const today = currentDay()
  test.slow() // two pages in turn
  // Deletes the first of the two payments in one round and the second in the other. The result
  // must not depend on which it was.
  for (const place of [0, 1]) {
    await begin(sql, addMonths(today, -1), 1, 800)
    // Begins the second period straight in the database. There are now two months of 800, and the
    // two payments below cover both.
    await sql`update clients set coaching_start = ${today}, coaching_end = ${addMonths(today, 1)}, periods = periods + 1 where email = ${adi}`
    // The payments differ in their date alone. The older one falls into the first period.
    await received(sql, 800, addDays(today, -20))
    await received(sql, 800)
    await panel.reload()
    await openTrainee(panel, 'עדי שלום')
    await allAsk(panel, app, {})
    await panel.getByRole('button', { name: 'הצג פירוט' }).click()
    const payment = panel.getByRole('dialog').getByRole('listitem').filter({ hasText: '-800' }).nth(place)
    await payment.getByRole('button', { name: 'מחק תנועה' }).click()
    // The name has to match exactly, because the buttons for deleting an entry begin with the same
    // word.
    await panel.getByRole('button', { name: 'מחק', exact: true }).click()
    await notice(panel, '✓ נמחק')
    // Closes the dialog with the entries, so that the card behind it can be used again.
    await panel.keyboard.press('Escape')
    // One payment of 800 is left for two months, so 800 are open.
    await allAsk(panel, app, { months: 800 })
    await unfold(panel, 'לוח תשלומים')
    // The remaining payment goes to the earlier month, whichever of the two it is. The open month
    // is thus the running one, and no month of the past may be shown as missing.
    await expect(panel.locator('#payments')).toContainText('1/2')
    await expect(panel.locator('#payments')).not.toContainText('חודש קודם')
  }
})
