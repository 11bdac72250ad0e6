/** The weekly check-in, from the reminder to the coach's card, although phones close pages and answers get lost. */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { standIns } from '../backend/outside/stand-ins.ts'
import { addDays, currentDay } from '../domain/calendar.ts'
import { mondayOf } from '../domain/week.ts'
import { drawSignature, expect, hang, loseAnswer, notice, openTrainee, test, unfold } from './road.ts'

const hila = 'hila@example.test'
const section = (page: Page) => page.locator('#checkin-section')
const send = (page: Page) => section(page).getByRole('button', { name: 'שלח למאמן באפליקציה' })
const openForm = async (page: Page) => {
  await page.goto('/dashboard/?go=checkin')
  // The send button shows that the form is ready. A week that is already sent has no such button,
  // so callers must start without a check-in.
  await expect(send(page)).toBeVisible({ timeout: 30_000 })
}

/** Returns this week's check-ins, and the chat messages about them. */
const stored = async (sql: Sql) => {
  // A week is identified by its Monday. The cast to float makes the weight a number, which the
  // driver would otherwise return as a string.
  const rows = await sql`select energy_level, notes, weight::float, photo_count from checkins
    where client_email = ${hila} and week_date = ${mondayOf()}`
  // The one-hour limit leaves out older check-in messages to the coach.
  const told = await sql`select content from messages where client_email = ${hila}
    and content like ${'📋%'} and created_at > now() - interval '1 hour'`
  return { rows: [...rows], told: told.map(({ content }) => content as string) }
}

/**
 * Gives undefined when there is no progress entry for today.
 */
const weighed = async (sql: Sql) =>
  (
    await sql`select weight::float from progress_entries where client_email = ${hila} and date = ${currentDay()}`
  )[0]?.weight

test('a half-filled check-in survives closing the page, and once sent it shows on the coach’s open card', async ({
  pageOf,
  panel,
  sql,
}) => {
  const first = await pageOf('peak-week')
  await first.goto('/dashboard/')
  await first.getByRole('button', { name: 'הגיע הזמן לעדכון השבועי' }).click()
  await section(first).getByLabel('⚖️ משקל (ק״ג)').fill('54,8')
  const energy = section(first).getByLabel('⚡ אנרגיה')
  await energy.hover()
  await first.mouse.down()
  const { x, y, height } = (await energy.boundingBox())!
  // The pointer is held at the slider's left edge, which is one end of the scale: 1 or 10,
  // depending on the direction it runs. The number must change before the button is released.
  await first.mouse.move(x + 1, y + height / 2)
  await expect(section(first).locator('.rating b').first()).toHaveText(/^(1|10)$/, { timeout: 500 }) // still held
  await first.mouse.up()
  await energy.fill('9')
  await section(first).getByLabel('💬 הערות').fill('שבוע אחרון לפני הבמה')

  // Opened in the same browser context, so it shares the storage of the first page, which then
  // closes without sending anything.
  const page = await first.context().newPage()
  await first.close()
  await openForm(page)
  // The `go` parameter has done its work once the form is open and is gone from the address.
  expect(new URL(page.url()).search).toBe('')
  await expect(section(page).getByLabel('⚖️ משקל (ק״ג)')).toHaveValue('54.8')
  await expect(section(page).getByLabel('⚡ אנרגיה')).toHaveValue('9')
  await expect(section(page).getByLabel('💬 הערות')).toHaveValue('שבוע אחרון לפני הבמה')
  // The coach's card is opened before the check-in is sent, so the last expectations hold only if
  // it updates by itself.
  await openTrainee(panel, 'הילה נחום')
  await unfold(panel, "צ'ק-אינים שבועיים")
  await send(page).click()
  await notice(page, '✓ העדכון נשלח למאמן!')
  await expect(section(page)).toContainText('9/10')
  // The row and the chat message need not be there yet when the notice appears, so both are read
  // until they match. Without photos, the count is null, not 0.
  await expect
    .poll(() => stored(sql))
    .toEqual({
      rows: [{ energy_level: 9, notes: 'שבוע אחרון לפני הבמה', weight: 54.8, photo_count: null }],
      told: [expect.stringMatching(/⚡ אנרגיה: 9\/10 .*\n⚖️ משקל: 54.8 ק״ג\n\nשבוע אחרון לפני הבמה$/)],
    })
  expect(await weighed(sql)).toBe(54.8)

  const newest = panel.locator('#checkins li').first()
  await expect(newest).toContainText('שבוע אחרון לפני הבמה')
  await expect(newest).toContainText('9/10')
})

