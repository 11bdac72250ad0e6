/** Notices: who registers on which device, and what a browser does with one. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { standIns } from '../backend/outside/stand-ins.ts'
import { chromium } from '../commands/system.ts'
import { expect, signedIn, test } from './road.ts'

test.use({ launchOptions: { executablePath: chromium() } }) // the quick one shows none

/** A browser that may subscribe: the test's own has no maker behind it who would pass notices on. */
const withSubscriptions = (page: Page) =>
  page.addInitScript(() => {
    const subscription = () => {
      const key = localStorage.getItem('test-subscription')
      if (!key) return null
      const bytes = Uint8Array.from(atob(key.replaceAll('-', '+').replaceAll('_', '/')), (c) =>
        c.charCodeAt(0),
      )
      const keys = {
        p256dh: btoa('x'.repeat(65)).replace(/=/g, ''),
        auth: btoa('x'.repeat(16)).replace(/=/g, ''),
      }
      const endpoint = 'https://fcm.googleapis.com/fcm/send/1'
      return { options: { applicationServerKey: bytes.buffer }, toJSON: () => ({ endpoint, keys }) }
    }
    Object.assign(PushManager.prototype, {
      getSubscription: async () => subscription(),
      async subscribe({ applicationServerKey }: { applicationServerKey: string }) {
        localStorage.setItem('test-subscription', applicationServerKey)
        return subscription()
      },
    })
  })

/** Where this person is told. */
const devicesOf = (sql: Sql, { email }: { email: string }) =>
  sql`select onesignal_player_id as device from push_tokens where user_email = ${email}`

test('a coach is told on the browser he opened last, until he signs out there', async ({
  pageOf,
  sql,
  town,
}) => {
  const devices = () => devicesOf(sql, town.account('senior'))
  const page = await pageOf('senior')
  await page.context().grantPermissions(['notifications'])
  await withSubscriptions(page)
  await page.goto('/coach/')
  const { email } = town.account('senior')
  await expect.poll(devices).toEqual([{ device: expect.stringContaining('fcm.googleapis') }])

  const { push } = standIns(town.settings)
  const { access_token } = JSON.parse((await signedIn(town, 'trainee'))['sb-session']!)
  const answer = await fetch(`${town.url}/functions/v1/push-notify`, {
    method: 'POST',
    headers: { authorization: `Bearer ${access_token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ to: [email], title: 'דנה סיימה אימון', body: 'יום א · 52 דק׳' }),
  })
  expect(await answer.json()).toEqual({ ok: true, sent: 1 })
  expect(push.sent.at(-1)!.body).toEqual({ title: 'דנה סיימה אימון', body: 'יום א · 52 דק׳' })

  await page.getByRole('button', { name: 'התנתק' }).first().click()
  await page.waitForURL('**/login/')
  expect(await devices()).toEqual([])
})

test('a trainee’s browser asks nothing by itself; his phone registers once its plug-in is there', async ({
  pageOf,
  sql,
  town,
}) => {
  const devices = () => devicesOf(sql, town.account('trainee'))
  const browser = await pageOf('trainee')
  await browser.addInitScript(() => {
    Notification.requestPermission = () => Promise.reject(document.documentElement.setAttribute('asked', ''))
  })
  await browser.goto('/dashboard/')
  await browser.evaluate(() => navigator.serviceWorker.ready)
  await expect(browser.locator('[asked]')).toHaveCount(0)
  expect(await devices()).toEqual([])

  const phone = await pageOf('trainee')
  await phone.addInitScript(() => {
    const shell: { push?: object } = {}
    Object.assign(globalThis, { ZVShell: shell })
    const push = { start() {}, onChange() {}, requestPermission: () => true, subscriptionId: () => 'phone' }
    setTimeout(() => Object.assign(shell, { push }), 1500)
  })
  await phone.goto('/dashboard/')
  await expect.poll(devices).toEqual([{ device: 'phone' }])
})

test('a browser shows a notice, and opens its page', async ({ panel }) => {
  await panel.context().grantPermissions(['notifications'])
  await panel.reload()
  await panel.evaluate(() => navigator.serviceWorker.ready)
  const cdp = await panel.context().newCDPSession(panel)
  const registered = new Promise<string>((done) =>
    cdp.on(
      'ServiceWorker.workerRegistrationUpdated',
      ({ registrations: [first] }) => first && done(first.registrationId),
    ),
  )
  await cdp.send('ServiceWorker.enable')
  const { origin } = new URL(panel.url())
  await cdp.send('ServiceWorker.deliverPushMessage', {
    origin,
    registrationId: await registered,
    data: JSON.stringify({ title: 'הגיע הזמן', body: 'שקילה', url: `${origin}/dashboard/?go=checkin` }),
  })
  const shown = () =>
    panel.evaluate(async () => {
      const worker = await navigator.serviceWorker.ready
      return (await worker.getNotifications()).map(({ title, body, dir }) => [title, body, dir])
    })
  await expect.poll(shown).toEqual([['הגיע הזמן', 'שקילה', 'rtl']])
})
