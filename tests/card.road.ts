/** A coach works on a trainee's card. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { connect } from '../backend/client/client.ts'
import { addDays, currentDay } from '../domain/calendar.ts'
import { planEnd } from '../domain/prices.ts'
import {
  expect,
  hang,
  loseAnswer,
  notice,
  openPlan,
  openTrainee,
  secondTab,
  settled,
  test,
  trainee,
  unfold,
} from './road.ts'

const uri = 'uri@example.test'
const dana = 'dana@example.test'

/**
 * The `!` only quiets the type checker: for an address that no client has, this resolves to
 * undefined, not to an error.
 */
const row = async (sql: Sql, email: string) => (await sql`select * from clients where email = ${email}`)[0]!
const save = (page: Page) => page.getByRole('button', { name: 'שמור פרטים' }).click()

test('a save writes only what was changed, and keeps what changed elsewhere in the meantime', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'אורי כהן')
  await unfold(panel, 'פרופיל ומנוי')
  // Written straight to the database while the form still holds the old weight and end date. A
  // save that sent every field would put the old values back, and the checks below would fail.
  await sql`update clients set current_weight = 79.5, coaching_end = '2099-01-31' where email = ${uri}`

  await panel.getByLabel('שם', { exact: true }).fill('אורי כהן-לוי')
  // Zero is a price like any other and must reach the database, not pass for a field left empty.
  await panel.getByLabel('מחיר לחודש (₪)').fill('0')
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓')
  await expect(panel.getByRole('heading', { level: 1, name: 'אורי כהן-לוי' })).toBeVisible()
  // The driver returns numeric columns as strings, so the price is compared as '0.00' and the
  // weight as '79.5'.
  expect(await row(sql, uri)).toMatchObject({
    name: 'אורי כהן-לוי',
    subscription_price: '0.00',
    current_weight: '79.5',
  })
  // The end that was set by SQL appears without a reload, day first and without leading zeros:
  // 2099-01-31 reads 31.1.2099.
  await expect(panel.getByLabel('סיום מנוי (אוטומטי)')).toHaveValue('31.1.2099')
  // The payment that is still due follows the new price.
  await expect(panel.locator('#payments')).toContainText('1,400 מתוך 1,400 ₪')
})

test('an open card shows what its trainee does in the meantime', async ({ panel, sql }) => {
  await openTrainee(panel, 'אורי כהן')
  // A digit in this section means that its first load is over. Without this wait, the rows written
  // next could arrive with that load, and the test would prove nothing about a refresh.
  await expect(panel.locator('#progress')).toContainText(/\d/)
  await sql`
    insert into progress_entries (client_email, coach_email, date, weight, entry_type)
    values (${uri}, 'roni@example.test', ${addDays(currentDay(), 1)}, 71.3, 'home')`
  await sql`update clients set coaching_end = '2099-03-31' where email = ${uri}`
  // Dana's card isn't open at this point. Her new end is looked for in the last step, where her
  // card is opened without reloading the page.
  await sql`update clients set coaching_end = '2099-05-31' where email = ${dana}`
  // Keeps only the first element of the plan's `active` array, so the training section has to
  // change to one day.
  await sql`update training_plans set plan = jsonb_set(plan, '{active}', jsonb_build_array(plan->'active'->0))
    where client_email = ${uri}`
  await sql`update nutrition_plans set plan = '[]' where client_email = ${uri}`
  // Only the event is sent; the tab itself was visible all along. The page's listeners react as if
  // the coach had just come back to it, and the expectations below retry until the fresh data is
  // shown.
  await panel.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect(panel.locator('#progress')).toContainText('71.3')
  await expect(panel.getByText('עד 31.3.2099')).toBeVisible()
  await expect(panel.locator('#training')).toContainText('יום אחד')
  await expect(panel.locator('#menu')).toContainText('אין תפריט')
  await openTrainee(panel, 'דנה לוי')
  await expect(panel.getByText('עד 31.5.2099')).toBeVisible()
})

