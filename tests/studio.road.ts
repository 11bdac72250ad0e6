/** A studio's owner at the door and at the desk. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { addDays } from '../domain/calendar.ts'
import { studioDay, studioMoment, weekStartOf } from '../domain/studio/week.ts'
import { addClass, addWeeklyClass, galit } from './classes.ts'
import { at, minutesAgo } from './moments.ts'
import { expect, hang, loseAnswer, notice, openTrainee, retry, secondTab, test, unfold } from './road.ts'

/** Adds a full class that began ten minutes ago. */
const begin = (sql: Sql): Promise<number> =>
  addClass(sql, minutesAgo(10), {
    people: ['ronit', 'yosef', 'meital', 'noam'].map((name) => `${name}@example.test`),
  })

/**
 * Finds the rows in whatever class is open, so it can be used for each tab or device.
 */
const people = (page: Page) => page.locator('.class-people li')
const openStudio = (page: Page) => page.getByRole('button', { name: 'מצב סטודיו' }).click()
const slots = (page: Page) => page.locator('#studio .week-grid .slot')

test.describe('on a phone, at the door', () => {
  test('the owner reaches the next class in three presses, calls a missing trainee, marks them absent and undoes it', async ({
    panelOf,
    sql,
  }) => {
    const id = await begin(sql)
    // Reads the two effects of an absence together: the counter on the trainee's row and the
    // number of messages that told them.
    const yosef = async () => {
      const [row] = await sql`select no_show_count as missed, (select count(*)::int from messages
        where client_email = email and content like '📩 רשמנו שלא הגעת%') as told
        from clients where email = 'yosef@example.test'`
      return { ...row }
    }
    const page = await panelOf('studio-owner')
    await page.setViewportSize({ width: 390, height: 844 })
    await page.getByRole('navigation', { name: 'ניווט', exact: true }).getByText('ניהול').click()
    await openStudio(page)
    const next = page.locator('#studio .day .slot', { hasText: 'הבא' })
    // The next class must be visible without scrolling, since a scroll would be a further step for
    // somebody standing at the door.
    await expect(next).toBeInViewport()
    await next.click()
    await expect(people(page)).toHaveCount(4)

    const row = people(page).filter({ hasText: 'יוסף נגאר' })
    await row.getByRole('button', { name: 'יוסף נגאר' }).click()
    const card = page.getByRole('dialog', { name: 'יוסף נגאר' })
    // The same number is needed in two forms. A local 050-7654321 is dialled as it is, while the
    // chat link needs 972 in place of the leading 0: 972507654321, which is 9725 and eight more
    // digits.
    await expect(card.getByRole('link', { name: '📞 חיוג' })).toHaveAttribute('href', /^tel:05/)
    await expect(card.getByRole('link', { name: '💬 וואטסאפ' })).toHaveAttribute(
      'href',
      /wa\.me\/9725\d{8}\?text=/,
    )
    await card.getByRole('button', { name: 'סגור' }).click()

    // Another device has the same list open.
    const other = await secondTab(page)
    await openStudio(other)
    await slots(other).filter({ hasText: 'הבא' }).click()
    await expect(people(other)).toHaveCount(4)
    // Remembers where the row is. If marking moved it, the owner's next press could hit another
    // person.
    const place = await row.boundingBox()
    await row.getByRole('button', { name: 'לא הגיע' }).click()
    await notice(page, 'סומן כנעדר 🚫')
    expect(await row.boundingBox()).toEqual(place)
    // The other device still shows the trainee as present and marks them again. It gets the same
    // notice, but the absence counts once and one message is sent, as the next check shows.
    await people(other).filter({ hasText: 'יוסף נגאר' }).getByRole('button', { name: 'לא הגיע' }).click()
    await notice(other, 'סומן כנעדר 🚫')
    expect(await yosef()).toEqual({ missed: 1, told: 1 })
    await row.getByRole('button', { name: 'הגיע', exact: true }).click()
    await notice(page, 'חזר לנוכח ✅')
    // Undoing takes the absence off the counter. The message has already been sent, so it remains.
    expect(await yosef()).toEqual({ missed: 0, told: 1 })

    // A booking cancelled in the meantime can't be marked, and its row says so.
    await sql`update studio_bookings set status = 'cancelled' where slot_id = ${id} and client_email = 'noam@example.test'`
    const noam = people(page).filter({ hasText: 'נועם פרץ' })
    await noam.getByRole('button', { name: 'לא הגיע' }).click()
    await expect(noam.getByText('לא נשמר')).toBeVisible()
    // The button must not stay pressed after a refused save, or the list would claim an absence
    // that isn't stored.
    await expect(noam.getByRole('button', { name: 'לא הגיע' })).toHaveAttribute('aria-pressed', 'false')
  })
})

