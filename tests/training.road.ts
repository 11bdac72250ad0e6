/** A coach builds training plans by hand, on a phone and on a desk. */
import type { Locator, Page } from '@playwright/test'
import {
  expect,
  hang,
  loseAnswer,
  notice,
  openPlan,
  openTrainee,
  retry,
  screens,
  secondTab,
  test,
  trainee,
  unfold,
  workOf,
} from './road.ts'

/**
 * The name matches as a substring and the first hit wins, so 'הוסף יום' also finds the button '+
 * הוסף יום' of an empty plan.
 */
const press = (place: Locator, name: string) => place.getByRole('button', { name }).first().click()

/** Presses a button, or the menu entry if there is no such button. A phone has more of them in the menu. */
async function choose(place: Locator, name: string) {
  const button = place.getByRole('button', { name }).first()
  // isVisible answers at once instead of waiting, so the place must be rendered by now. A button
  // that appears later would send this to the menu.
  if (await button.isVisible()) return button.click()
  await press(place, 'עוד ל')
  // The entry is looked up on the whole page, so it doesn't matter whether the menu is rendered
  // inside the place.
  await place.page().getByRole('menuitem', { name }).click()
}

async function addExercise(place: Locator, name: string): Promise<Locator> {
  const exercises = place.getByRole('article')
  // Count before the press. With one exercise this is nth(1), which matches nothing until the
  // button adds the second one, because a locator is resolved anew at each use.
  const added = exercises.nth(await exercises.count())
  await press(place, 'הוסף תרגיל')
  // The keyboard types into whatever has the focus, so wait for the new name field before typing.
  await expect(added.getByLabel('שם תרגיל')).toBeInViewport()
  await place.page().keyboard.type(name)
  return added
}

/** Returns each day's text, with all exercises closed. */
async function written(plan: Locator) {
  const open = plan.getByRole('button', { name: 'סגור את התרגיל' })
  // Values of form fields aren't part of the inner text, so an open exercise would read
  // differently from its closed line. The locator must match one button at most, or Playwright
  // throws, which fits the rule that a single exercise is open at a time.
  if (await open.isVisible()) await open.click()
  // This doesn't wait for days to appear. After a reload, the caller has to wait for their number
  // first.
  return plan.locator('.training-day').allInnerTexts()
}

