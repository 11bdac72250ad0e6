/** Push notices: which device is registered for whom, and what a browser does with a notice. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { standIns } from '../backend/outside/stand-ins.ts'
import { chromium } from '../commands/system.ts'
import { expect, loseAnswer, notice, settled, signedIn, test } from './road.ts'

// The other tests use Chromium's headless shell, which can't show notifications.
test.use({ launchOptions: { executablePath: chromium() }, serviceWorkers: 'allow' })

/** Fakes push subscriptions, because the test's browser has no push service behind it. */
const withSubscriptions = (page: Page) =>
  page.addInitScript(() => {
    const subscription = () => {
      // The key in local storage is the whole state of the fake: present means subscribed. It
      // outlives a reload, and the tests read it to see whether the browser is still subscribed.
      const key = localStorage.getItem('test-subscription')
      if (!key) return null
      // The key comes in the URL-safe alphabet, which atob doesn't accept: "a-b_" has to become
      // "a+b/" first.
      const bytes = Uint8Array.from(atob(key.replaceAll('-', '+').replaceAll('_', '/')), (c) =>
        c.charCodeAt(0),
      )
      // Made-up keys of 65 and 16 bytes. Without padding they are 87 and 22 characters long.
      const keys = {
        p256dh: btoa('x'.repeat(65)).replace(/=/g, ''),
        auth: btoa('x'.repeat(16)).replace(/=/g, ''),
      }
      const endpoint = 'https://fcm.googleapis.com/fcm/send/1'
      return {
        options: { applicationServerKey: bytes.buffer },
        toJSON: () => ({ endpoint, keys }),
        unsubscribe: async () => localStorage.removeItem('test-subscription'),
      }
    }
    // Replaces the methods on the prototype, so that whichever service worker registration the
    // page uses gets the fake.
    Object.assign(PushManager.prototype, {
      getSubscription: async () => subscription(),
      async subscribe({ applicationServerKey }: { applicationServerKey: string }) {
        localStorage.setItem('test-subscription', applicationServerKey)
        return subscription()
      },
    })
  })

/** Returns the devices registered for a person. */
const devicesOf = (sql: Sql, { email }: { email: string }) =>
  sql`select onesignal_player_id as device from push_tokens where user_email = ${email}`

