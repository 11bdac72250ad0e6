/** The platform's owner corrects the data of any coach's trainee. */
import type { Page } from '@playwright/test'
import { expect, hang, notice, openPlan, openTrainee, retry, secondTab, test, unfold } from './road.ts'

const dana = 'dana@example.test'

/** Opens a trainee's card in the console. */
async function cardOf(page: Page, name: string): Promise<void> {
  // Stays on the page if the console is already open. A reload would drop requests that are still
  // under way, and the test of the AI menu changes cards while one is waiting.
  if (!page.url().includes('/admin/')) await page.goto('/admin/')
  await page.getByRole('searchbox', { name: 'חיפוש לקוח' }).fill(name)
  await page.locator('.pick').filter({ hasText: name }).first().click()
  // The heading shows that the card has changed. Without this wait, the next step could still act
  // on the card that was open before.
  await expect(page.getByRole('heading', { level: 1, name })).toBeVisible()
}

/**
 * Only clicks. What follows differs, a notice or a question, so each caller waits for its own.
 */
const save = (page: Page) => page.getByRole('button', { name: 'שמור פרטים' }).click()

test('if the owner and a coach edit one plan, the later one must choose, and fields hidden on one page are kept', async ({
  pageOf,
  panel,
  sql,
}) => {
  // Reads the days from the database each time it is called, so that the plan before and after a
  // save can be compared. The trainee must have a plan, or there is no first row.
  const stored = async () =>
    (await sql`select plan->'active' as days from training_plans where client_email = ${dana}`)[0]!.days
  // Reduces each day to the pairs of link and technique per exercise. Comparing them before and
  // after the owner's save shows that renaming a day loses neither.
  const linked = (days: { exercises: { linked_next: boolean; technique?: string }[] }[]) =>
    days.map(({ exercises }) => exercises.map(({ linked_next, technique }) => [linked_next, technique]))
  const before = await stored()
  // The coach's editor is opened before the owner saves, so it holds the plan as it was. Opened
  // later, it would already show the new name and nothing would collide.
  await openTrainee(panel, 'דנה לוי')
  const coachEditor = await openPlan(panel)
  await expect(coachEditor.locator('.exercise').first()).toBeVisible()

  const page = await pageOf('owner')
  await cardOf(page, 'דנה לוי')
  await unfold(page, 'תוכנית אימונים')
  const ownerEditor = page.locator('#training')
  // The title can match elements that aren't shown, so the visible ones are picked out first. The
  // owner takes the first day and the coach, further down, the last.
  await ownerEditor.getByTitle('שם, זמן אימון משוער וקבוצות שריר').locator('visible=true').first().click()
  await ownerEditor.getByRole('textbox', { name: 'שם יום' }).fill('רגליים כבדות')
  await ownerEditor.getByRole('button', { name: 'שמור תוכנית' }).click()
  await notice(page, 'תוכנית נשמרה ✓')
  const after = await stored()
  // The name is new, while the day it belongs to is the one from before.
  expect(after[0]).toMatchObject({ name: 'רגליים כבדות', day: before[0].day })
  expect(linked(after)).toEqual(linked(before))

  // The coach changes a different day than the owner did. The save still has to stop and ask,
  // because the coach's copy of the whole plan is older than the stored one.
  await coachEditor.getByTitle('שם, זמן אימון משוער וקבוצות שריר').locator('visible=true').last().click()
  await coachEditor.getByRole('textbox', { name: 'שם יום' }).fill('יום קל')
  await coachEditor.getByRole('button', { name: 'שמור תוכנית' }).click()
  // Choosing the stored plan gives up the coach's edit: the editor shows the owner's name for the
  // first day, and the database stays exactly as the owner left it.
  await panel.getByRole('button', { name: 'פתח את השמורה' }).click()
  await expect(coachEditor.getByRole('heading', { name: 'רגליים כבדות' })).toBeVisible()
  expect(await stored()).toEqual(after)
})

