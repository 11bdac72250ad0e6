/** A chat message reaches the person it was written to, with its file or recording. */
import { mkdtemp, open, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { expect, hang, notice, openTrainee, test } from './road.ts'

/** Opens a trainee's chat, and returns its messages. */
async function chatWith(panel: Page, name: string) {
  await openTrainee(panel, name)
  await panel.getByRole('navigation', { name: 'ניווט בכרטיס' }).getByRole('button', { name: "צ'אט" }).click()
  // A locator searches again at each use, and this one includes the trainee's name. A test can
  // therefore keep it while other chats are open and use it on return.
  return panel.getByRole('log', { name: `צ'אט פרטי עם ${name}` })
}
const field = (panel: Page) => panel.locator('#chat').getByRole('textbox')
const sendButton = (panel: Page) => panel.locator('#chat').getByRole('button', { name: 'שלח', exact: true })
async function attach(panel: Page, file: Parameters<Page['setInputFiles']>[1]) {
  // The wait starts before the click and isn't awaited yet: awaiting it here would block the click
  // that opens the chooser, and starting later could miss the event.
  const choice = panel.waitForEvent('filechooser')
  await panel.getByRole('button', { name: 'צרף קובץ' }).click()
  await (await choice).setFiles(file)
}
// The tests count messages exactly, so what earlier tests or the example data left would break
// them.
test.beforeEach(({ sql }) => sql`delete from messages`)

const pdf = { name: 'בדיקה.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') }

test('an attached file and a slow message stay with their trainee, and are sent once', async ({
  panel,
  sql,
}) => {
  await chatWith(panel, 'דנה לוי')
  await attach(panel, pdf)
  await expect(panel.getByText('📎 בדיקה.pdf — הוסף הודעה ושלח')).toBeVisible()
  await field(panel).fill('לדנה')

  const withBen = await chatWith(panel, 'בן רביבו')
  // The file and the text that wait for Dana must not show up in Ben's chat.
  await expect(panel.getByText('הוסף הודעה ושלח')).toBeHidden()
  await expect(field(panel)).toHaveValue('')
  await field(panel).fill('לבן')
  await field(panel).press('Enter')
  // An array stands for the complete list: one message, which begins with the text and so has no
  // file line before it.
  await expect(withBen.getByRole('article')).toHaveText([/^\s*לבן/])

  const withDana = await chatWith(panel, 'דנה לוי')
  // While the upload is held, the first Enter is still being handled. The second Enter and the
  // button must not send the message again.
  const mend = await hang(panel, 'storage/v1/files')
  await field(panel).press('Enter')
  await field(panel).press('Enter')
  await sendButton(panel).click()
  // Ben's chat is on screen when the upload finishes, so the message must follow the chat it was
  // written in, not the open one.
  await chatWith(panel, 'בן רביבו')
  mend()
  await expect(withBen.getByRole('article')).toHaveCount(1)
  await chatWith(panel, 'דנה לוי')
  await expect(withDana.getByRole('article').filter({ hasText: 'לדנה' })).toHaveCount(1)
  await expect(field(panel)).toHaveValue('')

  const link = withDana.getByRole('link', { name: 'בדיקה.pdf' })
  expect((await panel.request.get((await link.getAttribute('href'))!)).status()).toBe(200)
  const files =
    await sql`select path from storage.files where bucket = 'client-files' and path like 'messages/%'`
  // One entry means one upload. Each of the five Hebrew letters in the name became a hyphen in the
  // path, while the link still shows the name as it was.
  expect(files).toEqual([
    { path: expect.stringMatching(/^messages\/[\w.@-]+\/\d+_[0-9a-f]{32}_-----\.pdf$/) },
  ])
})

test('a line sent while the previous one is still uploading arrives after it', async ({ panel }) => {
  const log = await chatWith(panel, 'בן רביבו')
  const mend = await hang(panel, 'storage/v1/files')
  await attach(panel, pdf)
  await field(panel).pressSequentially('ראשונה')
  await field(panel).press('Enter')
  await field(panel).pressSequentially('שנייה')
  await field(panel).press('Enter')
  // This third line is unfinished when the upload ends. Completing the earlier messages must not
  // clear it.
  await field(panel).pressSequentially('חצי')
  mend()
  await expect(log.getByRole('article')).toHaveText([/בדיקה\.pdf\s*ראשונה/, /^\s*שנייה/])
  await expect(field(panel)).toHaveValue('חצי')
})

