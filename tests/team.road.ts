/** A senior coach and the deputies: proposals, shared trainees, and shared payments. */
import type { Locator, Page } from '@playwright/test'
import { at } from './moments.ts'
import {
  expect,
  hang,
  list,
  loseAnswer,
  notice,
  openLine,
  openPlan,
  openTrainee,
  secondTab,
  settled,
  test,
  trainee,
  unfold,
} from './road.ts'

/**
 * The name has to be exact because Playwright otherwise matches substrings: "אשר והחל" would also
 * find "✓ אשר והחל", and a click on two matches fails.
 */
const press = (part: Locator, name: string) => part.getByRole('button', { name, exact: true }).click()

const openTool = (panel: Page, name: string) =>
  panel.getByRole('navigation', { name: 'ניהול', exact: true }).getByRole('button', { name }).click()

const deputy = 'yael@example.test'
/** A trainee whom the senior coach shows to the deputy. */
const uri = 'uri@example.test'

test('a proposal approved in two panels at once is applied once, and the old plan is archived once', async ({
  panel,
  sql,
}) => {
  const plan = async () => {
    const [row] = await sql`select plan from training_plans where client_email = 'zehava@example.test'`
    return row!.plan
  }
  const before = await plan()
  await expect(panel.getByRole('button', { name: 'לאישורך' })).toBeVisible()
  const panels = [panel, await secondTab(panel)]
  const lists = panels.map((page) =>
    page.getByRole('dialog').getByRole('listitem').filter({ hasText: 'זהבה פרידמן' }),
  )
  // Both lists have to show the proposal before either panel approves it. Otherwise the second
  // panel could load a list without it, and nothing would be approved twice.
  for (const page of panels) await page.getByRole('button', { name: 'לאישורך' }).click()
  for (const list of lists) await expect(list).toBeVisible()

  await lists[0]!.getByRole('button', { name: '👁 הצג' }).click()
  const preview = panel.getByRole('dialog', { name: '👁 תצוגה מקדימה' })
  await expect(preview.getByText('חדש')).toBeVisible()
  await expect(preview.getByText('יוסר')).toBeVisible()
  await preview.getByRole('button', { name: '← חזרה' }).click()

  // Both clicks are sent without waiting for one another, so the two approvals compete on the
  // server. Whichever comes second must change nothing.
  await Promise.all(lists.map((list) => list.getByRole('button', { name: '✓ אשר והחל' }).click()))
  for (const list of lists) await expect(list).toBeHidden()
  const after = await plan()
  // A plan without an archive counts as zero. With two archived plans before, there must be three
  // now: applying the proposal twice would give four.
  expect(after.archive.length).toBe((before.archive?.length ?? 0) + 1)
  // The newest archived entry holds the days that were active before. After a second application
  // it would hold the proposed days instead.
  expect(after.archive.at(-1).days).toEqual(before.active)
  expect(JSON.stringify(after.active)).toContain('היפ טראסט')
})

test('what the senior coach has removed while a deputy edited a plan isn’t brought back without a question', async ({
  panel,
  panelOf,
  sql,
}) => {
  const exercises = async () =>
    (
      await sql`select plan->'active'->0->'exercises' as list from training_plans where client_email = ${uri}`
    )[0]!.list
  const hers = await panelOf('deputy')
  await openTrainee(hers, 'אורי כהן')
  const plan = await openPlan(hers)
  await plan.getByRole('article').last().locator('.line').click()
  await plan.getByLabel('סט 1: משקל מומלץ').fill('42,5')
  const before = await exercises()
  // `#-` deletes the element at a path, here the first exercise of the first day. The deputy's
  // open form knows nothing of this, and still sends that exercise along when saved.
  await sql`update training_plans set plan = plan #- '{active,0,exercises,0}' where client_email = ${uri}`
  await press(plan, 'שמור תוכנית')
  await notice(hers, 'ההצעה נשלחה לאישור המאמן הבכיר ✓')

  await panel.reload()
  await panel.getByRole('button', { name: 'לאישורך' }).click()
  const proposal = panel.getByRole('dialog').getByRole('listitem').filter({ hasText: 'אורי כהן' })
  await press(proposal, '👁 הצג')
  const preview = panel.getByRole('dialog', { name: '👁 תצוגה מקדימה' })
  await expect(preview).toContainText('התוכנית השתנתה מאז שהסגן פתח אותה')
  await press(preview, '← חזרה')
  // The first approval is answered with a step back, so nothing may be applied: if there were five
  // exercises, four must remain.
  await press(proposal, '✓ אשר והחל')
  await press(panel.getByRole('dialog').last(), 'חזרה')
  expect(await exercises()).toHaveLength(before.length - 1)
  // Approving again and confirming applies the deputy's version with the removed exercise in it,
  // so the number is again the one from before the removal.
  await press(proposal, '✓ אשר והחל')
  await press(panel.getByRole('dialog').last(), 'אשר והחל')
  await notice(panel, 'השינוי אושר והוחל ✓')
  expect(await exercises()).toHaveLength(before.length)
})