for (const [name, screen] of Object.entries(screens)) {
  test.describe(`on a ${name}`, () => {
    test.use(screen)

    test('a plan of three days is built, found unchanged after a reload, archived and restored', async ({
      panel,
      sql,
    }) => {
      await openTrainee(panel, 'בן רביבו')
      const plan = panel.locator('#training')
      await unfold(panel, 'תוכנית אימונים')
      await press(plan, '+ הוסף יום')
      await panel.keyboard.type('יום א׳ — חזה')
      const chest = plan.locator('.training-day').first()
      await press(chest, 'חזה')
      // The click puts the focus in the day's name, where the chain of Enter presses below begins.
      await chest.getByLabel('שם יום').click()

      // Enter moves from field to field, as in a spreadsheet, and on to the next exercise.
      const bench = chest.getByRole('article').first()
      await panel.keyboard.press('Enter')
      await panel.keyboard.press('Enter')
      await panel.keyboard.type('לחיצת חזה בשכיבה עם מוט')
      await panel.keyboard.press('Enter')
      await panel.keyboard.type('20')
      await panel.keyboard.press('Enter')
      await panel.keyboard.type('15')
      // The chain so far: two presses lead from the day's name to the exercise's name, the third
      // to the weight of set 1 and the fourth to its lower number of repetitions.
      await expect(bench.getByLabel('סט 1: משקל מומלץ')).toHaveValue('20')
      await expect(bench.getByLabel('סט 1: חזרות מ')).toHaveValue('15')

      await bench.getByLabel('סט 4: משקל מומלץ').click()
      await panel.keyboard.type('150')
      await press(bench, 'הוסף סט')
      // A new set takes over the weight of the one before it: set 4 has 150, so set 5 starts with
      // 150.
      await expect(bench.getByLabel('סט 5: משקל מומלץ')).toHaveValue('150')
      await choose(bench, 'הדגמה')
      await panel.getByRole('dialog').getByRole('button', { name: 'היפ טראסט עם מוט' }).click()

      // Only one exercise is open at a time. The previous one is a line again.
      const fly = await addExercise(chest, 'פרפר חזה במכונה (פק דק)')
      // Of the five sets, the first now starts at 15 repetitions. The other four, 2 to 5, make up
      // the 4×8-12 in the line.
      await expect(bench).toContainText('4×8-12')
      await fly.getByLabel('סט 3: סוג').selectOption('דרופ')
      // A drop set is numbered as a half after the set before it, so choosing the type turns set 3
      // into set 2.5, and its old label no longer finds it. The option is chosen by its visible
      // text, but checked by its value.
      await expect(fly.getByLabel('סט 2.5: סוג')).toHaveValue('drop')
      const plank = await addExercise(chest, 'פלאנק על המרפקים')
      await plank.getByLabel('סט 1: סוג').selectOption('זמן')
      // A timed set has a field for seconds of work, filled with 60 from the start.
      await expect(plank.getByLabel('סט 1: שניות עבודה')).toHaveValue('60')

      // The selector matches a closed line. On an exercise that is already open, the click would
      // wait until it times out.
      const open = (exercise: Locator) => exercise.locator('.line[aria-expanded="false"]').click()
      await open(bench)
      await choose(bench, 'חבר לתרגיל הבא')
      // From the last set, Enter moves on to the next exercise and opens it.
      await bench.getByLabel('סט 5: חזרות עד').press('Enter')
      await expect(fly.getByLabel('שם תרגיל')).toBeFocused()
      await choose(fly, 'חבר לתרגיל הבא')
      await expect(chest.getByText('טריפל-סט')).toBeVisible()
      // A fourth exercise is needed for the limit: the first three are linked by now, and the
      // third can be linked further only if another one follows it.
      await addExercise(chest, 'מקבילים')
      await open(plank)
      await choose(plank, 'חבר לתרגיל הבא')
      await notice(panel, 'מקסימום 3 תרגילים')
      await choose(plank, 'הסר תרגיל')
      // Without its third exercise the group is a pair, and its title changes. Undoing the removal
      // must bring back the exercise together with its link.
      await expect(chest.getByText('סופר-סט', { exact: false })).toBeVisible()
      await panel.getByRole('button', { name: 'בטל', exact: true }).click()
      await expect(chest.getByText('טריפל-סט')).toBeVisible()

      await choose(plan.locator('.fold').first(), 'העתק אימון')
      // The button that pastes carries the name of the copied day, so this also checks what was
      // copied.
      await press(plan, 'הדבק — יום א׳ — חזה')
      await press(plan, 'הוסף יום')
      await panel.keyboard.type('יום ג׳')
      await panel.keyboard.press('Tab')
      await press(plan.locator('.fold').nth(2), 'זמן וקבוצות שריר')
      // Taken before the save, this text is the measure for both later comparisons, after the
      // reload and after the restore.
      const built = await written(plan)
      expect(built).toHaveLength(3)

      await press(plan, 'שמור תוכנית')
      await notice(panel, 'תוכנית נשמרה ✓')
      await panel.reload()
      await openPlan(panel)
      // Wait for the three days here, since the next line reads whatever is rendered at that
      // moment.
      await expect(plan.locator('.training-day')).toHaveCount(3)
      expect(await written(plan)).toEqual(built)

      await choose(plan, 'ארכב תוכנית נוכחית')
      await expect(panel.getByRole('dialog').getByRole('textbox')).toHaveValue('בלוק 1')
      // Enter accepts the suggested name of the archived block.
      await panel.keyboard.press('Enter')
      await notice(panel, 'התוכנית הועברה לארכיון ✓')
      await expect(plan).toContainText('אין ימים עדיין')
      await press(plan, 'ארכיון תוכניות')
      await press(plan, 'שחזר לפעיל')
      await notice(panel, 'הבלוק שוחזר לתוכנית הפעילה ✓')
      expect(await written(plan)).toEqual(built)

      await choose(plan.locator('.fold').first(), 'העתק אימון')
      await openTrainee(panel, 'ליאת ממן')
      await openPlan(panel)
      // The copied day outlives the change to another trainee. Pasting it there raises the
      // question about weights, which the same trainee's plan didn't.
      await press(plan, 'הדבק — יום א׳ — חזה')
      await press(panel.getByRole('dialog', { name: 'להעתיק גם את המשקלים?' }), 'בלי משקלים')
      await press(plan, 'שמור תוכנית')
      await notice(panel, 'תוכנית נשמרה ✓')
      const [row] = await sql`
        select plan from training_plans join clients on email = client_email where name = 'ליאת ממן'`
      // The arrays must be equally long, so the pasted day is the whole plan. Its four exercises
      // are the three linked ones and the one added after them.
      expect(row!.plan.active).toMatchObject([{ day: 'יום א׳ — חזה (עותק)', exercises: { length: 4 } }])
    })
  })
}

