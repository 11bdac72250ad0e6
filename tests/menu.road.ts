/** A coach writes menus by hand, on a phone and on a desk. */
import type { Locator, Page } from '@playwright/test'
import type { MealItem } from '../domain/nutrition/menu.ts'
import {
  appears,
  expect,
  hang,
  notice,
  openLine,
  openTrainee,
  retry,
  screens,
  settled,
  test,
} from './road.ts'

const menu = (page: Page) => page.locator('#menu')
/**
 * Takes the first button whose name contains the text. Where an earlier button has a longer name
 * with the same words, that one is pressed.
 */
const press = (place: Locator, name: string) => place.getByRole('button', { name }).first().click()
/**
 * The first of the totals above the menu, which is the calories.
 */
const sum = (page: Page) => menu(page).locator('.menu-sums b').first()

/** Opens the menu's line if it is closed, and one of its meals. */
async function openMenu(page: Page, meal?: string): Promise<void> {
  // Only a header directly under the menu counts, not those of the meals within it.
  await openLine(menu(page).locator(':scope > header button').first())
  if (meal) await press(menu(page), meal)
}

for (const [name, screen] of Object.entries(screens)) {
  test.describe(`on a ${name}`, () => {
    test.use(screen)

    test('a first meal of four foods can be typed with Enter alone, in grams and spoons, and is saved by itself', async ({
      panel,
      sql,
    }) => {
      await openTrainee(panel, 'בן רביבו')
      await openMenu(panel)
      await press(menu(panel), 'הוסף ארוחה')
      // The meal's name, then pairs of food and amount. The empty text at the end is Enter in an
      // empty food field, which ends the meal and moves the focus to the button for the next one.
      const typed = [
        'ארוחת בוקר',
        'חזה עוף',
        '150',
        'אורז',
        '200',
        'טחינה גול',
        '2 כפות',
        'עגבנייה',
        '120',
        '',
      ]
      // The waiting starts before the typing and is awaited after it, so a sign that shows in
      // between isn't missed.
      const saved = appears(menu(panel), '✓ נשמר')
      for (const text of typed) {
        await panel.keyboard.type(text)
        await panel.keyboard.press('Enter')
      }
      await expect(menu(panel).getByRole('button', { name: 'הוסף ארוחה' }).last()).toBeFocused()
      // The sum of the four foods, rounded: 247.5 + 260 + 199.5 + 21.6 = 728.6.
      await expect(sum(panel)).toHaveText('729')
      await saved
      const stored = async () => {
        const [row] = await sql`select plan from nutrition_plans where client_email = 'ben@example.test'`
        return row!.plan[0].items.map((item: MealItem) => [item.food, item.quantity, item.calories])
      }
      // What is stored is the library's food and unit, not the typed text: 'חזה עוף' becomes 'חזה
      // עוף צלוי', and '2 כפות' becomes '2 כף (30g)'.
      await expect.poll(stored).toEqual([
        ['חזה עוף צלוי', '150 גרם', 247.5],
        ['אורז לבן מבושל', '200 גרם', 260],
        ['טחינה גולמית', '2 כף (30g)', 199.5],
        ['עגבניה', '120 גרם', 21.6],
      ])

      // The totals follow each key, and the field keeps what was typed. A unit without a known weight adds nothing.
      await press(menu(panel), 'טחינה גולמית')
      // The locator finds the field anew each time, so it stands for the amount of whichever food
      // is open.
      const amount = menu(panel).getByLabel('כמות')
      await amount.click()
      await panel.keyboard.type('4')
      // A bare number keeps the unit that was there: 4 spoons are 399, twice 199.5, and 247.5 +
      // 260 + 399 + 21.6 = 928.1.
      await expect(sum(panel)).toHaveText('928')
      await panel.keyboard.type(' קערות')
      // This is 728.6 again, the sum with the 199.5 of the two spoons.
      await expect(sum(panel)).toHaveText('729')
      await expect(amount).toHaveValue('4 קערות')
      await press(menu(panel), 'עגבניה')
      await expect(menu(panel)).toContainText('4 קערות · לא ברור כמה זה בגרמים')
      await press(menu(panel), 'טחינה גולמית')
      await menu(panel).getByLabel('מידה', { exact: true }).selectOption('כפית (5g)')
      await menu(panel).getByLabel('כמה כפית').fill('2')
      // Choosing a measure and a count writes the amount as text, with its weight: 2 teaspoons of
      // 5g are 10g.
      await expect(amount).toHaveValue('2 כפית (10g)')
      const width = await panel.evaluate(() => document.documentElement.scrollWidth - innerWidth)
      expect(width).toBeLessThanOrEqual(0)
      await expect.poll(async () => (await stored())[2][1]).toBe('2 כפית (10g)')

      // Holds back the food library before the page is loaded again, so that everything up to
      // mend() happens without it.
      const mend = await hang(panel, 'food_all.json')
      await panel.reload()
      await openMenu(panel, 'ארוחת בוקר')
      await expect(menu(panel)).toContainText('2 כפית (10g)')
      // Comes from the stored values, as the library isn't there yet. 10g of the paste are a third
      // of 199.5, or 66.5, and 247.5 + 260 + 66.5 + 21.6 = 595.6.
      await expect(sum(panel)).toHaveText('596')

      // A name in the plural has the units of the food that it stands for, even if the library loads after the typing.
      await press(menu(panel), 'הוסף מזון')
      // A busy phone may not render between two fields.
      await menu(panel).evaluate((place) => {
        // Both fields are filled within one task of the browser, so the page can't render in
        // between. The last field with the label belongs to the food just added. The event has to
        // bubble to reach listeners further up.
        const type = (label: string, text: string) => {
          const field = [...place.querySelectorAll<HTMLInputElement>(`input[aria-label="${label}"]`)].at(-1)!
          field.value = text
          field.dispatchEvent(new Event('input', { bubbles: true }))
        }
        type('מזון', 'ביצים')
        type('כמות', '3 ביצים')
      })
      await amount.press('Tab')
      // Without the library the text can't be resolved, so leaving the field must keep it as
      // typed.
      await expect(amount).toHaveValue('3 ביצים')
      mend()
      // Once the library is there, the same text is resolved without another key: 3 eggs of 60g
      // are 180g.
      await expect(amount).toHaveValue('3 יחידה L (180g)')
      // The eggs add about 257 to the 595.6 from before.
      await expect(sum(panel)).toHaveText('853')
    })

    test('an option is adjusted to the values of the first one', async ({ panel }) => {
      await openTrainee(panel, 'נועם פרץ')
      await openMenu(panel, 'צהריים')
      await press(menu(panel), '+ הוסף אופציה')
      await press(menu(panel), 'חזה עוף צלוי')
      // Another source of protein gives the option other values than the first one, so that there
      // is something to adjust.
      await menu(panel).getByLabel('מקור חלבון').fill('סלמון רזה בתנור')
      await panel.keyboard.press('Tab')
      await press(menu(panel), 'הורד שומן')
      await notice(panel, 'השומן הופחת')
      await press(menu(panel), 'אזן')
      await notice(panel, 'האופציה אוזנה ✓')
      // The button is offered only while there is something to balance, so it has to go once the
      // option is adjusted.
      await expect(menu(panel).getByRole('button', { name: 'אזן', exact: true })).toBeHidden()
    })
  })
}