test('at the end of the week, the first class of the next week is as close', async ({ panelOf, sql }) => {
  // Seven days after the start of this week is the first day of the next one. The owner finds the
  // class without turning to another week.
  await addClass(sql, studioMoment(addDays(weekStartOf(), 7), '08:30'))
  const page = await panelOf('studio-owner')
  await page.setViewportSize({ width: 390, height: 844 })
  await page.getByRole('navigation', { name: 'ניווט', exact: true }).getByText('ניהול').click()
  await openStudio(page)
  await page.locator('#studio .day .slot', { hasText: 'יוגה' }).click()
  await expect(page.getByRole('dialog').getByText('אין מתאמנים משובצים')).toBeVisible()
})

test('a late answer never shows under the dates of another week', async ({ panelOf, sql }) => {
  await begin(sql)
  // A booking from the week before. It must be missing from the first answer, which holds only the
  // four people of the class that has begun.
  await addClass(sql, at(-7, '12:00'), { people: ['noam@example.test'] })
  const weekdays = [0, 3, 6]
  // At 23:59 a class on today's weekday is still to come, so the template creates it too.
  for (const weekday of weekdays) await addWeeklyClass(sql, weekday, '23:59')
  // The template creates no class that has begun.
  const inThisWeek = 1 + weekdays.filter((weekday) => addDays(weekStartOf(), weekday) >= studioDay()).length
  const page = await panelOf('studio-owner')
  // Waiting starts before the press, because the answer could arrive before a later listener is in
  // place.
  const answer = page.waitForResponse(/studio_bookings\/select/)
  await openStudio(page)
  // The request asks only for the bookings of the shown week, not for all since the studio opened.
  expect(await (await answer).json()).toHaveLength(4)
  // On a Wednesday, for example, Sunday's class has passed while those of Wednesday and Saturday
  // count. With the class that has begun, this makes 3.
  await expect(slots(page)).toHaveCount(inThisWeek)
  // Holds back the classes while the owner turns two weeks ahead, so that more than one answer is
  // outstanding when the dates change.
  const mend = await hang(page, 'studio_slots/select')
  await page.getByRole('button', { name: 'שבוע הבא' }).click()
  await page.getByRole('button', { name: 'שבוע הבא' }).click()
  // Until the answer for these dates is there, the calendar stays empty instead of keeping the
  // classes of the week before.
  await expect(slots(page)).toHaveCount(0)
  mend()
  // Both coming weeks have three weekly classes. Six would mean that the late answer of the
  // skipped week was added to the shown one.
  await expect(slots(page)).toHaveCount(3)
  await page.getByRole('button', { name: 'היום' }).click()
  await expect(slots(page)).toHaveCount(inThisWeek)
  await page.getByRole('button', { name: 'שבוע קודם' }).click()
  await expect(slots(page)).toHaveCount(1)
  // Weeks were shown more than once above, and showing a week creates its classes from the
  // template. As many rows as distinct pairs of template and day means that no class was made
  // twice. The day is taken in the studio's time zone.
  const [made] =
    await sql`select count(*)::int, count(distinct (recurring_id, (slot_start at time zone 'Asia/Jerusalem')::date))::int as days
    from studio_slots where recurring_id is not null`
  expect(made!.count).toBe(made!.days)
})

test('a save that is answered late does not close a class opened after it', async ({ panelOf, sql }) => {
  // Two classes at different hours, so that the first and second place in the calendar are known.
  for (const time of ['12:00', '13:00']) await addClass(sql, at(0, time))
  const page = await panelOf('studio-owner')
  await openStudio(page)
  await slots(page).nth(0).click()
  // Matches each open dialog, so its count tells how many are open. The name hides the browser's
  // own window within this test.
  const window = page.locator('dialog[open]')
  await window.getByRole('button', { name: 'מאמן ותפוסה' }).click()
  await window.getByRole('textbox', { name: 'תפוסה' }).fill('7')
  // The save stays without an answer until mend is called, long enough to close this class and
  // open the next.
  const mend = await hang(page, 'studio_slots/update')
  await window.getByRole('button', { name: '💾 שמור' }).click()
  // Two dialogs lie on top of each other: Escape closes the form, and the button then closes the
  // class beneath it.
  await page.keyboard.press('Escape')
  await window.last().getByRole('button', { name: 'סגור', exact: true }).click()
  await expect(window).toHaveCount(0)
  await slots(page).nth(1).click()
  await expect(window).toHaveCount(1)
  mend()
  await notice(page, 'נשמר ✓')
  await expect(slots(page).nth(0)).toContainText('/7')
  // Whatever the first save does when it finishes, such as closing its own dialog, must not touch
  // the class that is open now.
  await expect(window).toHaveCount(1)
})