test('an AI menu reaches the trainee it was built for, is saved with the next edit, and shows in the trainee’s app', async ({
  pageOf,
  sql,
}) => {
  const uri = 'uri@example.test'
  // The names of the meals in their stored order, which is enough to tell one menu from another.
  const meals = async () =>
    (await sql`select plan from nutrition_plans where client_email = ${uri}`)[0]!.plan.map(
      ({ meal }: { meal: string }) => meal,
    )
  const before = await meals()
  const page = await pageOf('owner')
  await cardOf(page, 'אורי כהן')
  await unfold(page, 'תפריט תזונה')
  await unfold(page, 'בניית תפריט עם AI')
  await page.locator('#menu-ai').getByLabel('בקשה').fill('מסה, 5 ארוחות')
  // Holds the answer back until `answer()` is called. Meanwhile the owner goes to another
  // trainee's card, so the menu arrives while the wrong card is open.
  const answer = await hang(page, 'functions/v1/ai')
  await page.getByRole('button', { name: '✨ בנה תפריט' }).click()
  await cardOf(page, 'דנה לוי')
  answer()
  // The notice has to name the trainee for whom the menu was asked, since the open card belongs to
  // somebody else.
  await notice(page, 'אורי כהן: זוהתה בקשה לתפריט חדש')
  await page.getByRole('button', { name: 'פתח כרטיס' }).click()
  await expect(page.getByRole('heading', { level: 1, name: 'אורי כהן' })).toBeVisible()
  const menu = page.locator('#menu')
  await expect(menu.getByRole('heading', { name: 'לפני השינה' })).toBeVisible()
  // The new menu is visible in the editor, but the database still has the old one. It is first
  // written together with the edit that follows.
  expect(await meals()).toEqual(before)

  // The button in the heading opens the meal. Removing it is the edit that triggers the save, and
  // no save button is pressed.
  await menu.getByRole('heading', { name: 'לפני השינה' }).getByRole('button').click()
  await menu.getByRole('button', { name: 'עוד לארוחה: לפני השינה' }).click()
  await page.getByRole('menuitem', { name: 'הסר ארוחה' }).click()
  // The save runs by itself after the removal, so the test asks the database repeatedly until four
  // meals are stored.
  await expect.poll(async () => (await meals()).length).toBe(4)
  // Index -1 takes the last entry of the JSON array, the menu that was archived most recently. It
  // must equal the meals from before the AI's menu.
  const [kept] =
    await sql`select archive->-1->'plan' as plan from nutrition_plans where client_email = ${uri}`
  // The old menu may have been written by hand.
  expect(kept!.plan.map(({ meal }: { meal: string }) => meal)).toEqual(before)

  // The trainee's app is opened after the save, and follows the new menu down to one option of a
  // meal.
  const app = await pageOf('trainee')
  await app.goto('/dashboard/')
  await app.getByRole('button', { name: 'תפריט' }).click()
  await app.getByRole('button', { name: /תפריט מוצע/ }).click()
  await app.locator('.meals .door').filter({ hasText: 'ארוחת ערב' }).click()
  await app.getByRole('button', { name: /אופציה 1/ }).click()
  await app.getByRole('button', { name: '✓ אכלתי את זה' }).click()
  // The mark is stored after the click without anything the test waits for on the page, so the
  // table is asked until a row appears.
  await expect
    .poll(() => sql`select from food_logs where client_email = ${uri} and meal_type = 'plan__ארוחת ערב'`)
    .not.toHaveLength(0)
})

