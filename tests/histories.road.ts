/** Histories of people and their accounts, from beginning to end in the browser. */
import type { Browser, Page } from '@playwright/test'
import { connect } from '../backend/client/client.ts'
import { expect, newestLink, openTrainee, test } from './road.ts'
import type { Town } from './town.ts'

const [uri, galit] = ['uri@example.test', 'galit@example.test']
/**
 * The end lies so far ahead that the period doesn't run out while the tests are in use.
 */
const period = { coaching_start: '2026-01-01', coaching_end: '2099-12-31' }

/** Returns a signed-in client, for what coaches do in their panels. */
async function signedIn(town: Town, role: string) {
  const { email, password } = town.account(role)
  const sb = connect({ url: town.url, key: town.settings.publishableKey })
  // Checked at once, so that a failed sign-in stops here and doesn't show up later as a refused
  // query.
  expect((await sb.auth.signIn(email, password)).error).toBeNull()
  return sb
}

/**
 * Sends the form and returns without waiting for an outcome, because callers expect a refusal as
 * well as a success. The password label is matched exactly, since a part of a label would
 * otherwise be enough.
 */
async function enter(page: Page, email: string, password: string) {
  await page.goto('/login/')
  await page.getByLabel('כתובת אימייל').fill(email)
  await page.getByLabel('סיסמה', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
}

/**
 * A fresh browser context has no session and no stored data, so whoever uses the page has to sign
 * in through the form.
 */
const newPage = async (browser: Browser, town: Town) =>
  (await browser.newContext({ baseURL: town.url })).newPage()

const home = (page: Page) => expect(page.locator('#home-launcher')).toBeVisible()

/** Roni removes Uri, and Galit adds him. */
async function changeCoach(town: Town) {
  const roni = await signedIn(town, 'senior')
  // A delete that matches no row needn't be an error. One returned row proves that Uri was on
  // Roni's list and has now left it.
  expect((await roni.from('clients').delete().eq('email', uri).returning('email')).data).toHaveLength(1)
  const next = await signedIn(town, 'studio-owner')
  const row = { email: uri, name: 'אורי', coach_email: galit, ...period }
  expect((await next.from('clients').insert(row).returning('email')).error).toBeNull()
  // Both clients stay signed in, so a test can go on acting as the coach who lost the trainee or
  // the one who asks for him.
  return { roni, next }
}

test('a trainee changes coach: the new one only asks, and after a yes works with the trainee', async ({
  panelOf,
  pageOf,
  town,
}) => {
  const phone = await pageOf('trainee')
  await phone.goto('/dashboard/')
  // Home has to be there before the coach changes, so that the phone holds a session from the time
  // with the former coach.
  await home(phone)
  await changeCoach(town)

  const panel = await panelOf('studio-owner')
  await expect(panel.getByText('⏳ עוד לא אישר')).toBeVisible()
  await openTrainee(panel, 'אורי')
  await expect(panel.getByRole('heading', { name: 'עוד לא אישר שתהיה המאמן שלו' })).toBeVisible()
  // Comes after the heading is seen. On a panel that is still loading, a count of zero would prove
  // nothing.
  await expect(panel.locator('#training')).toHaveCount(0)

  await phone.reload()
  await expect(phone.getByText('גלית אדלר')).toBeVisible()
  await phone.getByRole('button', { name: 'כן', exact: true }).click()
  await home(phone)
  // The panel is reloaded only once the phone is home again, when the trainee's yes has gone
  // through.
  await panel.reload()
  await openTrainee(panel, 'אורי')
  await expect(panel.locator('#training')).toBeVisible()
})

test('somebody who reads no mail changes coach, and gets the next password from the new one', async ({
  browser,
  town,
}) => {
  const roni = await signedIn(town, 'senior')
  // Returns the error instead of checking it, because the same call must succeed for the current
  // coach and fail for one who hasn't been accepted yet.
  const setPassword = async (sb: typeof roni, password: string) =>
    (await sb.call('admin', { action: 'set_password', email: uri, password })).error
  expect(await setPassword(roni, 'first one')).toBeNull()
  const page = await newPage(browser, town)
  await enter(page, uri, 'first one')
  await home(page)

  const { next } = await changeCoach(town)
  // Adding the trainee isn't enough to set his password: until he says yes, the new coach is
  // refused, and the page that signed in with "first one" goes on working.
  expect(await setPassword(next, 'too early')).not.toBeNull()
  await page.reload()
  await expect(page.getByText('היא תפסיק לעבוד')).toBeVisible()
  await page.getByRole('button', { name: 'כן', exact: true }).click()
  await page.getByRole('dialog').getByRole('button').click()
  await page.waitForURL('/login/')
  // The yes has ended the password from the former coach. The same words that opened home above
  // now only lead to the advice to ask the coach for a new one.
  await enter(page, uri, 'first one')
  await expect(page.getByText('בקש סיסמה חדשה מהמאמן שלך')).toBeVisible()

  expect(await setPassword(next, 'second one')).toBeNull()
  await enter(page, uri, 'second one')
  await home(page)
})

test('a coach becomes a deputy elsewhere, and goes on working with trainees of their own', async ({
  panelOf,
  town,
}) => {
  const next = await signedIn(town, 'studio-owner')
  // Galit invites as the senior, and Roni's account is the deputy. The row is only an invitation
  // until Roni confirms it in the panel.
  const row = { senior_email: galit, deputy_email: town.account('senior').email }
  expect((await next.from('coach_deputies').insert(row)).error).toBeNull()
  const panel = await panelOf('senior')
  await panel.locator('#invitation').getByRole('button', { name: 'אשר' }).click()
  // Waits until the answer has taken effect. Otherwise the trainee could be opened while Roni
  // isn't a deputy yet, and the check below would miss the case.
  await expect(panel.locator('#invitation')).toBeHidden()
  await openTrainee(panel, 'אורי כהן')
  await expect(panel.locator('#training')).toBeVisible()
})

test('a trainee becomes a coach: the password from their coach ends, and a mailed link leads on', async ({
  browser,
  town,
}) => {
  const roni = await signedIn(town, 'senior')
  await roni.call('admin', { action: 'set_password', email: uri, password: 'first one' })
  const page = await newPage(browser, town)
  await enter(page, uri, 'first one')
  // Shows that the coach's password works beforehand, so the refusal further down can only come
  // from the new role.
  await home(page)
  const owner = await signedIn(town, 'owner')
  expect((await owner.from('coaches').insert({ email: uri, name: 'אורי', role: 'senior' })).error).toBeNull()

  await enter(page, uri, 'first one')
  await expect(page.getByText('היכנס בקישור למייל, או בקש סיסמה חדשה')).toBeVisible()
  await page.getByRole('button', { name: 'אין סיסמה? שלח לי קישור כניסה למייל' }).click()
  // The link is fetched only after this message. Asked earlier, the newest mail might not be there
  // yet.
  await expect(page.getByText('✓ קישור נשלח!')).toBeVisible()
  // If the link differed from the open page only after the #, the browser wouldn't load anything
  // anew. Leaving the page first makes it a full load in any case.
  await page.goto('about:blank')
  await page.goto(await newestLink(town, uri))
  await home(page)
  await page.getByRole('link', { name: 'מצב מאמן' }).click()
  await page.waitForURL('/coach/')
})

test('an address is corrected while a phone is offline for days: what it has not sent yet is there after the next sign-in', async ({
  pageOf,
  town,
  sql,
}) => {
  const phone = await pageOf('trainee')
  await phone.goto('/dashboard/')
  await home(phone)
  // The function runs in the browser and can't see the test's variables, so the address is handed
  // over as an argument. The key ends with the address, which is why a rename could orphan the
  // workout.
  await phone.evaluate((uri) => localStorage.setItem(`ql_active_workout_${uri}`, 'half'), uri)
  // With the page left, nothing of the app runs on the phone while its address is changed, as if
  // it were offline.
  await phone.goto('about:blank')
  const roni = await signedIn(town, 'senior')
  const corrected = 'uri.cohen@example.test'
  expect((await roni.rpc('rename_client_email', { p_old: uri, p_new: corrected })).error).toBeNull()
  // Takes the place of the days that pass: sessions that have an end are gone, so the phone has to
  // sign in anew. Those without an end stay.
  await sql`delete from identity.sessions where ends_at is not null`

  await phone.goto('/dashboard/')
  await phone.getByRole('button', { name: 'כניסה לחשבון אחר' }).click()
  await phone.getByRole('tab', { name: 'קישור למייל' }).click()
  await phone.getByLabel('כתובת אימייל').fill(corrected)
  await phone.getByRole('button', { name: 'שלח קישור כניסה' }).click()
  await expect(phone.getByText('✓ קישור נשלח!')).toBeVisible()
  await phone.goto('about:blank')
  await phone.goto(await newestLink(town, corrected))
  await home(phone)
  const kept = () =>
    phone.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('ql_active')))
  // Exactly one key, under the new address: the workout has moved, and no copy stays behind under
  // the old one.
  expect(await kept()).toEqual([`ql_active_workout_${corrected}`])
})

