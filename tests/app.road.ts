/** The pages as packed for the phone app, served the way its shell does: from an origin and a folder of their own. */
import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { serve } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import { expect, test as road } from './road.ts'

interface App {
  /** The folder with the pages packed for this test's server. */
  folder: string
  /** The address at which the shell serves them. */
  shell: string
}

const test = road.extend<App>({
  // Runs the build script in a process of its own, so the packed pages carry the address and data
  // folder of this test's town. Only the three pages in PAGES are built. The temporary folder is
  // removed after the test has used it.
  async folder({ town }, use) {
    const folder = await mkdtemp(join(tmpdir(), 'app-'))
    await promisify(execFile)(process.execPath, ['--import', 'tsx', 'commands/build-app.ts', folder], {
      env: {
        ...process.env,
        NODE_ENV: 'development',
        SITE_URL: town.url,
        DATA_DIR: town.settings.dataDir,
        PAGES: 'splash,login,dashboard',
      },
    })
    await use(folder)
    await rm(folder, { recursive: true, force: true })
  },

  /** Knows no folders: an address without a file name gets the entry page. */
  async shell({ folder }, use) {
    // A path that ends in an extension is served as it is, such as /splash/index.html. Others,
    // such as / or /checkout/, get the content of /index.html while the browser keeps the address
    // it asked for.
    const rewriteRequestPath = (path: string) => (/\.\w+$/.test(path) ? path : '/index.html')
    const app = new Hono().use(serveStatic({ root: folder, rewriteRequestPath }))
    const server = serve({ fetch: app.fetch, port: 0 })
    // Port 0 lets the system pick a free port, and address() gives it only once the server is
    // listening.
    await once(server, 'listening')
    await use(`http://localhost:${(server.address() as AddressInfo).port}`)
    server.close()
  },
})

// An init script runs again in every document the context opens, before the page's own scripts, so
// the pages find ZVShell from the start.
test.beforeEach(({ context }) => context.addInitScript(() => Object.assign(globalThis, { ZVShell: {} })))

test('a trainee gets from the short intro to their own page, where no injected script runs', async ({
  page,
  shell,
  town,
}) => {
  await page.clock.install()
  // From here on the page's time moves only through runFor. Reaching the login page after 1000 ms
  // of it therefore proves that the short intro played, however slow the machine is.
  await page.clock.pauseAt(Date.now() + 1000)
  await page.goto(shell)
  await page.waitForURL('**/splash/index.html')
  await page.clock.runFor(1000) // the long intro takes more than two seconds
  await page.waitForURL('**/login/index.html')
  await page.clock.resume()

  const { email, password } = town.account('trainee')
  await page.getByLabel('כתובת אימייל').fill(email)
  await page.getByLabel('סיסמה', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'כניסה' }).click()
  await page.waitForURL('**/dashboard/index.html')
  await expect(page.getByText(email)).toBeVisible()

  // An inline script that may run does so while it is being appended, so the check right after it
  // needs no waiting.
  const injected = await page.evaluate(() => {
    document.head.append(Object.assign(document.createElement('script'), { text: 'globalThis.foreign = 1' }))
    return 'foreign' in globalThis
  })
  expect(injected).toBe(false)
})

test('the app links to no sign-up, purchase or shop, and sells no credits', async ({ page, shell }) => {
  // If the app left this function in place, the call below would empty the page and open no
  // dialog.
  await page.addInitScript(() => Object.assign(globalThis, { openTokenShop: () => document.body.remove() }))
  await page.goto(`${shell}/login/index.html`)
  // The markup is added after loading, so the rules must also reach later content. /joined/ only
  // begins like /join/ and has to stay, while the sentence marked data-with-link goes as a whole,
  // question included.
  await page.evaluate(() =>
    document.body.insertAdjacentHTML(
      'beforeend',
      `<a href="/join/?ref=1#plans">הרשמה</a> <a href="/joined/">הצטרפו</a> <button data-credit-shop>טוקנים</button>
      <p>שלום. <span data-with-link>אין לך מאמן? <a href="/join/">אפשר לבד</a>.</span></p>`,
    ),
  )
  await expect(page.getByText('הרשמה')).toBeHidden()
  await expect(page.getByText('הצטרפו')).toBeVisible()
  await expect(page.getByText('טוקנים')).toBeHidden()
  await expect(page.getByText('אין לך מאמן?')).toBeHidden()
  // An ordinary click would wait for the hidden link to become visible. The event reaches it
  // anyway, and the address checked below shows that it led nowhere.
  await page.getByText('הרשמה').dispatchEvent('click')

  // Listening starts before the call because an open dialog blocks the page: evaluate would not
  // return until someone accepts it.
  const notice = page.waitForEvent('dialog').then(async (dialog) => {
    await dialog.accept()
    return dialog.message()
  })
  await page.evaluate('openTokenShop()')
  expect(await notice).toBe('רכישת טוקנים אינה זמינה באפליקציה. פנה למנהל המערכת.')
  expect(page.url()).toBe(`${shell}/login/index.html`)

  // No such file is packed, so the entry page answers and has to explain itself under this
  // address.
  await page.goto(`${shell}/checkout/`)
  await expect(page.getByRole('heading', { name: 'הדף הזה אינו זמין באפליקציה' })).toBeVisible()
  await page.getByRole('button', { name: 'חזרה' }).click()
  await page.waitForURL('**/login/index.html')
})

test('a page opened from a file redirects to the live site', async ({ page, folder, town }) => {
  // Waiting for the load event could fail, as the page leaves at once. The expected address keeps
  // the query and drops both the file name and #part.
  await page.goto(`file://${folder}/login/index.html?self=1#part`, { waitUntil: 'commit' })
  await page.waitForURL(`${town.url}/login/?self=1`)
})