test('until the foods have loaded, the menu editor says so and suggests none', async ({ pageOf }) => {
  const page = await pageOf('owner')
  let isCut = true
  // The handler reads `isCut` at each request, so changing the variable is enough to let the next
  // one through. `fallback` hands it on to other handlers, or to the network if there are none.
  await page.route(/food_all/, (route) => (isCut ? route.abort() : route.fallback()))
  await cardOf(page, 'דנה לוי')
  await unfold(page, 'תפריט תזונה')
  const menu = page.locator('#menu')
  // Looked up on the page and not in the menu, since the suggestions needn't be inside the
  // editor's element.
  const offered = page.locator('button[role=option]')
  await expect(menu.getByRole('alert')).toContainText('מאגר המזון לא נטען')
  await menu.getByRole('heading', { name: 'בוקר' }).getByRole('button').click()
  await menu.getByRole('button', { name: '+ הוסף מזון' }).click()
  // Typed without choosing a field: adding a food has to put the cursor into its name.
  await page.keyboard.type('טופו')
  await expect(offered).toHaveCount(0)
  // The connection is restored in the callback, so that the attempt to load again can succeed.
  await retry(menu, () => {
    isCut = false
  })
  await expect(menu.getByRole('alert')).toBeHidden()
  // Typing a different text asks for suggestions anew, now that the foods are there. Three letters
  // must be enough to find the food.
  await menu.getByRole('textbox', { name: 'מזון', exact: true }).last().fill('טופ')
  await expect(offered.filter({ hasText: 'טופו' }).first()).toBeVisible()
})

test('a food that only the console’s own table has is offered there, with its values', async ({
  pageOf,
  sql,
}) => {
  // The food exists in this table alone, so a suggestion with this name proves that the console
  // searches the table too.
  await sql`insert into food_items (name, calories, protein) values ('עוגת הדובדבנים של דורית', 240, 6)`
  const page = await pageOf('owner')
  await cardOf(page, 'דנה לוי')
  await unfold(page, 'תפריט תזונה')
  const menu = page.locator('#menu')
  await menu.getByRole('heading', { name: 'בוקר' }).getByRole('button').click()
  await menu.getByRole('button', { name: '+ הוסף מזון' }).click()
  await page.keyboard.type('דובדבנים של')
  await page.getByRole('option', { name: 'עוגת הדובדבנים של דורית' }).click()
  // After a food is picked, the keys go to its amount. The stored 240 calories count for 100, so
  // an amount of 200 gives 240 × 2 = 480.
  await page.keyboard.type('200')
  await expect(menu.getByRole('textbox', { name: 'קלוריות' })).toHaveValue('480')
})

test('a trainee moves to another coach, who sees the old workouts, and an outdated card undoes nothing', async ({
  pageOf,
  panelOf,
  sql,
}) => {
  // The date is cast to text, so that it compares with a plain string and no time zone can shift
  // it.
  const row = async () =>
    (await sql`select coach_email, coaching_end::text, name from clients where email = ${dana}`)[0]!
  const page = await pageOf('owner')
  await cardOf(page, 'דנה לוי')
  // Changes the row after the card was opened. The card still holds the old end, and its save must
  // send what the owner changed and not write that end back.
  await sql`update clients set coaching_end = '2031-01-31' where email = ${dana}`
  // A month that ended long ago and isn't marked as paid, so that the question has an amount to
  // mention. The pattern below accepts any sum, as other months may be added to it.
  await sql`insert into client_payments (client_email, coach_email, seq, total, period, period_start, period_end, list_price, amount)
    values (${dana}, 'roni@example.test', 1, 1, 0, '2020-01-01', '2020-02-01', 4800, 4800)`
  await page.getByLabel('מאמן אחראי').selectOption({ label: 'גלית אדלר' })
  await save(page)
  await expect(page.getByRole('dialog')).toContainText('רוני לביא לא יראה אותו יותר')
  await expect(page.getByRole('dialog')).toContainText(/חודשים שלא סומנו \([\d,]+ ₪\) לא יוצגו לו יותר/)
  await page.getByRole('button', { name: 'העבר', exact: true }).click()
  await notice(page, 'פרטים נשמרו ✓')
  expect(await row()).toEqual({
    coach_email: 'galit@example.test',
    coaching_end: '2031-01-31',
    name: 'דנה לוי',
  })
  // The earlier coach is remembered apart from the trainee's row, where the new coach has taken
  // the place.
  expect(await sql`select coach_email from private.former_coaches where client_email = ${dana}`).toEqual([
    { coach_email: 'roni@example.test' },
  ])

  // The page still believes that Galit is the coach. The transfer is confirmed and then refused,
  // and the coach set here stays.
  await sql`update clients set coach_email = 'amit@example.test' where email = ${dana}`
  await page.getByLabel('מאמן אחראי').selectOption({ label: 'רוני לביא' })
  await save(page)
  await page.getByRole('button', { name: 'העבר', exact: true }).click()
  await notice(page, 'המאמן שלו השתנה בינתיים')
  expect((await row()).coach_email).toBe('amit@example.test')

  // Puts the trainee back with Galit, whose panel is opened next. The workouts recorded under the
  // earlier coach have to be visible there.
  await sql`update clients set coach_email = 'galit@example.test' where email = ${dana}`
  const panel = await panelOf('studio-owner')
  await openTrainee(panel, 'דנה לוי')
  await unfold(panel, 'יומן אימונים')
  await expect(panel.locator('[id^=workout-]').first()).toBeVisible()
})

