/** A coach has the AI build training plans: from a request, from body photos, and together with a menu. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { standIns } from '../backend/outside/stand-ins.ts'
import type { Day, TrainingPlan } from '../domain/training/plan.ts'
import { creditsOf, expect, hang, notice, openPlan, openTrainee, test, unfold } from './road.ts'
import type { Town } from './town.ts'

const status = (page: Page) => page.locator('#plan-ai').getByRole('status')
const ai = (town: Town) => standIns(town.backend.settings).ai

const planOf = async (sql: Sql, email: string): Promise<Day[]> => {
  const [row] = await sql<
    { plan: TrainingPlan }[]
  >`select plan from training_plans where client_email = ${email}`
  return row!.plan.active as Day[]
}

async function openBuilder(page: Page): Promise<void> {
  await openPlan(page)
  await unfold(page, 'בנה תוכנית עם AI')
}

async function askFor(page: Page, request: string): Promise<void> {
  await openBuilder(page)
  await page.locator('#plan-ai').getByLabel('בקשה').fill(request)
  await page.getByRole('button', { name: 'צור תוכנית' }).click()
}

const photo = (slot: number) => `example/pictures/man-1-${['front', 'back'][slot]}.webp`

/** Sends two photos without measurements. */
async function buildFromPhotos(page: Page): Promise<void> {
  await openBuilder(page)
  await page.getByRole('button', { name: 'בנה תוכנית לפי תמונות גוף' }).click()
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('button', { name: 'סיימתי' }).click()
  await expect(sheet).toContainText('העלה לפחות תמונה אחת')
  for (const [index, slot] of ['קדמי', 'מכווץ'].entries()) {
    const chooser = page.waitForEvent('filechooser')
    await sheet.getByRole('button', { name: `תמונה: ${slot}` }).click()
    await (await chooser).setFiles(photo(index))
    await expect(sheet.getByRole('button', { name: `תמונה: ${slot}` }).locator('img')).toBeVisible()
  }
  await sheet.getByRole('button', { name: 'סיימתי' }).click()
  await sheet.getByRole('button', { name: 'אשר ושלח (500 טוקנים)' }).click()
  await expect(sheet).toContainText('מלא את כל ההיקפים בטווח 15-250 ס״מ')
  await sheet.getByRole('button', { name: 'דלג' }).click()
}

test('a request to change one exercise leaves the plan as it is and costs nothing, unless the coach wants a new one', async ({
  panel,
  sql,
}) => {
  const before = await creditsOf(sql)
  await openTrainee(panel, 'גיא חדד')
  await askFor(panel, 'תחליף רק את הדדליפט, השאר נשאר')
  await expect(status(panel)).toContainText('תרגיל בודד משנים בעורך התוכנית — הטוקנים הוחזרו')
  await expect(panel.getByText('יש שינויים שלא נשמרו')).toHaveCount(0)
  expect(await creditsOf(sql)).toEqual(before)
  await panel.getByRole('button', { name: 'בנה בכל זאת תוכנית חדשה' }).click()
  await expect(status(panel)).toContainText('4 ימי אימון נבנו')
  await expect(panel.getByText('יש שינויים שלא נשמרו')).toBeVisible()
})

test('a plan for five workouts a week has five days of known exercises and a superset, and is stored by a save', async ({
  panel,
  sql,
}) => {
  const before = await creditsOf(sql)
  await openTrainee(panel, 'נועם פרץ')
  await openBuilder(panel)
  await panel.getByLabel('אימונים בשבוע').selectOption('5')
  await askFor(panel, 'מסה, חדר כושר מלא')
  await expect(status(panel)).toHaveText(
    'זוהתה בקשה לתוכנית חדשה — מסה ✓ 5 ימי אימון נבנו — כל התרגילים זוהו ✓',
  )
  expect(await creditsOf(sql)).toBe(before - 100)
  expect(await planOf(sql, 'noam@example.test')).toHaveLength(4)

  await panel.getByRole('button', { name: 'שמור תוכנית' }).click()
  await notice(panel, 'תוכנית נשמרה ✓')
  const days = await planOf(sql, 'noam@example.test')
  expect(days).toHaveLength(5)
  expect(days.flatMap(({ exercises }) => exercises).every(({ demo_ex_id }) => demo_ex_id)).toBe(true)
  expect(days[0]!.exercises.map(({ linked_next }) => linked_next).indexOf(true)).toBe(1)
})

