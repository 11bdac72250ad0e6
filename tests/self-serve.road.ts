/** A trainee without a coach builds their own plan and menu. */
import { connect } from '../backend/client/client.ts'
import { standIns } from '../backend/outside/stand-ins.ts'
import { expect, loseAnswer, openLine, secondTab, test } from './road.ts'

test('a plan and a menu are built for the trainee’s own credits, and reloading the page charges nothing', async ({
  pageOf,
  sql,
}) => {
  const credits = async () => {
    const [row] = await sql`select tokens_balance from clients where email = 'alon@example.test'`
    return row!.tokens_balance
  }
  const before = await credits()
  const page = await pageOf('self-serve')
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  await page.getByRole('button', { name: '⚡ בנה לעצמך' }).click()
  // A double press must still charge once: 100 credits for one plan, as the check below expects.
  await page.getByRole('button', { name: '🏋️ בנה תוכנית אימונים' }).dblclick()
  await expect(page.getByText('ימי אימון נבנו ✓')).toBeVisible()
  expect(await credits()).toBe(before - 100)
  await page.getByRole('button', { name: 'לתוכנית' }).click()
  await expect(page.getByRole('button', { name: '▶ החל אימון' }).first()).toBeVisible()
  await page.goBack()
  await page.getByRole('button', { name: /^בנה לעצמך/ }).click() // closed, now that there is a plan

  // A menu request survives a failed read: the reload that the page asks for builds the menu.
  const menus = '**/rest/v1/nutrition_plans/select'
  await page.getByRole('radio', { name: '🔥 חיטוב' }).click()
  await page.route(menus, (route) => route.abort())
  await page.getByRole('button', { name: '🥗 בנה תפריט' }).click()
  await expect(page.locator('.toasts')).toContainText('הטעינה לא הושלמה — רענן את העמוד')
  await page.unroute(menus)
  await page.reload()
  // 100 for the plan and 150 for the menu: a balance of 1,000 goes to 900 and then to 750. It is
  // polled because the menu is built only after the reload.
  await expect.poll(credits).toBe(before - 250)
  await expect
    .poll(
      async () => (await sql`select from nutrition_plans where client_email = 'alon@example.test'`).length,
    )
    .toBe(1)
  await page.reload()
  await expect(page.getByText(`${before - 250} טוקנים`)).toBeVisible()

  // A link from somebody else only fills in the request.
  await page.goto('/coach/?self=1&build=nutrition&goal=mass&req=בלי דגים')
  await expect(page.getByPlaceholder('תאר את המטרה')).toHaveValue('בלי דגים')
  expect(await credits()).toBe(before - 250)

  // A second menu replaces the first one only with a press on its button.
  const stored = async () =>
    (
      await sql`select updated_at::text as at from nutrition_plans where client_email = 'alon@example.test'`
    )[0]!.at
  // The time is compared as text. As `Date` objects two readings would differ by identity even if
  // nothing was saved, and the check after the save would pass for no reason.
  const first = await stored()
  // Installed before the press, so that timers which the page starts from then on run on the
  // test's clock. `runFor` can then pass 1.5 seconds without waiting.
  await page.clock.install()
  await page.getByRole('button', { name: '✨ בנה תפריט' }).click()
  await expect(page.locator('#menu-ai')).toContainText('עוד לא נשמר')
  await page.clock.runFor(1500) // longer than the pause before an automatic save
  await expect(page.locator('#menu-ai')).toContainText('עוד לא נשמר')
  expect(await stored()).toBe(first)
  await page.getByRole('button', { name: 'שמור תפריט' }).first().click()
  await expect.poll(stored).not.toBe(first)
  await expect(page.locator('#menu-ai')).not.toContainText('עוד לא נשמר')
})

test('leaving the editor saves the plan first, and a failed save or a corrected address loses nothing', async ({
  pageOf,
  sql,
  town,
}) => {
  const page = await pageOf('self-serve')
  await page.goto('/coach/?self=1')
  await page.getByRole('button', { name: '+ הוסף יום' }).first().click()
  const mend = await loseAnswer(page, 'rpc/save_own_plan')
  // Runs twice in this test: once while the answers get lost and once after `mend`, from the same
  // page and with the same added day.
  const leave = async () => {
    await page.getByRole('button', { name: '→ חזרה' }).click()
    await page.locator('dialog[open]').getByRole('button', { name: 'שמור וצא' }).click()
  }
  await leave()
  await expect(page.locator('.toasts')).toContainText('השמירה נכשלה — השינויים עדיין על המסך')
  mend()
  const owner = connect({ url: town.url, key: town.settings.publishableKey })
  const { email, password } = town.account('owner')
  await owner.auth.signIn(email, password)
  const names = { p_old: 'alon@example.test', p_new: 'alon.levi@example.test' }
  // The address changes between the two attempts, while the trainee's page stays open and signed
  // in as before. The second save must land under the new address.
  expect((await owner.rpc('rename_client_email', names)).error).toBeNull()
  await leave()
  await expect(page).toHaveURL(/dashboard/)
  const [row] =
    await sql`select jsonb_array_length(plan) as days from training_plans where client_email = 'alon.levi@example.test'`
  // One day is what was added at the start. Two attempts to save must neither drop nor double it.
  expect(row!.days).toBe(1)
})

