/** The platform's owner maintains the libraries that everybody uses. */
import type { Page } from '@playwright/test'
import { appears, expect, loseAnswer, notice, test } from './road.ts'

/**
 * Returns only when the table has a first section, so that callers search and press in a library
 * that has loaded.
 */
async function openLibrary(page: Page, name: string): Promise<void> {
  await page.goto('/admin/')
  await page.getByRole('navigation', { name: 'ניהול', exact: true }).getByRole('button', { name }).click()
  await expect(page.locator('.line-table section').first()).toBeVisible()
}

test('correcting one value of a food changes nothing else, and a food whose answer got lost is added once', async ({
  pageOf,
  sql,
}) => {
  await sql`insert into food_items (name, category, calories, protein) values ('כמון טחון', 'תבלינים', 300, 10)`
  const page = await pageOf('owner')
  await openLibrary(page, 'מזון')
  // The words stand in the reverse order of the food's name, so the search has to match them one
  // by one and not as a phrase.
  await page.getByRole('searchbox', { name: 'חיפוש מאכל' }).fill('טחון כמון')
  await page.getByRole('button', { name: 'ערוך: כמון טחון' }).click()
  // Changes the row behind the open form, which was filled with protein 10 and no fat. If saving
  // sent the whole form, 18 and 22 would be overwritten; only the calories, typed as 375, may
  // change.
  await sql`update food_items set protein = 18, fat = 22 where name = 'כמון טחון'`
  await page.getByRole('textbox', { name: 'קלוריות' }).fill('375')
  await page.getByRole('button', { name: 'שמור', exact: true }).click()
  await notice(page, 'מאכל עודכן ✓')
  await expect(page.locator('.line-table section')).toContainText(['375'])
  const [row] = await sql`select category, calories::int, protein::int, fat::int from food_items
    where name = 'כמון טחון'`
  expect(row).toEqual({ category: 'תבלינים', calories: 375, protein: 18, fat: 22 })

  await page.getByRole('button', { name: '+ הוסף מאכל' }).click()
  await page.getByRole('textbox', { name: 'שם המאכל' }).fill('סומק')
  // The page can't know whether its first press was stored, so the person presses again. The query
  // below must still find a single row. Its category was never chosen here, so it is the default.
  const mend = await loseAnswer(page, 'rest/v1/transaction')
  await page.getByRole('button', { name: 'שמור', exact: true }).click()
  await expect(page.getByRole('alert')).toBeVisible()
  mend()
  await page.getByRole('button', { name: 'שמור', exact: true }).click()
  await notice(page, 'מאכל נוסף ✓')
  expect(await sql`select category from food_items where name = 'סומק'`).toEqual([{ category: 'כללי' }])
})

test('exercises can be added with the AI or with a video, and emptying the library keeps the videos', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('owner')
  await openLibrary(page, 'תרגילים')
  await page.getByRole('button', { name: 'הוסף תרגילים עם AI' }).click()
  // One face pull and two calf exercises make the 3 that the message reports after the retry.
  await page.getByRole('textbox', { name: 'בקשה' }).fill('משיכת פנים בכבל, 2 תרגילי עגל')
  const mend = await loseAnswer(page, 'rest/v1/transaction')
  await page.getByRole('button', { name: '✨ הוסף למאגר' }).click()
  await expect(page.getByText('אין חיבור לשרת')).toBeVisible()
  mend()
  // The browser was never offline, so it doesn't fire this event by itself. It makes the page try
  // again without another press, and the exercises must not be added twice.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect(page.getByText('✓ 3 תרגילים נוספו')).toBeVisible()
  expect(await sql`select equipment from exercises where name = 'משיכת פנים בכבל'`).toEqual([
    { equipment: 'כבל' },
  ])

  await page.getByRole('button', { name: /מאגר סרטונים/ }).click()
  await page.getByRole('textbox', { name: 'שם', exact: true }).fill('משיכת פנים')
  // Waiting starts before the click, or the chooser could open unnoticed. Awaiting it here would
  // block the test, as nothing has been pressed yet.
  const choice = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '📎 העלה סרטון' }).click()
  // The name is Hebrew, with spaces and no extension. The stored address must nevertheless end in
  // digits, word characters and .mp4, so it can't be taken from this name.
  await (await choice).setFiles({
    name: 'סרטון של האימון',
    mimeType: 'video/mp4',
    buffer: Buffer.from('film'),
  })
  await expect(page.getByText('✓ הסרטון הועלה')).toBeVisible()
  const added = appears(page.locator('body'), '✓ נוסף למאגר')
  await page.getByRole('button', { name: '💾 שמור למאגר' }).click()
  await added

  await page.getByRole('button', { name: 'רוקן את המאגר' }).click()
  await page.getByRole('button', { name: 'מחק הכל' }).click()
  await expect(page.getByText('אין תרגילים עדיין')).toBeVisible()
  // The count is a column of the video's own row. If emptying the library had removed the video
  // too, there would be no row at all, and the comparison would fail.
  const [left] = await sql`
    select (select count(*)::int from exercises) as exercises, video_url from custom_exercises where name = 'משיכת פנים'`
  expect(left).toEqual({ exercises: 0, video_url: expect.stringMatching(/\/exercise-videos\/\d+_\w+\.mp4$/) })
})