test('a proposal made in the meantime shows when the senior coach returns to the panel', async ({
  panel,
  sql,
}) => {
  const waiting = panel.getByRole('button', { name: 'לאישורך' })
  await expect(waiting).toContainText('2')
  await sql`insert into pending_changes (deputy_email, senior_email, client_email, kind, payload)
    select deputy_email, senior_email, client_email, kind, payload from pending_changes limit 1`
  // The event that a browser fires on return is sent by hand, since the page isn't really hidden
  // here. The number must rise from 2 to 3 without a reload.
  await panel.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect(waiting).toContainText('3')
})

test('a deputy’s new menu brings its own targets once it is approved, and warns of what the trainee doesn’t eat', async ({
  panel,
  sql,
}) => {
  // There is no `where`, because the insert below takes its trainee from whichever proposal the
  // database returns first. The stored menu of that trainee has to avoid rice.
  await sql`update nutrition_plans set avoid = '{אורז}'`
  await expect(panel.getByRole('button', { name: 'לאישורך' })).toBeVisible()
  // The sums of these two items are the expected targets: 1900 + 0 calories and 110 + 0 protein.
  // The second item has a quantity of zero, yet the warning must still find it.
  const items = [
    { food: 'אורז', quantity: '1 קילו', calories: 1900, protein: 110, carbs: 200, fat: 70 },
    { food: 'חמאת בוטנים', quantity: '0 גרם', calories: 0, protein: 0, carbs: 0, fat: 0 },
  ]
  await sql`insert into pending_changes (deputy_email, senior_email, client_email, kind, summary, payload, is_new, plan_seen, avoid)
    select deputy_email, senior_email, client_email, 'nutrition_plan', 'תפריט חדש', ${sql.json([{ meal: 'ערב', items }])}, true, updated_at, '{בוטנים}'
    from pending_changes left join nutrition_plans using (client_email) limit 1`
  await panel.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await panel.getByRole('button', { name: 'לאישורך' }).click()
  const proposal = panel.getByRole('dialog').getByRole('listitem').filter({ hasText: 'תפריט חדש' })
  await proposal.getByRole('button', { name: '✓ אשר והחל' }).click()
  const question = panel.getByRole('dialog').last()
  // Rice is found through the stored list and peanut butter through the proposed one, where the
  // avoided word is just a part of the food's name.
  await expect(question).toContainText('יש בו מה שהמתאמן לא אוכל: אורז, חמאת בוטנים')
  // Approval puts the proposed list in place of the stored one. Rice is missing from the proposed
  // list, so the question has to say that it becomes allowed.
  await expect(question).toContainText('יהיה שוב מותר למתאמן: אורז')
  await question.getByRole('button', { name: 'אשר והחל' }).click()
  await notice(panel, 'השינוי אושר והוחל ✓')
  const [row] = await sql`select target_calories::int as calories, target_protein::int as protein from clients
    where email = (select client_email from pending_changes where summary = 'תפריט חדש')`
  expect(row).toEqual({ calories: 1900, protein: 110 })
})