test('a failed request hides no class, and the calendar and an open class say what is missing', async ({
  panelOf,
  sql,
}) => {
  await begin(sql)
  const page = await panelOf('studio-owner')
  // Only the bookings and the class types fail. The classes themselves still load, so the calendar
  // can show them with gaps.
  await page.route(/studio_(bookings|class_types)\/select/, (route) => route.abort())
  await openStudio(page)
  const calendar = page.locator('#studio')
  await expect(calendar.getByRole('alert')).toContainText('לא נטענו: סוגי השיעורים, מי רשום')
  // A dash stands for the unknown number of bookings. A 0 would tell the owner that nobody is
  // coming.
  await expect(slots(page).first()).toContainText(/—\/\d/)
  const missing = await slots(page).count()
  // A weekly class is made from a class type, so the template can't be used while the types are
  // missing.
  await expect(page.getByRole('button', { name: '🔁 תבנית שבועית' })).toBeDisabled()

  await slots(page).last().click()
  const window = page.getByRole('dialog')
  await expect(window).toContainText('השיעור לא נטען')
  // An empty list would be a false statement here, because the bookings were not loaded.
  await expect(window).not.toContainText('אין מתאמנים משובצים')
  await retry(window, () => page.unrouteAll())
  await expect(window).toContainText('מתאמנים (')
  await window.getByRole('button', { name: 'סגור' }).click()
  await expect(calendar.getByRole('alert')).toHaveCount(0)
  await expect(slots(page).first()).toContainText(/\d+\/\d/)
  // No class that was shown during the failure may vanish afterwards. There may be more, so the
  // numbers needn't be equal.
  expect(await slots(page).count()).toBeGreaterThanOrEqual(missing)
})

test('a browser in New York creates and shows the same week as one in Israel', async ({
  browser,
  panelOf,
  sql,
}) => {
  const here = await panelOf('studio-owner')
  // Copies the stored data, the session included, so that the second browser is the same signed-in
  // owner without another sign-in.
  const kept = await here.evaluate(() => ({ ...localStorage }))
  const context = await browser.newContext({ timezoneId: 'America/New_York' })
  await context.addInitScript((kept) => Object.assign(localStorage, kept), kept)
  const there = await context.newPage()
  await there.goto(here.url())
  // With the usual seven hours between them, 05:30 in Israel is 22:30 of the day before in New
  // York. Days reckoned in the browser's own zone would put this class at the end of the previous
  // week.
  await addWeeklyClass(sql, 0, '05:30') // still Saturday in New York
  for (const weekday of [0, 4]) await addWeeklyClass(sql, weekday, '18:30')
  for (const page of [there, here]) {
    await openStudio(page)
    // Two weeks ahead, none of the classes has begun, so all three exist on whatever day the test
    // runs.
    await page.getByRole('button', { name: 'שבוע הבא' }).click()
    await page.getByRole('button', { name: 'שבוע הבא' }).click()
    await expect(slots(page)).toHaveCount(3)
  }
  const texts = (page: Page) => page.locator('#studio .week-grid > section').allInnerTexts()
  // Compares the whole text of each day, so both the headings and the hours must agree.
  expect(await texts(there)).toEqual(await texts(here))
  // The first section is Sunday and must hold both of its classes, the early one first. The
  // pattern in the middle also spans line breaks.
  expect((await texts(there))[0]).toMatch(/05:30[\s\S]*18:30/)
  await context.close()
})

