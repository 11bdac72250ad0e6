/** Messages from a coach to all trainees: each is sent once, and one that reached nobody is not marked as sent. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { standIns } from '../backend/outside/stand-ins.ts'
import { expect, notice, settled, test } from './road.ts'

const TEXT = 'האימון בפארק נדחה בשעה'

/**
 * One hour late is still sent without a question, while the six days in a later test bring one up.
 * The query runs only when it is awaited.
 */
const waits = (sql: Sql) =>
  sql`insert into scheduled_messages (coach_email, message, recurring, scheduled_time)
    values ('roni@example.test', ${TEXT}, false, now() - interval '1 hour')`

/**
 * Starts from a button of the panel itself, so no dialog may be open. The returned locator is
 * looked up afresh at each use and follows the line when the list is drawn again.
 */
async function openScheduled(page: Page) {
  await page.getByRole('button', { name: '📣 הודעות' }).click()
  await page.getByRole('tab', { name: 'הודעות מתוזמנות' }).click()
  return page.getByRole('listitem').filter({ hasText: TEXT })
}

test('a scheduled message is sent once with two panels open, and waits while nobody can be notified', async ({
  pageOf,
  sql,
  town,
}) => {
  const sent = () =>
    standIns(town.settings).push.sent.filter(({ body }) => JSON.stringify(body).includes(TEXT))
  await sql`insert into push_tokens (user_email, onesignal_player_id) values ('uri@example.test', 'phone')`
  const panels: Page[] = []
  for (const page of [await pageOf('senior'), await pageOf('senior')]) {
    // The wait starts before the navigation, or a quick response could pass unnoticed.
    const started = page.waitForResponse(/scheduled_messages\/select/) // a later first read would try to send as well
    await page.goto('/coach/')
    await started
    panels.push(page)
  }
  const panel = panels[0]!
  let refused = 0
  for (const page of panels) {
    await page.route('**/functions/v1/push-notify', (route) => {
      refused += 1
      return route.fulfill({ status: 403, json: { error: 'forbidden' } })
    })
  }
  await waits(sql)
  const line = await openScheduled(panel)
  await expect.poll(() => refused).toBeGreaterThan(1) // the panel retries with a fresh list
  await expect(line.getByText('ממתין')).toBeVisible()
  await expect
    .poll(() => sql`select sent from scheduled_messages where message = ${TEXT}`)
    .toEqual([{ sent: false }])
  for (const page of panels) await page.unroute('**/functions/v1/push-notify')
  await panel.getByRole('button', { name: 'סגור' }).click()

  const lines = await Promise.all(panels.map(openScheduled))
  await expect.poll(() => sent().length).toBe(1)
  for (const line of lines) await expect(line.getByText('ממתין')).toBeHidden()
  // The poll above ends at the first push. Only a second count, after both panels have come to
  // rest, can catch a duplicate that arrives later.
  for (const page of panels) await settled(page)
  expect(sent()).toHaveLength(1)
})

/** Notes whether a touch would hit the last button of a question 700 ms after it has opened. */
function noteEarlyTouch() {
  // The observer fires on every change in the page. The set gives each dialog element a single
  // timer, started when it first appears.
  const seen = new Set<Element>()
  new MutationObserver(() => {
    const question = document.querySelector('dialog.ask')
    if (!question || seen.has(question)) return
    seen.add(question)
    setTimeout(() => {
      const button = [...question.querySelectorAll('.buttons button')].at(-1)!
      const { x, y, width, height } = button.getBoundingClientRect()
      // Tests the centre of the button: with x 100 and width 80, that is 140. A child of the
      // button counts as a hit; anything lying on top, or a point outside the window, counts as
      // missed.
      const isHit = button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
      document.documentElement.dataset.early = isHit ? 'hit' : 'missed'
    }, 700)
  }).observe(document, { childList: true, subtree: true })
}

test('a message that is hours late is sent only if the coach says so', async ({ pageOf, sql, town }) => {
  await sql`insert into push_tokens (user_email, onesignal_player_id) values ('uri@example.test', 'phone')`
  await sql`insert into scheduled_messages (coach_email, message, recurring, scheduled_time)
    values ('roni@example.test', ${TEXT}, false, now() - interval '6 days')`
  const panel = await pageOf('senior')
  // Must come before the navigation, since the script has to be watching when the question opens.
  // It is run inside the page, so it can't use variables of this module.
  await panel.addInitScript(noteEarlyTouch)
  await panel.goto('/coach/')
  const question = panel.getByRole('dialog', { name: 'לא נשלחה בזמן' })
  await expect(question).toContainText(TEXT)
  // A finger that was about to touch the screen below comes down on the button.
  await expect.poll(() => panel.evaluate(() => document.documentElement.dataset.early)).toBe('missed')
  // The coach was about to scroll or to write, and hasn't seen the question yet.
  for (const key of ['Space', 'Enter', 'k']) await panel.keyboard.press(key)
  await settled(panel)
  await expect(question).toBeVisible()
  await question.getByRole('button', { name: 'אל תשלח' }).click()
  await settled(panel) // closing a dialog goes back in the history, which would cancel the reload
  await panel.reload()
  const line = await openScheduled(panel)
  await expect(question).toBeHidden()
  // Neither the first load nor the reload may have pushed anything, although the message is still
  // waiting in the list.
  expect(standIns(town.settings).push.sent).toEqual([])
  await line.getByRole('button', { name: 'שלח עכשיו' }).click()
  await expect(line.getByText('✓ נשלח')).toBeVisible()
  await expect.poll(() => standIns(town.settings).push.sent.length).toBe(1)
})