test('any text can be a password: it opens the app for the trainee, and is stored nowhere in the clear', async ({
  panel,
  sql,
  town,
}) => {
  await openTrainee(panel, 'איתן שרון')
  await unfold(panel, 'פרופיל ומנוי')
  const { email, phone } = (await sql`select email, phone from clients where name = 'איתן שרון'`)[0]!
  const field = panel.getByLabel('טלפון (סיסמה)')
  // This text is no phone number, so the ordinary save refuses it. It stays in the field, and the
  // password button pressed next takes it from there: nothing else in this test supplies it.
  await field.fill('gym-2024!')
  await save(panel)
  await notice(panel, 'מספר הטלפון לא תקין')
  await unfold(panel, 'הגדר סיסמה')
  await panel.getByRole('button', { name: '🔑 הגדר סיסמה' }).click()
  await notice(panel, '✓ סיסמה הוגדרה')
  // Setting the password puts the old phone number back into the field and leaves the column
  // alone, so the typed password ends up in neither.
  await expect(field).toHaveValue(phone)
  expect((await row(sql, email)).phone).toBe(phone)
  const { url, settings } = town
  // The notice only says that a password was set. Signing in over a new connection, with the
  // publishable key, proves that it works.
  const entered = await connect({ url, key: settings.publishableKey }).auth.signIn(email, 'gym-2024!')
  expect(entered.error).toBeNull()
})

test('choosing the peak week goal shows its plan, the plan’s days are saved, and no click loses what is typed', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'איתן שרון')
  await unfold(panel, 'פרופיל ומנוי')
  await unfold(panel, 'מצב נוכחי / מטרה')
  await panel.getByLabel('מצב נוכחי / מטרה').selectOption('🏆 פייק וויק')
  await panel.getByLabel('תחילת פייק וויק').fill('1.3.2027')
  await panel.getByLabel('תאריך במה / תחרות').fill('7.3.2027')
  await panel.getByRole('tab', { name: 'יום 3' }).click()
  // A decimal comma is accepted: the 4,5 typed here reads 4.5 after the reload.
  await panel.getByLabel('מים (ליטר)').fill('4,5')
  // Leaving day 3 before saving shows that the plan's button also stores days that aren't on
  // screen.
  await panel.getByRole('tab', { name: 'יום 1' }).click()
  await panel.locator('#peak-week').getByRole('button', { name: '💾 שמור תוכנית' }).click()
  await notice(panel, '✓ תוכנית פייק וויק נשמרה')
  // The goal and dates are saved by the card's button, the days by the plan's own. Both are
  // pressed before the reload, because only stored values survive it.
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓')
  await panel.reload()
  await unfold(panel, 'פייק וויק — 7 ימים')
  await panel.getByRole('tab', { name: 'יום 3' }).click()
  await expect(panel.getByLabel('מים (ליטר)')).toHaveValue('4.5')
  // Day 1 is Monday, 1 March 2027, so day 3 is Wednesday, 3 March.
  await expect(panel.getByText('יום רביעי, 3 במרץ 2027')).toBeVisible()

  // The week before a competition moves with it.
  await unfold(panel, 'פרופיל ומנוי')
  await unfold(panel, 'מצב נוכחי / מטרה')
  await panel.getByLabel('תאריך במה / תחרות').fill('14.3.2027')
  // Tab takes the focus out of the date field, so that its change counts as finished. The start
  // then follows: the week includes the competition day, so 14 March minus 6 days is 8 March, just
  // as 7 March went with 1 March.
  await panel.keyboard.press('Tab')
  await expect(panel.getByLabel('תחילת פייק וויק')).toHaveValue('8.3.2027')
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓')
  // The cast to text keeps the driver from making a Date of the column, so the day is compared
  // without any time zone.
  const [plan] =
    await sql`select peak_week_start::text as start from peak_week_plans where client_email = 'eitan@example.test'`
  expect(plan).toEqual({ start: '2027-03-08' })

  await panel.getByLabel('תפריט יומי מדויק').fill('07:00 — 6 חלבונים')
  // Nothing has saved the menu typed above, so this click must raise a question instead of opening
  // the other card. Choosing to stay leaves the text in its field.
  await trainee(panel, 'דנה לוי').click()
  await panel.getByRole('button', { name: 'הישאר' }).click()
  await expect(panel.getByLabel('תפריט יומי מדויק')).toHaveValue('07:00 — 6 חלבונים')
})