test('meals in the old format are merged into one with options, separated again by undo, and merged once more', async ({
  panel,
  sql,
}) => {
  // Reduces each meal to its name and its number of further options. A meal in the old format has
  // no variants, which counts as 0.
  const meals = async () => {
    const [row] = await sql`select plan from nutrition_plans where client_email = 'tal@example.test'`
    return row!.plan.map(({ meal, variants }: { meal: string; variants?: [] }) => [
      meal,
      variants?.length ?? 0,
    ])
  }
  const apart = await meals()
  expect(apart.slice(0, 2)).toEqual([
    ['ארוחת בוקר — אופציה 1', 0],
    ['ארוחת בוקר — אופציה 2', 0],
  ])
  await openTrainee(panel, 'טל וקנין')
  await openMenu(panel)
  const merge = async () => {
    await menu(panel).getByLabel('סוג הארוחה לאיחוד').selectOption('🌅 בוקר')
    await press(menu(panel), 'אחד אופציות')
    await press(panel.getByRole('dialog'), 'אחד')
    await notice(panel, 'ארוחה אחת אוחדה')
  }
  await merge()
  // Two meals became one: the first is the meal itself, so only the second counts as a variant.
  await expect.poll(async () => (await meals())[0]).toEqual(['ארוחת בוקר', 1])
  await press(menu(panel), 'בטל איחוד')
  // Undo has to bring back the whole list, in the same order and with the old names, not only the
  // two merged meals.
  await expect.poll(meals).toEqual(apart)
  await merge()
  await expect.poll(async () => (await meals())[0]).toEqual(['ארוחת בוקר', 1])
})