test('the owner agrees for a coach who reads no mail, and moves a removed coach to a new one', async ({
  pageOf,
  panelOf,
  sql,
}) => {
  // The same address is used in two roles: Sagi is somebody's trainee, and further down also a
  // coach whose row is deleted.
  const [sagi, galit, name] = ['sagi@example.test', 'galit@example.test', 'אריק לוי']
  // Sets up a trainee who has been asked and hasn't agreed yet. Until the agreement, the app and
  // the coach's panel both show that it is missing.
  await sql`update clients set name = ${name}, coach_email = ${galit}, is_asked = true, agreed_at = null where email = ${sagi}`
  await sql`update identity.accounts set lender = 'platform' where email = ${sagi}`
  const app = await pageOf('coach-trainee')
  await app.goto('/dashboard/')
  // Saying yes in the app isn't enough here. The message that the owner can agree instead has to
  // appear for the trainee, and in other words for the coach.
  await app.getByRole('button', { name: 'כן', exact: true }).click()
  await expect(app.getByText('מנהל המערכת יכול לאשר במקומך')).toBeVisible()
  const panel = await panelOf('studio-owner')
  await openTrainee(panel, name)
  await expect(panel.getByText('מנהל המערכת יכול לאשר במקומו')).toBeVisible()

  const page = await pageOf('owner')
  await cardOf(page, name)
  await page.getByRole('button', { name: 'אשר במקומו' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'אשר' }).click()
  await notice(page, 'אושר ✓')
  await expect(page.locator('#asked')).toHaveCount(0)
  // Both pages were loaded before the agreement, so they are loaded again to show what it opens:
  // the home screen in the app and the training plan in the panel.
  await app.reload()
  await expect(app.locator('#home-launcher')).toBeVisible()
  await panel.reload()
  await openTrainee(panel, name)
  await expect(panel.locator('#training')).toBeVisible()

  // Makes Sagi his own coach and then removes the coach. The trainee is left with the address of a
  // coach who no longer exists.
  await sql`update clients set coach_email = ${sagi} where email = ${sagi}`
  await sql`delete from coaches where email = ${sagi}`
  await panel.reload()
  await panel.getByRole('button', { name: '+ הוסף' }).first().click()
  const sheet = panel.getByRole('dialog', { name: 'הוסף מתאמן חדש' })
  await sheet.getByLabel('שם מלא').fill(name)
  await sheet.getByLabel('אימייל').fill(sagi)
  await sheet.getByRole('button', { name: 'הוסף מתאמן' }).click()
  // A coach can't simply take such a trainee over. The sheet stays open and says that the owner
  // can move him.
  await expect(sheet.getByText('או שמנהל המערכת מעביר אותו')).toBeVisible()
  // The owner's page was loaded before the rows were changed, and its card would still name the
  // earlier coach.
  await page.reload()
  await cardOf(page, name)
  await page.getByLabel('מאמן אחראי').selectOption({ label: 'גלית אדלר' })
  await save(page)
  await notice(page, 'פרטים נשמרו ✓')
  await panel.reload()
  await openTrainee(panel, name)
  await expect(panel.locator('#training')).toBeVisible()
})