test('of two quick clicks the last one counts, and the first one’s late answer changes nothing', async ({
  panel,
  sql,
}) => {
  // Only requests whose body names Uri wait 600 ms. His plan is asked for first but answered last,
  // which is the order that could overwrite Dana's card.
  await panel.route('**/rest/v1/training_plans/select', async (route) => {
    if (route.request().postData()?.includes(uri)) await new Promise((done) => setTimeout(done, 600))
    await route.continue()
  })
  await openTrainee(panel, 'דנה לוי')
  await unfold(panel, 'פרופיל ומנוי')
  // Both clicks run in one script inside the page, so no answer can be handled between them. Two
  // separate Playwright clicks would give the first card time to load.
  await panel.evaluate(() => {
    const click = (name: string) =>
      [...document.querySelectorAll('button')]
        .find(({ textContent }) => textContent?.trim().startsWith(name))!
        .click()
    click('אורי כהן')
    click('דנה לוי')
  })
  const heading = panel.getByRole('heading', { level: 1, name: 'דנה לוי' })
  await expect(heading).toBeVisible()
  // The heading is checked before and after this call, because Uri's delayed answer could still
  // replace the card once the first check has passed.
  await settled(panel)
  await expect(heading).toBeVisible()
  await unfold(panel, 'שתייה ומשקל')
  await panel.getByLabel('משקל נוכחי (ק״ג)').fill('61,5')
  // The heading shows only whose name is on screen. Saving shows whose record the form writes to:
  // the weight must land in Dana's row.
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓')
  expect((await row(sql, dana)).current_weight).toBe('61.5')
})

test('a late answer for one contact card does not show on another', async ({ panel, sql }) => {
  // Holds clients/update until `answer()` is called, so the save begun on Dana's contact card ends
  // while Eitan's is open.
  const answer = await hang(panel, 'clients/update')
  const contact = panel.getByRole('dialog', { name: 'כרטיס קשר' })
  await openTrainee(panel, 'דנה לוי')
  await panel.getByRole('button', { name: '👤 כרטיס קשר' }).click()
  const source = contact.getByLabel('דרך הגעה')
  await source.selectOption('🤝 חבר מביא חבר') // a keyboard user passes over this choice
  await source.selectOption('📸 פנייה באינסטגרם')
  await contact.getByRole('button', { name: 'סגור' }).click()
  await openTrainee(panel, 'איתן שרון')
  await panel.getByRole('button', { name: '👤 כרטיס קשר' }).click()
  answer()
  await notice(panel, '✓ דרך הגעה נשמרה')
  // The notice about Dana's save may appear now, but the dialog must go on showing the trainee it
  // was opened for.
  await expect(contact.getByRole('heading', { name: 'איתן שרון' })).toBeVisible()
  // Two choices were made while the update was held, and the later one has to be stored, on Dana's
  // row.
  expect((await row(sql, dana)).acq_source).toBe('instagram')
})

test('a refused save says why, and a click does not lose what was typed', async ({ panel, sql }) => {
  await openTrainee(panel, 'דנה לוי')
  await unfold(panel, 'פרופיל ומנוי')
  // Gives Dana to another coach while her card is open. The name typed next is valid, so the save
  // can fail only for lack of permission.
  await sql`update clients set coach_email = 'amit@example.test' where email = ${dana}`
  await panel.getByLabel('שם', { exact: true }).fill('דנה')
  await save(panel)
  await notice(panel, 'שגיאה בשמירה: אין הרשאה למתאמן הזה')

  await trainee(panel, 'איתן שרון').click()
  await expect(panel.getByText('יש עריכה שטרם נשמרה. לצאת מכרטיס המתאמן?')).toBeVisible()
  await panel.getByRole('button', { name: 'הישאר' }).click()
  await expect(panel.getByLabel('שם', { exact: true })).toHaveValue('דנה')
})