test('an allergy that a deputy has written down isn’t lost when the first of two proposals is rejected', async ({
  panel,
  panelOf,
  pageOf,
  sql,
}) => {
  await sql`insert into coach_tokens (coach_email, balance) values (${deputy}, 500)
    on conflict (coach_email) do update set balance = 500`
  const hers = await panelOf('deputy')
  await openTrainee(hers, 'אורי כהן')
  const menu = hers.locator('#menu')
  for (const line of ['#menu', '#menu-ai'])
    await openLine(hers.locator(`${line} > header button[aria-expanded]`))
  await menu.getByLabel('בקשה').fill('אלרגיה לאגוזים')
  await press(menu, '✨ בנה תפריט')
  await expect(menu.getByRole('status')).toContainText('מחוץ לתפריט: אגוזים')
  // A select without columns still returns one empty row for each match, so its length is the
  // number of proposals.
  const proposed = () => sql`select from pending_changes where client_email = ${uri}`
  // Saving twice gives two proposals. The poll waits until the first one is stored before the
  // second click, which keeps the two apart.
  for (const count of [1, 2]) {
    await menu.getByRole('button', { name: 'שמור תפריט' }).first().click()
    await expect.poll(proposed).toHaveLength(count)
  }
  // The card shows the stored menu again, but the AI must know of the allergy.
  await hers.reload()
  await openLine(menu.locator(':scope > header button[aria-expanded]'))
  await expect(menu.locator('.menu-avoided')).toContainText('אגוזים')

  await panel.reload()
  await panel.getByRole('button', { name: 'לאישורך' }).click()
  const proposals = panel.getByRole('dialog').getByRole('listitem').filter({ hasText: 'אורי כהן' })
  // A rejection could drop the allergy that this proposal carries, so the panel has to ask before
  // it goes through.
  await press(proposals.last(), '✕ דחה')
  await expect(panel.getByRole('dialog').last()).toContainText('בהצעה כתוב שהמתאמן לא אוכל: אגוזים')
  await press(panel.getByRole('dialog').last(), 'דחה הכול')
  // The next press addresses `proposals` without picking one, which works only while a single
  // entry is left.
  await expect(proposals).toHaveCount(1)
  await press(proposals, '✓ אשר והחל')
  await notice(panel, 'השינוי אושר והוחל ✓')
  const [stored] = await sql`select avoid from nutrition_plans where client_email = ${uri}`
  expect(stored).toEqual({ avoid: ['אגוזים (אלרגיה)'] })
  // Before, the trainee had almonds there.
  const app = await pageOf('trainee')
  await app.goto('/dashboard/')
  await app.getByRole('button', { name: 'תפריט' }).click()
  await app.getByRole('button', { name: /תפריט מוצע/ }).click()
  await app.locator('.meals .door').filter({ hasText: 'לפני השינה' }).click()
  // Waiting for this text first makes sure that the meal is rendered. The negative check after it
  // would pass at once on a dialog that is still empty.
  await expect(app.getByRole('dialog')).toContainText('אופציה 2')
  await expect(app.getByRole('dialog')).not.toContainText(/שקד|אגוז|בוטנים|קשיו/)
})

test('a settlement whose answer got lost is recorded once, and both sides see the same balance', async ({
  panel,
  panelOf,
  sql,
}) => {
  await openTool(panel, 'התחשבנות')
  const window = panel.getByRole('dialog')
  const settled = window.getByRole('button', { name: '✓ קיבלתי מהסגן' })
  const recorded = () => sql`select from split_settlements where direction = 'to_senior'`
  await window.getByRole('button', { name: 'חלקי' }).click()
  // The amount is typed with a thousands separator and must come back as 1,000 in the question.
  // Cancelling there must record nothing.
  await panel.getByRole('textbox', { name: 'סכום חלקי' }).fill('1,000')
  await panel.getByRole('button', { name: 'אישור', exact: true }).click()
  await expect(panel.getByRole('dialog').last()).toContainText(`קיבלת 1,000 ₪ מאת ${deputy}?`)
  await panel.getByRole('button', { name: 'ביטול' }).click()
  expect(await recorded()).toHaveLength(0)

  // The server carries out the request, but the panel gets no answer and reports a lost
  // connection. The balance must show as settled all the same, with exactly one row recorded.
  await loseAnswer(panel, 'rest/v1/transaction')
  await settled.click()
  await panel.getByRole('button', { name: 'כן, רשום' }).click()
  await notice(panel, 'אין חיבור לשרת')
  await expect(window.getByText('מאוזן')).toBeVisible()
  expect(await recorded()).toHaveLength(1)

  const hers = await panelOf('deputy')
  await openTool(hers, 'הרווחים שלי')
  await expect(hers.getByRole('dialog').getByText('מאוזן')).toBeVisible()
})