test('the owner adds a trainee from a coach’s card, changes the address, and deletes the trainee', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('owner')
  await page.goto('/admin/')
  await page
    .getByRole('navigation', { name: 'ניהול' })
    .getByRole('button', { name: 'מאמנים' })
    .first()
    .click()
  await page.locator('.line-table').getByRole('button', { name: 'גלית אדלר' }).click()
  await unfold(page, 'מתאמנים (')
  await page.getByRole('button', { name: '+ הוסף מתאמן' }).click()
  const sheet = page.getByRole('dialog', { name: 'הוסף מתאמן לגלית אדלר' })
  // Sent while empty, to see that the sheet stays open and says what is missing.
  await sheet.getByRole('button', { name: 'הוסף לקוח' }).click()
  await expect(sheet.getByRole('alert')).toHaveText('יש למלא את כל השדות')
  await sheet.getByLabel('שם מלא').fill('עידו צור')
  // The address has a space in front and capitals, as it may come from a paste or a phone's
  // keyboard, and must still be accepted.
  await sheet.getByLabel('אימייל').fill(' Ido.Tzur@example.test')
  await sheet.getByLabel('תחילת ליווי').fill('27.12.2026')
  await sheet.getByLabel('סיום ליווי').fill('27.1.2027')
  // Two quick clicks must add one trainee. The exact list of stored rows further down would show a
  // second one.
  await sheet.getByRole('button', { name: 'הוסף לקוח' }).dblclick()
  await notice(page, 'עידו צור נוסף בהצלחה ✓')

  await cardOf(page, 'עידו צור')
  await page.getByLabel('אימייל', { exact: true }).fill('tzur@example.test')
  await save(page)
  // A change of address has to be confirmed, unlike other fields of the card.
  await page.getByRole('button', { name: 'המשך' }).click()
  await notice(page, 'פרטים נשמרו ✓')
  await expect(page.getByLabel('אימייל', { exact: true })).toHaveValue('tzur@example.test')
  const stored = () => sql`select email, coach_email from clients where name = 'עידו צור'`
  // The spread makes a plain array of the driver's result, which carries further properties.
  expect([...(await stored())]).toEqual([{ email: 'tzur@example.test', coach_email: 'galit@example.test' }])

  // This tab keeps the card open while the trainee is deleted in the other one.
  const old = await secondTab(page)
  await cardOf(old, 'עידו צור')
  // Typed and not saved, so the card has an open change when the trainee is deleted. The deletion
  // must go through all the same.
  await page.getByLabel('שם', { exact: true }).fill('עידו')
  // The debt arises after the card was loaded, yet the question has to state it: deleting the
  // trainee deletes these 480, too.
  await sql`insert into client_debt_transactions (client_email, coach_email, type, status, amount)
    values ('tzur@example.test', 'galit@example.test', 'charge', 'approved', 480)`
  await page.getByRole('button', { name: 'עוד ללקוח' }).click()
  await page.getByRole('menuitem', { name: 'מחק לקוח' }).click()
  await expect(page.getByRole('dialog').last()).toContainText('גם חוב פתוח של 480 ₪ יימחק.')
  await page.getByRole('button', { name: 'מחק לקוח' }).click()
  await notice(page, 'לקוח נמחק')
  expect(await stored()).toHaveLength(0)
  await expect(page.getByText('← בחר לקוח מהרשימה')).toBeVisible()
  // Pretends that the owner returns to the tab. That makes the page read its data again and find
  // that the trainee is gone.
  await old.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect(old.getByText('tzur@example.test כבר לא במערכת')).toBeVisible()
})
