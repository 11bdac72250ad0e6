/** A connection that loses one request: the rest of the screen works, and its buttons are released in time. */
import type { Locator, Page } from '@playwright/test'
import { expect, hang, loseAnswer, notice, openTrainee, test, unfold } from './road.ts'

/** Expects a screen that names the data it lacks, and completes itself once the connection is back. */
async function lacks(page: Page, screen: Locator, missing: string, without: readonly string[]) {
  // The note must name the missing data, and the texts in `without` must show in the meantime.
  // That is checked before the connection is mended, as the gaps are gone afterwards.
  const note = screen.getByText(`לא נטענו: ${missing}`)
  await expect(note).toBeVisible()
  for (const text of without) await expect(screen).toContainText(text)
  // Removes every route of the page, so a caller that wants to lose another table has to call lose
  // again.
  await page.unrouteAll()
  // The browser itself was never offline, so the event is sent by hand. The screen has to fetch
  // what it lacks without a reload.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect(note).toHaveCount(0)
}

/**
 * Fails each read of the table until the routes are removed. Writes to it are not touched.
 */
const lose = (page: Page, table: string) => page.route(`**/${table}/select`, (route) => route.abort())

test('a coach’s books without the expenses show no profit, and the LTV report without the sales shows retention only', async ({
  panel,
}) => {
  await lose(panel, 'coach_expenses')
  await panel.getByRole('button', { name: 'ניהול חשבונות' }).click()
  const books = panel.getByRole('dialog')
  await expect(books.getByRole('listitem').first()).toContainText('R-')
  // While the expenses are missing there must be no way to print or export a balance.
  await expect(books.getByRole('button', { name: 'הדפס / ייצא מאזן' })).toHaveCount(0)
  // A dash stands where the figure would be, directly before its label. A profit counted without
  // expenses would look right and be too high.
  await lacks(panel, books, 'ההוצאות', ['—רווח נקי', '—הוצאות'])
  await expect(books.locator('.key-figures')).not.toContainText('—')
  await panel.keyboard.press('Escape')

  await lose(panel, 'coach_sales')
  await panel.getByRole('button', { name: 'דוח LTV' }).click()
  const report = panel.getByRole('dialog')
  // Retention doesn't depend on the sales, so its percentages must be there while the average
  // value still shows a dash.
  await expect(report.locator('.cohorts tbody tr').first()).toContainText('%')
  await lacks(panel, report, 'מכירות הליווי', ['—LTV ממוצע ללקוח'])
  await expect(report.locator('.key-figures')).toContainText('₪')
})

test('a trainee’s year without the cardio still shows the workouts', async ({ panel }) => {
  await lose(panel, 'daily_cardio')
  await openTrainee(panel, 'אורי כהן')
  await unfold(panel, 'אירובי ויומן שנה')
  const year = panel.locator('#cardio')
  // Checked before the cardio is back: the workouts tile needs a digit of its own, while the two
  // cardio tiles show dashes.
  await expect(year.locator('.tile').filter({ hasText: 'ימי אימון בשנה' })).toContainText(/\d/)
  await lacks(panel, year, 'האירובי', ['—ימי אירובי בשנה', '—דקות אירובי בשנה'])
  await expect(year.locator('.figures')).not.toContainText('—')
})

test('a studio can sell packages while the requests for them can’t be read', async ({ panelOf, pageOf }) => {
  const owner = await panelOf('studio-owner')
  await lose(owner, 'studio_package_orders')
  await owner.getByRole('navigation', { name: 'ניהול' }).getByRole('button', { name: 'מצב סטודיו' }).click()
  await owner.getByRole('tab', { name: 'חבילות' }).click()
  const studio = owner.locator('#studio')
  // A delete button belongs to a package, so seeing one proves that the packages are listed
  // although the requests failed.
  await expect(studio.getByRole('button', { name: 'מחק:' }).first()).toBeVisible()
  await lacks(owner, studio, 'הבקשות', ['הבקשות לא נטענו'])

  const app = await pageOf('branded')
  // The trainee's page is separate from the owner's and needs its own route, set before it opens.
  await lose(app, 'studio_package_orders')
  await app.goto('/dashboard/?go=studio')
  await app.getByRole('button', { name: 'חדש חבילה' }).click()
  const sale = app.getByRole('dialog')
  await expect(sale.getByRole('button', { name: 'בקש' }).first()).toBeVisible()
  // No placeholder is expected here: the note alone says what is missing, and the packages can
  // already be requested.
  await lacks(app, sale, 'הבקשות ששלחת', [])
})