test('a failed upload keeps its file and text, and a file that is too large or empty is refused at once', async ({
  panel,
}) => {
  const log = await chatWith(panel, 'בן רביבו')
  const folder = await mkdtemp(join(tmpdir(), 'large-'))
  const film = async (bytes: number) => {
    const path = join(folder, `${bytes}.mp4`)
    const file = await open(path, 'w')
    // Truncating an empty file to a larger size extends it without writing its content, so even
    // the large films are made quickly.
    await file.truncate(bytes)
    await file.close()
    return path
  }
  // The limit is 50 × 1024 × 1024 = 52,428,800 bytes. One byte more is refused here, and exactly
  // that size is accepted below.
  await attach(panel, await film(52_428_801))
  await notice(panel, 'הקובץ גדול מדי (50MB) — מקסימום 50MB')
  await attach(panel, await film(0))
  await notice(panel, 'הקובץ ריק: 0.mp4')
  await expect(panel.getByText('הוסף הודעה ושלח')).toBeHidden()
  await attach(panel, await film(52_428_800))
  await expect(panel.getByText('📎 52428800.mp4 — הוסף הודעה ושלח')).toBeVisible()
  // The film is never sent, since the PDF attached next takes its place, so its folder can go.
  await rm(folder, { recursive: true })

  await attach(panel, pdf)
  await field(panel).fill('מצורף')
  await panel.route('**/storage/v1/files/**', (route) => route.abort())
  await sendButton(panel).click()
  await expect(panel.locator('#chat').getByRole('alert')).toHaveText('העלאת הקובץ נכשלה — בדוק חיבור')
  await expect(log.getByRole('article')).toHaveCount(0)
  await panel.unrouteAll()
  // Nothing is attached or typed again, so this message can only come from what the failed attempt
  // kept.
  await sendButton(panel).click()
  await expect(log.getByRole('article')).toHaveText([/📎 בדיקה\.pdf\s*מצורף/])
})

test('a recording is sent to the chat it was started in, whichever chat is open when it ends', async ({
  panel,
}) => {
  const withDana = await chatWith(panel, 'דנה לוי')
  const before = await withDana.getByLabel('הודעה קולית').count()
  await panel.getByRole('button', { name: 'הקלט הודעה קולית' }).click()
  // Waits for two seconds of sound before the chat is changed.
  await expect(panel.getByText('0:02', { exact: true })).toBeVisible()

  const withBen = await chatWith(panel, 'בן רביבו')
  await expect(panel.getByText('מקליט...')).toBeHidden()
  await panel.getByRole('button', { name: 'סיים ושלח את ההקלטה בשיחה הקודמת' }).click()
  // An empty log would satisfy the next check at once, even with the recording still on its way.
  // Waiting for the end of the busy state gives that check its meaning.
  await expect(panel.getByRole('button', { name: 'הקלט הודעה קולית' })).not.toHaveAttribute(
    'aria-busy',
    'true',
  )
  await expect(withBen.getByRole('article')).toHaveCount(0)
  await chatWith(panel, 'דנה לוי')
  await expect(withDana.getByLabel('הודעה קולית')).toHaveCount(before + 1)
})

test('a voice message recorded without a connection is sent by itself once it is back', async ({ panel }) => {
  const log = await chatWith(panel, 'בן רביבו')
  const before = await log.getByLabel('הודעה קולית').count()
  await panel.getByRole('button', { name: 'הקלט הודעה קולית' }).click()
  await expect(panel.getByText('0:02', { exact: true })).toBeVisible()
  await panel.route('**/storage/v1/files/**', (route) => route.abort())
  await panel.getByRole('button', { name: 'שלח את ההקלטה' }).click()
  await expect(panel.getByText('ההקלטה תישלח כשהוא יחזור')).toBeVisible()
  await panel.unrouteAll()
  // Only the uploads were cut off, so the browser itself never went offline and sends no such
  // event. With no further click, this event is what sets off the second attempt.
  await panel.evaluate(() => dispatchEvent(new Event('online')))
  await expect(log.getByLabel('הודעה קולית')).toHaveCount(before + 1)
  await expect(panel.getByText('ההקלטה תישלח כשהוא יחזור')).toBeHidden()
})
