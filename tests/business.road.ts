/** What a coach earns: the books, and offers that bring trainees back. */
import type { Locator, Page } from '@playwright/test'
import { addDays, addMonths, currentDay } from '../domain/calendar.ts'
import { expect, hang, loseAnswer, notice, openTrainee, secondTab, test, unfold } from './road.ts'

test('an expense is stored once and deleted although the answers get lost, and the month’s totals follow', async ({
  panel,
  sql,
}) => {
  await panel.getByRole('button', { name: 'ניהול חשבונות' }).click()
  const books = panel.getByRole('dialog')
  const spent = books.locator('.key-figures p').filter({ hasText: 'הוצאות' })
  await expect(spent).toContainText('₪')
  // Read only once the shekel sign is there, so that the text kept for comparison is a loaded
  // total and not a placeholder.
  const before = await spent.textContent()
  await books.getByText('רישום הוצאה חדשה').click()
  await books.getByLabel('סכום', { exact: true }).fill('1,250.50')
  // Part of the word is enough to bring up the option, which the next step chooses.
  await books.getByLabel('קטגוריה').fill('ציו')
  await books.getByRole('option', { name: 'ציוד' }).click()

  const mend = await loseAnswer(panel, 'rest/v1/transaction')
  const add = books.getByRole('button', { name: 'הוסף הוצאה' })
  await add.click()
  await expect(books.getByRole('alert')).toBeVisible()
  mend()
  // Sends the same expense again from the form that reported an error. The first one may already
  // be stored, so the server has to recognise the repeat.
  await add.click()
  await notice(panel, '✓ ההוצאה נרשמה')
  // The limit of 1000 keeps smaller expenses of the same category out of the count. The casts turn
  // both values into numbers, since the driver returns a bigint count as text.
  const [{ count, amount }] = (await sql`
    select count(*)::int, max(amount)::float as amount from coach_expenses where category = 'ציוד' and amount > 1000`) as unknown as [
    { count: number; amount: number },
  ]
  expect({ count, amount }).toEqual({ count: 1, amount: 1250.5 })
  const row = books.getByRole('listitem').filter({ hasText: '1,250.5' })
  await expect(row).toBeVisible()
  // This comparison doesn't wait, so it stands after the new row is seen. The total must have
  // moved by then.
  expect(await spent.textContent()).not.toBe(before)

  await loseAnswer(panel, 'rest/v1/transaction', 1)
  await row.getByRole('button', { name: 'מחק' }).click()
  // The row's own button has the same name; the last one on the page belongs to the confirmation.
  await panel.getByRole('button', { name: 'מחק', exact: true }).last().click()
  await expect(row).toHaveCount(0)
  // Waits until the total reads exactly as it did before the expense, which also shows that the
  // deletion was counted once.
  await expect(spent).toHaveText(before!)
  await expect(panel.locator('.toasts', { hasText: 'שגיאה' })).toHaveCount(0)
})

test('a price list without a business number is not saved, and the cursor moves to the missing number', async ({
  panel,
  sql,
}) => {
  await sql`update coaches set biz_number = null where email = 'roni@example.test'`
  await panel.getByRole('button', { name: 'ניהול חשבונות' }).click()
  const books = panel.getByRole('dialog')
  await books.getByText('פרטי העסק').click()
  await books.getByLabel('ליווי חודשי').fill('420')
  const save = books.getByRole('button', { name: 'שמור פרטי עסק' })
  await save.click()
  await expect(books.getByLabel('מספר עוסק')).toBeFocused()
  // Types without clicking a field. The number reaches the right place only because the refused
  // save has moved the cursor there.
  await panel.keyboard.type('516789012')
  await save.click()
  await notice(panel, '✓ נשמר')
  const [coach] = await sql`select biz_number, plan_prices from coaches where email = 'roni@example.test'`
  // Compares just the named values, so other prices that the coach already has don't matter.
  expect(coach).toMatchObject({ biz_number: '516789012', plan_prices: { 'ליווי חודשי': 420 } })
})