test('a menu is copied to another trainee, and an archived menu is restored', async ({ panel, sql }) => {
  // Gives undefined as long as the trainee has no menu, which is how the test sees below that
  // nothing was saved.
  const rowOf = async (email: string) =>
    (await sql`select plan, archive from nutrition_plans where client_email = ${email}`)[0]
  await openTrainee(panel, 'דנה לוי')
  await openMenu(panel)
  await press(menu(panel), 'עוד לתפריט')
  // Copied before the restore, and pasted on another trainee's card at the end.
  await panel.getByRole('menuitem', { name: 'העתק יום' }).click()

  const before = (await rowOf('dana@example.test'))!
  await press(menu(panel), 'תפריטים קודמים')
  await press(menu(panel), 'שחזר')
  await press(panel.getByRole('dialog'), 'שחזר')
  await notice(panel, 'התפריט שוחזר ✓')
  const after = (await rowOf('dana@example.test'))!
  expect(after.plan).toEqual(before.archive[0].plan)
  // The two menus changed places. The archive has exactly one entry, the replaced menu, and the
  // restored one isn't in it as well.
  expect(after.archive).toMatchObject([{ plan: before.plan }])
  const target = async (email: string) =>
    (await sql`select target_calories::int from clients where email = ${email}`)[0]!.target_calories
  const [old, restored] = [after.archive[0].targets.calories, await target('dana@example.test')]
  // The targets are restored along with the menu: the trainee's target is now well above the one
  // archived with the replaced menu.
  expect(restored).toBeGreaterThan(old + 200)

  // A pasted menu is saved only by the button, and leaving the card asks first.
  await openTrainee(panel, 'בן רביבו')
  // Replaces the page's timers, so that runFor can pass 1.5 seconds at once. A save that was only
  // delayed would go out then.
  await panel.clock.install()
  await press(menu(panel), 'הדבק יום (5 ארוחות)')
  await panel.clock.runFor(1500)
  await settled(panel)
  expect(await rowOf('ben@example.test')).toBeUndefined()
  await panel.getByRole('button', { name: 'בית' }).first().click()
  await press(panel.getByRole('dialog'), 'הישאר')
  await press(menu(panel), 'שמור תפריט')
  await notice(panel, 'תפריט נשמר ✓')
  expect((await rowOf('ben@example.test'))!.plan).toHaveLength(5)
})

