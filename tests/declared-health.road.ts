/** What trainees declare about their health reaches everybody who advises them. */
import type { Page } from '@playwright/test'
import { standIns } from '../backend/outside/stand-ins.ts'
import { drawSignature, expect, notice, openLine, openPlan, openTrainee, test, unfold } from './road.ts'

const hila = 'hila@example.test'

/** Answers one question in the open form, and signs. */
async function sign(page: Page, answers: Record<string, string>): Promise<void> {
  const sheet = page.getByRole('dialog', { name: 'הצהרת בריאות' })
  // Playwright matches a string name as a substring, so a question can be given by its beginning:
  // 'האם עברת ניתוח' finds the one that goes on with 'בשנה האחרונה'. Questions that are not listed
  // keep the answer they have in the form.
  for (const [question, answer] of Object.entries(answers))
    await sheet.getByRole('radiogroup', { name: question }).getByRole('radio', { name: answer }).click()
  await drawSignature(page, sheet.locator('canvas'))
  await sheet.getByRole('button', { name: '✍️ אשר וחתום' }).click()
  await notice(page, 'הצהרת הבריאות נחתמה ✓')
  await expect(sheet).toHaveCount(0)
}

test('every request to the AI for a trainee holds what she has declared last, and her coach is told', async ({
  pageOf,
  panel,
  sql,
  town,
}) => {
  const { ai } = standIns(town.backend.settings)
  /** Returns the declared questions in each request since the last call, without those sent for nobody. */
  const told = () => {
    // `JSON.stringify` turns a line break in the prompt into a backslash and an "n", which is why
    // the pattern looks for these two characters. A line "| האם את בהריון? | כן" gives 'האם את
    // בהריון', without the question mark. A request with no such line gives an empty list, which
    // fails the comparisons below.
    const sent = ai.sent.map(({ body }) => JSON.stringify(body).match(/(?<=\\n\| )האם [^?]+/g) ?? [])
    ai.reset()
    return sent
  }
  // Without a signed document the app offers the button that the next steps press.
  await sql`delete from signed_documents where client_email = ${hila}`
  const page = await pageOf('peak-week')
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'לחתימה' }).click()
  await sign(page, { 'האם את בהריון?': 'כן' })
  // Drops whatever was recorded up to the signature, so that the first `told()` counts the chat
  // alone.
  ai.reset()

  const askChat = async () => {
    await page.goto('/dashboard/')
    await page.getByRole('button', { name: 'תפריט' }).click()
    await page.getByRole('button', { name: /הערכים שלי/ }).click()
    await page.getByRole('button', { name: /תמליץ לי על ארוחה/ }).click()
    const chat = page.getByRole('dialog', { name: /עוזר תזונה/ })
    await chat.getByPlaceholder('שאל את עוזר התזונה...').fill('בשרית')
    await page.keyboard.press('Enter')
    await expect(chat.getByRole('listitem')).toHaveCount(3)
    // The number of items is not enough: the text shown while the assistant thinks must be gone
    // too before the requests are read.
    await expect(chat).not.toContainText('⏳ חושב')
  }
  await askChat()
  expect(told()).toEqual([['האם את בהריון']])

  await openTrainee(panel, 'הילה נחום')
  await expect(panel.getByText('"כן" בהצהרת הבריאות')).toBeVisible()
  // Asks for a training plan, a menu and a report, and waits for each result, so that their
  // requests have been recorded when `told()` is called.
  const build = async () => {
    await openPlan(panel)
    await unfold(panel, 'בנה תוכנית עם AI')
    await panel.locator('#plan-ai').getByLabel('בקשה').fill('3 ימים, חדר כושר מלא')
    await panel.getByRole('button', { name: 'צור תוכנית' }).click()
    await expect(panel.locator('#plan-ai').getByRole('status')).toContainText('נבנו')
    for (const line of ['#menu', '#menu-ai'])
      await openLine(panel.locator(`${line} > header button[aria-expanded]`))
    await panel.locator('#menu-ai').getByLabel('בקשה').fill('מסה')
    await panel.locator('#menu-ai').getByRole('button', { name: 'בנה תפריט' }).click()
    await expect(panel.locator('#menu-ai').getByRole('status')).toContainText('ארוחות')
    await panel.getByRole('button', { name: '📊 דוח AI' }).click()
    await expect(panel.getByRole('dialog')).toContainText('מה התחזק')
    // The steps after `build` look for a dialog without naming it, so this one must not stay open.
    await panel.getByRole('dialog').getByRole('button', { name: 'סגור' }).click()
  }
  await build()
  const first = told()
  // The plan, the menu and the report make at least three. Without this bound the loop below would
  // pass on an empty list.
  expect(first.length).toBeGreaterThanOrEqual(3)
  for (const declared of first) expect(declared).toEqual(['האם את בהריון'])
  const entry = panel.getByRole('button', { name: 'מותר שוב: דג נא (היריון)' })
  await entry.click()
  await expect(panel.getByRole('dialog')).toContainText('עד שתיחתם הצהרה חדשה')
  await panel.getByRole('dialog').getByRole('button', { name: 'מותר שוב' }).click()
  await expect(entry).toBeHidden()

  // The form begins with the last answers.
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'הפרטים שלי' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'עדכן' }).click()
  const pregnancy = page.getByRole('radiogroup', { name: 'האם את בהריון?' })
  await expect(pregnancy.getByRole('radio', { name: 'כן' })).toBeChecked()
  await sign(page, { 'האם את בהריון?': 'לא', 'האם עברת ניתוח': 'כן' })
  ai.reset()
  await askChat()
  await build() // on the card that was open all the time
  const second = told()
  expect(second.length).toBeGreaterThanOrEqual(4)
  // The comparison is exact: the new answer must replace the old one, not join it. The panel was
  // loaded before the second signature, so answers kept in the page would show up here as 'האם את
  // בהריון'.
  for (const declared of second) expect(declared).toEqual(['האם עברת ניתוח בשנה האחרונה'])
  const notices = await sql`select data->'yes' as yes from coach_notifications
    where client_email = ${hila} and data->>'kind' = 'health_declaration' order by id`
  // One notice for each signature, in order, with a single "yes" in each: pregnancy in the first,
  // surgery in the second.
  expect(notices.map(({ yes }) => yes.length)).toEqual([1, 1])

  // After a freeze, the trainee signs again.
  await sql`update clients set unfrozen_at = now() where email = ${hila}`
  await page.goto('/dashboard/')
  await expect(page.getByRole('button', { name: 'לחתימה' })).toBeVisible()
  await panel.reload()
  await expect(panel.getByText('לא נחתמה מחדש')).toBeVisible()
})