test('deleting a trainee names the whole debt, and the coach can still cancel the receipts and reward the friend', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'איתן שרון')
  await unfold(panel, 'מצב כספי')
  await expect(panel.locator('#debts')).toContainText('750 ₪')
  // Added while the card still shows 750. The question must therefore count the debt anew: 750 +
  // 30 = 780.
  await sql`insert into client_debt_transactions (client_email, coach_email, type, status, amount)
    values ('eitan@example.test', 'roni@example.test', 'charge', 'approved', 30)` // on another device
  // Has to run before the deletion, so that the pending reward belongs to a trainee who will no
  // longer exist when the coach grants it.
  await sql`update referrals set referrer_email = 'eitan@example.test' where status = 'pending'`
  await panel.getByRole('button', { name: '👤 כרטיס קשר' }).click()
  await panel.getByRole('button', { name: '🗑 מחק לקוח' }).click()
  await expect(panel.getByRole('dialog').last()).toContainText('גם חוב פתוח של 780 ₪ יימחק.')
  await panel.getByRole('button', { name: 'מחק', exact: true }).click()
  await panel.getByRole('button', { name: 'מחק לצמיתות' }).click()
  await notice(panel, 'איתן שרון נמחק בהצלחה')
  await panel.getByRole('button', { name: 'בית' }).first().click()
  // The exact name matters: the button that rewards both sides begins with the same words. Here
  // the coach rewards a single side, as the referrer is gone.
  await panel.getByRole('button', { name: '✓ תגמל', exact: true }).click()
  await panel.getByRole('dialog').getByRole('button', { name: 'אישור' }).click()
  await notice(panel, 'התגמול נרשם ✓')

  /** Chooses an action on a receipt in the list that is open. */
  const choose = async (what: string) => {
    // A list can open above another dialog, so the topmost one is used.
    const list = panel.getByRole('dialog').last()
    const row = list.getByRole('listitem').filter({ hasText: 'איתן שרון' }).first()
    const more = list.getByRole('button', { name: /^עוד \d+/ })
    // The receipt may be further down a list that is shown in parts. Each round opens one more
    // part if there is one, and looks for the row for a second before trying again.
    await expect(async () => {
      if (await more.isVisible()) await more.click()
      await expect(row).toBeVisible({ timeout: 1000 })
    }).toPass()
    await row.getByRole('button').click()
    await panel.getByRole('menuitem', { name: what }).click()
  }
  await panel.getByRole('button', { name: 'ניהול חשבונות' }).click()
  await panel.getByText('שנה אחרונה').click()
  // Listens before the menu is used, because the print window opens during that call.
  const opened = panel.waitForEvent('popup')
  await choose('🖨 הדפס')
  const paper = await opened
  // The name has to be on the paper although the trainee has been deleted, so the receipt can't
  // depend on the trainee's record.
  await expect(paper.locator('body')).toContainText('איתן שרון')
  await paper.close()
  await panel.keyboard.press('Escape')

  await sql`update receipts set receipt_date = '2024-05-01' where client_email = 'eitan@example.test'` // before the books begin
  await panel.getByRole('button', { name: 'דשבורד עסקי' }).click()
  await panel.getByRole('button', { name: 'סה"כ הכנסות' }).click()
  await choose('✕ בטל')
  await expect(panel.getByRole('dialog').last()).toContainText('• החוב של הלקוח לא ישתנה')
  await panel.getByRole('button', { name: 'בטל קבלה' }).click()
  await notice(panel, 'בוטלה ✓')
  // The last minute separates this cancellation from receipts that were cancelled earlier. Exactly
  // one may match, although every receipt of this trainee was moved to the same old date.
  expect(
    await sql`select from receipts where client_email = 'eitan@example.test' and cancelled_at > now() - interval '1 minute'`,
  ).toHaveLength(1)
})