test('a plan that failed to load can’t be overwritten by a save', async ({ panel }) => {
  await panel.route(/training_plans/, (route) => route.abort())
  await openTrainee(panel, 'אורי כהן')
  const plan = await openPlan(panel)
  // Wait for this message first. The count of zero below would also hold while the plan is still
  // loading.
  await expect(plan).toContainText('התוכנית לא נטענה')
  await expect(plan.getByRole('button', { name: /שמור תוכנית|הוסף יום/ })).toHaveCount(0)
  // The callback lifts the block on the requests, so that the retry can load the plan.
  await retry(plan, () => panel.unroute(/training_plans/))
  await expect(plan.locator('.training-day')).toHaveCount(3)
})

const NOAM = 'noam@example.test'

test('a plan changed in another tab is not overwritten without asking', async ({ panel, sql }) => {
  const days = async () =>
    (
      await sql`select jsonb_path_query_array(plan, '$.active[*].day') as days from training_plans where client_email = ${NOAM}`
    )[0]!.days as string[]
  const before = await days()
  const other = await secondTab(panel)
  const add = async (tab: Page, day: string) => {
    const plan = tab.locator('#training')
    await press(plan, 'הוסף יום')
    await tab.keyboard.type(day)
    // The result of the save isn't awaited here, because it may be a question instead, which each
    // caller answers in its own way.
    await press(plan, 'שמור תוכנית')
    return plan
  }
  // Both tabs must have loaded the plan before either of them saves. That makes the first tab's
  // copy outdated once the other one has stored its day.
  for (const tab of [panel, other]) {
    await openTrainee(tab, 'נועם פרץ')
    await openPlan(tab)
  }
  const isSaved = (plan: Locator) => expect(plan).not.toContainText('יש שינויים שלא נשמרו')
  await isSaved(await add(other, 'מהטלפון'))

  const plan = await add(panel, 'מהמחשב')
  const question = panel.getByRole('dialog', { name: 'תוכנית האימונים של נועם פרץ השתנתה בינתיים' })
  await question.getByRole('button', { name: 'פתח את השמורה' }).click()
  await expect(plan).toContainText('מהטלפון')
  await expect(plan).not.toContainText('מהמחשב')
  // Opening the stored plan writes nothing: the database still has the other tab's day and not
  // this one's.
  expect(await days()).toEqual([...before, 'מהטלפון'])

  // This tab's version is not lost, and replaces the other one only now.
  await panel.getByRole('button', { name: 'החזר את הגרסה שלי' }).click()
  await press(plan, 'שמור תוכנית')
  await isSaved(plan)
  // The restored version replaces the stored one as a whole, so the day from the other tab is
  // gone. No question comes this time, as the coach has seen the stored plan.
  expect(await days()).toEqual([...before, 'מהמחשב'])

  const again = await add(other, 'שוב מהטלפון')
  await other.getByRole('button', { name: 'שמור את שלי' }).click()
  await isSaved(again)
  // The other tab still holds its own first day and now adds a second. Saving its version drops
  // the day that the first tab stored in between.
  expect(await days()).toEqual([...before, 'מהטלפון', 'שוב מהטלפון'])
})

test('a plan whose save got no answer is not taken for somebody else’s by the next save', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'נועם פרץ')
  const plan = await openPlan(panel)
  const mend = await loseAnswer(panel, 'training_plans/update')
  await press(plan, 'הוסף יום')
  await panel.keyboard.type('יום בבריכה')
  await press(plan, 'שמור תוכנית')
  await notice(panel, 'שגיאה בשמירה: אין חיבור לשרת')
  mend()
  // The new name tells the two saves apart: finding it in the database proves that the second one
  // was stored.
  await plan.getByLabel('שם יום').last().fill('יום בבריכה הגדולה')
  await press(plan, 'שמור תוכנית')
  await notice(panel, 'תוכנית נשמרה ✓')
  const [row] =
    await sql`select plan->'active'->-1->>'day' as day from training_plans where client_email = ${NOAM}`
  expect(row!.day).toBe('יום בבריכה הגדולה')
})