test('a coach who no longer runs a studio can give a period to somebody who only held a punch card', async ({
  panel,
  sql,
}) => {
  // The right-hand `coach_email` is read from the same row, so Dana's own coach becomes the studio
  // owner.
  await sql`update clients set client_type = 'studio', studio_owner_email = coach_email where email = ${dana}`
  await openTrainee(panel, 'דנה לוי')
  await unfold(panel, 'פרופיל ומנוי')
  await panel.getByLabel('סוג לקוח').selectOption('ליווי (תקופה)')
  await panel.getByLabel('סוג מנוי').selectOption('ליווי חודשי')
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓')
  expect(await row(sql, dana)).toMatchObject({ client_type: 'coaching', plan_type: 'ליווי חודשי' })
})

test('a freeze also extends an end that was typed but not saved yet', async ({ panelOf, sql }) => {
  // After the freeze, the stored end equals the typed one.
  const renewed = planEnd(currentDay(), 'ליווי חודשי')!
  // The stored end lies 7 days before the end that gets typed, and the freeze adds exactly those 7
  // days. Stored and typed end would then be equal, and a save that writes only differences would
  // write nothing. The typed end must therefore move as well, to `renewed` plus 7.
  await sql`update clients set plan_type = 'ליווי חודשי', coaching_end = ${renewed}::date - 7 where email = ${dana}`
  // The panel is opened after the update, so the card starts out with the prepared end.
  const panel = await panelOf('senior')
  await openTrainee(panel, 'דנה לוי')
  await unfold(panel, 'פרופיל ומנוי')
  await panel.getByRole('button', { name: 'חדש מהיום' }).click()
  await panel.getByRole('radio', { name: 'חידוש' }).click()
  await unfold(panel, 'הקפאת מנוי')
  await panel.getByRole('button', { name: '❄️ הקפא לתקופה' }).click()
  await panel.getByLabel('ימי הקפאה').fill('7')
  await panel.keyboard.press('Enter')
  await notice(panel, 'המנוי הוקפא ל-7 ימים ❄️')
  await save(panel)
  await notice(panel, 'פרטים נשמרו ✓')
  const [stored] = await sql`select coaching_end::text from clients where email = ${dana}`
  expect(stored!.coaching_end).toBe(addDays(renewed, 7))
})

test('of three quick choices of a weekday, the last one is stored', async ({ panel, sql }) => {
  await openTrainee(panel, 'דנה לוי')
  await unfold(panel, 'פרופיל ומנוי')
  await unfold(panel, 'יום עדכון שבועי')
  // With the first update held, the second and third choices are made before any answer arrives.
  const answer = await hang(panel, 'clients/update')
  const day = panel.getByLabel('יום עדכון שבועי')
  for (const choice of ['שני', 'שלישי', 'חמישי']) await day.selectOption(`כל יום ${choice}`)
  answer()
  await notice(panel, '✓ תזכורת כל יום חמישי')
  await expect(day.locator('option:checked')).toHaveText('כל יום חמישי')
  // Thursday is 4 when Sunday counts as 0.
  expect((await row(sql, dana)).checkin_day).toBe(4)
})

/**
 * Each function types something into Dana's open card and leaves it unsaved. The key describes the
 * case and is passed to `expect` as its message, so a failure names the entry it belongs to.
 */
