/** A coach has the AI build menus, and the AI's answers are good, broken or missing. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import type { Spoil } from '../backend/outside/ai/spoil.ts'
import { standIns } from '../backend/outside/stand-ins.ts'
import { creditsOf, expect, hang, loseAnswer, notice, openLine, openTrainee, screens, test } from './road.ts'
import type { Town } from './town.ts'

/**
 * Playwright looks a locator up again at each use, so these helpers stay valid when another card
 * is opened.
 */
const menu = (page: Page) => page.locator('#menu')
const status = (page: Page) => page.locator('#menu-ai').getByRole('status')
const ai = (town: Town) => standIns(town.backend.settings).ai

/** Opens the menu's line and its AI box if they are closed, and sends a request. */
async function askFor(page: Page, request: string): Promise<void> {
  // The child combinator picks the line's own header, so a button in a header nested deeper can't
  // match as well. A click on a locator with two matches fails in Playwright.
  for (const line of ['#menu', '#menu-ai'])
    await openLine(page.locator(`${line} > header button[aria-expanded]`))
  await menu(page).getByLabel('בקשה').fill(request)
  await menu(page).getByRole('button', { name: 'בנה תפריט' }).click()
}

/**
 * Gives undefined for a trainee without a row. Callers that need a row use "!", and the others
 * compare the whole result, so both the plan and the day targets have to be unchanged.
 */
const menuOf = async (sql: Sql, email: string) =>
  (await sql`select plan, day_targets from nutrition_plans where client_email = ${email}`)[0]
/** Returns the menu that was replaced last. */
const beforeIt = async (sql: Sql, email: string) =>
  (await sql`select archive->-1->'plan' as plan from nutrition_plans where client_email = ${email}`)[0]!.plan

// Each test in this loop runs once per screen, with the screen's name in the title, since two
// tests with the same title aren't allowed.
for (const [name, screen] of Object.entries(screens))
  test.describe(`on a ${name}`, () => {
    test.use(screen)

    test('a menu is built for the trainee it was requested for, while the coach works on another one', async ({
      panel,
      sql,
    }) => {
      // The credits and both menus are read before anything is asked, as they are what the end of
      // the test is compared with.
      const before = await creditsOf(sql)
      const [first, second] = await Promise.all([
        menuOf(sql, 'dana@example.test'),
        menuOf(sql, 'noam@example.test'),
      ])
      // Has to be in place before the request goes out. It holds the AI's answer until answer() is
      // called, which gives the coach time to move to the other card.
      const answer = await hang(panel, 'functions/v1/ai')
      await openTrainee(panel, 'דנה לוי')
      await askFor(panel, 'חיטוב, בלי לחם')
      await expect(status(panel)).toHaveText('Claude בונה תפריט...')
      await openTrainee(panel, 'נועם פרץ')
      answer()
      // Noam's card is open by now, so the notice has to name the trainee that the menu belongs
      // to.
      await notice(panel, 'התפריט של דנה לוי נבנה ונשמר ✓')

      const built = (await menuOf(sql, 'dana@example.test'))!
      expect(built.plan).toHaveLength(5)
      expect(built.plan[0].items[0].alternatives.length).toBeGreaterThan(2)
      expect(built.day_targets).toEqual(first!.day_targets)
      // The replaced plan is the last entry of the archive, so the build must have added it at the
      // end and not changed it.
      expect(await beforeIt(sql, 'dana@example.test')).toEqual(first!.plan)
      expect(await menuOf(sql, 'noam@example.test')).toEqual(second)
      // One build costs 150 credits, and the coach pays it once although the card was left in
      // between.
      expect(await creditsOf(sql)).toBe(before - 150)
      // The AI box on the page is Noam's now. The summary of Dana's menu, with its "ארוחות ·",
      // must not turn up there.
      await expect(panel.locator('#menu-ai')).not.toContainText('ארוחות ·')
    })

    test('a menu that misses the targets is corrected, and the targets follow it', async ({
      panel,
      town,
      sql,
    }) => {
      const before = await menuOf(sql, 'noam@example.test')
      // Only the next answer misses the targets. The one after it is normal, so the correction can
      // succeed.
      ai(town).next({ spoil: 'off', of: 'menu' })
      await openTrainee(panel, 'נועם פרץ')
      await askFor(panel, 'מסה')
      await notice(panel, 'התפריט והיעדים נשמרו ✓')
      // The AI has corrected the first option of each meal.
      await expect(status(panel)).toHaveText(
        /^זוהתה בקשה לתפריט חדש — מסה, [\d,]+ קל׳.*✓ 5 ארוחות · \d+ חלופות · 5 אופציות · מאקרו תוקן — שים לב: קלוריות /s,
      )
      // One request for the menu and one for its correction. A third would mean that the corrected
      // menu was still not accepted.
      expect(ai(town).sent).toHaveLength(2)
      expect(await beforeIt(sql, 'noam@example.test')).toEqual(before!.plan)
      const [row] = await sql`select target_calories from clients where email = 'noam@example.test'`
      const shown = await menu(panel).locator('.menu-sums b').first().innerText()
      // The page writes thousands with a comma and the database doesn't: "2,150" on the page has
      // to equal 2150 in the row.
      expect(shown.replace(',', '')).toBe(String(row!.target_calories))
      await expect(status(panel)).toContainText(`קלוריות ${row!.target_calories}/`)
      // A positive difference means that the page can be scrolled sideways. It may be negative, as
      // innerWidth includes a vertical scrollbar and scrollWidth doesn't.
      const width = await panel.evaluate(() => document.documentElement.scrollWidth - innerWidth)
      expect(width).toBeLessThanOrEqual(0)
    })
  })