test('a deputy gets a trainee with a share of the payments, and loses both when removed', async ({
  panel,
  sql,
}) => {
  const split = async () => {
    const [row] = await sql`
      select deputy_pct::float as pct, active from coaching_splits
      where client_email = 'itamar@example.test' and deputy_email = ${deputy}`
    return row && { ...row }
  }
  await openTrainee(panel, 'איתמר לב־ארי')
  await openTool(panel, 'סגנים')
  await panel.getByRole('button', { name: `בחר אילו מתאמנים ${deputy} מלווה` }).click()
  const line = panel.getByRole('listitem').filter({ hasText: 'איתמר לב־ארי' })
  await expect(line.getByRole('textbox')).toBeDisabled()
  // Ticking the box makes the panel load the shares again. Holding that answer back until the
  // share is typed creates the moment in which a late answer could overwrite the input.
  const reconnect = await hang(panel, 'coaching_splits/select')
  await line.getByRole('checkbox').click()
  await notice(panel, 'המתאמן הונגש לסגן ✓')
  await line.getByRole('textbox').fill('12,504') // stored with two decimals
  reconnect()
  await settled(panel) // rendering the reloaded shares must not replace the typed one
  // Leaving the field saves it. The comma is a decimal sign: 12,504 means 12.504, is kept as 12.50
  // and shown as 12.5%.
  await line.getByRole('textbox').press('Tab')
  await notice(panel, 'נקבע 12.5% לסגן')
  await expect(panel.locator('#split')).toContainText('12.5%')
  expect(await split()).toEqual({ pct: 12.5, active: true })

  await panel.reload()
  await openTrainee(panel, 'איתמר לב־ארי')
  await unfold(panel, 'פרופיל ומנוי')
  await unfold(panel, 'סגן מטפל')
  const choice = panel.getByLabel('סגן מטפל')
  await expect(choice).toHaveValue(deputy)
  // The dialog has to name this time as tomorrow at 18:00. The meeting is stored while the panel
  // is already open, so the panel can't know of it from its start.
  const meeting = { client_email: 'itamar@example.test', coach_email: deputy, starts_at: at(1, '18:00') }
  await sql`insert into coach_meetings ${sql(meeting)}`
  await choice.selectOption('— אין —')
  await notice(panel, 'ההצמדה הוסרה')
  await expect(panel.getByRole('dialog')).toContainText('מחר · 18:00. הסגן כבר לא מלווה את המתאמן')
  await panel.getByRole('button', { name: 'בטל את הפגישה' }).click()
  await notice(panel, 'הפגישה בוטלה')
  expect(await sql`select status from coach_meetings`).toEqual([{ status: 'cancelled' }])
  // The row is kept and switched off, with a share of 0, rather than deleted.
  expect(await split()).toEqual({ pct: 0, active: false })
})