test('a coach gets notices on the browser opened last, until they sign out there', async ({
  pageOf,
  sql,
  town,
}) => {
  const devices = () => devicesOf(sql, town.account('senior'))
  const page = await pageOf('senior')
  // The permission and the fake must be in place before the page opens, because a script added
  // this way runs only in pages loaded afterwards.
  await page.context().grantPermissions(['notifications'])
  await withSubscriptions(page)
  await page.goto('/coach/')
  const { email } = town.account('senior')
  await expect.poll(devices).toEqual([{ device: expect.stringContaining('fcm.googleapis') }])

  const { push } = standIns(town.settings)
  // The trainee's session is stored as JSON text. Its token makes the trainee the sender of a
  // notice to the coach.
  const { access_token } = JSON.parse((await signedIn(town, 'trainee'))['sb-session']!)
  const answer = await fetch(`${town.url}/functions/v1/push-notify`, {
    method: 'POST',
    headers: { authorization: `Bearer ${access_token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ to: [email], title: 'דנה סיימה אימון', body: 'יום א · 52 דק׳' }),
  })
  expect(await answer.json()).toEqual({ ok: true, sent: 1 })
  expect(push.sent.at(-1)!.body).toEqual({ title: 'דנה סיימה אימון', body: 'יום א · 52 דק׳' })

  // Without an answer the device may still be registered, so the browser itself unsubscribes too.
  await loseAnswer(page, 'push_tokens/delete')
  await page.getByRole('navigation').getByRole('button', { name: 'ניהול' }).click()
  await page.getByRole('menuitem', { name: 'התנתק' }).click()
  // Signing out has to finish even though the answer to the deletion is lost; the checks below
  // wait for that.
  await page.waitForURL('**/login/')
  expect(await devices()).toEqual([])
  expect(await page.evaluate(() => localStorage.getItem('test-subscription'))).toBeNull()
})

test('a trainee’s browser doesn’t ask for notices by itself, and a phone registers once its plug-in is ready', async ({
  pageOf,
  sql,
  town,
}) => {
  const devices = () => devicesOf(sql, town.account('trainee'))
  const browser = await pageOf('trainee')
  // Leaves a mark on the page when permission is asked for, and refuses. The mark can still be
  // found after the call is over.
  await browser.addInitScript(() => {
    Notification.requestPermission = () => Promise.reject(document.documentElement.setAttribute('asked', ''))
  })
  await browser.goto('/dashboard/')
  // Once the worker is ready the page has got through its start, so a missing mark means
  // something.
  await browser.evaluate(() => navigator.serviceWorker.ready)
  await expect(browser.locator('[asked]')).toHaveCount(0)
  expect(await devices()).toEqual([])

  const phone = await pageOf('trainee')
  // Imitates the phone's shell, whose push plug-in appears a second and a half after the page
  // starts. A page that looked for it once, at the start, would never register the phone.
  await phone.addInitScript(() => {
    const shell: { push?: object } = {}
    Object.assign(globalThis, { ZVShell: shell })
    const push = { start() {}, onChange() {}, requestPermission: () => true, subscriptionId: () => 'phone' }
    setTimeout(() => Object.assign(shell, { push }), 1500)
  })
  await phone.goto('/dashboard/')
  await expect.poll(devices).toEqual([{ device: 'phone' }])
  // Another device was opened since: the phone takes the notices back when the trainee returns to it.
  await sql`update push_tokens set onesignal_player_id = 'tablet' where user_email = ${town.account('trainee').email}`
  // Stands in for the trainee returning to the app, without a reload.
  await phone.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect.poll(devices).toEqual([{ device: 'phone' }])
})

test('a trainee’s switch turns notices on, and off for good', async ({ pageOf, sql, town }) => {
  const page = await pageOf('trainee')
  await page.context().grantPermissions(['notifications'])
  await withSubscriptions(page)
  await page.goto('/dashboard/')
  const ring = page.getByRole('switch', { name: 'התראות' })
  // Needed again after each reload, because the switch isn't on the tab that opens first.
  const openTab = async () => {
    await page.getByRole('tab', { name: 'אימון' }).click()
    await page.getByRole('button', { name: 'התראות' }).click()
  }
  await openTab()
  await expect(ring).not.toBeChecked()
  await ring.click()
  await notice(page, 'התראות הופעלו בהצלחה')
  expect(await devicesOf(sql, town.account('trainee'))).toHaveLength(1)
  // The switch must be on after a fresh start as well, not just because it was clicked.
  await page.reload()
  await openTab()
  await expect(ring).toBeChecked()

  await ring.click()
  await notice(page, 'התראות כבויות')
  // Two starts in a row, because the first could leave something behind that turns the notices on
  // at the second.
  for (const _start of [1, 2]) {
    await page.reload()
    await openTab()
    await expect(page.getByText('הפעל התראות כדי לקבל')).toBeVisible()
    await settled(page) // a page that wrongly registers again has done so by now
    await expect(ring).not.toBeChecked()
    expect(await page.evaluate(() => localStorage.getItem('test-subscription'))).toBeNull()
  }
})

/** Returns a function that delivers a push message to the page's service worker. */
async function pushTo(page: Page): Promise<(content: object) => Promise<unknown>> {
  // Without an active worker there would be no registration to send a message to.
  await page.evaluate(() => navigator.serviceWorker.ready)
  const devtools = await page.context().newCDPSession(page)
  // Listens before the domain is enabled, so that the first report isn't missed. An empty list is
  // passed over, and later reports change nothing, since a promise settles once.
  const registered = new Promise<string>((done) =>
    devtools.on(
      'ServiceWorker.workerRegistrationUpdated',
      ({ registrations: [first] }) => first && done(first.registrationId),
    ),
  )
  await devtools.send('ServiceWorker.enable')
  const { origin } = new URL(page.url())
  const registrationId = await registered
  // The returned function keeps the session and the registration, so it can be called repeatedly.
  // The content arrives at the worker as JSON text.
  return (content) =>
    devtools.send('ServiceWorker.deliverPushMessage', {
      origin,
      registrationId,
      data: JSON.stringify(content),
    })
}

/**
 * Reduces each notice to a plain array, because notification objects can't be passed from the page
 * to the test.
 */
const shownOn = (page: Page) =>
  page.evaluate(async () => {
    const worker = await navigator.serviceWorker.ready
    return (await worker.getNotifications()).map(({ title, body, dir }) => [title, body, dir])
  })

test('a browser shows a notice', async ({ panel }) => {
  await panel.context().grantPermissions(['notifications'])
  // Loads the panel again with the permission already granted.
  await panel.reload()
  const push = await pushTo(panel)
  await push({
    title: 'הגיע הזמן',
    body: 'שקילה',
    url: `${new URL(panel.url()).origin}/dashboard/?go=checkin`,
  })
  // The direction isn't part of the message; it has to be set where the notice is shown.
  await expect.poll(() => shownOn(panel)).toEqual([['הגיע הזמן', 'שקילה', 'rtl']])
})

test('a message that arrives by push and in the open app shows one notice, which opens its chat', async ({
  pageOf,
  sql,
}) => {
  const page = await pageOf('trainee')
  await page.context().grantPermissions(['notifications'])
  await page.goto('/dashboard/')
  const push = await pushTo(page)
  await expect(page.locator('#home-launcher')).toBeVisible()
  const write = (content: string) =>
    sql`insert into group_messages (coach_email, sender_email, sender_name, content)
      values ('roni@example.test', 'roni@example.test', 'רוני לביא', ${content})`
  // Long enough to be cut: 6 times 21 characters and a question of 6 make 132.
  const text = `${'מחר בשש בבוקר בפארק. '.repeat(6)}מי בא?`
  // The open app shows the first 80 characters. Spreading the text counts whole code points, so a
  // cut can't split an emoji.
  const told = ['👥 רוני לביא', [...text].slice(0, 80).join(''), 'rtl']
  // Messages sent before the page's live connection is open show no notice, so send until one does.
  await expect(async () => {
    // The message may be written several times, yet exactly one notice is expected: repeats of the
    // same text mustn't pile up.
    await write(text)
    await expect.poll(() => shownOn(page), { timeout: 1000 }).toEqual([told])
  }).toPass()

  await push({ title: 'המאמן רוני לביא', body: text })
  // The pushed notice takes the place of the app's own, with its own title and the uncut text. Two
  // entries here would mean the trainee was told twice.
  await expect.poll(() => shownOn(page)).toEqual([['המאמן רוני לביא', text, 'rtl']])

  const worker = page.context().serviceWorkers()[0]!
  // The click is made inside the worker, as the notice itself lies outside the page. A plain event
  // lacks the notification and waitUntil, so both are added by hand.
  await worker.evaluate(async () => {
    const { registration } = globalThis as unknown as { registration: ServiceWorkerRegistration }
    const [notification] = await registration.getNotifications()
    dispatchEvent(Object.assign(new Event('notificationclick'), { notification, waitUntil() {} }))
  })
  // The closing question lies beyond the 80 characters of the short notice, so finding it shows
  // that the chat itself has opened.
  await expect(page.getByRole('log', { name: 'הקבוצה' })).toContainText('מי בא?')
})