test('a plan and a menu whose ends are missing say so, in the question too whether to send them', async ({
  panel,
  town,
}) => {
  ai(town).always({ spoil: 'cut' })
  await openTrainee(panel, 'נועם פרץ')
  await askFor(panel, '5 אימונים, מסה')
  const missing = 'סוף התוכנית חסר, כי התשובה של ה-AI נקטעה'
  await expect(status(panel)).toContainText(missing)

  // The coach closes the window and writes to the trainee while the plan is built.
  const answer = await hang(panel, 'functions/v1/ai')
  await panel.getByRole('button', { name: 'המאמן השני' }).click()
  await panel.getByRole('button', { name: 'בנה תוכנית מלאה' }).click()
  await panel.getByRole('dialog').getByRole('button', { name: 'סגור' }).click()
  await unfold(panel, "צ'אט פרטי עם")
  const chat = panel.getByRole('textbox', { name: 'כתוב הודעה למתאמן' })
  await chat.fill('רגע, אני בונה לך תוכנית')
  answer()
  await expect(status(panel)).toContainText(missing)
  await panel.waitForTimeout(2000)
  await expect(panel.getByRole('dialog')).toHaveCount(0)
  await panel.keyboard.press('Enter')
  await panel.locator('#plan-ai select').last().focus() // nothing is typed there
  for (const text of ['אימון ⚠ · תפריט ⚠', missing, 'סוף התפריט חסר'])
    await expect(panel.getByRole('dialog')).toContainText(text)
  await expect(panel.getByRole('button', { name: 'לא עכשיו' })).toHaveClass(/main/)
  await panel.getByRole('button', { name: 'שמור ושלח' }).click()
  await notice(panel, '⚡ תוכנית מלאה נשמרה ונשלחה למתאמן')
})

test('a plan is refunded if its card was closed, and delivered if the card is open again', async ({
  panel,
  sql,
}) => {
  const before = await creditsOf(sql)
  const answer = await hang(panel, 'functions/v1/ai')
  await openTrainee(panel, 'דנה לוי')
  await askFor(panel, 'חיטוב')
  await expect(status(panel)).toContainText('Claude חושב... (100 טוקנים)')
  await openTrainee(panel, 'נועם פרץ')
  await askFor(panel, 'מסה')
  await openTrainee(panel, 'אורי כהן')
  await openTrainee(panel, 'נועם פרץ')
  answer()
  await notice(panel, 'דנה לוי: התוכנית נבנתה אחרי שיצאת מהכרטיס, ולא נשמרה — הטוקנים הוחזרו')
  await openBuilder(panel)
  await expect(status(panel)).toContainText('✓ 4 ימי אימון נבנו')
  await expect(panel.getByRole('button', { name: 'שמור תוכנית' })).toBeVisible()
  expect(await creditsOf(sql)).toBe(before - 100)
})

test('a coach who has left the card while a plan and a menu were built reads that only the menu was stored', async ({
  panel,
}) => {
  const answer = await hang(panel, 'functions/v1/ai')
  await openTrainee(panel, 'דנה לוי')
  await panel.getByRole('button', { name: 'המאמן השני' }).click()
  await panel.getByRole('button', { name: 'בנה תוכנית מלאה' }).click()
  await panel.keyboard.press('Escape')
  await openTrainee(panel, 'אורי כהן')
  answer()
  await notice(
    panel,
    'דנה לוי: התפריט נבנה ונשמר, אבל תוכנית האימונים לא נשמרה כי יצאת מהכרטיס. בנה אותה שוב.',
  )
})

test('a plan is built from two photos without measurements, and the photos are added to the album', async ({
  panel,
  town,
  sql,
}) => {
  const before = await creditsOf(sql)
  await openTrainee(panel, 'נועם פרץ')
  ai(town).next({ spoil: 'unknown', of: 'photo-plan' })
  await buildFromPhotos(panel)
  const sheet = panel.getByRole('dialog')
  await expect(sheet).toContainText('ה-AI השתמש בשמות תרגילים שלא במאגר: תרגיל דמיוני')
  expect(await creditsOf(sql)).toBe(before)

  await sheet.getByRole('button', { name: 'דלג' }).click()
  await notice(panel, '✅ תוכנית נבנתה לפי התמונות')
  await expect(sheet).toBeHidden()
  await expect(panel.locator('#training')).toContainText('Push (דחיפה)')
  await expect.poll(() => creditsOf(sql)).toBe(before - 500)
  const [set] = await sql`select photo_paths, measurements from body_photos order by id desc limit 1`
  expect(set!.photo_paths).toEqual([
    expect.stringMatching(/^noam@example\.test\/\d+_0\.webp$/),
    expect.stringMatching(/_1\.webp$/),
  ])
  expect(set!.measurements).toEqual({ waist: 0, leg: 0, shoulders: 0, arm: 0, iliac: 0 })
  await unfold(panel, 'אלבום התקדמות')
  await expect(panel.locator('#album li').first().locator('img')).toHaveCount(2)
})