test('a menu reaches its card even if that was closed and opened again in the meantime', async ({
  panel,
}) => {
  const answer = await hang(panel, 'functions/v1/ai')
  await openTrainee(panel, 'דנה לוי')
  await askFor(panel, 'חיטוב')
  await openTrainee(panel, 'נועם פרץ')
  await openTrainee(panel, 'דנה לוי')
  // The card was closed and opened again while the answer was held back, so this status can't be
  // left over from the first opening: it has to be found again for the running build.
  await expect(status(panel)).toHaveText('Claude בונה תפריט...')
  answer()
  await expect(status(panel)).toContainText('✓ 5 ארוחות')
  await expect(menu(panel)).toContainText('לפני אימון (יום אימון בלבד)')
})

test('a readable answer costs one AI request, and an unreadable one costs a second', async ({
  panel,
  town,
  sql,
}) => {
  // Without targets there is nothing for a menu to miss, so a second request can only come from an
  // answer that couldn't be read.
  await sql`
    update clients set target_calories = null, target_protein = null, target_carbs = null, target_fat = null
    where email = 'dana@example.test'`
  await panel.reload() // the panel may have loaded her row before
  // Otherwise each build would set new targets, and the next one would be corrected to meet them.
  await panel.route('**/rpc/save_menu', (route) => route.abort())
  await openTrainee(panel, 'דנה לוי')
  // Each row is the way an answer is spoiled, the requests it may cost and the meals that must
  // result. 'cut' loses one of five meals but is still used, so it makes one request and 4 meals.
  // 'broken' needs a second answer, which brings all 5.
  const ways: [spoil: Spoil, requests: number, meals: number][] = [
    ['cut', 1, 4], // must come first: a menu without one of its meals would miss the targets of an earlier one
    ['wrapped', 1, 5],
    ['quotes', 1, 5],
    ['sums', 1, 5],
    ['broken', 2, 5],
    ['refused', 2, 5],
    ['empty', 2, 5],
  ]
  for (const [spoil, requests, meals] of ways) {
    // The requests are counted per build. Without the reset, 'wrapped' would begin with the one
    // request of 'cut' and end at 2 instead of 1.
    ai(town).reset()
    ai(town).next({ spoil, of: 'menu' })
    await askFor(panel, 'חיטוב')
    await expect.poll(() => ai(town).sent.length).toBe(requests)
    // A menu that was cut off isn't called complete, not even if a second answer seems to be.
    const isCut = spoil === 'cut' || spoil === 'broken'
    // So 'cut' gives "⚠ 4 ארוחות", 'broken' gives "⚠ 5 ארוחות" in spite of its full second answer,
    // and 'empty' gives "✓ 5 ארוחות".
    await expect(status(panel)).toContainText(`${isCut ? '⚠' : '✓'} ${meals} ארוחות`)
    // The poll above passes as soon as the number is reached. Counting again after the build has
    // ended shows that no further request followed. The spoil is in the pair so that a failure
    // names it.
    expect([spoil, ai(town).sent.length]).toEqual([spoil, requests])
  }
})

