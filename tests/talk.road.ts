/** A coach and a trainee chat, on connections that lose answers and go silent. */
import type { Page } from '@playwright/test'
import { expect, hang, list, loseAnswer, openTrainee, screens, signedIn, test } from './road.ts'

const URI = 'אורי כהן'
/**
 * The text matches as a substring, so two messages with the same words give two matches. An
 * assertion that expects a single element then fails, so tests that repeat a text count the
 * bubbles instead.
 */
const bubble = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text })

/**
 * Waits for the first message to show, so that whatever a test does next happens after the history
 * has loaded.
 */
async function chatOf(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'הודעה למאמן' }).first().click()
  await expect(page.getByRole('log', { name: 'המאמן שלי' }).getByRole('article').first()).toBeVisible()
}

/**
 * Returns as soon as Enter is pressed, not when the message is sent. Callers have to wait for a
 * bubble, an empty field or an alert themselves.
 */
async function write(page: Page, text: string): Promise<void> {
  const field = page.locator('.chat-composer textarea')
  await field.fill(text)
  await field.press('Enter')
}

test('messages appear on the other side, and stay marked until somebody has seen them', async ({
  panel,
  pageOf,
}) => {
  const uri = await pageOf('trainee')
  await uri.goto('/dashboard/')
  await chatOf(uri)
  await openTrainee(panel, URI)
  // Back at the top, before any jump to the chat, the coming message has to be marked as unread.
  await panel.evaluate(() => scrollTo(0, 0))
  await write(uri, 'הברך מרגישה טוב')
  // A locator is looked up anew by each assertion, so this one serves for both the marker's
  // appearance and its disappearance.
  const waiting = list(panel)
    .getByRole('listitem')
    .filter({ hasText: URI })
    .getByLabel(/שלא נקרא/)
  await expect(waiting).toBeVisible()

  await panel.getByRole('navigation', { name: 'ניווט בכרטיס' }).getByRole('button', { name: "צ'אט" }).click()
  await expect(bubble(panel, 'הברך מרגישה טוב')).toBeVisible()
  await expect(waiting).toBeHidden()
  await write(panel, 'מצוין, ממשיכים')
  await expect(bubble(uri, 'מצוין, ממשיכים')).toBeVisible()
})

test('an answer that arrives while nobody uses the page stays unread until the coach is back', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, URI)
  await panel.getByRole('navigation', { name: 'ניווט בכרטיס' }).getByRole('button', { name: "צ'אט" }).click()
  await expect(panel.getByRole('log').getByRole('article').first()).toBeVisible()
  // Only the page's date is moved and its timers keep running. To the page, more than a minute has
  // passed since the click above, while the wait below still takes real time.
  await panel.clock.setFixedTime(Date.now() + 61_000)
  await sql`insert into messages (coach_email, client_email, sender_email, content)
    values ('roni@example.test', 'uri@example.test', 'uri@example.test', 'כואבת. לעצור?')`
  await expect(bubble(panel, 'כואבת. לעצור?')).toBeInViewport()
  await panel.waitForTimeout(2500) // long enough to read it
  const waiting = list(panel)
    .getByRole('listitem')
    .filter({ hasText: URI })
    .getByLabel(/שלא נקרא/)
  // The marker was due before the pause too. Checking only after it gives a page that wrongly
  // counts the message as read the time to do so.
  await expect(waiting).toBeVisible()
  // Moving the mouse, without a click or a key, has to be enough to count as being back.
  await panel.mouse.move(300, 300)
  await panel.mouse.move(310, 310)
  await expect(waiting).toBeHidden()
})