test('a check-in that was begun last week keeps its words, without last week’s weight', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('peak-week')
  const monday = mondayOf()
  // Tuesday noon of the current week, well after the Sunday on which the draft was written.
  await page.clock.setFixedTime(new Date(`${addDays(monday, 1)}T12:00`))
  const begun = { week: addDays(monday, -7), day: addDays(monday, -1), weight: 54.8, notes: 'הברך כואבת' }
  // Runs before the page's own scripts, so the draft is in storage when the form first looks for
  // it.
  await page.addInitScript(
    ([key, draft]) => localStorage.setItem(key!, draft!),
    [`zv_checkin_${hila}`, JSON.stringify(begun)],
  )
  await openForm(page)
  await expect(section(page).getByLabel('⚖️ משקל (ק״ג)')).toHaveValue('')
  await expect(section(page).getByLabel('💬 הערות')).toHaveValue('הברך כואבת')
  await send(page).click()
  await notice(page, '✓ העדכון נשלח למאמן!')
  // The words still hold and go into this week's row. The weight was measured on another day, so
  // it is neither shown nor stored.
  expect((await stored(sql)).rows).toMatchObject([{ notes: 'הברך כואבת', weight: null }])
})

/** Counts this week's check-ins and the messages about them to the coach. */
const count = async (sql: Sql) => {
  const { rows, told } = await stored(sql)
  return [rows.length, told.length]
}

test('a check-in begun on Sunday counts for that week until the night is over, and this week gets its own', async ({
  pageOf,
  sql,
}) => {
  const monday = mondayOf()
  const lastWeek = addDays(monday, -7)
  // Both weeks must be empty, because the test expects exactly one new row in each.
  await sql`delete from checkins where client_email = ${hila} and week_date >= ${lastWeek}`
  const page = await pageOf('peak-week')
  // At one o'clock on Monday the date belongs to the new week, but a draft from Sunday still
  // counts for the old one.
  await page.clock.setFixedTime(new Date(`${monday}T01:00`))
  const begun = { week: lastWeek, day: addDays(monday, -1), notes: 'נכתב לפני חצות' }
  // This script runs at every load. The `begun` mark makes it place the draft just once; otherwise
  // a later load would bring back a draft that was already sent.
  await page.addInitScript(
    ([key, draft]) =>
      localStorage.getItem('begun') ?? Object.assign(localStorage, { begun: '1', [key!]: draft }),
    [`zv_checkin_${hila}`, JSON.stringify(begun)],
  )
  await openForm(page)
  await send(page).click()
  await notice(page, '✓ העדכון נשלח למאמן!')
  // The sent draft is gone and an empty form follows, now for the new week. Sending it gives the
  // second row, whose notes are null.
  await expect(section(page).getByLabel('💬 הערות')).toHaveValue('')
  await send(page).click()
  await expect(section(page)).toContainText("צ'ק-אין שבועי נשלח!")
  const rows = await sql`select week_date::text, notes from checkins
    where client_email = ${hila} and week_date >= ${lastWeek} order by week_date`
  expect([...rows]).toEqual([
    { week_date: lastWeek, notes: 'נכתב לפני חצות' },
    { week_date: monday, notes: null },
  ])
})