test('the owner adds a class type and a weekly class, and deleting a class names the people who booked it', async ({
  panelOf,
  sql,
}) => {
  await addClass(sql, at(0, '12:00'), { title: 'פילאטיס' })
  const page = await panelOf('studio-owner')
  await openStudio(page)
  await page.getByRole('button', { name: '🎨 סוגי שיעורים' }).click()
  const window = page.getByRole('dialog')
  await window.getByLabel('שם השיעור').fill('יוגה')
  // A capacity below 1 is refused with a notice, and the type isn't added.
  await window.getByLabel('תפוסה').fill('-5')
  await window.getByRole('button', { name: '+ הוסף סוג שיעור' }).click()
  await notice(page, 'לפחות 1')
  await window.getByLabel('משך').fill('45')
  await window.getByLabel('תפוסה').fill('')
  await window.getByLabel('משך').fill('4x') // no number: 45 returns
  // The click moves the focus out of the duration field, which is when its text is checked.
  await window.getByLabel('תפוסה').click()
  await notice(page, 'זה לא מספר: 4x')
  await window.getByRole('button', { name: '+ הוסף סוג שיעור' }).dblclick()
  await notice(page, 'סוג שיעור נוסף ✓')
  // The emptied capacity became 8, and the duration went back to 45 after the unreadable '4x'. The
  // check also fails if the double press added two types, because the locator must match a single
  // item.
  await expect(window.getByRole('listitem').filter({ hasText: 'יוגה' })).toHaveText(/תפוסה 8 · 45דק׳/)
  await window.getByRole('button', { name: 'סגור' }).click()

  await page.getByRole('button', { name: '🔁 תבנית שבועית' }).click()
  await window.getByLabel('סוג שיעור').selectOption('יוגה')
  // Saturday is the last day of the shown week, so together with the late hour the class lies
  // ahead on each day the test may run.
  await window.getByLabel('יום', { exact: true }).selectOption('שבת')
  await window.getByLabel('שעה').fill('23:59') // still to come, or the template wouldn't create it
  await window.getByRole('button', { name: '+ הוסף לתבנית' }).click()
  await notice(page, 'נוסף לתבנית ✓')
  await window.getByRole('button', { name: 'סגור' }).click()
  const yoga = slots(page).filter({ hasText: 'יוגה' })
  await expect(yoga).toHaveText(/23:59/)

  // Somebody books the class while it is open, and must be named before it is deleted.
  await yoga.click()
  await expect(page.getByText('אין מתאמנים משובצים')).toBeVisible()
  // Written straight to the database, so the open dialog knows nothing of it. The booking is
  // marked as punched, meaning that a workout was taken for it.
  await sql`insert into studio_bookings (slot_id, owner_email, client_email, punched)
    select id, owner_email, 'noam@example.test', true from studio_slots where title = 'יוגה'`
  await window.getByRole('button', { name: 'עוד', exact: true }).click()
  await page.getByRole('menuitem', { name: 'מחק שיעור' }).click()
  // The question has to name the trainee although the list on the screen was empty, so it can't
  // rely on what was loaded when the class opened.
  await expect(page.getByRole('dialog').last()).toContainText('ולא יוחזר: נועם פרץ')
  await page.getByRole('button', { name: 'מחק', exact: true }).click()
  await notice(page, 'נמחק')
  await expect(yoga).toHaveCount(0)
  // The query selects no columns, since only the number of rows matters.
  expect(
    await sql`select from studio_bookings b join studio_slots s on s.id = slot_id
    where title = 'יוגה' and b.status <> 'cancelled'`,
  ).toHaveLength(0)

  // No class shows him now, and he trains with another coach. The owner can still return his workout.
  const noam = () => sql`select sessions_remaining as holds from clients where email = 'noam@example.test'`
  // The fallback in the pattern only satisfies the type checker for an empty result; the trainee's
  // row exists here.
  const [{ holds } = { holds: 0 }] = await noam()
  await page.getByRole('tab', { name: 'חבילות' }).click()
  await unfold(page, 'כרטיסיות החברים')
  await page.getByRole('button', { name: 'תיקון יתרה: נועם פרץ' }).click()
  await page
    .getByRole('dialog')
    .getByRole('textbox')
    .fill(`${holds + 1}`)
  await page.getByRole('button', { name: 'עדכן', exact: true }).click()
  await notice(page, 'הכרטיסייה עודכנה')
  expect(await noam()).toEqual([{ holds: holds + 1 }])
  // A reload asks for the week again, and the template must not bring the deleted class back.
  await page.reload()
  await openStudio(page)
  // First wait for a class that does exist. In a calendar that hasn't loaded yet, the absence of
  // the deleted class would prove nothing.
  await expect(slots(page).first()).toBeVisible()
  await expect(yoga).toHaveCount(0)
})