test('a build that fails twice costs nothing, and the old menu stays', async ({ panel, town, sql }) => {
  const [before, old] = [await creditsOf(sql), await menuOf(sql, 'dana@example.test')]
  // With next, only the first answer would be broken and the second would rescue the build. With
  // always, the second attempt fails too.
  ai(town).always({ spoil: 'broken', of: 'menu' })
  await openTrainee(panel, 'דנה לוי')
  await askFor(panel, 'חיטוב')
  await expect(status(panel)).toHaveText('התשובה מה-AI לא תקינה — הטוקנים הוחזרו')
  await notice(panel, '150 טוקנים הוחזרו — התפריט לא נוצר')
  expect(ai(town).sent).toHaveLength(2)

  ai(town).always({ status: 529, body: { error: { message: 'Overloaded' } } })
  // The second click comes right after the first. Whatever it sets off, the balance below has to
  // come out even.
  await menu(panel).getByRole('button', { name: 'בנה תפריט' }).dblclick()
  await expect(status(panel)).toHaveText('ה-AI עמוס כרגע. נסה שוב בעוד דקה — הטוקנים הוחזרו')
  // Compared with the balance from before both failures, so neither the unreadable answers nor the
  // overloaded AI may have cost anything.
  expect(await creditsOf(sql)).toBe(before)
  expect(await menuOf(sql, 'dana@example.test')).toEqual(old)
})

test('a menu that could not be saved waits on its card, and is refunded if the coach has left the card', async ({
  panel,
  sql,
}) => {
  const before = await creditsOf(sql)
  await openTrainee(panel, 'דנה לוי')
  const writes = '**/rpc/save_menu'
  // Only the saving fails. The AI still answers, so there is a finished menu that has been paid
  // for.
  await panel.route(writes, (route) => route.abort())
  await askFor(panel, 'חיטוב, בלי לחם')
  await expect(status(panel)).toHaveText(/מחוץ לתפריט: לחם\nעוד לא נשמר: לחץ "שמור תפריט"$/)
  await panel.unroute(writes)
  await menu(panel).getByRole('button', { name: 'שמור תפריט' }).click()
  await notice(panel, 'תפריט נשמר ✓')
  // The failed save gave no refund, because the menu was still on the card, and saving it by hand
  // costs nothing more: 150 in all.
  expect(await creditsOf(sql)).toBe(before - 150)

  await panel.route(writes, (route) => route.abort())
  const answer = await hang(panel, 'functions/v1/ai')
  await askFor(panel, 'חיטוב')
  await openTrainee(panel, 'נועם פרץ')
  answer()
  await notice(panel, 'דנה לוי: התפריט נבנה, אבל לא נשמר — הטוקנים הוחזרו')
  // Still 150 less, which is the first build. The second was paid and refunded, as nobody could
  // save its menu once the card was left.
  expect(await creditsOf(sql)).toBe(before - 150)

  // If only the answer got lost, the menu is stored and not refunded.
  await panel.unroute(writes)
  await loseAnswer(panel, 'rpc/save_menu')
  await openTrainee(panel, 'דנה לוי')
  const again = await hang(panel, 'functions/v1/ai')
  await askFor(panel, 'חיטוב')
  await openTrainee(panel, 'נועם פרץ')
  again()
  await notice(panel, 'דנה לוי: התפריט — השמירה הצליחה בכל זאת')
  // Two builds were kept at 150 each. The one in the middle was refunded.
  expect(await creditsOf(sql)).toBe(before - 300)
})