test('what was typed before another device sent the check-in can still go to the coach', async ({
  pageOf,
  sql,
}) => {
  const phone = await pageOf('peak-week')
  await openForm(phone)
  // Typed while no check-in exists yet. The other device then sends one for the same week, so this
  // text comes too late for it.
  await section(phone).getByLabel('💬 הערות').fill('הברך כואבת מאז יום שלישי')
  const desk = await pageOf('peak-week')
  await openForm(desk)
  await send(desk).click()
  await notice(desk, '✓ העדכון נשלח למאמן!')
  await expect(section(desk).getByRole('button', { name: "צ'ק-אין שבועי נשלח!" })).toBeInViewport()

  await send(phone).click()
  await notice(phone, 'העדכון של השבוע כבר נשלח')
  // Loading the page again shows that the refused words were kept, not merely left on the screen.
  await phone.goto('/dashboard/?go=checkin')
  await expect(section(phone)).toContainText('הברך כואבת מאז יום שלישי')
  await section(phone).getByRole('button', { name: "שלח בצ'אט" }).click()
  await notice(phone, "נשלח בצ'אט ✓")
  // Once the words have gone out as a chat message, they must not be offered again.
  await expect(section(phone)).not.toContainText('הברך כואבת')
  expect((await stored(sql)).told.join()).toContain('הברך כואבת מאז יום שלישי')
})

test('two devices sending at once, with both buttons, make one check-in and one message', async ({
  pageOf,
  sql,
}) => {
  const devices = [await pageOf('peak-week'), await pageOf('peak-week')]
  for (const page of devices) await openForm(page)
  // Runs inside the page. Replacing `window.open` keeps a button from opening a window, and
  // clicking both buttons in one loop leaves no time for an answer between them.
  const pressBoth = () => {
    window.open = () => null
    for (const button of document.querySelectorAll<HTMLElement>('#checkin-section form > .button'))
      button.click()
  }
  // Both pages are pressed at the same time, so up to four attempts compete for one row and one
  // message.
  await Promise.all(devices.map((page) => page.evaluate(pressBoth)))
  for (const page of devices) await expect(section(page)).toContainText("צ'ק-אין שבועי נשלח!")
  await expect.poll(() => count(sql)).toEqual([1, 1])
})

test('a check-in whose answer got lost is stored once, and the coach is told once, with its photo', async ({
  pageOf,
  sql,
  town,
}) => {
  const page = await pageOf('peak-week')
  const pressAgain = async () => {
    await send(page).click()
    await notice(page, '✓ העדכון נשלח למאמן!')
  }
  // A correction made after the lost answer comes too late: the check-in is already stored, so the
  // page says so and keeps the new words until they are deleted.
  const correct = async () => {
    await section(page).getByLabel('💬 הערות').fill('עם תיקון')
    await send(page).click()
    await notice(page, 'העדכון של השבוע כבר נשלח')
    await expect(section(page)).toContainText('עם תיקון')
    await section(page).getByRole('button', { name: 'מחק' }).click()
  }
  // Doesn't use `openForm`, which waits for a send button: the check-in was stored although its
  // answer got lost, so the page must show it as sent.
  const openAgain = () => page.goto('/dashboard/?go=checkin')
  const fillIn = async () => {
    // Each round starts without a check-in or a recent message, so the count of one each can't
    // come from the round before.
    await sql`delete from checkins where client_email = ${hila} and week_date = ${mondayOf()}`
    await sql`delete from messages where client_email = ${hila} and created_at > now() - interval '1 hour'`
    await openForm(page)
    await section(page).getByLabel('⚖️ משקל (ק״ג)').fill('55')
    const chooser = page.waitForEvent('filechooser')
    await section(page).getByRole('button', { name: 'בחר תמונות' }).click()
    await (await chooser).setFiles('example/pictures/woman-2-side.webp')
  }
  // Three ways to go on after a lost answer: press again, change the notes and press, or just open
  // the page again. Each must end with one row and one message.
  for (const goOn of [pressAgain, correct, openAgain]) {
    await fillIn()
    const mend = await loseAnswer(page, 'rest/v1/transaction')
    await send(page).click()
    await notice(page, 'שגיאה בשליחה — ')
    // After the error the form still holds what was typed, which is what makes a second attempt
    // possible.
    await expect(section(page).getByLabel('⚖️ משקל (ק״ג)')).toHaveValue('55')
    mend()
    await goOn()
    await expect(section(page)).toContainText("צ'ק-אין שבועי נשלח!")
    await expect.poll(() => count(sql)).toEqual([1, 1])
    expect((await stored(sql)).told[0]).toMatch(/📸 תמונה אחת — בתמונות ההתקדמות$/)
  }
  expect(await weighed(sql)).toBe(55)

  // With the limit this low the photo finds no room, but the check-in itself must still go
  // through.
  town.settings.storagePerAccount = 1
  await fillIn()
  // 553 is refused, while 55,3 with a decimal comma is taken. The mistake is reported before
  // anything is sent, so the form can be corrected.
  await section(page).getByLabel('⚖️ משקל (ק״ג)').fill('553')
  await send(page).click()
  await notice(page, 'משקל לא תקין')
  await section(page).getByLabel('⚖️ משקל (ק״ג)').fill('55,3')
  await send(page).click()
  await notice(page, 'תמונה אחת לא הועלתה: נגמר המקום לקבצים')
})