test('a new member who only buys punch cards has no coaching that could end', async ({ panelOf, sql }) => {
  const page = await panelOf('studio-owner')
  await page.getByRole('button', { name: '+ הוסף' }).click()
  const form = page.getByRole('dialog')
  await form.getByLabel('שם מלא').fill('אלה נבון')
  await form.getByLabel('אימייל').fill('ella@example.test')
  await form.getByLabel('סוג לקוח').selectOption('סטודיו (כרטיסייה)')
  // A customer with a punch card has no period, so the field for its start disappears with the
  // choice of type.
  await expect(form.getByLabel('תחילת מנוי')).toBeHidden()
  await form.getByRole('button', { name: 'הוסף מתאמן' }).click()
  await notice(page, 'אלה נבון נוסף בהצלחה ✓')
  // Membership is checked by comparing the two columns in the database: the studio's owner is also
  // the coach.
  expect(
    await sql`select client_type, studio_owner_email = coach_email as is_member from clients where email = 'ella@example.test'`,
  ).toEqual([{ client_type: 'studio', is_member: true }])
})

test('a punch card’s new number replaces only the one that was shown, and leaving the studio asks before cancelling the booked classes', async ({
  panelOf,
  sql,
}) => {
  const meital = 'meital@example.test'
  const page = await panelOf('studio-owner')
  await openTrainee(page, 'מיטל זוהר')
  await unfold(page, 'פרופיל ומנוי')
  const card = page.getByLabel('אימונים בכרטיסייה')
  // The number that the form loaded is the base for all the others below. With 5 on the card, for
  // instance, the attempt to store 15 is refused, the field then shows 4, and 14 is accepted.
  const shown = Number(await card.inputValue())
  await card.fill(String(shown + 10))
  // In the meantime, a class is taken off the card.
  await sql`update clients set sessions_remaining = sessions_remaining - 1 where email = ${meital}`
  // Another detail is changed in the same save, so the refusal concerns a form with more than the
  // card in it.
  await page.getByLabel('טלפון (סיסמה)').fill('050-7654321')
  await page.getByRole('button', { name: 'שמור פרטים' }).first().click()
  await notice(page, 'הכרטיסייה השתנתה בינתיים')
  // The field takes over the number that is really stored, so the owner corrects from there.
  await expect(card).toHaveValue(String(shown - 1))
  await card.fill(String(shown + 9))
  let hear = await loseAnswer(page, 'rest/v1/transaction')
  await page.getByRole('button', { name: 'שמור פרטים' }).first().click()
  await notice(page, 'שגיאה בשמירה: אין חיבור')
  hear()
  // The same save again. The first one may have been stored although its answer was lost, so
  // finding the new number already on the card must not count as a change by somebody else.
  await page.getByRole('button', { name: 'שמור פרטים' }).first().click()
  await notice(page, 'פרטים נשמרו ✓')
  await expect(card).toHaveValue(String(shown + 9))

  // A number that is corrected after a lost answer replaces the first one.
  hear = await loseAnswer(page, 'rest/v1/transaction')
  await card.fill(String(shown + 30))
  await page.getByRole('button', { name: 'שמור פרטים' }).first().click()
  await notice(page, 'שגיאה בשמירה: אין חיבור')
  hear()
  // The lost save may have put 30 more on the card. Going back to 9 more must replace that number
  // rather than be refused as a conflict.
  await card.fill(String(shown + 9))
  await page.getByRole('button', { name: 'שמור פרטים' }).first().click()
  const held = async () =>
    (await sql`select sessions_remaining as n from clients where email = ${meital}`)[0]!.n
  // Asked from the database, because a notice of an earlier save might still be visible.
  await expect.poll(held).toBe(shown + 9)
  await expect(card).toHaveValue(String(shown + 9))

  // Another number that is typed while the first one is being saved isn't stored yet.
  const answer = await hang(page, 'rest/v1/transaction')
  await card.fill(String(shown + 10))
  await page.getByRole('button', { name: 'שמור פרטים' }).first().click()
  // Typed while the save of the number before is held back.
  await card.fill(String(shown + 12))
  answer()
  await expect(page.locator('#profile [aria-busy=true]')).toHaveCount(0)
  // The late answer confirms only the number that was sent, 10 more. The 12 more in the field must
  // remain marked as not saved.
  await expect(page.locator('#profile')).toContainText('יש שינויים שלא נשמרו')
  await page.getByRole('button', { name: 'שמור פרטים' }).first().click()
  await expect(page.locator('#profile')).not.toContainText('יש שינויים שלא נשמרו')

  // Two classes in the future, so that leaving the studio has something to cancel.
  for (const days of [1, 2]) await addClass(sql, at(days, '18:00'), { people: [meital] })
  const coming = () => sql`select from studio_bookings b join studio_slots s on s.id = slot_id
    where client_email = ${meital} and b.status <> 'cancelled' and slot_start > now()`
  await page.getByLabel('סוג לקוח').selectOption('ליווי (תקופה)')
  await page.getByRole('button', { name: 'שמור פרטים' }).first().click()
  // Changing the type of customer takes the trainee out of the studio, so saving first asks and
  // names the number of classes affected.
  await expect(page.getByRole('dialog')).toContainText('2 שיעורים שהוא משובץ אליהם')
  await page.getByRole('button', { name: 'הוצא', exact: true }).click()
  // The message of the first save may still be on the screen, so ask the database.
  const stored = () =>
    sql`select studio_owner_email as studio, sessions_remaining as sessions from clients where email = ${meital}`
  // The card keeps its workouts after the trainee has left; only the link to the studio is
  // removed.
  await expect.poll(stored).toEqual([{ studio: null, sessions: shown + 12 }])
  expect(await coming()).toHaveLength(0)

  // The studio of an earlier coach is still set.
  await sql`update clients set studio_owner_email = 'former@example.test' where email = ${meital}`
  // The form must load the changed row, or it would save without knowing of the former studio.
  await page.reload()
  await openTrainee(page, 'מיטל זוהר')
  await unfold(page, 'פרופיל ומנוי')
  // Nothing is edited this time. Saving a trainee who isn't a studio customer is enough to clear
  // the leftover studio, and no question is asked.
  await page.getByRole('button', { name: 'שמור פרטים' }).first().click()
  await expect.poll(stored).toEqual([{ studio: null, sessions: shown + 12 }])
})

