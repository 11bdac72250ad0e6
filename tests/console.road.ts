/** The platform's owner decides what waits for approval in the console. */
import type { Page } from '@playwright/test'
import { addClass } from './classes.ts'
import { at } from './moments.ts'
import { expect, hang, loseAnswer, notice, secondTab, test, unfold } from './road.ts'

/**
 * Matches the beginning of the button's name, so text after it, such as a count, does no harm. The
 * `^` also keeps 'מאמנים' from finding 'הפניות מאמנים'. The name goes into the pattern unchanged,
 * so it may hold no characters with a special meaning there.
 */
const openScreen = (page: Page, name: string) =>
  page
    .getByRole('navigation', { name: 'ניהול', exact: true })
    .getByRole('button', { name: new RegExp(`^${name}`) })
    .click()

test('a pending coach is approved with a role from the first screen, and can edit at once', async ({
  pageOf,
  panelOf,
}) => {
  // The coach's panel is opened first and stays open, so that the approval reaches a page that is
  // already waiting.
  const panel = await panelOf('pending')
  await expect(panel.getByRole('heading', { name: 'ממתין לאישור' })).toBeVisible()
  const page = await pageOf('owner')
  await page.goto('/admin/')
  await page.getByRole('button', { name: 'מאמנים שממתינים לאישור' }).click()
  const waiting = page.locator('.waiting')
  // This click doesn't approve yet. It opens the choice of a role, and the approval happens with
  // the role.
  await waiting.getByRole('button', { name: '✓ אשר' }).click()
  // A second Enter chooses no role.
  await expect(page.getByRole('dialog').getByRole('heading')).toBeFocused()
  await page.getByRole('dialog').getByRole('button', { name: 'מאמן בכיר' }).click()
  await notice(page, 'המאמן אושר כמאמן בכיר ✓')
  await expect(waiting).toBeHidden()
  // Stands for the coach's return to the tab. The panel has to notice the approval by itself, as
  // the test doesn't reload it.
  await panel.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect(panel.getByRole('heading', { name: 'המתאמנים שלי' })).toBeAttached()
  await expect(panel.getByRole('button', { name: '+ הוסף' }).first()).toBeEnabled()
})

test('credits are granted once although two pages approve the request, and an outdated page can’t set a balance', async ({
  pageOf,
  sql,
}) => {
  const galit = 'galit@example.test'
  const balance = async () => {
    const [row] = await sql`select balance from coach_tokens where coach_email = ${galit}`
    return row!.balance
  }
  // The expected balances are counted from here, so they don't depend on what the coach starts
  // with.
  const before = await balance()
  const page = await pageOf('owner')
  await page.goto('/admin/')
  const old = await secondTab(page)
  for (const tab of [page, old]) await openScreen(tab, 'בקשות')
  // Both tabs must show the request before either approves it. Otherwise the slower one could load
  // a list without it and have nothing to click.
  for (const tab of [page, old]) await expect(tab.getByText('גלית אדלר').last()).toBeVisible()
  await Promise.all(
    [page, old].map((tab) => tab.getByRole('button', { name: '✓ אשר', exact: true }).first().click()),
  )
  // One grant adds 500. If both clicks counted, the balance would be higher by 1,000.
  await expect.poll(balance).toBe(before + 500)

  await openScreen(page, 'מאמנים')
  await page.locator('.line-table').getByRole('button', { name: 'גלית אדלר' }).click()
  // Waits until the card is there with the balance it has read. The 100 added next are unknown to
  // it.
  await expect(page.getByRole('textbox', { name: 'קבע יתרה' })).toBeVisible()
  await sql`update coach_tokens set balance = balance + 100 where coach_email = ${galit}`
  await page.getByRole('textbox', { name: 'קבע יתרה' }).fill('50')
  await page.getByRole('button', { name: 'קבע', exact: true }).click()
  // Setting 50 would wipe out credits the owner hasn't seen, so it is refused. What remains is 500
  // from the request and 100 from the update, 600 more than at first.
  await notice(page, 'היתרה השתנתה בינתיים')
  expect(await balance()).toBe(before + 600)
})

test('a role is saved only by its button, and a coach keeps the trainees after a change of address whose answer got lost', async ({
  pageOf,
  sql,
}) => {
  // Two classes on coming days, for the question about closing the studio: it has to say that 2
  // will be cancelled.
  for (const days of [1, 2]) await addClass(sql, at(days, '18:00'))
  const page = await pageOf('owner')
  await page.goto('/admin/')
  await openScreen(page, 'מאמנים')
  const table = page.locator('.line-table')
  await table.getByRole('button', { name: 'עמית ברק' }).click()
  await table.getByRole('button', { name: 'דרגה' }).click()
  await table.getByRole('radio', { name: 'מאמן רגיל' }).focus()
  // The loop's values merely name the roles that the two presses reach. The press to the right
  // goes back one, to 'senior'. Arrow keys choose a radio button at once, so a page that saved on
  // each change would store the roles in between.
  for (const _ of ['senior', 'studio_owner']) await page.keyboard.press('ArrowLeft')
  await expect(table.getByText('סטודיו, ולפחות 2,500 טוקנים')).toBeVisible()
  await page.keyboard.press('ArrowRight')
  await table.getByRole('button', { name: 'עדכן דרגה' }).click()
  await notice(page, 'דרגה עודכנה ✓')
  const [amit] = await sql`
    select role, (select count(*)::int from studios where owner_email = email) as studios
    from coaches where email = 'amit@example.test'`
  // Passing over the studio role has left no trace: the saved role is the one that was chosen when
  // the button was pressed, and no studio was opened on the way.
  expect(amit).toEqual({ role: 'senior', studios: 0 })

  // Her studio would close. The part with the roles stays open.
  await table.getByRole('button', { name: 'גלית אדלר' }).click()
  await table.getByRole('radio', { name: 'בעל סטודיו' }).focus()
  await page.keyboard.press('ArrowRight')
  await table.getByRole('button', { name: 'עדכן דרגה' }).click()
  await expect(page.getByRole('dialog')).toContainText('הסטודיו ייסגר להזמנות')
  await expect(page.getByRole('dialog')).toContainText('2 שיעורים יבוטלו')
  // Declining leaves the role and the studio as they are, and the test goes on with the other
  // coach.
  await page.getByRole('button', { name: 'השאר' }).click()
  await table.getByRole('button', { name: 'עמית ברק' }).click()

  await table.getByRole('button', { name: 'עריכת פרטי מאמן' }).click()
  await table.getByLabel('מייל (כניסה)').fill('amit.barak@example.test')
  // The answer to the change of address is lost. The page must still end with a notice of success
  // that includes the address.
  await loseAnswer(page, 'functions/v1/admin')
  await table.getByRole('button', { name: 'שמור שינויים' }).click()
  await page.getByRole('button', { name: 'המשך' }).click()
  await notice(page, '(כולל מייל)')
  // The trainee is still counted under the new address.
  await expect(table.getByRole('button', { name: 'מתאמנים (1)' })).toBeVisible()
})