/**
 * Presses a button three times: the first request hangs, the second loses its answer, and the third succeeds. After
 * each failure the button must be free again and say why. `button` may match several buttons that stay on the screen.
 */
async function pressedThrice(page: Page, words: string, button: Locator, press = () => button.click()) {
  // Counts the busy ones among all buttons that match. With several on the screen exactly one may
  // be busy, so pressing one must not lock the others.
  const isBusy = (busy: boolean) =>
    expect(button.and(page.locator('[aria-busy=true]'))).toHaveCount(busy ? 1 : 0)
  const why = page.getByText('אין חיבור לשרת').first()
  const mend = await hang(page, words)
  await press()
  await isBusy(true)
  // Moves the page's clock on by 30.5 seconds, by which time the page must have given up waiting.
  // This needs clock.install() on the page before it is opened.
  await page.clock.runFor(30_500)
  await isBusy(false)
  await expect(why).toBeVisible()
  // The hanging route has to go before the next one is set for the same requests.
  mend()
  const hear = await loseAnswer(page, words)
  // Listening starts before the press, so the failure can't be missed. Without waiting for it, the
  // button could be found free simply because the request had not yet begun.
  const answered = page.waitForEvent('requestfailed', (request) => request.url().includes(words))
  await press()
  await answered
  await isBusy(false)
  await expect(why).toBeVisible()
  hear()
  // The success of the third press is not checked here. Callers wait for their own notice or for
  // the dialog to close.
  await press()
}

test('what a coach or a trainee saves on a hanging connection stays typed, and the next press stores it', async ({
  pageOf,
  sql,
}) => {
  const panel = await pageOf('senior')
  // The clock must be in place before the page's scripts start, so the test takes a bare page and
  // opens the panel itself.
  await panel.clock.install()
  await panel.goto('/coach/')
  await openTrainee(panel, 'אורי כהן')
  await unfold(panel, 'פרופיל ומנוי')
  await panel.getByLabel('שם', { exact: true }).fill('אורי כהן-לוי')
  await pressedThrice(panel, 'clients/update', panel.getByRole('button', { name: 'שמור פרטים' }))
  await notice(panel, 'פרטים נשמרו ✓')
  await unfold(panel, 'מעקב התקדמות')
  const progress = panel.locator('#progress')
  await progress.getByRole('button', { name: 'הוסף רשומה' }).click()
  await progress.getByRole('textbox', { name: 'משקל (ק"ג)' }).fill('81,5')
  // The words end with a slash and name no operation, so whatever kind of write the page sends to
  // this table is caught.
  await pressedThrice(panel, 'progress_entries/', progress.getByRole('button', { name: 'שמור רשומה' }))
  await notice(panel, 'שקילה נשמרה ✓')

  const app = await pageOf('trainee')
  await app.clock.install()
  await app.goto('/dashboard/')
  await app.getByRole('button', { name: '👤 הפרטים שלי' }).click()
  const own = app.getByRole('dialog', { name: 'הפרטים שלי' })
  // The trainee sees the new name, so the coach's third press really reached the database.
  await expect(own.getByLabel('שם מלא')).toHaveValue('אורי כהן-לוי')
  await own.getByLabel('גובה').fill('183')
  await pressedThrice(app, 'clients/update', own.getByRole('button', { name: 'שמור' }))
  await expect(own).toBeHidden()
  await app.getByRole('button', { name: /נשקלת היום|שקילה יומית/ }).click()
  await app.getByRole('textbox', { name: 'משקל היום' }).fill('81')
  await pressedThrice(app, 'progress_entries/', app.locator('#hl-weigh button.main'))
  await notice(app, 'נשמר ✓ 81 ק"ג')
  // The weight is the 81 of the trainee's own weighing, which came after the 81.5 that the coach
  // entered.
  const [uri] =
    await sql`select name, height::int, current_weight::float from clients where email = 'uri@example.test'`
  expect(uri).toEqual({ name: 'אורי כהן-לוי', height: 183, current_weight: 81 })
})