test('a panel whose list of trainees failed to load marks no message as sent', async ({ pageOf, sql }) => {
  await waits(sql)
  const panel = await pageOf('senior')
  // A failed load must not be taken for a coach without trainees, whose message would have nobody
  // left to reach.
  await panel.route('**/rest/v1/clients/select', (route) => route.abort())
  await panel.goto('/coach/')
  await expect(panel.getByText('הרשימה לא נטענה').first()).toBeVisible()
  await expect(await openScheduled(panel)).toContainText('ממתין')
  expect(await sql`select sent from scheduled_messages where message = ${TEXT}`).toEqual([{ sent: false }])
})

test('a deputy writes to all trainees from the lobby, and can schedule a message', async ({
  panelOf,
  sql,
}) => {
  const panel = await panelOf('deputy')
  await panel.getByRole('button', { name: '📣 הודעות' }).click()
  await panel.getByLabel('הודעה לכל המתאמנים').fill('שבת שלום לכולם')
  await panel.getByRole('button', { name: 'שלח לכולם' }).click()
  await notice(panel, 'ההודעה נשלחה לכל המתאמנים ✓')
  const [row] =
    await sql`select coach_email, sender_email, content from group_messages order by id desc limit 1`
  // The message belongs to the senior coach even though the deputy wrote it; only the sender
  // differs.
  expect(row).toEqual({
    coach_email: 'roni@example.test',
    sender_email: 'yael@example.test',
    content: 'שבת שלום לכולם',
  })

  await panel.getByRole('tab', { name: 'הודעות מתוזמנות' }).click()
  await panel.getByLabel('הודעה מתוזמנת').fill('מתחילים שבוע')
  await panel.getByRole('button', { name: 'הוסף תזמון' }).click()
  await notice(panel, 'יש לבחור תאריך ושעה')
  // The text typed before the refused attempt must still be there, as it isn't filled in again.
  // The far year keeps the message from falling due during a run.
  await panel.getByLabel('תאריך', { exact: true }).fill('28.12.2099')
  await panel.getByLabel('שעה', { exact: true }).fill('06:30')
  await panel.getByRole('button', { name: 'הוסף תזמון' }).click()
  const line = panel.getByRole('listitem').filter({ hasText: 'מתחילים שבוע' })
  await expect(line).toContainText('28.12.99, 06:30')
  await line.getByRole('button', { name: 'מחק' }).click()
  // The line and the confirmation have buttons of the same name, and the confirmation's comes last
  // in the page.
  await panel.getByRole('button', { name: 'מחק', exact: true }).last().click()
  await expect(line).toBeHidden()
})

test('while the push service is down, a message to all waits, and after two hours the coach is asked', async ({
  panel,
  sql,
  town,
}) => {
  await sql`insert into push_tokens (user_email, onesignal_player_id) values ('uri@example.test', 'phone')`
  const { push } = standIns(town.settings)
  push.always({ unreachable: true })
  const write = async (text: string) => {
    await panel.getByRole('button', { name: '📣 הודעות' }).click()
    await panel.getByRole('tab', { name: 'שלח עכשיו' }).click()
    await panel.getByLabel('הודעה לכל המתאמנים').fill(text)
    await panel.getByRole('button', { name: 'שלח לכולם' }).click()
    await notice(panel, 'ההתראה עוד לא הגיעה לכולם')
    await panel.getByRole('tab', { name: 'הודעות מתוזמנות' }).click()
    await expect(panel.getByRole('listitem').filter({ hasText: text })).toContainText('ממתין')
    await panel.keyboard.press('Escape')
    await settled(panel) // closing a dialog goes back in the history, which would cancel the reload
  }
  // Selects no columns, because only the number of rows matters. It counts the whole table, so
  // nothing else may be scheduled in this test. A delivered message of this kind leaves the table.
  const waiting = () => sql`select from scheduled_messages`
  await write('הפארק סגור, מתאמנים בחוף')
  push.reset()
  await panel.reload()
  await expect.poll(async () => (await waiting()).length).toBe(0)
  expect(push.sent).toHaveLength(1)

  push.always({ unreachable: true })
  await write('החוף סגור, מתאמנים בבית')
  // Makes the message three hours late, past the two hours after which the panel asks. The first
  // message is gone by now, so the update needs no condition.
  await sql`update scheduled_messages set scheduled_time = now() - interval '3 hours'`
  push.reset()
  await panel.reload()
  const question = panel.getByRole('dialog', { name: 'ההתראה על הודעה בקבוצה לא נשלחה בזמן' })
  await expect(question).toContainText('החוף סגור')
  await question.getByRole('button', { name: 'שלח עכשיו' }).click()
  await expect.poll(async () => (await waiting()).length).toBe(0)
  expect(push.sent).toHaveLength(1)
  // The pattern fits both texts. Two rows mean that the later attempts repeated only the
  // notification and didn't write to the group again.
  expect(await sql`select from group_messages where content like '%סגור, מתאמנים ב%'`).toHaveLength(2)
})