const waiting: Readonly<Record<string, (panel: Page) => Promise<unknown>>> = {
  async 'a private note'(panel) {
    await unfold(panel, 'יומן הערות פרטי')
    await panel.getByLabel('הערה חדשה').fill('מתחתנת ביוני')
  },
  async 'a request to the AI'(panel) {
    await openPlan(panel)
    await unfold(panel, 'בנה תוכנית עם AI')
    await panel.locator('#plan-ai').getByLabel('בקשה').fill('שלושה ימים, בלי ריצה')
  },
  async 'the default week'(panel) {
    await openPlan(panel)
    await unfold(panel, 'תבנית ברירת מחדל')
    await panel.getByLabel('מבנה השבוע').fill('יום א׳ — PUSH')
  },
  async 'the cardio target'(panel) {
    await unfold(panel, 'אירובי ויומן שנה')
    await panel.getByLabel('יעד אירובי יומי').fill('35')
  },
}

test('a click does not lose what is typed on a card and needs its own button to be saved', async ({
  panel,
}) => {
  // The rounds share one page. Each ends by choosing to leave, which drops the typed text, so the
  // next one starts with nothing unsaved.
  for (const [what, type] of Object.entries(waiting)) {
    await openTrainee(panel, 'דנה לוי')
    await type(panel)
    await trainee(panel, 'איתן שרון').click()
    await expect(panel.getByText('יש עריכה שטרם נשמרה. לצאת מכרטיס המתאמן?'), what).toBeVisible()
    await panel.getByRole('button', { name: 'יציאה', exact: true }).click()
    await expect(panel.getByRole('heading', { level: 1, name: 'איתן שרון' })).toBeVisible()
  }
})

test('a new address moves everything along, and a deletion leaves nothing behind', async ({ panel, sql }) => {
  await openTrainee(panel, 'דנה לוי')
  // This tab loads Dana's card before her address changes and isn't reloaded, so it goes on using
  // the old address.
  const other = await secondTab(panel)
  await openTrainee(other, 'דנה לוי')
  await unfold(panel, 'פרופיל ומנוי')
  const address = panel.getByLabel('מייל', { exact: true })
  // This address is already taken, so the whole save is refused, including the protein target
  // typed with it.
  await address.fill('roni@example.test')
  await unfold(panel, 'יעדי מאקרו יומיים')
  await panel.getByLabel('חלבון (g)').fill('120')
  await save(panel)
  await notice(panel, 'שגיאה בשינוי מייל: הכתובת החדשה כבר קיימת במערכת')
  expect((await row(sql, 'dana@example.test'))?.target_protein, 'all or nothing').not.toBe('120')

  await address.fill('Dana.Levi@example.test ')
  // The page gets no answer, so it reports an error although the address may already have moved.
  // The next save has to succeed in either case.
  const mend = await loseAnswer(panel, 'rest/v1/transaction')
  await save(panel)
  await notice(panel, 'שגיאה בשינוי מייל')
  mend()
  // An edit between the two attempts means that the retry can't merely repeat the first request:
  // 125 must be stored under the new address.
  await panel.getByLabel('חלבון (g)').fill('125')
  // Holding the lookup stretches the save long enough to see that the card is inert meanwhile.
  const found = await hang(panel, 'clients/select')
  await save(panel)
  await expect(panel.locator('#card')).toHaveAttribute('inert') // what is typed now would be lost
  found()
  await notice(panel, 'פרטים נשמרו ✓')
  const moved = 'dana.levi@example.test'
  expect(await row(sql, moved)).toMatchObject({ target_protein: '125' })
  await expect(panel.getByLabel('מייל', { exact: true })).toHaveValue(moved)
  // PostgreSQL allows a select without columns; only the number of rows matters. It is a function
  // because the same question is asked again after the deletion.
  const plans = () => sql`select from training_plans where client_email = ${moved}`
  expect(await plans()).toHaveLength(1)

  // The card in the other tab still names the old address, and what is written there reaches her.
  await other.getByPlaceholder('כתוב הודעה למתאמן').fill('בוקר טוב')
  await other.getByPlaceholder('כתוב הודעה למתאמן').press('Enter')
  const received = () => sql`select from messages where client_email = ${moved} and content = 'בוקר טוב'`
  // Pressing Enter doesn't wait for the message to be stored, so the database is asked until the
  // row is there.
  await expect.poll(async () => (await received()).length).toBe(1)
  await other.close()

  await panel.getByRole('button', { name: '👤 כרטיס קשר' }).click()
  const remove = async () => {
    await panel.getByRole('button', { name: '🗑 מחק לקוח' }).click()
    await panel.getByRole('button', { name: 'מחק', exact: true }).click()
    await panel.getByRole('button', { name: 'מחק לצמיתות' }).click()
  }
  // The first deletion loses its answer too. The second must end in the success notice even if the
  // client is already gone by then.
  const hear = await loseAnswer(panel, 'rest/v1/transaction')
  await remove()
  await notice(panel, 'שגיאה במחיקה')
  hear()
  await remove()
  await notice(panel, 'דנה לוי נמחק בהצלחה')
  await expect(panel.getByText('← בחר לקוח מהרשימה')).toBeVisible()
  expect(await plans()).toHaveLength(0)
})