test('a phone is lost: signing out elsewhere ends its session and its notices', async ({ pageOf, sql }) => {
  const [phone, laptop] = [await pageOf('trainee'), await pageOf('trainee')]
  for (const page of [phone, laptop]) {
    await page.goto('/dashboard/')
    await home(page)
  }
  // Registers a device with the access token from the phone's own storage, so the device is added
  // from the very session that the laptop will end.
  await phone.evaluate(async () => {
    const { email, access_token } = JSON.parse(localStorage.getItem('sb-session')!)
    await fetch('/rest/v1/push_tokens/insert', {
      method: 'POST',
      headers: { authorization: `Bearer ${access_token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ rows: [{ user_email: email, onesignal_player_id: 'lost phone' }] }),
    })
  })
  const devices = () => sql`select devices_of(${[uri]}) as id`
  // Without this check, the empty list at the end would also pass if the device had never been
  // registered.
  expect(await devices()).toEqual([{ id: 'lost phone' }])
  await laptop.getByRole('button', { name: 'יציאה' }).click()
  // The database is asked once, without retries, so the sign-out has to be complete first.
  await laptop.waitForURL('/login/')
  expect(await devices()).toEqual([])
  await phone.reload()
  await expect(phone.getByText('צריך להיכנס שוב')).toBeVisible()
})