test('a large photo is shrunk before the upload, and one that hangs delays neither the other nor the message', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('peak-week')
  // Puts the page's timers under the test's control, so that a long wait can be skipped below.
  await page.clock.install()
  await openForm(page)
  const photo = await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 4000, height: 3000 })
    const pen = canvas.getContext('2d')!
    // Multiplying by large numbers and taking the remainder scatters the rectangles: number 1
    // lands at 3919, 2729. The varied picture keeps the JPEG from compressing to almost nothing.
    for (let i = 0; i < 1000; i++) {
      pen.fillStyle = `hsl(${i % 40} 50% ${i % 90}%)`
      pen.fillRect((i * 7919) % 4000, (i * 104_729) % 3000, 160, 120)
    }
    return canvas.toDataURL('image/jpeg', 0.95).split(',')[1]!
  })
  const buffer = Buffer.from(photo, 'base64')
  // Photos are numbered from 0, so this holds the second one, side.webp, while the first goes on.
  await hang(page, '_ci1.webp')
  const chooser = page.waitForEvent('filechooser')
  await section(page).getByRole('button', { name: 'בחר תמונות' }).click()
  const small = await readFile('example/pictures/woman-2-side.webp')
  await (await chooser).setFiles([
    { name: 'front.jpg', mimeType: 'image/jpeg', buffer },
    { name: 'side.webp', mimeType: 'image/webp', buffer: small },
  ])
  await expect(section(page)).toContainText('2 נבחרו ✓')
  await send(page).click()
  // In LIKE, an underscore matches any one character, so the photo is found whatever its number.
  const arrived = () => sql`select size::int from storage.files where path like ${'%_ci_.jpg'}`
  await expect.poll(async () => (await arrived()).length, { timeout: 30_000 }).toBe(1)
  expect((await arrived())[0]!.size).toBeLessThan(1_000_000)
  // Moves the page's clock on by 41 seconds, so the wait for the held photo ends without the test
  // really waiting.
  await page.clock.fastForward(41_000)
  await notice(page, '✓ העדכון נשלח למאמן!')
  // The message counts the photos that arrived, so it names one although two were chosen.
  await expect.poll(async () => (await stored(sql)).told[0]).toContain('📸 תמונה אחת — בתמונות ההתקדמות')
})