test('a plan whose answer got lost is stored, and not refunded', async ({ pageOf, sql, town }) => {
  // Balance and number of plans come from one query, so they belong to the same moment. `count` is
  // cast because the driver returns a bigint as a string, and '1' wouldn't equal 1.
  const alon = async () => {
    const [row] = await sql`select tokens_balance as credits, (select count(*)::int from training_plans
      where client_email = email) as plans from clients where email = 'alon@example.test'`
    return { ...row }
  }
  const { credits } = await alon()
  const page = await pageOf('self-serve')
  await page.goto('/dashboard/')
  const early = await secondTab(page)
  await expect(early.getByRole('button', { name: '🏋️ בנה תוכנית אימונים' })).toBeVisible()
  const mend = await loseAnswer(page, 'rpc/save_own_plan')
  await page.getByRole('button', { name: '🏋️ בנה תוכנית אימונים' }).click()
  // The plan is stored and paid for although the page hasn't heard so. Only then is `mend` called;
  // earlier, the answer might arrive and nothing would be lost.
  await expect.poll(alon).toEqual({ credits: credits - 100, plans: 1 })
  mend()
  // The event is sent again in each round, since one that came before the page was ready for it
  // would be missed. The short inner timeout keeps a round to about a second.
  await expect(async () => {
    await page.evaluate(() => dispatchEvent(new Event('online')))
    await expect(page.getByText('ימי אימון נבנו ✓')).toBeVisible({ timeout: 1000 })
  }).toPass()
  expect(await alon()).toEqual({ credits: credits - 100, plans: 1 })

  // A page that was opened before there was a plan doesn't replace it without a question.
  await early.getByRole('button', { name: '🏋️ בנה תוכנית אימונים' }).click()
  await expect(early.getByText('להחליף אותה בחדשה?')).toBeVisible()
  await early.close()

  // If the stored plan can't be read at first, the trainee isn't asked about their own plan.
  await page.route('**/rest/v1/training_plans/select', (route) => route.abort(), { times: 1 })
  await page.getByRole('button', { name: '🏋️ בנה תוכנית אימונים' }).click()
  await page.getByRole('button', { name: 'החלף' }).click()
  // A replaced plan costs another 100, so 200 in all, and the count stays at 1 because the new
  // plan takes the old one's place.
  await expect.poll(alon).toEqual({ credits: credits - 200, plans: 1 })
  await expect(page.getByText('ימי אימון נבנו ✓')).toBeVisible()

  // A plan that lacks its end doesn't replace a whole one.
  const stored = async () =>
    (await sql`select plan from training_plans where client_email = 'alon@example.test'`)[0]!.plan
  const whole = await stored()
  standIns(town.backend.settings).ai.next({ spoil: 'cut', of: 'plan' })
  await page.getByRole('button', { name: '🏋️ בנה תוכנית אימונים' }).click()
  await page.getByRole('button', { name: 'החלף' }).click()
  await expect(page.getByText('נקטעה, והתוכנית הקודמת נשארה · הטוקנים הוחזרו')).toBeVisible()
  expect(await stored()).toEqual(whole)
  expect(await alon()).toEqual({ credits: credits - 200, plans: 1 })
})

test('somebody of 15 without a coach gets no menu for losing fat, whether by its goal, her words or its calories', async ({
  pageOf,
  sql,
  town,
}) => {
  const { ai } = standIns(town.backend.settings)
  // The stored goal alone must already stop the first menu, which is asked for on the dashboard
  // without any words.
  await sql`update clients set gender = 'female', age = 15, height = 158, current_weight = 42, goal = 'cut'
    where email = 'alon@example.test'`
  const credits = async () =>
    (await sql`select tokens_balance from clients where email = 'alon@example.test'`)[0]!.tokens_balance
  const before = await credits()
  const page = await pageOf('self-serve')
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: '🥗 בנה תפריט' }).click()
  await expect(page.getByText('לא מומלץ לרדת בשומן לפני גיל 18')).toBeVisible()

  await page.goto('/own-plan/')
  const box = page.locator('#menu-ai')
  await openLine(box.locator('> header button[aria-expanded]'))
  // The goal is now to gain, so a refusal has to come from the words of the request: losing 4
  // kilos in the first, 1,200 calories in the second.
  await box.getByRole('radio', { name: '💪 מסה' }).click()
  const ask = async (request: string) => {
    await box.getByLabel('בקשה').fill(request)
    await box.getByRole('button', { name: '✨ בנה תפריט' }).click()
  }
  for (const request of ['לרדת 4 קילו עד הקיץ', 'תפריט של 1,200 קלוריות']) {
    await ask(request)
    await expect(box.getByRole('status')).toContainText('תפריט לירידה בשומן לא נבנה, ולא חויבת')
  }
  // Neither the dashboard's refusal nor these two reached the AI, so there was nothing to charge
  // for.
  expect(ai.sent).toEqual([])

  const item = { food: 'חזה עוף', quantity: '500 גרם', calories: 1100, protein: 200, carbs: 0, fat: 20 }
  // The wish below says nothing about losing fat, so it does get to the AI. The prepared answer
  // sets a target of 1,100 calories, and that has to be enough to keep the menu from being stored.
  const small = [
    { understood: 'wish', targets: { calories: 1100 }, goal: '' },
    { meal: 'צהריים', items: [item] },
  ]
  ai.next({ body: { content: [{ type: 'text', text: JSON.stringify(small) }] } })
  await ask('להיראות כמו דוגמנית')
  await expect(box.getByRole('status')).toContainText('הוא לא נשמר — הטוקנים הוחזרו')
  expect(await credits()).toBe(before)
  expect(await sql`select from nutrition_plans where client_email = 'alon@example.test'`).toHaveLength(0)

  await ask('ארוחות גדולות, 2,300 קלוריות')
  await expect(box.getByRole('status')).toContainText('ארוחות')
  // The sex, age and height set at the start must reach the AI with the request. `at(-1)` picks
  // the latest one sent, after the one whose menu was turned down.
  expect(JSON.stringify(ai.sent.at(-1)!.body)).toContain('המתאמן: אישה · גיל 15 · גובה 158')
  expect(await credits()).toBe(before - 150)
})