test('a card reopened while its plan is being saved shows the saved plan', async ({ panel }) => {
  await openTrainee(panel, 'נועם פרץ')
  const plan = await openPlan(panel)
  // Hold back the request before anything is saved. Calling store() further down lets it go on.
  const store = await hang(panel, 'training_plans/update')
  await press(plan, 'הוסף יום')
  await panel.keyboard.type('יום חדש')
  await press(plan, 'שמור תוכנית')
  await trainee(panel, 'נועם פרץ').click()
  await panel.getByRole('button', { name: 'יציאה', exact: true }).click()
  await openPlan(panel)
  // While the save is pending, the reopened card shows no exercises, rather than the plan from
  // before the save.
  await expect(plan.getByRole('article')).toHaveCount(0)
  store()
  await expect(plan).toContainText('יום חדש')

  // The next save doesn't take it for somebody else's.
  await press(plan, 'הוסף יום')
  await press(plan, 'שמור תוכנית')
  await expect(plan).not.toContainText('יש שינויים שלא נשמרו')
})

test('an unsaved plan is offered again after a reload, until another one is stored', async ({
  panel,
  sql,
}) => {
  // Leaving with unsaved changes makes the browser ask. Accepting lets the reload go ahead.
  panel.on('dialog', (leaves) => leaves.accept())
  await openTrainee(panel, 'נועם פרץ')
  const plan = await openPlan(panel)
  await press(plan, 'הוסף יום')
  await panel.keyboard.type('יום מהאוטובוס')
  await panel.reload()
  await press(plan, 'המשך ממנה')
  await expect(plan).toContainText('יום מהאוטובוס')
  await expect(plan).toContainText('יש שינויים שלא נשמרו')

  // The plan itself stays the same and just its time of storing moves on. That alone must end the
  // offer to continue the unsaved version.
  await sql`update training_plans set updated_at = now() where client_email = 'noam@example.test'`
  await panel.reload()
  await openPlan(panel)
  // Wait for the stored plan to be shown, or the missing button would prove nothing.
  await expect(plan.getByRole('article').first()).toBeVisible()
  await expect(plan.getByRole('button', { name: 'המשך ממנה' })).toHaveCount(0)
})

test('a deputy’s changes become a proposal, and the plan stays as it is', async ({ panelOf, sql }) => {
  const planOf = async () =>
    (await sql`select plan::text from training_plans where client_email = 'uri@example.test'`)[0]!.plan
  const before = await planOf()
  const panel = await panelOf('deputy')
  await openTrainee(panel, 'אורי כהן')
  const plan = await openPlan(panel)
  await plan.getByRole('article').first().locator('.line').click()
  // A decimal comma is accepted: 42,5 is expected below as the number 42.5.
  await plan.getByLabel('סט 1: משקל מומלץ').fill('42,5')
  await press(plan, 'שמור תוכנית')
  await notice(panel, 'ההצעה נשלחה לאישור המאמן הבכיר ✓')
  expect(await planOf()).toBe(before)
  const [change] = await sql`
    select summary, payload->'active'->0->'exercises'->0->'sets'->0->'recommended_kg' as kilos
    from pending_changes where client_email = 'uri@example.test' order by id desc limit 1`
  expect(change).toEqual({ summary: '3 ימי אימון · אורי כהן', kilos: 42.5 })
})

test('a key press in a plan of 7 days with 10 exercises each takes little work', async ({ panel, sql }) => {
  // The days are stored as a bare array and the sets as text such as 4x8-12. The card must read
  // this form too and show 7 × 10 = 70 exercises.
  await sql`
    update training_plans set plan = (
      select jsonb_agg(jsonb_build_object('day', 'יום ' || day, 'exercises', exercises))
      from generate_series(1, 7) day, lateral (
        select jsonb_agg(jsonb_build_object('name', 'לחיצת חזה ' || place, 'sets', '4x8-12')) as exercises
        from generate_series(1, 10) place) e)
    where client_email = 'noam@example.test'`
  await openTrainee(panel, 'נועם פרץ')
  const plan = await openPlan(panel)
  await expect(plan.getByRole('article')).toHaveCount(70)
  await plan.getByRole('article').nth(35).locator('.line').click()
  const field = plan.getByLabel('סט 3: משקל מומלץ')
  await field.click()
  const { run, ratioOf } = await workOf(panel)
  const type = (kilos: number) => () =>
    run(`(async () => {
      document.activeElement.value = ${kilos}
      document.activeElement.dispatchEvent(new InputEvent('input', { bubbles: true }))
      await new Promise((frame) => requestAnimationFrame(() => setTimeout(frame)))
    })()`)
  // The values run from 1 to 20, so each press is a real change, and the last one must be left in
  // the field.
  const each = await ratioOf(...Array.from({ length: 20 }, (_, place) => type(place + 1)))
  expect(await field.inputValue()).toBe('20')
  expect(each).toBeLessThan(1.5) // about 0.3
})