test('on a wide screen, sections fill two columns without gaps, and nothing changes sides or slips from the pointer', async ({
  panel,
}) => {
  await openTrainee(panel, 'דנה לוי')
  await settled(panel)
  const surfaces = panel.locator('.sections > .surface')
  /** Returns each surface's side, and its distance to the surfaces above it. */
  const places = () =>
    surfaces.evaluateAll((all) => {
      const boxes = all.map((surface) => surface.getBoundingClientRect())
      return boxes.map(({ left, right, top }, index) => {
        // Only earlier surfaces that overlap this one horizontally count as above it. With two
        // columns these are the ones on the same side, with one column all earlier ones.
        const above = boxes.slice(0, index).filter((box) => box.left < right && left < box.right)
        // A surface that starts at 316 under one that ends at 300 has a gap of 16. The first in a
        // column has nothing above it: the maximum of no values is -Infinity, its gap becomes
        // Infinity, and `gaps` filters that out.
        return { left, gap: Math.round(top - Math.max(...above.map(({ bottom }) => bottom))) }
      })
    })
  const gaps = async () => new Set((await places()).map(({ gap }) => gap).filter(Number.isFinite))
  const sides = async () => (await places()).map(({ left }) => left)

  // The sides before anything is unfolded. Later checks compare with this whole list, so a single
  // section that changes columns fails them.
  const closed = await sides()
  expect(new Set(closed).size).toBe(2)
  await unfold(panel, 'פרופיל ומנוי')
  // The layout may follow the unfolding a moment later, hence the poll. A set that holds only 16
  // means that all the gaps are equal.
  await expect.poll(gaps).toEqual(new Set([16]))
  expect(await sides()).toEqual(closed)

  const price = panel.getByLabel('מחיר לחודש (₪)')
  await price.fill('650')
  const plan = panel.getByRole('heading', { name: 'תוכנית אימונים' }).getByRole('button')
  await plan.dispatchEvent('click') // leaves the focus in the field
  await expect(panel.locator('#training .line').first()).toBeInViewport()
  expect(await gaps()).toEqual(new Set([16]))
  // Going to one column and back while the price field has the focus shows that the same field is
  // kept: a newly created one would lose the focus.
  await panel.setViewportSize({ width: 390, height: 844 })
  expect(new Set(await sides()).size).toBe(1)
  await panel.setViewportSize({ width: 1280, height: 800 })
  await expect(price).toBeFocused()
  await expect(price).toHaveValue('650')

  await plan.evaluate((line) => {
    document.body.style.paddingBlockEnd = '100vh' // the page stays long enough to scroll
    line.scrollIntoView({ block: 'center', behavior: 'instant' })
  })
  // A bounding box is measured from the viewport, not from the top of the page. An equal `y` after
  // the click means that the heading stayed under the pointer, whatever the page scrolled.
  const before = (await plan.boundingBox())!
  await plan.click()
  await expect.poll(sides).toEqual(closed)
  // With 0 digits, the two positions may differ by less than half a pixel.
  expect((await plan.boundingBox())!.y).toBeCloseTo(before.y, 0)
})
