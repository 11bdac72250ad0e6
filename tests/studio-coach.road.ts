/** A studio's owner manages the studio's coaches and packages. */
import type { Page } from '@playwright/test'
import { addClass } from './classes.ts'
import { at } from './moments.ts'
import { expect, keepNotices, loseAnswer, notice, secondTab, test } from './road.ts'

const ronit = 'ronit@example.test'
const noga = 'new-coach@example.test'

/**
 * Leads from anywhere in the panel to one tab of the studio, and returns the studio's section so
 * that callers search only inside it.
 */
const openStudio = async (page: Page, tab: string) => {
  await page.getByRole('navigation', { name: 'ניהול' }).getByRole('button', { name: 'מצב סטודיו' }).click()
  await page.getByRole('tab', { name: tab }).click()
  return page.locator('#studio')
}

test('a new studio coach signs in, asks to teach a class, is approved, shows in a trainee’s app, and withdraws', async ({
  panelOf,
  pageOf,
  browser,
  town,
  sql,
}) => {
  // The class has no coach yet, which is why the new coach is later offered to teach it.
  await addClass(sql, at(1, '10:00'))

  const owner = await panelOf('studio-owner')
  const studio = await openStudio(owner, 'מאמנים')
  await studio.getByRole('button', { name: 'מאמן חדש' }).click()
  await studio.getByLabel('שם המאמן').fill('נוגה פלד')
  await studio.getByLabel('מייל (שם משתמש)').fill(noga)
  await studio.getByLabel('סיסמה (6+ תווים)').fill('yoga-2026')
  await studio.getByRole('button', { name: '+ צור מאמן' }).click()
  await notice(owner, 'המאמן נוצר ✓')
  await expect(studio.getByText('נוגה פלד')).toBeVisible()

  // A password whose answer got lost stays in its field.
  const password = owner.getByRole('dialog').getByLabel('סיסמה חדשה')
  // The first argument is what the field must already hold when the dialog opens, the second is
  // what gets saved. Passing '' therefore checks that the field starts empty.
  const change = async (typed: string, next: string) => {
    await studio
      .getByRole('listitem')
      .filter({ hasText: noga })
      .getByRole('button', { name: '🔑 סיסמה' })
      .click()
    await expect(password).toHaveValue(typed)
    await password.fill(next)
    await owner.getByRole('dialog').getByRole('button', { name: 'שמור' }).click()
  }
  const mend = await loseAnswer(owner, 'functions/v1/studio-coach')
  await change('', 'pilates-2026')
  await notice(owner, 'אין חיבור לשרת. נסה שוב.')
  mend()
  // The dialog was closed by neither an answer nor a success, so the unsaved text is expected back
  // in the field. The password that replaces it is the one used to sign in below, which proves
  // that the last save counts.
  await change('pilates-2026', 'yoga-2027')
  await notice(owner, 'הסיסמה עודכנה ✓')

  const context = await browser.newContext({ baseURL: town.url })
  // Has to be added before the page opens, because an init script runs only in documents that load
  // later.
  await context.addInitScript(keepNotices)
  const page = await context.newPage()
  await page.goto('/login/')
  // A label is matched by any part of it, so this short word also finds the longer label of the
  // address field.
  await page.getByLabel('מייל').fill(noga)
  await page.getByLabel('סיסמה', { exact: true }).fill('yoga-2027')
  await page.keyboard.press('Enter')
  await page.waitForURL('**/coach/**')
  const schedule = page.locator('#studio-schedule') // for a coach without trainees, this is the main part of the panel
  // Pressed twice on purpose: the request is still sent as one, and the class then shows that it
  // waits for approval.
  await schedule.getByRole('button', { name: 'שבץ אותי' }).dblclick()
  await notice(page, 'נשלח לאישור בעל הסטודיו ⏳')
  await expect(schedule.getByText('⏳ ממתין לאישור')).toBeVisible()

  // On a phone, the calendar shows today's classes and below them the next one, even if it is next week.
  await owner.setViewportSize({ width: 390, height: 844 })
  await owner.getByRole('tab', { name: 'יומן שיבוצים' }).click()
  const yoga = owner.locator('#studio .day .slot', { hasText: 'יוגה' })
  await yoga.click()
  await owner.getByRole('dialog').getByRole('button', { name: '✓ אשר' }).click()
  await notice(owner, 'המאמן אושר ✓')
  await owner.keyboard.press('Escape')
  await expect(yoga).toContainText('👤 נוגה פלד')

  const app = await pageOf('branded')
  await app.goto('/dashboard/?go=studio')
  // The trainee's app names the coach only now, after the approval.
  await expect(app.locator('#studio-section')).toContainText('👤 נוגה פלד')

  // She withdraws. The owner is told, and a press leads to the class.
  await schedule.getByRole('button', { name: 'בטל שיבוץ' }).click()
  await notice(page, 'השיבוץ בוטל')
  // Matched by its beginning, so that text after the word, such as a number of unread notices,
  // doesn't matter.
  await owner.getByRole('button', { name: /^התראות/ }).click()
  const told = owner.getByRole('dialog').getByRole('button', { name: 'נוגה פלד לא ילמד את השיעור' })
  await expect(told).toContainText('לשיעור אין עכשיו מאמן')
  await told.click()
  await expect(owner.getByRole('dialog', { name: 'יוגה' })).toContainText('אין מתאמנים משובצים')
  await context.close()
})

test('a requested package is approved in two tabs, and applied once', async ({ panelOf, pageOf, sql }) => {
  const holds = async () =>
    (await sql`select sessions_remaining from clients where email = ${ronit}`)[0]!.sessions_remaining
  const before = await holds()
  // Clears requests that the example brings along, so that exactly one is waiting in both tabs.
  await sql`delete from studio_package_orders`
  const app = await pageOf('branded')
  await app.goto('/dashboard/?go=studio')
  await app.getByRole('button', { name: 'חדש חבילה' }).click()
  // The double press must leave a single request, or the second tab would find another one to
  // approve at the end.
  await app.getByRole('dialog').getByRole('button', { name: 'בקש' }).first().dblclick()
  await notice(app, 'הבקשה נשלחה לבעל הסטודיו ✓')

  const owner = await panelOf('studio-owner')
  const tab = await secondTab(owner)
  const approve = await Promise.all(
    [owner, tab].map(async (page) =>
      (await openStudio(page, 'חבילות')).getByRole('button', { name: 'אשר והחל' }),
    ),
  )
  // Both tabs must show the request before either approves it. A tab that loaded later would have
  // nothing left to press, and the conflict would not be tested.
  for (const button of approve) await expect(button).toBeVisible()
  await approve[0]!.dblclick()
  await owner.getByRole('dialog').getByRole('button', { name: 'החל, לגבייה' }).click()
  await notice(owner, 'החבילה הוחלה ללקוח ✓')
  await approve[1]!.click()
  // The second tab chooses the other way of paying. It is refused all the same, because the
  // request itself has been dealt with.
  await tab.getByRole('dialog').getByRole('button', { name: 'החל, שולם' }).click()
  await notice(tab, 'הבקשה כבר טופלה')
  await expect(tab.getByText('✓ אין בקשות ממתינות')).toBeVisible()
  // The package adds 10 workouts. If both approvals counted, the card would be 20 higher.
  expect(await holds()).toBe(before + 10)
})