test('another menu brings its own targets, once it is saved', async ({ panel, sql }) => {
  const targets = async () =>
    (
      await sql`select target_calories::int, day_targets from clients join nutrition_plans on email = client_email
        where email = 'uri@example.test'`
    )[0]!
  const tool = async (name: string) => {
    await press(menu(panel), 'עוד לתפריט')
    await panel.getByRole('menuitem', { name }).click()
  }
  await openTrainee(panel, 'דנה לוי')
  await openMenu(panel)
  await tool('שמור כתבנית')
  await panel.getByRole('dialog').getByRole('textbox').fill('קל')
  await panel.keyboard.press('Enter')
  await notice(panel, 'התבנית נשמרה')

  const before = await targets()
  // Uri has a target for each kind of day. The end of the test depends on it, as these must be
  // gone by then.
  expect(before.day_targets).toEqual({ training: 3200, rest: 2900 })
  await openTrainee(panel, 'אורי כהן')
  await openMenu(panel)
  await tool('תבניות')
  await press(panel.getByRole('dialog'), 'החל על המתאמן')
  await press(panel.getByRole('dialog', { name: /להחליף/ }), 'החלף')
  await notice(panel, 'התבנית הוחלה')
  // Applying the template changes only the menu on the page. The targets have to stay until it is
  // saved.
  expect(await targets()).toEqual(before)
  await menu(panel).getByRole('button', { name: 'שמור תפריט' }).last().click()
  // The template is for somebody else, who eats far less.
  await press(panel.getByRole('dialog', { name: /לשמור יעד של 1,\d+ קל׳ ליום\?/ }), 'שמור יעד')
  await notice(panel, 'תפריט נשמר ✓')
  // The question named a target of 1,000 to 1,999, and that is the one to be stored.
  expect((await targets()).target_calories).toBeLessThan(2000)
  // The old targets for training and rest days, 3200 and 2900, would contradict the new one, so
  // they are dropped.
  expect((await targets()).day_targets).toBeNull()
})

test('a target that nobody would eat is asked about, wherever it is typed', async ({ panel, sql }) => {
  const stored = async () =>
    (
      await sql`select target_calories::int as card, day_targets as days from clients
        join nutrition_plans on email = client_email where email = 'uri@example.test'`
    )[0]!
  const before = await stored()
  // The window's name contains the number, so this also checks that the question is about the
  // value just typed.
  const refuse = async (calories: number) =>
    press(panel.getByRole('dialog', { name: `לשמור יעד של ${calories} קל׳ ליום?` }), 'אל תשנה')
  await openTrainee(panel, 'אורי כהן')
  await openMenu(panel)
  await press(menu(panel), 'יעד קלוריות לכל סוג יום')
  const rest = menu(panel).getByRole('textbox', { name: 'יום מנוחה' })
  // 2900 with its last digit missing, a likely slip of the finger.
  await rest.fill('290')
  await panel.keyboard.press('Tab')
  await refuse(290)
  // Refusing also puts the stored value back into the field, not only into the database.
  await expect(rest).toHaveValue('2900')
  const card = panel.locator('#profile')
  await press(card, 'פרופיל ומנוי')
  await press(card, 'יעדי מאקרו יומיים')
  await card.getByRole('textbox', { name: 'קלוריות' }).fill('320')
  await press(card, 'שמור פרטים')
  await refuse(320)
  // Neither of the two refused values may have reached the trainee's card or the day targets.
  expect(await stored()).toEqual(before)

  // The card holds the target of a training day.
  await menu(panel).getByRole('textbox', { name: 'יום אימון' }).fill('3000')
  await panel.keyboard.press('Tab')
  // One field writes to both places: the day targets and the card get 3000, and the rest day keeps
  // its 2900.
  await expect.poll(stored).toEqual({ card: 3000, days: { training: 3000, rest: 2900 } })
})