test('a payment and a package typed into forms that were left open overnight get the new day’s date', async ({
  panel,
  sql,
}) => {
  // An existing package would get in the way of creating a new one and of the single row expected
  // at the end.
  await sql`delete from client_packages where client_email = 'eitan@example.test'`
  await openTrainee(panel, 'איתן שרון')
  await unfold(panel, 'חבילת מנוי')
  // The package form is filled in before midnight and not touched again. The payment form gets its
  // amount on both sides of midnight, so the two cover different cases.
  await panel.getByLabel('מחיר חבילה (₪)').fill('900')
  await panel.getByLabel('מסלול (חודשים)').selectOption('3 חודשים')
  await unfold(panel, 'מצב כספי')
  await panel.getByRole('button', { name: 'הוסף תשלום' }).click()
  const window = panel.getByRole('dialog')
  await window.getByLabel('סכום ששולם (₪)').fill('1')
  // Moves the page's clock forward by 86,400,000 milliseconds, which is one day. The test's own
  // clock stays where it is.
  await panel.clock.setFixedTime(Date.now() + 86_400_000)
  await window.getByLabel('סכום ששולם (₪)').fill('123')
  await window.getByRole('radio', { name: 'משהו חדש, שלא חויב' }).click()
  await window.getByRole('button', { name: 'שמור' }).click()
  await notice(panel, '✓ תשלום נוסף')
  const [paid] = await sql`select txn_date::text from client_debt_transactions where amount = 123`
  // Counted from the test's unmoved clock, so one day is added to reach the day that the page
  // believes in.
  const tomorrow = addDays(currentDay(), 1)
  expect(paid!.txn_date).toBe(tomorrow)

  await panel.getByRole('button', { name: 'צור חבילה' }).click()
  await notice(panel, '✓ חבילה נשמרה!')
  const bought =
    await sql`select start_date::text, end_date::text from client_packages where amount_total = 900`
  // The end is three months after the new day, matching the plan chosen the day before. Both dates
  // must move, not just the start. Spreading the result gives a plain array to compare.
  expect([...bought]).toEqual([{ start_date: tomorrow, end_date: addMonths(tomorrow, 3) }])
})

test('a trainee whose coaching has ended is offered the coach’s new price, and choosing it sends one request', async ({
  panel,
  pageOf,
  sql,
}) => {
  // Three days past the end and without automatic renewal, so the trainee has a reason to be shown
  // the offer.
  await sql`update clients set coaching_end = current_date - 3, auto_renew = false where email = 'uri@example.test'`
  await panel.getByRole('navigation').getByRole('button', { name: 'ניהול' }).click()
  await panel.getByRole('menuitem', { name: 'מסלולים' }).click()
  const plans = panel.getByRole('dialog')
  await plans.getByText('חודש אחד').click()
  await plans.getByLabel('מחיר (₪)').fill('777')
  await plans.getByRole('button', { name: '💾 שמור מסלולים' }).click()
  await notice(panel, '✓ המסלולים נשמרו!')

  const app = await pageOf('trainee')
  await app.goto('/dashboard/')
  await app.getByRole('button', { name: '🔄 חדש ליווי' }).first().click()
  const offer = app.getByRole('listitem').filter({ hasText: '777 ₪' })
  // Watches the whole browser context, because the chat may open in a tab of its own, and starts
  // before the press that causes it.
  const chat = app.context().waitForEvent('request', (request) => request.url().startsWith('https://wa.me/'))
  // The double press must count as one choice; the single row checked below would show a second
  // request.
  await offer.getByRole('button', { name: '💳 בחר מסלול' }).dblclick()
  expect(decodeURIComponent((await chat).url())).toContain('777 ₪')
  await expect(offer.getByRole('button', { name: '✓ נשלח' })).toBeDisabled()
  // The second tab tries the same plan after the first request was stored. It must be told so, and
  // not add another row.
  const again = await secondTab(app)
  await again.getByRole('button', { name: '🔄 חדש ליווי' }).first().click()
  await again
    .getByRole('listitem')
    .filter({ hasText: '777 ₪' })
    .getByRole('button', { name: '💳 בחר מסלול' })
    .click()
  await notice(again, 'כבר ביקשת את המסלול הזה')
  const requests = await sql`select status, plan_months from coach_sales where plan_price = 777`
  expect(requests.map((row) => ({ ...row }))).toEqual([{ status: 'lead', plan_months: 1 }])

  // This window was open before the trainee chose anything, so the new lead has to reach it
  // without a reload of the page.
  await plans.getByRole('tab', { name: '📋 לידים' }).click()
  const lead = plans.getByRole('listitem').filter({ hasText: '777 ₪' })
  await lead.getByRole('button', { name: 'סמן שולם' }).click()
  await expect(lead.getByText('✓ שולם')).toBeVisible()
})