test('a corrected punch card whose answer got lost can be set back, and corrected again', async ({
  panelOf,
  sql,
}) => {
  await begin(sql)
  const held = async () =>
    (await sql`select sessions_remaining as n from clients where email = 'yosef@example.test'`)[0]!.n
  const first: number = await held()
  const page = await panelOf('studio-owner')
  await openStudio(page)
  const contact = page.getByRole('dialog', { name: 'יוסף נגאר' })
  // Makes one full round: open the class, open the contact, correct the card, compare the stored
  // number and close both dialogs. Each round therefore begins at the calendar.
  const correct = async (workouts: number, told: string) => {
    await slots(page).filter({ hasText: 'הבא' }).click()
    await people(page).getByRole('button', { name: 'יוסף נגאר' }).click()
    await contact.getByRole('button', { name: 'תיקון יתרה' }).click()
    await page.getByRole('dialog').last().getByRole('textbox').fill(`${workouts}`)
    await page.getByRole('button', { name: 'עדכן', exact: true }).click()
    await notice(page, told)
    // Holds for the round with the lost answer too: the message reports a missing connection, but
    // the number has been stored.
    expect(await held()).toBe(workouts)
    for (const _ of ['contact', 'class']) await page.keyboard.press('Escape')
  }
  const hear = await loseAnswer(page, 'rpc/correct_sessions')
  await correct(first + 5, 'אין חיבור לשרת')
  hear()
  // With 4 workouts at first, the rounds store 9, 4 and 9. The last asks for the same as the
  // first, and must still be carried out instead of being taken for its repetition.
  for (const workouts of [first, first + 5]) await correct(workouts, 'הכרטיסייה עודכנה')
})

test('the owner removes a member who has another coach, from the list of a class', async ({
  panelOf,
  sql,
}) => {
  await begin(sql)
  const page = await panelOf('studio-owner')
  await openStudio(page)
  await slots(page).filter({ hasText: 'הבא' }).click()
  await people(page).getByRole('button', { name: 'נועם פרץ' }).click()
  const remove = page.getByRole('button', { name: 'הוצא מהסטודיו' })
  await remove.click()
  await page.getByRole('button', { name: 'הוצא', exact: true }).click()
  await notice(page, 'נועם פרץ הוצא מהסטודיו ✓')
  // The button disappears with the membership, so the removal can't be asked for again.
  await expect(remove).toHaveCount(0)
  const [stored] =
    await sql`select studio_owner_email as studio, coach_email as coach from clients where email = 'noam@example.test'`
  // Only the studio is cleared. The other coach keeps the trainee.
  expect(stored).toEqual({ studio: null, coach: 'roni@example.test' })
})