test('a deputy pays with their own credits, and sends the built menu as a proposal', async ({
  panelOf,
  sql,
}) => {
  // Sets the balance to 200 whether or not the deputy has a row, so that 200 - 150 = 50 can be
  // expected at the end.
  await sql`insert into coach_tokens (coach_email, balance) values ('yael@example.test', 200)
    on conflict (coach_email) do update set balance = 200`
  const old = await menuOf(sql, 'uri@example.test')
  const panel = await panelOf('deputy')
  await openTrainee(panel, 'אורי כהן')
  await askFor(panel, 'מסה')
  await expect(status(panel)).toContainText('עוד לא נשמר: לחץ "שמור תפריט"')
  await menu(panel).getByRole('button', { name: 'שמור תפריט' }).click()
  await notice(panel, 'ההצעה נשלחה לאישור המאמן הבכיר ✓')
  // The proposal alone must not touch the trainee's menu.
  expect(await menuOf(sql, 'uri@example.test')).toEqual(old)
  expect(await creditsOf(sql, 'yael@example.test')).toBe(50)
})

test('attached files are sent with the request, but never from another trainee’s card', async ({
  panel,
  town,
}) => {
  await openTrainee(panel, 'דנה לוי')
  // An empty request is refused on the page. It also opens the AI box, and as sent[0] below is the
  // request with the file, this one never reached the AI.
  await askFor(panel, '')
  await expect(status(panel)).toHaveText('יש לתאר את המטרה קודם')
  const attach = async (...files: [name: string, mimeType: string][]) => {
    // The wait begins before the click and is awaited after it. Otherwise the file chooser could
    // open before anybody listens for it.
    const chooser = panel.waitForEvent('filechooser')
    await menu(panel).getByRole('button', { name: 'צרף תפריט' }).click()
    await (await chooser).setFiles(
      files.map(([name, mimeType]) => ({ name, mimeType, buffer: Buffer.from('%PDF-') })),
    )
  }
  await attach(['menu.pdf', 'application/pdf'], ['lunch.jpg', 'image/jpeg'])
  await expect(panel.getByRole('dialog')).toContainText('ניתן לצרף קובץ PDF אחד בלבד, או עד 5 תמונות')
  await panel.getByRole('dialog').getByRole('button').click()
  await attach(['menu.pdf', 'application/pdf'])
  await expect(menu(panel)).toContainText('menu.pdf')
  await askFor(panel, 'העתק את התפריט')
  await expect(menu(panel)).toContainText('מתוך הקובץ המצורף')
  const document = { type: 'document', source: { data: btoa('%PDF-') } }
  const health = {
    type: 'text',
    text: expect.stringMatching(/הצהרת בריאות[\s\S]*\n\| האם יש לך בעיה אורתופדית/),
  }
  // toMatchObject wants arrays of equal length, so the message has exactly three parts in this
  // order: the file, the request and the health declaration.
  expect(ai(town).sent[0]!.body).toMatchObject({
    messages: [{ content: [document, { type: 'text' }, health] }],
  })

  await openTrainee(panel, 'נועם פרץ')
  await askFor(panel, 'מסה')
  await expect(status(panel)).toContainText('✓')
  // Without an attachment the content is a plain string and not a list of parts, so Dana's file
  // can't be in it.
  expect(typeof (ai(town).sent.at(-1)!.body.messages as { content: unknown }[])[0]!.content).toBe('string')
})

