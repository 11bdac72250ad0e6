/** What trainees of the same coach share with each other, and how they are protected from each other. */
import type { Page } from '@playwright/test'
import { expect, loseAnswer, notice, test } from './road.ts'

/**
 * Finds posts by a text they contain, so a text given here must occur in one post alone where a
 * test counts or clicks. It takes the page as a parameter because the trainee's feed and the
 * coach's panel both show posts as articles.
 */
const post = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text })
/** A single pixel. */
const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
/**
 * The form shows the file under this name, and the test looks for it there after a failed upload.
 */
const photo = { name: 'זריחה.png', mimeType: 'image/png', buffer: Buffer.from(PNG, 'base64') }

/**
 * The menu item is looked up on the whole page and not inside the post, so the menu of one post
 * has to be open when the second click comes.
 */
async function choose(page: Page, text: string, action: string): Promise<void> {
  await post(page, text).getByRole('button', { name: 'עוד על הפוסט' }).click()
  await page.getByRole('menuitem', { name: action }).click()
}

/**
 * Waits for the first post, so that the steps after it act on a feed that has loaded.
 */
async function open(page: Page): Promise<void> {
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'קהילה' }).first().click()
  await expect(page.getByRole('article').first()).toBeVisible()
}

test('a post is stored once, with or without its photo, a like keeps what is typed, and the coach can delete a post', async ({
  pageOf,
  panel,
  sql,
}) => {
  const page = await pageOf('trainee')
  await open(page)
  await page.getByRole('button', { name: 'שתף עדכון' }).click()
  // No field is clicked first: the keys arrive because opening the form puts the cursor into it.
  // The like below is pressed while this text is still unsent, and the text must survive until the
  // post is published.
  await page.keyboard.type('עליתי את ההר')
  const like = post(page, 'אתגר סוף השנה').getByRole('button', { name: 'לייקים' })
  await like.click()
  await expect(like).toHaveText('❤️ 5 לייקים')
  // From here on, taking back a like fails. The count has to return to 5 after the notice, as the
  // like is still stored.
  await page.route('**/feed_likes/delete', (route) => route.abort())
  await like.click()
  await notice(page, 'הלייק לא נשמר')
  await expect(like).toHaveText('❤️ 5 לייקים')

  // The wait starts before the click, because the event could otherwise pass before anyone
  // listens. The same order is used for the second photo.
  const choice = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'תמונה' }).click()
  await (await choice).setFiles(photo)
  // The first attempt ends in an error on the page. The second press sends the same post again,
  // and the count of 1 below shows that this adds no second one.
  const mend = await loseAnswer(page, 'rest/v1/transaction')
  await page.getByRole('button', { name: 'פרסם' }).click()
  await notice(page, 'שגיאה בפרסום')
  mend()
  await page.getByRole('button', { name: 'פרסם' }).click()
  await notice(page, 'פורסם לקהילה 🌐')
  await expect(post(page, 'עליתי את ההר')).toHaveCount(1)
  const [row] = await sql`select author_name, image_url from feed_posts where content = 'עליתי את ההר'`
  expect(row).toEqual({
    author_name: 'אורי כהן',
    image_url: expect.stringContaining('/feed/uri%40example.test/'),
  })
  // Asks for the stored address itself, as a row with an address doesn't prove that the file can
  // be fetched.
  expect((await page.request.get(row!.image_url)).status()).toBe(200)

  // Uploads fail from here to the end of the test. The first press reports that and keeps the
  // photo in the form; the next press publishes the text without it.
  await page.route('**/storage/v1/files/**', (route) => route.abort())
  await page.getByRole('button', { name: 'שתף עדכון' }).click()
  const second = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'תמונה' }).click()
  await (await second).setFiles(photo)
  await page.getByRole('button', { name: 'פרסם' }).click()
  await notice(page, 'התמונה לא הועלתה')
  await expect(page.getByRole('button', { name: 'זריחה.png' })).toBeVisible()
  await page.getByRole('textbox', { name: 'שתף עדכון' }).fill('בלי תמונה')
  await page.getByRole('button', { name: 'פרסם' }).click()
  await notice(page, 'הפוסט פורסם בלי התמונה')

  await panel.getByRole('button', { name: 'קהילת המתאמנים שלי' }).click()
  await post(panel, 'עליתי את ההר').getByRole('button', { name: 'מחק' }).click()
  await panel.getByRole('dialog').getByRole('button', { name: 'מחק', exact: true }).last().click()
  await expect(post(panel, 'עליתי את ההר')).toBeHidden()
  await expect(post(panel, 'בלי תמונה')).toBeVisible()
  // The select names no columns, so each match is an empty row and the length still counts the
  // posts.
  expect(await sql`select from feed_posts where content = 'עליתי את ההר'`).toHaveLength(0)
})

test('a report names the true author, and a blocked person disappears only for the one who blocked them', async ({
  pageOf,
  panel,
  sql,
}) => {
  const page = await pageOf('trainee')
  await open(page)
  await choose(page, '120 בלחיצת חזה', 'דווח')
  await page.getByRole('button', { name: 'הטרדה או בריונות' }).click()
  await page.getByRole('button', { name: 'חסום' }).click()
  await notice(page, 'נועם פרץ נחסם 🚫')
  await expect(post(page, '120 בלחיצת חזה')).toBeHidden()
  // Read from the table, because the trainee's page shows a name and the report must hold the
  // author's address and coach.
  const report = await sql`
    select post_author, coach_email, reason, status from feed_reports where reporter_email = 'uri@example.test'`
  expect(report).toEqual([
    {
      post_author: 'noam@example.test',
      coach_email: 'roni@example.test',
      reason: 'הטרדה או בריונות',
      status: 'open',
    },
  ])
  // The coach's panel is the second view of the same post: the block hides it from the trainee who
  // set it, and not here.
  await panel.getByRole('button', { name: 'קהילת המתאמנים שלי' }).click()
  await expect(post(panel, '120 בלחיצת חזה')).toBeVisible()

  // The block is lifted in the list of blocked people, and the post has to be back before its menu
  // can be opened again below.
  await page.goto('/dashboard/')
  await page.getByRole('button', { name: 'משתמשים חסומים' }).click()
  await page
    .getByRole('listitem')
    .filter({ hasText: 'נועם פרץ' })
    .getByRole('button', { name: 'בטל חסימה' })
    .click()
  await expect(page.getByText('לא חסמת אף אחד.')).toBeVisible()
  await page.getByRole('button', { name: 'סגור' }).click()
  await page.getByRole('button', { name: 'קהילה' }).first().click()
  await choose(page, '120 בלחיצת חזה', 'דווח')
  await page.getByRole('button', { name: 'אחר' }).click()
  // Lifting the block doesn't withdraw the report, so a second one, even with another reason, is
  // refused.
  await notice(page, 'כבר דיווחת על הפוסט הזה')
})
