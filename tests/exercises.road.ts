/** The exercise library on a trainee's card: demo videos, the coach's own uploads, and the trainee's notes. */
import type { Locator, Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { expect, hang, notice, openPlan, openTrainee, retry, test } from './road.ts'

/**
 * Drives the coach's panel through choosing, clearing and uploading exercise videos and through
 * answering trainees' notes, and checks the result on the page and in the database. `rowOf` opens
 * an exercise, `sheet` is the dialog opened from it, and `stored` reads the exercise back from the
 * plan. Changes to a plan are read after a save, so `savePlan` or its steps come before `stored`.
 * To make the library late or missing, a test holds or replaces the response for its file before
 * it reloads the page.
 */
const VIDEO = 'example/videos/curl.mp4'

/** Opens an exercise of the open trainee's plan, with its fields. */
async function rowOf(page: Page, exercise: string): Promise<Locator> {
  // `exact` keeps out exercises whose longer names contain this one, and `first` picks one if
  // several days have it. The locator searches by name again at each use, so it no longer fits
  // once the exercise has been renamed.
  const row = (await openPlan(page)).getByRole('article', { name: exercise, exact: true }).first()
  await row.locator('.line').click()
  return row
}

const sheet = (page: Page) => page.locator('dialog.sheet[open]')
/**
 * `videoWidth` is 0 until the browser has read the video's metadata, so a width of 448 shows that
 * the file arrived and could be read, and not just that there is a player.
 */
const plays = (page: Page) => expect(sheet(page).locator('video')).toHaveJSProperty('videoWidth', 448)

/** Returns an exercise as stored in the plan, which is what the trainee's app shows. */
async function stored(sql: Sql, trainee: string, exercise: string) {
  // The path goes through the exercises of the active days, and the first with exactly this name
  // is taken. If none has it, `row` is undefined and the test fails where it reads a field.
  const [row] = await sql`
    select found ->> 'video_url' as video, (found ->> 'demo_ex_id')::int as id, found ->> 'cues' as cues
    from training_plans, jsonb_path_query(plan, '$.active[*].exercises[*]') found
    where client_email = ${trainee} and found ->> 'name' = ${exercise}`
  return row as unknown as { video: string; id: number | null; cues: string }
}

async function savePlan(page: Page) {
  await page.getByRole('button', { name: 'שמור תוכנית' }).click()
  // The notice is awaited because callers read the database right after this.
  await notice(page, 'תוכנית נשמרה ✓')
}

test('a demo video is chosen for an exercise, reaches the trainee, and can be removed again', async ({
  panel,
  sql,
}) => {
  const press = 'לחיצת כתפיים בעמידה עם מוט'
  await openTrainee(panel, 'נועם פרץ')
  const row = await rowOf(panel, press)
  // Kept for two comparisons: the chosen video must bring other cues, and clearing it must bring
  // these back.
  const { cues } = await stored(sql, 'noam@example.test', press)

  await row.getByRole('button', { name: '🎬 הדגמה' }).click()
  // Part of a name with spaces around it has to be enough to find the exercise.
  await sheet(panel).getByLabel('חיפוש תרגיל').fill(' טראסט ')
  await expect(sheet(panel).getByRole('button', { name: press })).toHaveCount(0) // the list has followed the search
  await sheet(panel).getByRole('button', { name: 'היפ טראסט עם מוט' }).click()
  await expect(row.getByRole('button', { name: '🎬 הדגמה ✓' })).toBeVisible()
  await savePlan(panel)
  const chosen = await stored(sql, 'noam@example.test', press)
  expect(chosen.video).toContain('thrust.mp4')
  expect(chosen.cues).not.toBe(cues)

  await row.getByRole('button', { name: 'לחץ לתצוגה מקדימה — היפ טראסט עם מוט (נבחר ע״י המאמן)' }).click()
  await plays(panel)
  await sheet(panel).getByRole('button', { name: '🔄 החלף הדגמה' }).click()
  await expect(sheet(panel).getByRole('button', { name: '✓ נבחר' })).toContainText('היפ טראסט עם מוט')
  await sheet(panel).getByRole('button', { name: '✕ נקה' }).click()
  await expect(sheet(panel).getByRole('button', { name: '✓ נבחר' })).toHaveCount(0)
  await panel.keyboard.press('Escape')
  await savePlan(panel)
  // After clearing, the video is an empty string, and the cues are those from before the choice.
  expect(await stored(sql, 'noam@example.test', press)).toMatchObject({ video: '', cues })
})

test('an exercise renamed before the library has loaded gets the video of its new name, and never a wrong one', async ({
  panel,
  sql,
}) => {
  const [squat, thrust] = ['סקוואט עם מוט על הגב', 'היפ טראסט עם מוט']
  // Reloads first, so that the library is requested anew under whatever route the caller has set.
  const rename = async (from: string, to: string) => {
    await panel.reload()
    await openTrainee(panel, 'נועם פרץ')
    const name = (await rowOf(panel, from)).getByLabel('שם תרגיל')
    // The text is selected and typed over with the keyboard, which needs no further search for a
    // row whose name is changing.
    await name.selectText()
    await panel.keyboard.type(to)
  }
  const mend = await hang(panel, 'strength_exercises.json')
  await rename(squat, thrust)
  // Saving is pressed while the library is still held back, and the notice is awaited after
  // `mend`. `savePlan` does both at once and would leave no room for `mend` in between.
  await panel.getByRole('button', { name: 'שמור תוכנית' }).click()
  mend()
  await notice(panel, 'תוכנית נשמרה ✓')
  expect((await stored(sql, 'noam@example.test', thrust)).video).toContain('thrust.mp4')

  const file = '**/data/strength_exercises.json'
  // This time the file fails instead of hanging. It can be had again before the save, which must
  // still find the video of the new name.
  await panel.route(file, (route) => route.fulfill({ status: 503 }))
  await rename(thrust, squat)
  await panel.unroute(file)
  await savePlan(panel)
  expect((await stored(sql, 'noam@example.test', squat)).video).toContain('squat')

  // The coach's own video of this name is missing: the platform's must not take its place.
  const own = '**/rest/v1/coach_exercises/select'
  await panel.route(own, (route) => route.abort())
  await panel.reload()
  await openTrainee(panel, 'נועם פרץ')
  await (await rowOf(panel, squat)).getByRole('button', { name: '🎬 הדגמה' }).click()
  await sheet(panel).getByRole('button', { name: '✕ נקה' }).click()
  await panel.keyboard.press('Escape')
  await savePlan(panel)
  expect(await stored(sql, 'noam@example.test', squat)).toMatchObject({ video: '', id: 0 })
})

test('a video that the coach uploads is stored under the exercise’s name and shows in every plan', async ({
  panel,
  sql,
}) => {
  const pulldown = 'משיכת פולי עליון באחיזה רחבה - פרונציה'
  await openTrainee(panel, 'נועם פרץ')
  const row = await rowOf(panel, pulldown)
  const upload = async (file: string | { name: string; mimeType: string; buffer: Buffer }) => {
    // The wait begins before the click, as the event could otherwise pass unnoticed.
    const chooser = panel.waitForEvent('filechooser')
    await row.getByRole('button', { name: 'העלה סרטון לתרגיל' }).click()
    await (await chooser).setFiles(file)
  }

  // 12 MB is well above the 5 MB named in the message. The file must be refused without leaving a
  // row in the coach's library.
  const tooLarge = { name: 'long.mp4', mimeType: 'video/mp4', buffer: Buffer.alloc(12 * 1024 * 1024) }
  await upload(tooLarge)
  await notice(panel, 'שגיאה בהעלאה: הקובץ גדול מדי — עד 5MB')
  expect(await sql`select from coach_exercises where name = ${pulldown}`).toHaveLength(0)

  await upload(VIDEO)
  await notice(panel, `הסרטון נשמר תחת "${pulldown}" במאגר שלך ✓`)
  await expect(row.getByRole('button', { name: 'העלה סרטון לתרגיל' })).toHaveCount(0)
  await row.getByRole('button', { name: `לחץ לתצוגה מקדימה — ${pulldown}` }).click()
  await plays(panel)
  await expect(sheet(panel)).toContainText('📋 דגשי ביצוע')
  await panel.keyboard.press('Escape')
  await savePlan(panel)
  const [own] = await sql`select id, video_url, muscle_group from coach_exercises where name = ${pulldown}`
  // The plan refers to a coach's own exercise by its row id plus 3,000,000: row 7 would be
  // 3,000,007. `Number` is there because the driver can return a large integer as text, and adding
  // to text would join the digits.
  expect(await stored(sql, 'noam@example.test', pulldown)).toMatchObject({
    video: own!.video_url,
    id: 3_000_000 + Number(own!.id),
  })

  // The cursor is still in the name.
  const opened = panel.locator('.exercise.opened')
  // Found by its class and not by `rowOf`, because its name changes in the next steps.
  await opened.getByLabel('שם תרגיל').fill('')
  await panel.keyboard.type('כפיפות אצבעות')
  const chooser = panel.waitForEvent('filechooser')
  await opened.getByRole('button', { name: 'העלה סרטון לתרגיל' }).click()
  await (await chooser).setFiles(VIDEO)
  // The upload must go by the name just typed, although the field was not left before the button
  // was pressed.
  await notice(panel, 'הסרטון נשמר תחת "כפיפות אצבעות" במאגר שלך ✓')
})

test('a coach answers a trainee’s note and can change the answer, while a deputy can only read', async ({
  panel,
  panelOf,
  sql,
}) => {
  const lunge = 'ספליט סקוואט בולגרי'
  // The database compares the time of the answer with its own clock, so the browser's clock plays
  // no part.
  const reply = async () => {
    const [note] = await sql`
      select coach_reply, coach_reply_at > now() - interval '1 minute' as is_new from exercise_notes
      where client_email = 'dana@example.test' and exercise_key = ${lunge}`
    return note as unknown as { coach_reply: string; is_new: boolean }
  }
  await openTrainee(panel, 'דנה לוי')
  const row = await rowOf(panel, lunge)
  await row.getByRole('button', { name: 'הערות אישיות של המתאמן: יש הערות' }).click()
  await expect(sheet(panel)).toContainText('רגל שמאל הרבה יותר חלשה')
  // Sending an empty answer brings a request to type one.
  await sheet(panel).getByRole('button', { name: '💬 הגב' }).click()
  await notice(panel, 'הקלד תגובה')
  // The outer spaces must go, while the tags must come back as plain text. If the page took them
  // for markup, `toContainText` would not find them.
  await sheet(panel).getByLabel('תגובה למתאמן').fill(' להתחיל תמיד בשמאל <b>:)</b> ')
  await sheet(panel).getByRole('button', { name: '💬 הגב' }).click()
  await notice(panel, 'התגובה נשלחה למתאמן ✓')
  await expect(sheet(panel)).toContainText('התגובה שלך: להתחיל תמיד בשמאל <b>:)</b>')
  expect(await reply()).toEqual({ coach_reply: 'להתחיל תמיד בשמאל <b>:)</b>', is_new: true })

  const change = async (text: string) => {
    await sheet(panel).getByRole('button', { name: 'ערוך' }).click()
    const question = panel.locator('dialog.ask[open]')
    await question.getByRole('textbox').fill(text)
    await question.getByRole('button', { name: 'שלח' }).click()
  }
  await change('להתחיל בשמאל')
  await expect(sheet(panel)).toContainText('התגובה שלך: להתחיל בשמאל')

  // The trainee has deleted the note in the meantime, so the answer must fail and say so.
  await sql`delete from exercise_notes where client_email = 'dana@example.test' and exercise_key = ${lunge}`
  await change('עוד משהו')
  await notice(panel, 'שגיאה:')
  await sheet(panel).getByRole('button', { name: 'ערוך' }).click()
  // The text that could not be saved is offered again, so the coach need not retype it.
  await expect(panel.locator('dialog.ask[open]').getByRole('textbox')).toHaveValue('עוד משהו')

  const deputy = await panelOf('deputy')
  await openTrainee(deputy, 'אורי כהן')
  await (await rowOf(deputy, 'סקוואט עם מוט על הגב')).getByRole('button', { name: 'הערות אישיות' }).click()
  await expect(sheet(deputy)).toContainText('לרדת עוד שני ס״מ')
  // Checked after the note has appeared: on a sheet still loading, a count of zero would prove
  // nothing.
  await expect(sheet(deputy).getByRole('textbox')).toHaveCount(0)
})

test.describe('with a service worker', () => {
  // Holds for this group alone, whose test registers `/sw.js`.
  test.use({ serviceWorkers: 'allow' })

  test('without the exercise file the panel reloads once, then works without it and offers a retry', async ({
    panel,
  }) => {
    await openTrainee(panel, 'נועם פרץ')
    await openPlan(panel)
    // Counts the documents loaded from here on: the test's own reload makes 1, and the panel's
    // reload by itself makes 2.
    let starts = 0
    panel.on('domcontentloaded', () => starts++)
    const file = '**/data/strength_exercises.json'
    await panel.route(file, (route) => route.fulfill({ status: 503 }))
    // Coaches who come from the sign-in page have a service worker.
    await panel.evaluate(async () => {
      await navigator.serviceWorker.register('/sw.js')
      // `ready` resolves once a worker is active, so the reload below does not come before that.
      await navigator.serviceWorker.ready
    })
    await panel.reload()
    await expect.poll(() => starts).toBe(2)
    const row = await rowOf(panel, 'חתירת פנדליי')
    await row.getByRole('button', { name: '🎬 הדגמה' }).click()
    await expect(sheet(panel)).toContainText('מאגר התרגילים לא נטען')
    await retry(sheet(panel), () => panel.unroute(file))
    await expect(sheet(panel).getByRole('button', { name: 'סקוואט עם מוט על הגב' })).toBeVisible()
    // Still 2: the retry must fetch the file within the open page, and the panel must not go on
    // reloading.
    expect(starts).toBe(2)
  })
})