test('nothing is sent to the AI or charged while its price or the exercises are unknown', async ({
  panel,
  town,
  sql,
}) => {
  const before = await creditsOf(sql)
  await panel.route('**/rest/v1/token_usage/**', (route) => route.abort())
  await openTrainee(panel, 'נועם פרץ')
  await openBuilder(panel)
  await panel.getByRole('button', { name: 'בנה תוכנית לפי תמונות גוף' }).click()
  const chooser = panel.waitForEvent('filechooser')
  await panel.getByRole('button', { name: 'תמונה: גב' }).click()
  await (await chooser).setFiles(photo(1))
  await panel.getByRole('button', { name: 'סיימתי' }).click()
  await panel.getByRole('button', { name: 'דלג' }).click()
  await expect(panel.getByRole('dialog')).toContainText('לא הצלחנו לבדוק את המחיר והיתרה. לא חויבת')

  await panel.route('**/rest/v1/coach_exercises/select', (route) => route.abort())
  await panel.reload()
  await openTrainee(panel, 'נועם פרץ')
  await askFor(panel, 'מסה')
  await expect(status(panel)).toContainText('המאגר לא נטען, ולא חויבת.')
  expect([ai(town).sent.length, await creditsOf(sql)]).toEqual([0, before])
})

test('if a plan or a menu built together fails, the failed one is named and refunded', async ({
  panel,
  town,
  sql,
}) => {
  const before = await creditsOf(sql)
  const old = await planOf(sql, 'noam@example.test')
  await sql`update clients set goal = null where email = 'noam@example.test'`
  const build = async () => {
    await panel.getByRole('button', { name: 'המאמן השני' }).click()
    await panel.getByLabel('ימי אימון בשבוע').last().selectOption('6')
    await panel.getByRole('button', { name: 'בנה תוכנית מלאה' }).click()
    // Nothing is built for a goal that nobody has chosen.
    await expect(panel.getByRole('dialog')).toContainText('לאיזו מטרה לבנות?')
    await panel.getByRole('dialog').getByLabel('מטרה').selectOption('מסה')
    await panel.getByRole('button', { name: 'בנה תוכנית מלאה' }).click()
  }
  await panel.reload() // the panel may have loaded the goal before
  await openTrainee(panel, 'נועם פרץ')
  ai(town).next({ spoil: 'refused', of: 'plan' })
  await build()
  await expect(panel.getByRole('dialog')).toContainText('(אימון ✗ · תפריט ✓)')
  expect(await creditsOf(sql)).toBe(before - 150)
  expect(await planOf(sql, 'noam@example.test')).toEqual(old)
  await panel.getByRole('dialog').getByRole('button', { name: 'סגור' }).click()

  ai(town).always({ spoil: 'refused', of: 'menu' })
  await build()
  const question = panel.getByRole('dialog').last()
  await expect(question).toContainText('אימון ✓ · תפריט ✗')
  await question.getByRole('button', { name: 'שמור ושלח' }).click()
  await notice(panel, '⚡ תוכנית האימונים נשמרה ונשלחה למתאמן')
  expect(await creditsOf(sql)).toBe(before - 250)
  expect(await planOf(sql, 'noam@example.test')).toHaveLength(6)
})

test('a plan and menu that a deputy has built go to the senior coach for approval', async ({
  panelOf,
  sql,
}) => {
  await sql`insert into coach_tokens (coach_email, balance) values ('yael@example.test', 250)
    on conflict (coach_email) do update set balance = 250`
  await sql`delete from pending_changes where deputy_email = 'yael@example.test'`
  const old = await planOf(sql, 'uri@example.test')
  const panel = await panelOf('deputy')
  await openTrainee(panel, 'אורי כהן')
  await panel.getByRole('button', { name: 'המאמן השני' }).click()
  await panel.getByRole('button', { name: 'בנה תוכנית מלאה' }).click()
  await panel.getByRole('button', { name: 'שמור ושלח' }).click()
  await notice(panel, '⚡ תוכנית מלאה נשלחה לאישור המאמן הבכיר')
  expect(await planOf(sql, 'uri@example.test')).toEqual(old)
  expect(
    await sql`select kind from pending_changes where deputy_email = 'yael@example.test' and status = 'pending'
      order by kind`,
  ).toEqual([{ kind: 'nutrition_plan' }, { kind: 'training_plan' }])
})
