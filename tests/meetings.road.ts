/** A meeting that a coach schedules reaches the trainee's chat, home screen and calendar, and so do its changes. */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { expect, hang, loseAnswer, notice, openLine, openTrainee, secondTab, test } from './road.ts'

const meetingsOf = async (panel: Page) => {
  await openTrainee(panel, 'אורי כהן')
  const section = panel.locator('#meetings')
  await openLine(section.getByRole('button', { name: 'פגישות' })) // open if an earlier tab has opened it
  return section
}

test('a meeting is scheduled with a lost answer, moved, and cancelled from two tabs, and the trainee reads each once', async ({
  panel,
  pageOf,
  sql,
}) => {
  const section = await meetingsOf(panel)
  await section.getByRole('button', { name: 'קבע פגישה' }).click()
  await section.getByLabel('מטרת הפגישה').fill('מה אוכלים, ומתי')
  const mend = await loseAnswer(panel, 'rest/v1/transaction')
  await section.getByRole('button', { name: 'קבע פגישה' }).click()
  await notice(panel, 'שמירה נכשלה')
  const goOn = await hang(panel, 'rest/v1/transaction') // first: the page asks again by itself
  mend()
  await section.getByRole('button', { name: 'נסה שוב' }).click()
  await expect(section.getByRole('button', { name: '⏳ שומר...' })).toBeVisible()
  goOn()
  await notice(panel, 'הפגישה נקבעה ✓')
  const stored = await sql`select starts_at from coach_meetings where topic = 'מה אוכלים, ומתי'`
  expect(stored).toHaveLength(1)

  const uri = await pageOf('trainee')
  await uri.goto('/dashboard/')
  const coming = uri.locator('#hl-meetings').getByRole('listitem').filter({ hasText: 'מה אוכלים, ומתי' })
  await expect(coming).toContainText('מחר · 18:00')
  const download = uri.waitForEvent('download')
  await coming.getByRole('button', { name: 'ליומן' }).click()
  const file = await readFile(await (await download).path(), 'utf8')
  const start = (stored[0]!.starts_at as Date).toISOString().replace(/[-:]|\.\d+/g, '')
  expect(file).toContain(`DTSTART:${start}\r\n`)
  expect(file).toContain('DESCRIPTION:מה אוכלים\\, ומתי\\n')

  const other = await meetingsOf(await secondTab(panel))
  const line = section.getByRole('listitem').filter({ hasText: 'מה אוכלים, ומתי' })
  await line.getByRole('button', { name: 'עריכת הפגישה' }).click()
  await section.getByLabel('שעה').fill('20:30')
  await section.getByRole('button', { name: 'עדכן' }).click()
  await notice(panel, 'הפגישה עודכנה ✓')
  await expect(coming).toContainText('מחר · 20:30') // the trainee's home screen has been open all the time
  // Both tabs ask before either cancels: after that, the other one shows the meeting as cancelled.
  for (const tab of [section, other]) {
    const own = tab.getByRole('listitem').filter({ hasText: 'מה אוכלים, ומתי' })
    await own.getByRole('button', { name: 'ביטול הפגישה' }).click()
  }
  const hear = await loseAnswer(panel, 'rest/v1/transaction')
  panel.once('requestfailed', hear) // the page asks again by itself
  for (const [tab, told] of [
    [panel, 'הפגישה בוטלה'],
    [other.page(), 'הפגישה השתנתה בינתיים'],
  ] as const) {
    await tab.getByRole('button', { name: 'בטל את הפגישה' }).click()
    await notice(tab, told)
  }

  await expect(coming).toHaveCount(0)

  await uri.locator('#chat-button').click()
  const chat = uri.getByRole('log', { name: 'המאמן שלי' })
  for (const told of ['קבעתי לנו פגישה', 'הפגישה שלנו עודכנה', '20:30 בוטלה.'])
    await expect(chat.getByRole('article').filter({ hasText: told })).toHaveCount(1)
})