test('a referral’s reward and an offer to come back reach each trainee once, although the answers get lost', async ({
  panel,
  sql,
}) => {
  // Lists one address for each matching message. A trainee who got the same words twice would
  // appear twice, which is what the exact comparisons below look for.
  const sent = async (words: string) =>
    (await sql`select client_email from messages where content like ${`%${words}%`} order by 1`).map(
      ({ client_email }) => client_email,
    )
  const answer = async (page: Page, button: Locator, text: string) => {
    await button.click()
    await page.getByRole('dialog').getByRole('textbox').fill(text)
    await page.getByRole('dialog').getByRole('button', { name: 'אישור' }).click()
  }

  const reward = panel.getByRole('button', { name: '✓ תגמל את שניהם' })
  await sql`update coaches set referral_reward = 'חודש מתנה' where email = 'roni@example.test'` // on another device
  await reward.click()
  // The reward was changed after the panel had loaded, so the question must fetch the current text
  // and not offer the one it started with.
  await expect(panel.getByRole('dialog').getByRole('textbox')).toHaveValue('חודש מתנה')
  await panel.getByRole('dialog').getByRole('button', { name: 'ביטול' }).click()
  let mend = await loseAnswer(panel, 'rest/v1/transaction')
  await answer(panel, reward, 'מגבת')
  await notice(panel, 'אין חיבור לשרת')
  mend()
  // Repeats the same reward after its first answer was lost. The two addresses below must each
  // appear once, whichever attempt was the one that stored it.
  await answer(panel, reward, 'מגבת')
  await notice(panel, 'שני הצדדים תוגמלו ✓')
  await expect(reward).toBeHidden()
  expect(await sent('מגבת')).toEqual(['ben@example.test', 'uri@example.test'])

  // Sets up a trainee who has left: coaching ended 30 days ago, with no freeze and no count of
  // remaining workouts. The reload makes the panel see it.
  await sql`update clients set coaching_end = current_date - 30, sessions_remaining = null, frozen_until = null
    where email = 'uri@example.test'`
  await panel.reload()
  const offerOn = async (page: Page) => {
    await unfold(page, 'שווה להחזיר')
    const row = page.getByRole('listitem').filter({ hasText: 'אורי' })
    return row.getByRole('button', { name: 'שלח הצעת חזרה' })
  }
  const offer = await offerOn(panel)
  const desk = await secondTab(panel)
  // Both tabs must show the button before either sends. The second one then acts on a list that is
  // out of date.
  const offerOnDesk = await offerOn(desk)
  mend = await loseAnswer(panel, 'rest/v1/transaction')
  await answer(panel, offer, 'בוא נחזור')
  await notice(panel, 'אין חיבור לשרת')
  mend()
  await offer.click()
  // The text of the failed attempt must still be there, so the coach can send it again without
  // typing.
  await expect(panel.getByRole('dialog').getByRole('textbox')).toHaveValue('בוא נחזור')
  await panel.getByRole('dialog').getByRole('button', { name: 'אישור' }).click()
  await notice(panel, 'הצעת חזרה נשלחה ✓')
  await expect(offer).toBeHidden()
  // This text contains the first one, so the search below would find both messages if the second
  // tab's offer were sent too.
  await answer(desk, offerOnDesk, 'בוא נחזור לאימונים')
  await notice(desk, 'כבר נשלחה הצעת חזרה')
  expect(await sent('בוא נחזור')).toEqual(['uri@example.test'])
})

const openBranding = async (panel: Page) => {
  await panel.getByRole('navigation').getByRole('button', { name: 'ניהול' }).click()
  await panel.getByRole('menuitem', { name: 'מיתוג' }).click()
}