test('what a trainee is allergic to is nowhere in their menu, even if the AI forgets it', async ({
  panel,
  pageOf,
  town,
  sql,
}) => {
  // The last word ends with a space, so that it matches a fish but not a longer word that begins
  // with the same letters, such as דגנים.
  const forbidden = /שקד|אגוז|בוטנ|פיסטוק|טונה|סלמון|סרדינ|דג /
  const stored = async () =>
    (await sql`select avoid, plan::text from nutrition_plans where client_email = 'uri@example.test'`)[0]!
  // The stored menu has to contain such foods at first, or their absence later would prove
  // nothing.
  expect((await stored()).plan).toMatch(forbidden)
  await openTrainee(panel, 'אורי כהן')
  // Only the first request mentions the allergies. The second must keep to them from what was
  // stored, although the AI forgets them both times.
  for (const request of ['מסה, אלרגי לאגוזים ולדגים', 'תוסיף 50 גרם אורז לצהריים']) {
    ai(town).next({ spoil: 'forgets', of: 'menu' })
    await askFor(panel, request)
    await expect(status(panel)).toContainText('🚫 מחוץ לתפריט: אגוזים (אלרגיה), דגים (אלרגיה)')
    await expect.poll(stored).toMatchObject({
      avoid: ['אגוזים (אלרגיה)', 'דגים (אלרגיה)'],
      plan: expect.not.stringMatching(forbidden),
    })
  }

  const phone = await pageOf('trainee')
  await phone.goto('/dashboard/')
  await phone.getByRole('button', { name: 'תפריט' }).click()
  await phone.getByRole('button', { name: /תפריט מוצע/ }).click()
  await phone.locator('.meals .door').filter({ hasText: 'ארוחת ערב' }).click()
  await expect(phone.getByRole('dialog')).toContainText('תפוח אדמה')
  await expect(phone.getByRole('dialog')).not.toContainText(forbidden)

  // The old menu had them.
  await openLine(panel.locator('#menu-archive > header button[aria-expanded]'))
  await panel.locator('#menu-archive').getByRole('button', { name: 'שחזר' }).first().click()
  await expect(panel.getByRole('dialog')).toContainText(/מה שהמתאמן לא אוכל: .*שקדים/)
})

test('a food that somebody doesn’t like stays in the menu until one press takes it out, and another brings it back', async ({
  panel,
  town,
  sql,
}) => {
  const foods = async () =>
    (await sql`select plan::text from nutrition_plans where client_email = 'uri@example.test'`)[0]!.plan
  await openTrainee(panel, 'אורי כהן')
  ai(town).next({ spoil: 'forgets', of: 'menu' })
  await askFor(panel, 'תוסיף 50 גרם אורז לצהריים')
  await expect(status(panel)).toContainText('✓')
  // Names match by part unless exact is set, and "+ הוסף" is also the beginning of other buttons'
  // names.
  await menu(panel).getByRole('button', { name: '+ הוסף', exact: true }).click()
  const window = panel.getByRole('dialog', { name: 'מחוץ לתפריט' })
  await window.getByLabel('מזון או סוג תזונה').fill('אגוזים')
  // Enter without a reason must not add the food: the window stays open and asks for one.
  await panel.keyboard.press('Enter')
  await expect(window.getByRole('alert')).toHaveText('בחר סיבה')
  await window.getByRole('radio', { name: 'לא אוכל' }).click()
  await window.getByRole('button', { name: 'הוסף', exact: true }).click()
  // The list above the menu says it, and so does the AI's message below.
  const offers = menu(panel).getByRole('button', { name: 'הוצא מהתפריט' })
  await expect(offers).toHaveCount(2)
  await expect(panel.locator('#menu-ai')).toContainText(/יש בתפריט: .*שקדים/)
  // One press, on the AI's message, has to remove both offers, as they are about the same foods.
  await offers.last().click()
  await expect(offers).toHaveCount(0)
  await expect.poll(foods).not.toMatch(/שקדים|בוטנים/)
  await menu(panel).getByRole('button', { name: 'בטל', exact: true }).first().click()
  await expect(offers).toHaveCount(2)
  await expect.poll(foods).toMatch(/שקדים/)
})