test('what the owner decides on a hanging connection counts once, and the typed amount stays', async ({
  pageOf,
  sql,
}) => {
  const alon = 'alon@example.test'
  // Puts the request back to waiting with an empty balance, so the sums below are exact: 750 on
  // approval, then 700 more, make 1,450. A grant counted twice would show in the total.
  await sql`update clients set client_type = 'coaching', freelancer_status = 'pending', freelancer_since = null, tokens_balance = 0 where email = ${alon}`
  const page = await pageOf('owner')
  await page.clock.install()
  await page.goto('/admin/')
  const openScreen = (name: RegExp) =>
    page.getByRole('navigation', { name: 'ניהול', exact: true }).getByRole('button', { name }).click()
  const question = page.getByRole('dialog')
  await openScreen(/^בקשות/)
  const request = page.getByRole('listitem').filter({ hasText: alon })
  const approve = request.getByRole('button', { name: 'אשר והפעל' })
  // Here a press means the button and the confirmation after it, while the busy state is looked
  // for on the button in the list.
  await pressedThrice(page, 'rest/v1/transaction', approve, async () => {
    await approve.click()
    await question.getByRole('button', { name: 'אשר' }).click()
  })
  await notice(page, 'הופעל · 750 טוקנים')
  const grant = request.getByRole('button', { name: 'טען טוקנים' })
  // What the dialog must offer when it opens: 500 the first time, then the 700 typed before the
  // failed attempt. So the second and third presses have to find 700 already filled in.
  let typed = '500'
  await pressedThrice(page, 'rest/v1/transaction', grant, async () => {
    await grant.click()
    await expect(question.getByRole('textbox')).toHaveValue(typed)
    typed = '700'
    await question.getByRole('textbox').fill(typed)
    await question.getByRole('button', { name: 'אישור' }).click()
  })
  await notice(page, 'נטענו 700 · יתרה 1,450')

  await openScreen(/^מאמנים/)
  const table = page.locator('.line-table')
  await table.getByRole('button', { name: 'עמית ברק' }).click()
  await table.getByRole('textbox', { name: 'קבע יתרה' }).fill('4321')
  // Setting a balance gives the same result however often it runs. The grants below add to it, so
  // there each repeat matters.
  await pressedThrice(page, 'rest/v1/transaction', table.getByRole('button', { name: 'קבע', exact: true }))
  await notice(page, '✓ יתרה קבועה ל-4,321 טוקנים')
  // After a lost answer, the next press repeats the grant, even on a reopened card. A later one may come from an owner who
  // doesn't know of the first, so the page asks.
  const more = table.getByRole('button', { name: '+1,000' })
  const hear = await loseAnswer(page, 'rest/v1/transaction')
  // Stored, but its answer is lost: the balance is 5,321 while the page reports an error. The next
  // press must arrive at the same 5,321, and only the confirmed one after it at 6,321.
  await more.click()
  await notice(page, 'שגיאה: אין חיבור לשרת')
  hear()
  // Two clicks on the same row, which close the card and open it again.
  for (const _ of ['close', 'open']) await table.getByRole('button', { name: 'עמית ברק amit@' }).click()
  await more.click()
  await notice(page, 'נוספו 1,000 טוקנים (סה"כ: 5,321)')
  await more.click()
  await question.getByRole('button', { name: 'כן, שמור' }).click()
  await notice(page, 'נוספו 1,000 טוקנים (סה"כ: 6,321)')
  await table.getByRole('button', { name: 'דרגה' }).click()
  // An arrow key moves the choice to the neighbouring radio button, so the new rank is picked by
  // keyboard alone.
  await table.getByRole('radio', { name: 'מאמן רגיל' }).focus()
  await page.keyboard.press('ArrowLeft')
  await pressedThrice(page, 'rest/v1/transaction', table.getByRole('button', { name: 'עדכן דרגה' }))
  await notice(page, 'דרגה עודכנה ✓')

  // The page asks once more for an answer that got lost.
  await openScreen(/^פרזנטורים ועמלות/)
  // Only one answer is lost, so the page's own second request gets through without mending
  // anything here.
  await loseAnswer(page, 'rest/v1/transaction', 1)
  const order = page.getByRole('listitem').filter({ hasText: 'רחל פרץ' })
  await order.getByRole('button', { name: '✓ שולם' }).click()
  await notice(page, 'סומנה כשולמה ✓')
  // The button for the next step shows that the order moved on exactly once.
  await expect(order.getByRole('button', { name: '📦 נשלח' })).toBeVisible()
})
