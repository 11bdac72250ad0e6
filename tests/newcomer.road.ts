/** How new people join: self-serve trainees, coaches, and visitors who only ask. */
import type { Request } from '@playwright/test'
import { expect, newestLink, notice, screens, test } from './road.ts'

test('a visitor reads the terms without scripts, applies, is let in by mail, and renews the plan', async ({
  browser,
  pageOf,
  town,
  sql,
}) => {
  // Contexts made by hand need the base address for relative paths, and the test has to close them
  // itself.
  const reader = await browser.newContext({ javaScriptEnabled: false, baseURL: town.url })
  const terms = await reader.newPage()
  await terms.goto('/freelancer-terms/')
  // With scripts off, choosing a plan has to work with plain HTML, and the credits of that plan
  // must already be in the page.
  await terms.getByText('חצי שנה', { exact: true }).click()
  // Accepts the number with or without a thousands separator. The first match is taken because an
  // expectation on several elements would fail.
  await expect(terms.getByText('1500 טוקנים').or(terms.getByText('1,500 טוקנים')).first()).toBeVisible()
  await expect(terms.getByRole('link', { name: 'חזרה לדף ההצטרפות' })).toHaveAttribute('href', '/join/')
  await reader.close()

  const page = await (await browser.newContext({ baseURL: town.url })).newPage()
  const ask = async () => {
    await page.goto('/join/?plan=m6')
    await page.getByLabel('שם מלא').fill('גל אורן')
    await page.getByLabel('מייל').fill(' Gal@Example.test')
    await page.getByLabel('טלפון').fill('052-5550199')
    await page.getByRole('button', { name: 'שליחת בקשה' }).click()
    await expect(page.getByRole('alert')).toContainText('צריך לאשר את התקנון')
    await page.getByLabel('קראתי את התקנון').check()
    await page.getByRole('button', { name: 'שליחת בקשה' }).click()
    // The same conditional sentence is expected for a new address and for a known one, so a
    // visitor can't learn from it who is registered.
    await expect(page.getByText('אם הכתובת חדשה כאן, הבקשה התקבלה.')).toBeVisible()
  }
  await ask()
  // Nobody answered the request, so Gal sends another. As a visitor that changes nothing.
  await sql`update clients set freelancer_status = 'expired', pending_since = '2026-01-01' where email = 'gal@example.test'`
  await ask()

  // Waits for the confirmation before looking into the mail; otherwise the newest link could still
  // be one from an earlier mail.
  const enter = async () => {
    await page.getByLabel('כתובת אימייל').fill('gal@example.test')
    await page.getByRole('button', { name: 'שלח קישור כניסה' }).click()
    await expect(page.getByText('✓ קישור נשלח!')).toBeVisible()
    await page.goto(await newestLink(town, 'gal@example.test')) // in the same tab, where only the part after "#" differs
  }
  await page.getByRole('link', { name: 'לדף הכניסה' }).click()
  await enter()
  // Signing in leads back to the join page with the chosen plan still in the address.
  await page.waitForURL('/join/?plan=m6')
  // Seen on the join page and again on the dashboard. It proves that the second request, sent
  // without signing in, didn't revive the expired one.
  const lapsed = page.getByRole('heading', { name: 'הבקשה פגה' })
  await expect(lapsed).toBeVisible()
  await page.goto('/dashboard/')
  await expect(lapsed).toBeVisible()
  // Signed in, the same person can renew the request from the dashboard without typing the name or
  // phone again.
  await page.getByLabel('קראתי את התקנון').check()
  await page.getByRole('button', { name: 'שליחת בקשה' }).click()
  await expect(page.getByRole('heading', { name: 'ממתין לאישור' })).toBeVisible()
  await page.getByRole('button', { name: 'תיקון הבקשה' }).click()
  await page.getByLabel('טלפון').fill('052-5550188')
  // The correction replaces the half-year plan from the address with three months, and changes the
  // phone number too.
  await page.getByRole('radio', { name: 'שלושה חודשים' }).click()
  await page.getByLabel('קראתי את התקנון').check()
  await page.getByRole('button', { name: 'שליחת התיקון' }).click()
  await expect(page.getByText('שלושה חודשים, טלפון 052-5550188')).toBeVisible()
  // A further request from the join page changes the name only. The owner must then see the new
  // name together with the corrected phone number.
  await page.goto('/join/')
  await page.getByLabel('שם מלא').fill('גל אורן לוי')
  await page.getByLabel('קראתי את התקנון').check()
  await page.getByRole('button', { name: 'שליחת בקשה' }).click()
  await expect(page.getByRole('heading', { name: 'הבקשה התקבלה' })).toBeVisible()

  const owner = await pageOf('owner')
  await owner.goto('/admin/')
  const ways = owner.getByRole('navigation', { name: 'ניהול', exact: true })
  await ways.getByRole('button', { name: 'בקשות' }).click()
  // A locator looks the entry up anew at each use, so this one still works after the owner's page
  // is reloaded for the renewal.
  const request = owner.locator('.entry', { hasText: 'גל אורן לוי' })
  await expect(request).toContainText('052-5550188')
  // Serves the first approval and the renewal, which differ in the labels of the button and of its
  // confirmation. Both must end with the entry shown as active.
  const approve = async (button: string, yes: string) => {
    await request.getByRole('button', { name: button }).click()
    await owner.getByRole('dialog').getByRole('button', { name: yes }).click()
    await expect(request).toContainText('✅ פעיל')
  }
  await approve('✓ אשר והפעל', 'אשר')
  const mailed = () => newestLink(town, 'gal@example.test')
  // Polled, because the mail may arrive after the panel already shows the entry as active.
  await expect.poll(mailed).toMatch(/\/login\/#link$/) // works days later too
  // Without cookies and stored data the browser is like another device, so the mailed link is
  // tried by somebody who isn't signed in.
  await page.context().clearCookies()
  await page.evaluate(() => localStorage.clear())
  // Swaps the scheme and host for those of the test site and keeps the rest, so that /login/#link
  // opens here. The two dots in the pattern match the slashes.
  await page.goto((await mailed()).replace(/^http:..[^/]+/, town.url)) // the link leads to the site's public address
  // The approval mail leads to the sign-in page and not into the app, so a fresh sign-in link is
  // requested there.
  await enter()
  await expect(page.getByRole('button', { name: '🏋️ בנה תוכנית אימונים' })).toBeVisible()

  // The plan has ended, and a new one can be requested in the app.
  await sql`update clients set coaching_end = coaching_start where email = 'gal@example.test'`
  // The end date was changed directly in the database, so the app has to load again to notice that
  // the plan is over.
  await page.reload()
  await page.getByRole('button', { name: '🔄 חדש מסלול' }).click()
  // Exact, because the label for three months contains the word for month as well.
  await page.getByRole('radio', { name: 'חודש', exact: true }).click()
  await page.getByLabel('קראתי את התקנון').check()
  await page.getByRole('button', { name: 'שליחת בקשה' }).click()
  await expect(page.getByText('ביקשת מסלול של חודש')).toBeVisible()
  await owner.reload()
  await ways.getByRole('button', { name: 'בקשות' }).click()
  // Tells a renewal from a first request, which has a different approve button.
  await expect(request).toContainText('מבקש לחדש')
  await approve('↻ חדש חודש', 'חדש')
  await page.context().close()
})

test('the app doesn’t offer the self-serve track to a coach’s client whose month is over. She asks at its own page, signed in', async ({
  browser,
  pageOf,
  town,
}) => {
  const { email, password } = town.account('ended')
  const app = await pageOf('ended')
  const own = app.locator('#own-track')
  // Waits for the heading of the offers, so that the check for a hidden section isn't made before
  // they are drawn.
  const openOffers = async () => {
    await app.goto('/dashboard/')
    await app.getByRole('button', { name: '🔄 חדש ליווי' }).first().click()
    await expect(app.getByRole('heading', { name: '🔄 חידוש מנוי' })).toBeVisible()
  }
  await openOffers()
  await expect(own).toBeHidden()

  // The same client in a second browser context, where she starts as an unknown visitor.
  const page = await (await browser.newContext({ baseURL: town.url })).newPage()
  const ask = async () => {
    await page.getByLabel('קראתי את התקנון').check()
    await page.getByRole('button', { name: 'שליחת בקשה' }).click()
  }
  // The warning that her coach will no longer accompany her. It stays hidden while she has merely
  // typed her address and appears once she is signed in, so the page doesn't reveal to a stranger
  // that the address belongs to a coach's client.
  const leaves = page.getByText('אחרי האישור המאמן שלך כבר לא ילווה אותך')
  await page.goto('/join/')
  await page.getByRole('radio', { name: 'חצי שנה' }).click()
  await page.getByLabel('שם מלא').fill('יובל')
  await page.getByLabel('מייל').fill(email)
  await page.getByLabel('טלפון').fill('050-5550203')
  await expect(leaves).toBeHidden()
  await ask()
  await page.getByRole('link', { name: 'לדף הכניסה' }).click()
  await page.getByRole('tab', { name: 'סיסמה' }).click()
  await page.getByLabel('כתובת אימייל').fill(email)
  await page.getByLabel('סיסמה', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
  await expect(leaves).toBeVisible()
  // Only the terms are accepted again. The half-year chosen before signing in has to be kept,
  // because the app names it at the end of the test.
  await ask()
  await expect(page.getByRole('heading', { name: 'הבקשה התקבלה' })).toBeVisible()
  await page.context().close()

  // The section that was hidden at first now appears in the app, because there is a request to
  // report on.
  await openOffers()
  await expect(own).toContainText('ביקשת מסלול של חצי שנה. הבקשה ממתינה לאישור')
})

test('a new trainee without a password, and somebody who is new here, find the way on the sign-in page', async ({
  page,
}) => {
  await page.setViewportSize(screens.phone.viewport)
  // An unknown address has to offer a way home, which for somebody signed out ends at the sign-in
  // form.
  await page.goto('/no-such-page/')
  await page.getByRole('link', { name: 'לדף הבית' }).click()
  await page.getByLabel('כתובת אימייל').fill('uri@example.test')
  // Exact, because the button that mails a link also has this word in its name.
  await page.getByRole('button', { name: 'כניסה', exact: true }).click()
  await expect(page.getByRole('alert')).toContainText('יש למלא אימייל וסיסמה')
  await page.getByRole('button', { name: 'אין סיסמה? שלח לי קישור כניסה למייל' }).click()
  await expect(page.getByText('✓ קישור נשלח!')).toBeVisible()
  await page.goto('/login/')
  await page.getByRole('link', { name: 'למתאמנים בלי מאמן' }).click()
  await expect(page.getByRole('heading', { name: 'המסלול העצמאי' })).toBeVisible()
  // Back to the sign-in page, where the second link, the one for coaches, is tried.
  await page.goBack()
  await page.getByRole('link', { name: 'למאמנים' }).click()
  // Searched inside the main part, so that a link of the same name in a header or footer doesn't
  // count.
  await page.getByRole('main').getByRole('link', { name: 'הרשמת מאמנים' }).click()
  await expect(page.getByRole('heading', { name: 'הרשמת מאמנים' })).toBeVisible()
})

test('a new coach confirms their address, fills in their details, waits in the panel, and is told that they may enter', async ({
  browser,
  pageOf,
  town,
  sql,
}) => {
  const page = await (await browser.newContext({ baseURL: town.url })).newPage()
  // The code is unknown and in lower case. It has to last through the mailed link, since the form
  // later refuses it in capitals.
  await page.goto('/coach-signup/?code=co7rlv3')
  await page.getByLabel('מייל').fill('tamar@example.test')
  await page.getByRole('button', { name: 'המשך' }).click()
  await expect(page.getByText('✓ שלחנו קישור')).toBeVisible()
  // Leaving the site first makes the next step load the page in full. A link that differs from the
  // current address only after the "#" wouldn't.
  await page.goto('about:blank')
  await page.goto(await newestLink(town, 'tamar@example.test'))
  await page.getByLabel('שם מלא').fill('תמר גולן')
  // One digit short: nine instead of the ten in the number that is accepted below.
  await page.getByLabel('טלפון').fill('052-555019')
  await page.getByRole('button', { name: 'הרשמה' }).click()
  await expect(page.getByRole('alert')).toContainText('מספר הטלפון אינו תקין')
  await page.getByLabel('טלפון').fill('052-5550198')
  await page.getByRole('button', { name: 'הרשמה' }).click()
  await expect(page.getByRole('alert')).toContainText('קוד ההפניה "CO7RLV3" לא מוכר')
  // Stored as CO7RLV2: the letters become capitals and the zero becomes the letter O.
  await page.getByLabel('קוד הפניה').fill('c07rlv2') // a zero for the O
  // An impatient double click must still end in one pending coach, which the query below confirms
  // by expecting a single row.
  await page.getByRole('button', { name: 'הרשמה' }).dblclick()
  await expect(page.getByRole('heading', { name: 'ממתין לאישור' })).toBeVisible()
  expect(
    await sql`select name, role, referred_by_code from coaches where email = 'tamar@example.test'`,
  ).toEqual([{ name: 'תמר גולן', role: 'pending', referred_by_code: 'CO7RLV2' }])
  // Someone who has already signed up is sent from the sign-up page to the panel, where they wait.
  await page.goto('/coach-signup/')
  await page.waitForURL('/coach/')

  const owner = await pageOf('owner')
  await owner.goto('/admin/')
  await owner
    .getByRole('navigation', { name: 'ניהול', exact: true })
    .getByTitle('מאמנים', { exact: true })
    .click()
  await owner
    .locator('.waiting .entry', { hasText: 'תמר גולן' })
    .getByRole('button', { name: '✓ אשר' })
    .click()
  // The owner approves by choosing a rank in the dialog.
  await owner.getByRole('dialog').getByRole('button', { name: 'מאמן בכיר' }).click()
  await expect.poll(() => newestLink(town, 'tamar@example.test')).toMatch(/\/login\/#link$/)
  await page.context().close()

  // Opened before the owner refuses, so that the later visit comes from somebody who was still a
  // pending coach when the page was made.
  const refused = await pageOf('pending')
  await owner
    .locator('.waiting .entry', { hasText: 'נועה שקד' })
    .getByRole('button', { name: '✕ דחה' })
    .click()
  await owner.getByRole('dialog').getByRole('button', { name: 'מחק' }).click()
  // The whole block is repeated until it passes, so it also waits when the lookup itself fails
  // because no mail has come yet.
  await expect(async () => expect(await newestLink(town, 'noa@example.test')).toMatch(/\/join\/$/)).toPass()
  await refused.goto('/coach/')
  await expect(refused.getByText('מנהל המערכת הסיר את חשבון המאמן שלך.')).toBeVisible()
})

test('a questionnaire with a photo reaches the owner’s panel, and a lead rings the bell of the brand’s coach', async ({
  panel,
  panelOf,
  request,
  sql,
}) => {
  // Eight bytes of PNG signature, filled up to 120 with the letter x, are enough to pass for a
  // picture here. The latin1 encoding keeps the first character a single byte; in UTF-8 it would
  // become two and spoil the signature.
  const photo = Buffer.from('\x89PNG\r\n\x1a\n'.padEnd(120, 'x'), 'latin1').toString('base64')
  const form = {
    full_name: 'ליאור שקד',
    plan_label: 'ליווי 3 חודשים — 2,100 ₪',
    answers: { 'מה המטרה?': 'לרוץ' },
    proof_base64: `data:image/png;base64,${photo}`,
  }
  const answer = await (await request.post('/functions/v1/intake-form', { data: form })).json()
  expect(answer).toMatchObject({ ok: true, mail_sent: true })
  // Counted after the questionnaire was sent, so it is included. With 3 waiting here, the heading
  // must say 43 once the 40 newer ones are added.
  const [{ waiting }] =
    (await sql`select count(*)::int as waiting from intake_forms where payment_status = 'pending'`) as [
      { waiting: number },
    ]
  await sql`insert into intake_forms (full_name) select 'פונה ' || n from generate_series(1, 40) n` // newer ones
  const owner = await panelOf('owner')
  await expect(owner.getByRole('heading', { name: 'שאלוני קליטה' })).toContainText(`${waiting + 40} ממתינים`)
  // The newer forms push the one with the photo off the first part of the list, so it has to be
  // reachable through the button for more.
  await owner.getByRole('button', { name: /^עוד \d+ שאלונים/ }).click()
  await expect(owner.getByText('ליאור שקד').first()).toBeVisible()

  const lead = { name: 'שירה בן עמי', phone: '052-5550197', note: 'לפני החתונה' }
  await request.post('/functions/v1/lead-capture', { data: lead })
  await panel.reload()
  await panel.getByRole('button', { name: 'התראות' }).click()
  await expect(panel.getByText('שירה בן עמי — פנייה חדשה')).toBeVisible()

  // Both ask to be forgotten.
  const row = owner.getByRole('listitem').filter({ hasText: 'ליאור שקד' })
  await row.getByRole('button', { name: 'ליאור שקד' }).click()
  await row.getByRole('button', { name: 'עוד' }).click()
  await owner.getByRole('menuitem', { name: 'מחק' }).click()
  await owner.getByRole('dialog').getByRole('button', { name: 'מחק' }).click()
  await notice(owner, 'השאלון נמחק')
  // Deleting the questionnaire must take its photo out of the storage too. The file's name begins
  // with the id that the function returned.
  expect(await sql`select from storage.files where path like ${`intake/proof_${answer.id}_%`}`).toHaveLength(
    0,
  )

  await panel.reload()
  await panel.getByRole('navigation').getByRole('button', { name: 'ניהול' }).click()
  await panel.getByRole('menuitem', { name: 'מסלולים' }).click()
  await panel.getByRole('tab', { name: '📋 לידים' }).click()
  const forget = async (name: string) => {
    // Exact, because the old name is also the beginning of the joined name used for the second
    // attempt.
    await panel.getByRole('button', { name: `עוד על ${name}`, exact: true }).click()
    await panel.getByRole('menuitem', { name: 'מחק ליד' }).click()
    // The confirmation is the last dialog on the page, in case the list itself is shown in one.
    await panel.getByRole('dialog').last().getByRole('button', { name: 'מחק', exact: true }).click()
  }
  await expect(panel.getByText('שירה בן עמי').last()).toBeVisible()
  // Her husband writes after the coach has opened the list.
  const husband = { name: 'עמית', phone: '+972 52 555 0197', note: 'אחרי התקף לב' }
  await request.post('/functions/v1/lead-capture', { data: husband })
  // The panel still shows the list as it was before his message. Deleting from it must be refused,
  // or a message the coach hasn't read would be lost.
  await forget('שירה בן עמי')
  await notice(panel, 'הליד השתנה בינתיים')
  await expect(panel.getByText('עמית: אחרי התקף לב')).toBeVisible()
  // After the refusal the entry carries both names, and deleting it now works.
  await forget('שירה בן עמי, עמית')
  await notice(panel, 'הליד נמחק')
  // The notice in the bell repeated the lead's words, so it has to disappear together with the
  // lead.
  expect(await sql`select from coach_notifications where data ->> 'note' = 'לפני החתונה'`).toHaveLength(0)
})

test('the promotional film is silent a second after its end, even in a hidden page or if its voice keeps talking', async ({
  page,
}) => {
  // Installed before the page loads, so that the film's timers run on the test's clock. Audio
  // keeps its own time, hence the separate wait further down.
  await page.clock.install()
  await page.addInitScript(() => {
    const seen = { gains: [] as GainNode[], lines: [] as SpeechSynthesisUtterance[] }
    Object.assign(globalThis, { seen })
    const Gain = GainNode
    // Records each gain node the page constructs. The first one is taken as the overall volume
    // below, so the page has to build that one before any other.
    globalThis.GainNode = class extends Gain {
      constructor(...words: ConstructorParameters<typeof Gain>) {
        super(...words)
        seen.gains.push(this)
      }
    }
    // A voice that says nothing and reports nothing by itself. The test decides when a line starts
    // and ends, and can leave it talking past the end of the film.
    const speaker = {
      getVoices: () => [],
      addEventListener() {},
      cancel() {},
      speak: (line: SpeechSynthesisUtterance) => seen.lines.push(line),
    }
    // The browser's property is read-only, so a plain assignment wouldn't replace it.
    Object.defineProperty(globalThis, 'speechSynthesis', { value: speaker })
  })
  await page.goto('/zorvane-ad/')
  await page.evaluate(() => {
    globalThis.requestAnimationFrame = () => 0 // as in a hidden page
  })
  const level = () => page.evaluate(() => Reflect.get(globalThis, 'seen').gains[0].gain.value as number)
  /** Waits by the audio clock, which can't be set. */
  const listen = (seconds: number) =>
    page.evaluate((seconds) => {
      const { context } = Reflect.get(globalThis, 'seen').gains[0] as GainNode
      // A source of silence that runs for the given time on the audio clock. Its end event
      // resolves the promise, and the empty callback keeps the event from being sent back to the
      // test.
      const silence = new ConstantSourceNode(context, { offset: 0 })
      silence.connect(context.destination)
      silence.start()
      silence.stop(context.currentTime + seconds)
      return new Promise((done) => silence.addEventListener('ended', done, { once: true })).then(() => {})
    }, seconds)
  // Calls the handler that the page put on its latest spoken line, if it has one.
  const tell = (event: 'onstart' | 'onend') =>
    page.evaluate((event) => Reflect.get(globalThis, 'seen').lines.at(-1)[event]?.(), event)
  const play = page.getByRole('button', { name: 'Zorvane' })

  await play.click()
  await page.clock.runFor(700)
  await tell('onstart')
  await expect.poll(level).toBeGreaterThan(0.15)
  await listen(1.7) // the music would have started by now
  // The line has started but not ended, so the volume must still be held down.
  expect(await level()).toBeLessThan(0.3)

  // A minute of timers carries the film past its end while the voice hasn't reported that it is
  // done.
  await page.clock.runFor(60_000)
  await expect(page.getByRole('button', { name: 'שוב' })).toBeVisible()
  // The late end of the line mustn't turn the volume up again.
  await tell('onend')
  await listen(1.1)
  // Compared with a tiny bound instead of zero, because a fade may only come close to zero.
  expect(await level()).toBeLessThan(0.001)
})

test('pages for visitors are light, have a title and a picture for link previews, and no dead links', async ({
  page,
  town,
}) => {
  const wrong: string[] = []
  let scripts: Request[] = []
  // The handler reads the variable and not a fixed array, so after each reset it fills the list of
  // the page being opened.
  page.on('requestfinished', (request) => {
    if (request.resourceType() === 'script') scripts.push(request)
  })
  for (const name of ['calculator', 'freelancer-terms', 'zorvane-ad', 'join', 'coach-signup']) {
    scripts = []
    // Waits until the network is quiet, so that scripts loaded late are weighed too.
    await page.goto(`/${name}/`, { waitUntil: 'networkidle' })
    const isText = !['join', 'coach-signup'].includes(name)
    const sizes = await Promise.all(scripts.map((request) => request.sizes()))
    const script = sizes.reduce((sum, { responseBodySize }) => sum + responseBodySize, 0)
    // The three text pages may load up to 30,720 bytes of script, measured as transferred. The two
    // pages with forms are exempt.
    if (isText && script > 30 * 1024) wrong.push(`${name}: ${script} bytes of script`)
    for (const property of ['og:title', 'og:description', 'og:url', 'og:image']) {
      const value = await page.locator(`meta[property="${property}"]`).getAttribute('content')
      // The address and the picture must be absolute, because a service that makes previews reads
      // them outside the site.
      const isWhole = /title|description/.test(property) || value?.startsWith('http')
      if (!value || !isWhole) wrong.push(`${name}: ${property} ${value}`)
    }
    for (const link of await page.locator('a').all()) {
      // The browser resolves the address, so relative links become whole ones. Whatever doesn't
      // begin with the site's own address is reported as well, including links to other sites.
      const address = await link.evaluate((link: HTMLAnchorElement) => link.href)
      const isThere = address.startsWith(town.url) && (await page.request.get(address)).ok()
      if (!isThere) wrong.push(`${name}: ${address}`)
    }
  }
  // Problems are collected and compared at the end, so one run names them all.
  expect(wrong).toEqual([])
})