test('a notice about a low punch card opens that of another coach’s member, and two tabs return a workout only once', async ({
  panelOf,
  sql,
}) => {
  const noam = 'noam@example.test'
  await sql`update clients set sessions_remaining = 1 where email = ${noam}`
  const data = { kind: 'renewal_due', reason: 'low_card', sessions_remaining: 1 }
  // The helper turns the object into column names and values, so the notice has the content that
  // the panel reads when it is pressed.
  await sql`insert into coach_notifications ${sql({ coach_email: galit, client_email: noam, client_name: 'נועם פרץ', data })}`
  const page = await panelOf('studio-owner')
  // Both tabs open the card while it holds 1 workout, so each later works from what it saw itself.
  const tabs = [page, await secondTab(page)]
  for (const tab of tabs) {
    await tab.getByRole('button', { name: /^התראות/ }).click()
    await tab.getByRole('dialog').getByRole('button', { name: 'נועם פרץ' }).first().click()
    await expect(tab.getByRole('dialog', { name: 'חבילה ל-נועם פרץ' })).toContainText('אימון אחד')
  }
  const correct = async (tab: Page, workouts: string, told: string) => {
    await tab.getByRole('button', { name: 'תיקון יתרה' }).click()
    await tab.getByRole('dialog').last().getByRole('textbox').fill(workouts)
    // The double press must not correct the card a second time.
    await tab.getByRole('button', { name: 'עדכן', exact: true }).dblclick()
    await notice(tab, told)
    return (await sql`select sessions_remaining as holds from clients where email = ${noam}`)[0]!.holds
  }
  expect(await correct(tabs[0]!, '2', 'נשארו')).toBe(2)
  // This tab still shows 1 and also asks for 2. The card already holds 2, so the wish is fulfilled
  // and nothing is added; returning a workout again would give 3.
  expect(await correct(tabs[1]!, '2', 'נשארו')).toBe(2)
  expect(await correct(tabs[0]!, '3', 'נשארו')).toBe(3)
  // This tab last knew 2 and asks for 1, but the card has become 3. Neither number matches, so the
  // correction is refused and the 3 stays.
  expect(await correct(tabs[1]!, '1', 'הכרטיסייה השתנתה בינתיים')).toBe(3)
})

test('both forms for classes start with the usual coach of the chosen type', async ({ panelOf, sql }) => {
  const usual = (name: string, coach: string) =>
    sql`update studio_class_types set default_coach_email = ${coach} where name = ${name}`
  // One type gets another coach and one gets the owner, so a change of type is visible in the
  // chosen coach.
  await Promise.all([usual('פילאטיס מכשירים', 'amit@example.test'), usual('פונקציונלי', galit)])
  const page = await panelOf('studio-owner')
  await openStudio(page)
  await page.getByRole('button', { name: 'הוסף שיעור ביום שבת' }).click()
  // Locators are looked up anew at each use. The ones for type and coach therefore also work in
  // the dialog of the weekly template further down.
  const form = page.getByRole('dialog')
  const [type, coach] = [form.getByLabel('סוג שיעור'), form.getByLabel('מאמן')]
  const chosen = coach.locator('option:checked')
  // The coach is set as soon as the form opens, before a type has been picked by hand.
  await expect(chosen).toHaveText('עמית ברק')
  await type.selectOption('פונקציונלי')
  await expect(chosen).toHaveText(/\(אני\)/)
  await type.selectOption('פילאטיס מכשירים')
  await expect(chosen).toHaveText('עמית ברק')
  await form.getByRole('button', { name: 'סגור' }).click()

  await page.getByRole('button', { name: '🔁 תבנית שבועית' }).first().click()
  // A coach is chosen by hand first. Choosing a type afterwards must replace that choice with the
  // entry that follows the type.
  await coach.selectOption('רוני לביא')
  await type.selectOption('פונקציונלי')
  await expect(chosen).toHaveText('מאמן לפי סוג השיעור')
})