test('before a deputy is removed, the senior coach reads which meetings and shares end, and can keep the shares', async ({
  panel,
  pageOf,
  sql,
}) => {
  const meeting = { coach_email: deputy, starts_at: at(1, '18:00'), topic: 'ניתוח התקדמות' }
  const others = 'galit.trainee@example.test' // a trainee whom the deputy coaches for somebody else
  // Both trainees get a meeting with the same deputy at the same time. Removing the deputy here
  // may end just the first one, since the second trainee belongs to another coach.
  await sql`insert into coach_meetings ${sql([uri, others].map((client_email) => ({ ...meeting, client_email })))}`
  await sql`insert into coaching_splits ${sql({ client_email: uri, senior_email: 'roni@example.test', deputy_email: deputy, deputy_pct: 30 })}
    on conflict (client_email, deputy_email) do update set deputy_pct = 30, active = true`
  await openTrainee(panel, 'אורי כהן')
  await unfold(panel, 'פגישות')
  await expect(panel.locator('#meetings')).toContainText(`נקבעה על ידי`)

  await openTool(panel, 'סגנים')
  await panel.getByRole('button', { name: `פעולות: ${deputy}` }).click()
  await panel.getByRole('menuitem', { name: 'הסר' }).click()
  const question = panel.getByRole('dialog').last()
  // The two escapes are Unicode's first strong isolate and its end mark. They keep the direction
  // of a name from reordering the text next to it.
  await expect(question).toContainText('📅 \u2068אורי כהן\u2069 · מחר · 18:00')
  await expect(question).toContainText('🤝 \u2068אורי כהן\u2069 · 30%')
  await press(question, 'הסר והשאר לו את החלק')
  await notice(panel, 'הוסר')

  // Ordered by address, the other coach's trainee comes first. That meeting stays scheduled, and
  // the one of the senior coach's own trainee is cancelled.
  const meetings = await sql`select client_email, status from coach_meetings order by client_email`
  expect(meetings.map(({ status }) => status)).toEqual(['scheduled', 'cancelled'])
  const [split] =
    await sql`select deputy_pct::int as pct, active from coaching_splits where client_email = ${uri}`
  expect(split).toEqual({ pct: 30, active: true })
  const app = await pageOf('trainee')
  await app.goto('/dashboard/')
  await app.locator('#chat-button').click()
  await expect(app.getByRole('log', { name: 'המאמן שלי' })).toContainText('❌ הפגישה עם')
})

test('a person who has an account is asked to become a deputy, and the coach can’t set their password', async ({
  panel,
}) => {
  await openTool(panel, 'סגנים')
  const window = panel.getByRole('dialog')
  await window.getByRole('button', { name: 'סגן חדש' }).click()
  const add = async (email: string) => {
    await window.getByLabel('מייל הסגן').fill(email)
    await window.getByRole('button', { name: '+ הוסף סגן' }).click()
  }
  // Tells whether a deputy's menu offers to set a password. `count` doesn't wait, so the pause
  // item is awaited first as a sign that the menu is open. Escape closes it again before the next
  // addition.
  const mayGive = async (email: string) => {
    await window.getByRole('button', { name: `פעולות: ${email}` }).click()
    await expect(panel.getByRole('menuitem', { name: 'השהה' })).toBeVisible()
    const found = await panel.getByRole('menuitem', { name: 'קבע סיסמה' }).count()
    await panel.keyboard.press('Escape')
    return found > 0
  }
  await add('galit@example.test')
  await notice(panel, 'הוא צריך לאשר בפאנל המאמן שלו')
  expect(await mayGive('galit@example.test')).toBe(false)
  await add('nobody-yet@example.test')
  await notice(panel, 'הסגן נוסף ✓ — מסור את כתובת הכניסה')
  expect(await mayGive('nobody-yet@example.test')).toBe(true)
})

test('a deputy who becomes a senior coach adds trainees, and gets deputies', async ({ panelOf, sql }) => {
  // The role is changed before the panel is opened, so the panel starts with the rights of a
  // senior coach.
  await sql`update coaches set role = 'senior' where email = ${deputy}`
  const panel = await panelOf('deputy')
  await list(panel).getByRole('button', { name: '+ הוסף' }).click()
  const form = panel.getByRole('dialog', { name: 'הוסף מתאמן חדש' })
  await form.getByLabel('שם מלא').fill('תמר זיו')
  await form.getByLabel('אימייל').fill('tamar@example.test')
  await form.getByRole('button', { name: 'הוסף מתאמן' }).click()
  await expect(trainee(panel, 'תמר זיו')).toBeVisible()
  await openTool(panel, 'סגנים')
  await expect(panel.getByRole('dialog').getByLabel('מייל הסגן')).toBeVisible()
})