test('a question that opens while the coach types waits for a pause, and no key answers it', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'אורי כהן')
  await openMenu(panel, 'ארוחת בוקר')
  // Changes the stored menu behind the open page's back, so that the page's next save meets a
  // newer version and has to ask which one stays.
  await sql`update nutrition_plans set plan = '[{"meal": "של עמית", "items": []}]', updated_at = now()
    where client_email = 'uri@example.test'`
  await press(menu(panel), 'יעד קלוריות לכל סוג יום')
  await menu(panel).getByRole('textbox', { name: 'יום מנוחה' }).fill('2800') // is saved at once
  await panel.keyboard.press('Tab')
  const question = panel.getByRole('dialog', { name: 'איזו מהן תישאר?' })
  // 25 keys at 120 ms each are about 3 seconds of typing, in which the question becomes due but
  // has to wait.
  await panel
    .getByPlaceholder('כתוב הודעה למתאמן...')
    .pressSequentially('hey uri, how was it today', { delay: 120 })
  // isVisible looks once and doesn't wait, right after the last key. The next line does wait, for
  // the pause to bring the window up.
  expect(await question.isVisible()).toBe(false)
  await expect(question).toBeVisible()
  // These are keys that a coach could still be typing. The click below works only if none of them
  // has closed the window.
  for (const key of ['Space', 'Enter', 'k']) await panel.keyboard.press(key)
  await settled(panel)
  await question.getByRole('button', { name: 'פתח את השמורה' }).click()
  await expect(menu(panel)).toContainText('של עמית')
})

test('a deputy’s changed menu is sent as one proposal, with the values of the senior coach’s own foods', async ({
  panelOf,
  sql,
}) => {
  // Two units are 80g and 196 calories, so one is 40g and 98.
  const bread = {
    food: 'לחם חלבון פרוס',
    quantity: '2 יחידה (80g)',
    calories: 196,
    protein: 19.2,
    carbs: 14.4,
    fat: 6.4,
  }
  await sql`update nutrition_plans set plan = jsonb_set(plan, '{2,items,0}', ${sql.json(bread)})
    where client_email = 'uri@example.test'`
  const planOf = async () =>
    (await sql`select plan::text from nutrition_plans where client_email = 'uri@example.test'`)[0]!.plan
  const before = await planOf()
  const panel = await panelOf('deputy')
  await openTrainee(panel, 'אורי כהן')
  await openMenu(panel, 'צהריים')
  await press(menu(panel), bread.food)
  await panel.clock.install()
  await menu(panel).getByLabel('כמות').fill('3')
  await panel.clock.runFor(1500)
  await settled(panel)
  // A function, so that each call runs the query again. The summary begins with the number of
  // meals, and "6 " leaves out other proposals for the same trainee. is_of_stored tells whether
  // the proposal was made from the version that is stored now.
  const proposals = () => sql`
    select summary, payload->2->'items'->0->>'quantity' as quantity,
      (payload->2->'items'->0->>'calories')::int as calories, plan_seen = updated_at as is_of_stored
    from pending_changes join nutrition_plans using (client_email)
    where client_email = 'uri@example.test' and kind = 'nutrition_plan' and summary like '6 %'`
  // For a deputy, a pause in typing sends nothing. Otherwise each change would become a proposal
  // of its own.
  expect(await proposals()).toHaveLength(0)

  await panel.getByRole('button', { name: 'בית' }).first().click()
  await press(panel.getByRole('dialog'), 'הישאר')
  await press(menu(panel), 'שמור תפריט')
  await notice(panel, 'ההצעה נשלחה לאישור המאמן הבכיר ✓')
  // Three units are 3 × 40 = 120g and 3 × 98 = 294 calories, so the values follow those of the
  // coach's own food. There is exactly one row, for the whole menu.
  expect(await proposals()).toEqual([
    { summary: '6 ארוחות · אורי כהן', quantity: '3 יחידה (120g)', calories: 294, is_of_stored: true },
  ])
  expect(await planOf()).toBe(before)
})