test('the coach’s button reminds once a day, even if the timetable runs too, and puts the check-in on the home screen', async ({
  panel,
  pageOf,
  sql,
  town,
}) => {
  const { push } = standIns(town.settings)
  // Forgets the notifications recorded so far, since the test counts them below.
  push.reset()
  await openTrainee(panel, 'הילה נחום')
  await unfold(panel, 'פרופיל ומנוי')
  await unfold(panel, 'יום עדכון שבועי')
  const button = panel.getByRole('button', { name: '📲 שלח עכשיו' })
  await button.click()
  await notice(panel, '📲 התראה נשלחה למתאמן')
  await button.click()
  await notice(panel, 'כבר נשלחה לו תזכורת היום')
  // Calls the reminder function directly with the server key, in place of the timetable.
  await fetch(`${town.url}/functions/v1/checkin-reminder`, {
    method: 'POST',
    headers: { authorization: `Bearer ${town.settings.serverKey}` },
  })
  // Two presses and one timetable run give a single notification to this phone. Those to other
  // phones are filtered out.
  expect(push.sent.filter(({ body }) => JSON.stringify(body).includes('phone-of-hila'))).toHaveLength(1)

  // The address is written out because a page named `hila` is declared further down in this test,
  // and using that name before its declaration would throw. With no weekday set, the invitation on
  // the home screen has to come from the coach's button.
  await sql`update clients set checkin_day = null where email = 'hila@example.test'`
  await sql`delete from checkins where client_email = 'hila@example.test'`
  const hila = await pageOf('peak-week')
  await hila.goto('/dashboard/')
  await hila.getByRole('button', { name: 'הגיע הזמן לעדכון השבועי' }).click()
  await hila.getByRole('button', { name: 'שלח למאמן באפליקציה' }).click()
  await notice(hila, '✓ העדכון נשלח למאמן!')
  await hila.reload()
  // Waits until the reloaded page shows its content. On a page that is still empty, the next check
  // would pass at once.
  await expect(hila.getByText('תוכנית האימונים שלי')).toBeVisible()
  await expect(hila.getByText('הגיע הזמן לעדכון השבועי')).toHaveCount(0)
})

test('a health declaration is signed by hand, and the AI checks injuries against the exercises in the trainee’s plan', async ({
  pageOf,
  sql,
}) => {
  // An earlier declaration would leave nothing to sign.
  await sql`delete from signed_documents where client_email = ${hila}`
  const page = await pageOf('peak-week')
  await page.goto('/dashboard/')
  await page.getByRole('tab', { name: 'אימון' }).click()
  // The section asks the AI once it is near. While the tab loads, a placeholder takes its position.
  await expect(async () => {
    // Scrolling and checking are repeated together, because the element that was scrolled to may
    // be replaced while the tab loads. The short limits make a failed round end soon enough for
    // another.
    await page.locator('#injury-ai-section').scrollIntoViewIfNeeded({ timeout: 1000 })
    await expect(page.locator('#injury-ai-section')).toContainText('סקוואט עם מוט על הגב', { timeout: 3000 })
  }).toPass()

  await page.getByRole('button', { name: '✍️ לחתימה' }).click()
  const sheet = page.getByRole('dialog', { name: 'הצהרת בריאות' })
  await sheet
    .getByRole('radiogroup', { name: 'האם עברת ניתוח בשנה האחרונה?' })
    .getByRole('radio', { name: 'כן' })
    .click()
  // What was declared stays when the window closes.
  await page.goBack()
  await page.getByRole('button', { name: '✍️ לחתימה' }).click()
  const canvas = sheet.locator('canvas')
  await canvas.click() // a single press isn't a signature
  await sheet.getByRole('button', { name: '✍️ אשר וחתום' }).click()
  await notice(page, 'נא לחתום במסגרת הלבנה')
  await drawSignature(page, canvas)
  // The signature may be stored although the page reports an error. Pressing again on the same
  // sheet must succeed without storing a second document.
  const mend = await loseAnswer(page, 'rest/v1/transaction')
  await sheet.getByRole('button', { name: '✍️ אשר וחתום' }).click()
  await notice(page, 'שגיאה בשמירה')
  mend()
  await sheet.getByRole('button', { name: '✍️ אשר וחתום' }).click()
  await notice(page, 'הצהרת הבריאות נחתמה ✓')
  await expect(page.locator('#health-decl-banner')).toHaveCount(0)
  // `again` collects the rows after the first, so an empty array proves that there is only one
  // document.
  const [signed, ...again] =
    await sql`select full_name, id_number, answers from signed_documents where client_email = ${hila}`
  expect(again).toEqual([])
  expect(signed).toMatchObject({ full_name: 'הילה נחום', id_number: null })
  // The single yes is the answer given before the window was closed, so it was kept and no other
  // answer turned into a yes.
  expect(Object.values(signed!.answers).filter((answer) => answer === 'כן')).toHaveLength(1)
})
