/** A chat message reaches the person it was written to. Tests the chat's parts on the example page of `public/ui`. */
import { mkdtemp, open, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { expect, hang, notice, test } from './road.ts'

const chatWith = async (page: Page, name: string) => {
  await page.getByRole('tablist', { name: 'שיחה' }).getByText(name).click()
  return page.getByRole('log', { name })
}
const field = (page: Page) => page.getByRole('textbox')
const sendButton = (page: Page) => page.getByRole('button', { name: 'שלח', exact: true })
async function attach(page: Page, file: Parameters<Page['setInputFiles']>[1]) {
  const choice = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'צרף קובץ' }).click()
  await (await choice).setFiles(file)
}
const pdf = { name: 'בדיקה.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') }

test('an attached file and a slow message stay with their trainee, and are sent once', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('senior')
  await page.goto('/ui/#chat')
  await chatWith(page, 'דנה מזרחי')
  await attach(page, pdf)
  await expect(page.getByText('📎 בדיקה.pdf — הוסף הודעה ושלח')).toBeVisible()
  await field(page).fill('לדנה')

  const withItay = await chatWith(page, 'איתי פרץ')
  await expect(page.getByText('הוסף הודעה ושלח')).toBeHidden()
  await expect(field(page)).toHaveValue('')
  await field(page).fill('לאיתי')
  await field(page).press('Enter')
  await expect(withItay.getByRole('article')).toHaveText([/^\s*לאיתי/])

  const withDana = await chatWith(page, 'דנה מזרחי')
  const mend = await hang(page, 'storage/v1/files')
  await field(page).press('Enter')
  await field(page).press('Enter')
  await sendButton(page).click()
  await chatWith(page, 'איתי פרץ')
  mend()
  await expect(withItay.getByRole('article')).toHaveCount(1)
  await chatWith(page, 'דנה מזרחי')
  await expect(withDana.getByRole('article').filter({ hasText: 'לדנה' })).toHaveCount(1)
  await expect(field(page)).toHaveValue('')

  const link = withDana.getByRole('link', { name: 'בדיקה.pdf' })
  expect((await page.request.get((await link.getAttribute('href'))!)).status()).toBe(200)
  const files =
    await sql`select path from storage.files where bucket = 'client-files' and path like 'messages/%'`
  expect(files).toEqual([
    { path: expect.stringMatching(/^messages\/[\w.@-]+\/\d+_[0-9a-f]{32}_-----\.pdf$/) },
  ])
})

test('a line sent while the previous one is still uploading arrives after it', async ({ pageOf }) => {
  const page = await pageOf('senior')
  await page.goto('/ui/#chat')
  const log = await chatWith(page, 'איתי פרץ')
  const mend = await hang(page, 'storage/v1/files')
  await attach(page, pdf)
  await field(page).pressSequentially('ראשונה')
  await field(page).press('Enter')
  await field(page).pressSequentially('שנייה')
  await field(page).press('Enter')
  await field(page).pressSequentially('חצי')
  mend()
  await expect(log.getByRole('article')).toHaveText([/בדיקה\.pdf\s*ראשונה/, /^\s*שנייה/])
  await expect(field(page)).toHaveValue('חצי')
})

test('a failed upload keeps its file and text, and a file that is too large or empty is refused at once', async ({
  pageOf,
}) => {
  const page = await pageOf('senior')
  await page.goto('/ui/#chat')
  const log = await chatWith(page, 'איתי פרץ')
  const folder = await mkdtemp(join(tmpdir(), 'large-'))
  const film = async (bytes: number) => {
    const path = join(folder, `${bytes}.mp4`)
    const file = await open(path, 'w')
    await file.truncate(bytes)
    await file.close()
    return path
  }
  await attach(page, await film(52_428_801))
  await notice(page, 'הקובץ גדול מדי (50MB) — מקסימום 50MB')
  await attach(page, await film(0))
  await notice(page, 'הקובץ ריק: 0.mp4')
  await expect(page.getByText('הוסף הודעה ושלח')).toBeHidden()
  await attach(page, await film(52_428_800))
  await expect(page.getByText('📎 52428800.mp4 — הוסף הודעה ושלח')).toBeVisible()
  await rm(folder, { recursive: true })

  await attach(page, pdf)
  await field(page).fill('מצורף')
  await page.route('**/storage/v1/files/**', (route) => route.abort())
  await sendButton(page).click()
  await expect(page.getByRole('alert')).toHaveText('העלאת הקובץ נכשלה — בדוק חיבור')
  await expect(log.getByRole('article')).toHaveCount(0)
  await page.unrouteAll()
  await sendButton(page).click()
  await expect(log.getByRole('article')).toHaveText([/📎 בדיקה\.pdf\s*מצורף/])
})

test('a recording is sent to the chat it was started in, whichever chat is open when it ends', async ({
  pageOf,
}) => {
  const page = await pageOf('senior')
  await page.goto('/ui/#chat')
  const withDana = await chatWith(page, 'דנה מזרחי')
  const before = await withDana.getByLabel('הודעה קולית').count()
  await page.getByRole('button', { name: 'הקלט הודעה קולית' }).click()
  await expect(page.getByText('0:02', { exact: true })).toBeVisible()

  const withItay = await chatWith(page, 'איתי פרץ')
  await expect(page.getByText('מקליט...')).toBeHidden()
  await page.getByRole('button', { name: 'סיים ושלח את ההקלטה בשיחה הקודמת' }).click()
  await expect(page.getByRole('button', { name: 'הקלט הודעה קולית' })).not.toHaveAttribute(
    'aria-busy',
    'true',
  )
  await expect(withItay.getByRole('article')).toHaveCount(0)
  await chatWith(page, 'דנה מזרחי')
  await expect(withDana.getByLabel('הודעה קולית')).toHaveCount(before + 1)
})

test('a voice message recorded without a connection is sent by itself once it is back', async ({
  pageOf,
}) => {
  const page = await pageOf('senior')
  await page.goto('/ui/#chat')
  const log = await chatWith(page, 'איתי פרץ')
  const before = await log.getByLabel('הודעה קולית').count()
  await page.getByRole('button', { name: 'הקלט הודעה קולית' }).click()
  await expect(page.getByText('0:02', { exact: true })).toBeVisible()
  await page.route('**/storage/v1/files/**', (route) => route.abort())
  await page.getByRole('button', { name: 'שלח את ההקלטה' }).click()
  await expect(page.getByText('ההקלטה תישלח כשהוא יחזור')).toBeVisible()
  await page.unrouteAll()
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await expect(log.getByLabel('הודעה קולית')).toHaveCount(before + 1)
  await expect(page.getByText('ההקלטה תישלח כשהוא יחזור')).toBeHidden()
})