test('what a deputy has read just after it was written stays read', async ({ panelOf, sql }) => {
  const panel = await panelOf('deputy')
  // Counts the trainee's messages that are newer than the deputy's mark. Without a mark,
  // `-infinity` makes all of them count. The cast to int matters because the driver returns a
  // bigint count as a string, which would never equal 0.
  const unread = async () => {
    const [row] = await sql`select count(*)::int from messages m left join seen_chats s
      on s.client_email = m.client_email and reader_email = 'yael@example.test'
      where m.client_email = 'uri@example.test' and sender_email = m.client_email and created_at > coalesce(seen_at, '-infinity')`
    return row!.count
  }
  await expect(
    list(panel)
      .getByRole('listitem')
      .filter({ hasText: URI })
      .getByLabel(/שלא נקרא/),
  ).toBeVisible()
  // Moves the existing marks of all readers of this chat to now, so that after the reload only the
  // message inserted below is left to count.
  await sql`update seen_chats set seen_at = now() where client_email = 'uri@example.test'`
  await panel.reload()
  await expect(list(panel).getByRole('listitem').filter({ hasText: URI })).toBeVisible()
  await panel.waitForTimeout(1000) // the messages have been counted
  await sql`insert into messages (coach_email, client_email, sender_email, content)
    values ('roni@example.test', 'uri@example.test', 'uri@example.test', 'שאלה לסגנית')`
  await openTrainee(panel, URI)
  const chat = panel.getByRole('navigation', { name: 'ניווט בכרטיס' }).getByRole('button', { name: "צ'אט" })
  await expect(chat).toContainText('1')
  await chat.click()
  await expect(bubble(panel, 'שאלה לסגנית')).toBeInViewport()
  // The page stores its mark some time after the bubble shows, hence the polling. A `seen_at` even
  // slightly earlier than the message's `created_at` would keep this at 1.
  await expect.poll(unread).toBe(0)
})

test.describe('on a phone', () => {
  test.use(screens.phone)

  test('a message stays unread until its words could be read, also while the coach reads the check-ins below it', async ({
    page,
    town,
    sql,
  }) => {
    // Within this test the name hides the helper that types into the page. This one inserts a
    // message from the trainee, and negative minutes place it in the past: -9 is nine minutes ago.
    const write = (content: string, minutes: number) => sql`
      insert into messages (coach_email, client_email, sender_email, content, created_at)
      values ('roni@example.test', 'uri@example.test', 'uri@example.test', ${content},
        now() + make_interval(mins => ${minutes}))`
    // With the trainee's earlier messages gone the counts below are exact: one question, three
    // check-ins and one later message make 5.
    await sql`delete from messages where client_email = 'uri@example.test' and sender_email = client_email`
    await write('הכתף ממש כואבת. לעצור?', -9)
    // Each check-in is seven lines tall, so together they push the older question up and away from
    // the end of the chat.
    for (const minutes of [-8, -7, -6]) await write(`📋 צ'ק-אין שבועי\n${'שורה\n'.repeat(6)}`, minutes)

    // The script runs before the page's own scripts, so the session is already in storage when the
    // app starts. It has to be added before `goto`.
    await page.addInitScript((kept) => void Object.assign(localStorage, kept), await signedIn(town, 'senior'))
    await page.goto('/coach/')
    await openTrainee(page, URI)
    // The name matches as a substring, so the button is found with or without a count in its
    // label.
    const jump = (name: string) =>
      page.getByRole('navigation', { name: 'ניווט בכרטיס' }).getByRole('button', { name })
    const words = bubble(page, 'הכתף ממש כואבת')
    await jump("צ'ק-אין").click()
    await expect(page.getByRole('heading', { name: "צ'ק-אינים שבועיים" })).toBeInViewport()
    await write('ועוד משהו', -5)
    await expect(jump("צ'אט")).toContainText('5')
    await page.waitForTimeout(2000) // long enough to read a message, if it were in sight
    await expect(jump("צ'אט")).toContainText('5')

    await jump("צ'אט").click()
    await expect(words).toBeInViewport()
    // Some messages have been seen but not all: the 5 is gone, yet a number remains for those
    // still below the question.
    await expect(jump("צ'אט")).not.toContainText('5')
    await expect(jump("צ'אט")).toContainText(/\d/)
    await page.getByRole('button', { name: 'להודעות האחרונות' }).click()
    await expect(bubble(page, 'ועוד משהו')).toBeInViewport()
    await expect(jump("צ'אט")).not.toContainText(/\d/)
  })
})