test('a sponsor’s payment is stored once, although its answer got lost and the lists were reloaded', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('owner')
  await page.goto('/admin/')
  await openScreen(page, 'הפניות מאמנים')
  await page.getByRole('button', { name: 'אנשים שהביא (2)' }).click()
  await page.getByRole('button', { name: /נכנס/ }).first().click()
  await page.getByLabel('סכום ₪').first().fill('777')
  // The first attempt looks like a failure to the owner, who then presses again. Both attempts
  // must lead to the same single payment.
  const mend = await loseAnswer(page, 'rest/v1/transaction')
  const add = page.getByRole('button', { name: '+ תשלום' }).first()
  await add.click()
  await notice(page, 'שגיאה')
  mend()
  // The wait is set up before the event that causes the request. Reloading the lists must not make
  // the page forget that the second press repeats the first.
  const reloaded = page.waitForResponse(/coaches/)
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await reloaded
  await add.click()
  // The field is emptied once the payment is accepted, so this also waits for the answer before
  // the rows are counted.
  await expect(page.getByLabel('סכום ₪').first()).toHaveValue('')
  expect(await sql`select id from presenter_payments where amount = 777`).toHaveLength(1)

  await sql`delete from presenter_payments where amount = 777` // deleted on the owner's phone
  // The page still shows the payment although its row is gone. Deleting it must say so and then
  // remove the line, instead of leaving it there.
  const line = page.getByRole('listitem').filter({ hasText: '777₪' })
  await line.getByRole('button', { name: 'מחק תשלום' }).click()
  await notice(page, 'הרשומה כבר לא קיימת')
  await expect(line).toHaveCount(0)
})

test('a late answer to an approval does not close the card that the owner has opened since', async ({
  pageOf,
}) => {
  const page = await pageOf('owner')
  await page.goto('/admin/')
  await openScreen(page, 'מאמנים')
  // Holds back the approval's answer, so that the owner can open a coach's card in the meantime.
  const answer = await hang(page, 'rest/v1/transaction')
  await page.locator('.waiting').getByRole('button', { name: '✓ אשר' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'מאמן רגיל' }).click()
  await page.locator('.line-table').getByRole('button', { name: 'גלית אדלר' }).click()
  const balance = page.getByRole('textbox', { name: 'קבע יתרה' })
  // An unsaved number shows whether the card survives. If the late answer closed or redrew it, the
  // text would be lost.
  await balance.fill('700')
  answer()
  await notice(page, 'המאמן אושר')
  await expect(balance).toHaveValue('700')
})

test('a coach whom the owner recommends is listed to self-serve trainees, until the place is emptied', async ({
  pageOf,
}) => {
  // Inside this test, `console` is the owner's page and hides the global object of that name.
  const [console, app] = [await pageOf('owner'), await pageOf('self-serve')]
  await console.goto('/admin/')
  await openScreen(console, 'מאמנים')
  await console.locator('.line-table').getByRole('button', { name: 'גלית אדלר' }).click()
  await unfold(console, 'מאמנים מומלצים')
  // Waits for the notice, so that the trainee's app is loaded after the place has been stored. An
  // empty place takes the coach off the list.
  const save = async (place: string) => {
    await console.getByLabel('מקום ברשימה').fill(place)
    await console.getByRole('button', { name: 'שמור המלצה' }).click()
    await notice(console, '✓ ההמלצה נשמרה')
  }
  // Loads the app anew on each call. The wait for the first row is needed because
  // `allTextContents` reads what is there at that moment, and would return an empty array from a
  // list still loading.
  const recommended = async () => {
    await app.goto('/dashboard/')
    await app.getByRole('button', { name: 'מאמנים מומלצים' }).click()
    const rows = app.getByRole('dialog').getByRole('listitem')
    await expect(rows.first()).toBeVisible()
    return rows.locator('b').allTextContents()
  }
  await console.getByLabel('שורה על המאמן').fill('סטודיו קטן')
  await save('1')
  // Place 1 puts Galit ahead of Roni, who is on the list throughout.
  expect(await recommended()).toEqual(['גלית אדלר', 'רוני לביא'])
  await expect(app.getByText('סטודיו קטן')).toBeVisible()
  await save('')
  expect(await recommended()).toEqual(['רוני לביא'])
})