test('advice on injuries is asked for again when the exercises change', async ({ pageOf, sql, town }) => {
  const { ai } = standIns(town.backend.settings)
  const page = await pageOf('peak-week')
  await page.goto('/dashboard/')
  await page.getByRole('tab', { name: 'אימון' }).click()
  const advice = page.locator('#injury-ai-section')
  // Scrolling and waiting are repeated as one block. If the section is not there within a second,
  // or its text within three, the next round scrolls again.
  await expect(async () => {
    await advice.scrollIntoViewIfNeeded({ timeout: 1000 })
    await expect(advice).toContainText('סקוואט עם מוט על הגב', { timeout: 3000 })
  }).toPass()
  const asked = () => ai.sent.filter(({ body }) => String(body.system).includes('פיזיותרפיסט')).length
  // Repeated scrolling must not have led to a second request.
  expect(asked()).toBe(1)
  await sql`update training_plans set plan = jsonb_build_array(jsonb_build_object('day', 'א',
    'exercises', jsonb_build_array(jsonb_build_object('name', 'לחיצת כתפיים חדשה')))) where client_email = ${hila}`
  // The app loads the plan again when the trainee returns to it.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect.poll(asked).toBe(2)
  expect(JSON.stringify(ai.sent.at(-1)!.body)).toContain('לחיצת כתפיים חדשה')
})

test('a trainee removes a photo that was sent by mistake, with its file', async ({ pageOf, sql }) => {
  const uri = 'uri@example.test'
  // One row of `body_photos` can hold several paths, so the lengths of the arrays are added up
  // instead of counting rows. The slash after the address keeps out folders whose names merely
  // begin with it.
  const stored = async () => {
    const [row] =
      await sql`select (select count(*)::int from storage.files where starts_with(path, ${`${uri}/`})) as files,
      (select sum(cardinality(photo_paths))::int from body_photos where client_email = ${uri}) as photos`
    return { ...row } as { files: number; photos: number }
  }
  const before = await stored()
  const page = await pageOf('trainee')
  await page.goto('/dashboard/')
  await page.getByRole('tab', { name: 'אימון' }).click()
  await unfold(page, 'תמונות התקדמות')
  await page.getByRole('button', { name: '🗑 מחק תמונה' }).click()
  const photos = page.locator('#pp-gallery').getByRole('button', { name: /מחק את התמונה/ })
  // The same photo is first kept and then deleted. The counts below fall by exactly one, which
  // also shows that the first dialog removed nothing.
  await photos.nth(1).click()
  await page.getByRole('dialog').getByRole('button', { name: 'השאר' }).click()
  await photos.nth(1).click()
  await page.getByRole('dialog').getByRole('button', { name: 'מחק' }).click()
  await notice(page, 'התמונה נמחקה ✓')
  await expect(photos).toHaveCount(before.photos - 1)
  expect(await stored()).toEqual({ files: before.files - 1, photos: before.photos - 1 })
})