test('a message whose answer got lost is sent once it arrives in the chat, and the same words can follow', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, URI)
  await panel.getByRole('navigation', { name: 'ניווט בכרטיס' }).getByRole('button', { name: "צ'אט" }).click()
  await expect(panel.getByRole('log').getByRole('article').first()).toBeVisible()
  const field = panel.locator('.chat-composer textarea')
  const mend = await loseAnswer(panel, 'rest/v1/transaction')
  await write(panel, 'לשתות יותר מים')
  // An exact count also catches a second copy, which a check for visibility would not report as
  // such.
  await expect(bubble(panel, 'לשתות יותר מים')).toHaveCount(1)
  await expect(field).toHaveValue('')
  await expect(panel.getByRole('alert')).toBeHidden()
  mend()
  // The same words sent on purpose are a new message, so they must not be taken for a repeat of
  // the first.
  await write(panel, 'לשתות יותר מים')
  await expect(bubble(panel, 'לשתות יותר מים')).toHaveCount(2)

  // A message that never reached the server waits in its field.
  await panel.route('**/rest/v1/transaction', (route) => route.abort())
  await write(panel, 'ולישון מוקדם')
  await expect(panel.getByRole('alert')).toContainText('אין חיבור לשרת')
  // Without this the Enter further down would be aborted as well.
  await panel.unrouteAll()
  // The unsent text has to survive a visit to another trainee's card and be back in the field on
  // return.
  await openTrainee(panel, 'דנה לוי')
  await openTrainee(panel, URI)
  await expect(field).toHaveValue('ולישון מוקדם')
  await field.press('Enter')
  await expect(field).toHaveValue('')
  // The table shows what the screen might hide: exactly three rows in the order of sending, so the
  // lost answer led to no double insert.
  const sent =
    await sql`select content from messages where content in ('לשתות יותר מים', 'ולישון מוקדם') order by id`
  expect(sent.map(({ content }) => content)).toEqual(['לשתות יותר מים', 'לשתות יותר מים', 'ולישון מוקדם'])
})

test('a message written before the realtime connection opens appears as soon as it does', async ({
  pageOf,
  sql,
}) => {
  const uri = await pageOf('trainee')
  // Has to be in place before the page loads, or the connection could open first.
  const mend = await hang(uri, 'realtime/v1/listen')
  await uri.goto('/dashboard/')
  await chatOf(uri)
  // Inserted after the history was shown and while the connection hangs, so neither of them has
  // delivered it yet.
  await sql`insert into messages (coach_email, client_email, sender_email, content)
    values ('roni@example.test', 'uri@example.test', 'roni@example.test', 'נכתב בדיוק אז')`
  mend()
  await expect(bubble(uri, 'נכתב בדיוק אז')).toBeInViewport()
})

test('a group message counts as unread until its tab has shown it', async ({ panel, pageOf }) => {
  const uri = await pageOf('trainee')
  await uri.goto('/dashboard/')
  await chatOf(uri)
  await panel.getByRole('button', { name: 'קבוצה' }).first().click()
  await expect(panel.getByRole('log', { name: 'הקבוצה שלי' }).getByRole('article').first()).toBeVisible()
  await write(panel, 'מחר בפארק')
  const tab = uri.getByRole('tab', { name: 'הקבוצה' })
  await expect(tab).toContainText(/\d/) // more than one, if somebody else has written too
  await tab.click()
  await expect(bubble(uri, 'מחר בפארק')).toBeInViewport()
  await expect(tab).not.toContainText(/\d/)
  // A plain string has to match the whole text, so a count left after the symbol would fail here.
  await expect(uri.locator('#chat-button')).toHaveText('הודעה למאמן💬')
})

test('a name chosen with the keyboard joins the message, and nothing is sent', async ({ panel }) => {
  await panel.getByRole('button', { name: 'קבוצה' }).first().click()
  const field = panel.getByPlaceholder('הודעה לכל הקבוצה...')
  const names = panel.getByRole('listbox')
  // Typed key by key, so that the field receives real key events, as it would from a person.
  await field.pressSequentially('@')
  await field.press('ArrowDown')
  await field.press('Enter')
  // An at sign, a name and a space. Had Enter sent the message, the field would be empty.
  await expect(field).toHaveValue(/^@.+ $/)
  await field.pressSequentially('@')
  await expect(names).toBeVisible()
  await field.press('Escape')
  await expect(names).toHaveCount(0)
  await expect(field).toHaveValue(/^@.+ @$/) // still in the field, and not sent
})