test('an edit that could not be saved waits, and leaving the card asks first', async ({ panel, sql }) => {
  const first = async (email: string) =>
    (await sql`select plan->0->>'meal' as meal from nutrition_plans where client_email = ${email}`)[0]!.meal
  await openTrainee(panel, 'נועם פרץ')
  await openMenu(panel, 'ארוחת בוקר')
  await press(menu(panel), 'כל יום')
  // Fails each request with this name in its address, reads as well as writes, as if the
  // connection were gone.
  await panel.route(/nutrition_plans/, (route) => route.abort())
  await menu(panel).getByLabel('שם ארוחה').fill('בוקר טוב')
  await notice(panel, 'שגיאה בשמירה: אין חיבור לשרת')
  await expect(menu(panel)).toContainText('יש שינויים שלא נשמרו')
  await panel.getByRole('button', { name: 'בית' }).first().click()
  await press(panel.getByRole('dialog'), 'הישאר')
  await panel.unroute(/nutrition_plans/)

  // The next trainee's card opens once the first one's menu is stored.
  await openTrainee(panel, 'דנה לוי')
  // Read once without polling: the second card may open only after the first menu is stored.
  expect(await first('noam@example.test')).toBe('בוקר טוב')

  // A phone may close a page in the background without notice, so nothing may wait there.
  await openMenu(panel, 'ארוחת בוקר')
  await press(menu(panel), 'כל יום')
  // Timers never fire from here on, so a delayed save can't be what stores the edit. Only the
  // page's being hidden can.
  await panel.evaluate(() => Object.assign(window, { setTimeout: () => 0 }))
  await menu(panel).getByLabel('שם ארוחה').fill('בוקר אור')
  await panel.evaluate(() => {
    // The property on the document itself hides the browser's own, and it has to be there before
    // the event, whose listeners may read it.
    Object.defineProperty(document, 'hidden', { value: true })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await expect.poll(() => first('dana@example.test')).toBe('בוקר אור')
})

test('a menu that failed to load is not overwritten', async ({ panel }) => {
  await panel.route(/nutrition_plans/, (route) => route.abort())
  await openTrainee(panel, 'דנה לוי')
  await openMenu(panel)
  await expect(menu(panel)).toContainText('התפריט לא נטען')
  // Without the button, no new menu can be begun in place of the one that didn't load.
  await expect(menu(panel).getByRole('button', { name: 'הוסף ארוחה' })).toBeHidden()
  // The connection comes back as part of the retry, so the same page recovers without being loaded
  // again.
  await retry(menu(panel), () => panel.unroute(/nutrition_plans/))
  await expect(menu(panel)).toContainText('ארוחת בוקר')
})

test('typing in a menu of ten meals changes no more of the page than in a menu of one', async ({
  panel,
  sql,
}) => {
  const touchedIn = async (meals: number): Promise<number> => {
    // Gives the trainee a menu of the wanted size whose meals are alike except for their number,
    // so that only the size can make a difference.
    await sql`
      update nutrition_plans set plan = (
        select jsonb_agg(jsonb_build_object('meal', 'ארוחה ' || place, 'items', jsonb_build_array(jsonb_build_object(
          'food', 'חזה עוף צלוי', 'quantity', '0 גרם'))))
        from generate_series(1, ${meals}::int) place)
      where client_email = 'noam@example.test'`
    await panel.reload()
    await openTrainee(panel, 'נועם פרץ')
    // The name also matches 'ארוחה 10', but press takes the first button, which is meal 1 in both
    // menus.
    await openMenu(panel, 'ארוחה 1')
    await press(menu(panel), 'חזה עוף צלוי')
    return menu(panel)
      .getByLabel('כמות')
      .evaluate(async (input: HTMLInputElement) => {
        input.focus()
        // A set counts a node once, however often it changes.
        const touched = new Set<Node>()
        const seen = new MutationObserver((changes) => {
          for (const { target } of changes) touched.add(target)
        })
        // Starts after the focus, so what focusing changes isn't counted. Setting the value in the
        // next line is no change of the tree either, so what is counted is the page's response to
        // the event.
        seen.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true })
        input.value = '150'
        input.dispatchEvent(new InputEvent('input', { bubbles: true }))
        // Waits for the next frame and a timer after it, so that the page has rendered and the
        // observer has been told before the nodes are counted.
        await new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
        return touched.size
      })
  }
  expect(await touchedIn(10)).toBe(await touchedIn(1))
})