test('a coach can go on typing while the branding is saved, and loses nothing', async ({ panel }) => {
  await openBranding(panel)
  const sheet = panel.getByRole('dialog', { name: 'מיתוג אישי' })
  await unfold(panel, 'שם וסלוגן')
  const tagline = sheet.getByLabel('סלוגן')
  await tagline.fill('חזק')
  // Holds the save on its way, which leaves time to type between the sending and the answer.
  const mend = await hang(panel, 'coaches/update')
  const saving = panel.waitForRequest(/coaches\/update/)
  await sheet.getByRole('button', { name: 'שמור מיתוג' }).click()
  await saving // anything typed before is saved too
  await tagline.fill('חזק יותר')
  mend()
  await notice(panel, '✓ מיתוג נשמר והוחל!')
  // The answer belongs to the older text and must not write it back into the field.
  await expect(tagline).toHaveValue('חזק יותר')
  await panel.keyboard.press('Escape')
  // The newer text was never sent, so closing must still ask about unsaved branding despite the
  // success notice.
  await expect(panel.getByRole('dialog').last()).toContainText('המיתוג לא נשמר')
})

test('a logo chosen while the branding is saved is uploaded by the next save', async ({ panel, sql }) => {
  await openBranding(panel)
  const sheet = panel.getByRole('dialog', { name: 'מיתוג אישי' })
  await unfold(panel, 'לוגו')
  const choose = async (file: string) => {
    // The chooser is awaited before the press that opens it. The file's name on the button then
    // confirms that the choice has been taken in.
    const chooser = panel.waitForEvent('filechooser')
    await sheet.getByRole('button', { name: 'עד 2MB' }).click()
    await (await chooser).setFiles(`example/pictures/${file}`)
    await expect(sheet.getByRole('button', { name: `✓ ${file}` })).toBeVisible()
  }
  // Returns when the request has left, not when it is answered, so the caller can choose another
  // logo while the save is held.
  const save = async () => {
    const saving = panel.waitForRequest(/coaches\/update/)
    await sheet.getByRole('button', { name: 'שמור מיתוג' }).click()
    await saving
  }
  const logo = async () =>
    (await sql`select logo_url from coaches where email = 'roni@example.test'`)[0]!.logo_url
  await choose('shop-shaker.webp')
  const mend = await hang(panel, 'coaches/update')
  await save()
  // Chosen after the first save has gone out. Its answer must not mark this second file as already
  // saved.
  await choose('shop-bands.webp')
  mend()
  await notice(panel, '✓ מיתוג נשמר והוחל!')
  // Kept as the address of the first logo. Nothing is chosen again before the next save, so a
  // different address can come only from the file that was still waiting.
  const first = await logo()
  await save()
  await expect.poll(logo).not.toBe(first)
  expect(await logo()).toMatch(/^https?:.*\/logo-/)
})

test('a coach moves to another address although the answer gets lost, and both open tabs go on working', async ({
  panel,
  sql,
}) => {
  await sql`update private.settings set brand_coach = ''` // the coach who gets the site's leads can't move
  // Opened before the address changes, so this tab goes on with what it knew under the old one.
  const other = await secondTab(panel)
  await openBranding(panel)
  await unfold(panel, 'פרטים אישיים')
  await panel.getByLabel('כתובת מייל').fill('roni.lavi@example.test')
  await loseAnswer(panel, 'functions/v1/admin')
  await panel.getByRole('button', { name: 'שמור פרטים אישיים' }).click()
  await panel.getByRole('dialog').last().getByRole('button', { name: 'המשך' }).click()
  await notice(panel, '✓ פרטים נשמרו')
  // A single row under the new address shows that the move took effect although its answer was
  // lost.
  expect(await sql`select from coaches where email = 'roni.lavi@example.test'`).toHaveLength(1)
  await panel.keyboard.press('Escape')
  // Neither tab is reloaded. Opening a trainee and reading the receipts makes each of them fetch
  // the coach's data after the move.
  for (const page of [panel, other]) {
    await openTrainee(page, 'זהבה פרידמן')
    await unfold(page, 'קבלות')
    await expect(page.locator('#receipts').getByRole('listitem').first()).toContainText('R-')
  }
})