test('a deputy writes to their senior’s group in their own name, and with trainees of their own only to these', async ({
  panelOf,
  sql,
}) => {
  const panel = await panelOf('deputy')
  await panel.getByRole('button', { name: 'קבוצה' }).first().click()
  await expect(panel.getByRole('log', { name: 'הקבוצה שלי' }).getByRole('article').first()).toBeVisible()
  await write(panel, 'אימון פתוח מחר בשש')
  await expect(bubble(panel, 'אימון פתוח מחר בשש')).toBeVisible()
  const newest = async () =>
    (await sql`select coach_email, sender_email from group_messages order by id desc limit 1`)[0]
  expect(await newest()).toEqual({ coach_email: 'roni@example.test', sender_email: 'yael@example.test' })

  // From here on the deputy is the coach of a trainee, and the group they write to changes from
  // the senior's to their own.
  await sql`insert into clients (email, coach_email, coaching_start, coaching_end)
    values ('gili@example.test', 'yael@example.test', '2026-01-01', '2099-01-01')`
  // While the list of clients hangs, the page can't tell which group is meant. It must offer no
  // field until then, or a message could reach the wrong people.
  const mend = await hang(panel, 'clients/select')
  await panel.reload()
  await panel.getByRole('button', { name: 'קבוצה' }).first().click()
  const window = panel.getByRole('dialog', { name: 'הקבוצה שלי' })
  await expect(window.getByRole('status', { name: 'טוען...' })).toBeVisible()
  await expect(window.getByRole('textbox')).toHaveCount(0)
  mend()
  // The earlier message went to the senior's group, so an empty chat shows that this is the other
  // one.
  await expect(window.getByText('אין הודעות בקבוצה עדיין')).toBeVisible()
  await write(panel, 'ברוכה הבאה, גילי')
  await expect(bubble(panel, 'ברוכה הבאה, גילי')).toBeVisible()
  expect(await newest()).toEqual({ coach_email: 'yael@example.test', sender_email: 'yael@example.test' })
})

test('a message written while the app was closed counts until it is seen, even if messages load late', async ({
  pageOf,
  sql,
}) => {
  await sql`update clients set last_seen = now() where email = 'uri@example.test'`
  await sql`insert into messages (coach_email, client_email, sender_email, content)
    values ('roni@example.test', 'uri@example.test', 'roni@example.test', 'נכתב כשהאפליקציה סגורה')`
  const uri = await pageOf('trainee')
  await uri.route(/messages\/select/, (route) => route.abort())
  // Listening starts before `goto`, and the promise is awaited later. Started afterwards, it could
  // miss a failure that had already happened.
  const refused = uri.waitForEvent('requestfailed')
  await uri.goto('/dashboard/')
  const button = uri.locator('#chat-button')
  await expect(button).toBeVisible()
  await refused
  await uri.unrouteAll()
  // The network was never really down, so the browser fires no such event by itself. It prompts
  // the page to load again what was refused.
  await uri.evaluate(() => dispatchEvent(new Event('online')))
  await expect(button).toHaveText('הודעה למאמן💬1')

  // Loading the page without opening the chat must not count as seeing the message.
  await uri.reload()
  await expect(button).toHaveText('הודעה למאמן💬1')
  await chatOf(uri)
  await expect(button).toHaveText('הודעה למאמן💬')
  // The button has no count before the messages are loaded either, so the last check means
  // something only after this response.
  const read = uri.waitForResponse(/\/messages\/select/)
  await uri.reload()
  await read
  await expect(button).toHaveText('הודעה למאמן💬')
})

test('reading older messages keeps the scroll position and announces new ones, and those missed offline arrive later', async ({
  pageOf,
  panel,
}) => {
  const uri = await pageOf('trainee')
  await uri.goto('/dashboard/')
  await chatOf(uri)
  await openTrainee(panel, URI)
  await panel.getByRole('navigation', { name: 'ניווט בכרטיס' }).getByRole('button', { name: "צ'אט" }).click()
  const log = uri.getByRole('log', { name: 'המאמן שלי' })
  await log.evaluate((list) => list.scrollTo(0, 40))
  await expect(uri.getByRole('button', { name: 'להודעות האחרונות' })).toBeVisible()
  await write(panel, 'קרא גם את זה')
  // Being in the document is enough here, since the message lies below the part of the list in
  // sight.
  await expect(bubble(uri, 'קרא גם את זה')).toBeAttached()
  // Still exactly 40: the new message neither pulled the list to its end nor shifted it.
  expect(await log.evaluate((list) => list.scrollTop)).toBe(40)
  await uri.getByRole('button', { name: 'להודעות האחרונות · הודעה חדשה' }).click()
  await expect(bubble(uri, 'קרא גם את זה')).toBeInViewport()

  await uri.context().setOffline(true)
  await write(panel, 'נכתב בזמן המנהרה')
  // Makes sure the message was written before the trainee is online again.
  await expect(bubble(panel, 'נכתב בזמן המנהרה')).toBeVisible()
  await uri.context().setOffline(false)
  await expect(bubble(uri, 'נכתב בזמן המנהרה')).toBeInViewport({ timeout: 30_000 })
})
