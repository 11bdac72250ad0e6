/** The pages as the phone app packs them, served as its shell does: from a scheme and folder of its own. */
import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { serve } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { expect, test } from '@playwright/test'
import { Hono } from 'hono'
import { startTown, type Town } from './town.ts'

const root = join(import.meta.dirname, '..')
let town: Town
let folder: string
let server: ReturnType<typeof serve>
let shell: string

test.beforeAll(async () => {
  town = await startTown()
  folder = await mkdtemp(join(tmpdir(), 'app-'))
  await promisify(execFile)(process.execPath, ['--import', 'tsx', 'commands/build-app.ts', folder], {
    cwd: root,
    env: {
      ...process.env,
      SITE_URL: town.url,
      DATA_DIR: town.settings.dataDir,
      PAGES: 'splash,login,dashboard',
    },
  })
  shell = await startShell()
})
test.afterAll(async () => {
  server?.close()
  await town?.stop()
  await rm(folder, { recursive: true, force: true })
})

test.beforeEach(({ context }) => context.addInitScript(() => Object.assign(globalThis, { ZVShell: {} })))

/** Knows no folders: an address without a file's name is answered with the entry page. */
function startShell(): Promise<string> {
  const rewriteRequestPath = (path: string) => (/\.\w+$/.test(path) ? path : '/index.html')
  const app = new Hono().use(serveStatic({ root: folder, rewriteRequestPath }))
  return new Promise((done) => {
    server = serve({ fetch: app.fetch, port: 0 }, ({ port }) => done(`http://localhost:${port}`))
  })
}

test('a trainee comes from the short intro to his own page', async ({ page }) => {
  await page.goto(shell)
  await page.waitForURL('**/splash/index.html')
  const started = Date.now()
  await page.waitForURL('**/login/index.html')
  expect(Date.now() - started).toBeLessThan(2000)

  const { email, password } = town.account('trainee')
  await page.getByLabel('כתובת אימייל').fill(email)
  await page.getByLabel('סיסמה', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'כניסה' }).click()
  await page.waitForURL('**/dashboard/index.html')
  await expect(page.getByText(email)).toBeVisible()
})

test('the app leads to no sign-up, purchase or shop, and sells no credits', async ({ page }) => {
  await page.addInitScript(() => Object.assign(globalThis, { openTokenShop: () => document.body.remove() }))
  await page.goto(`${shell}/login/index.html`)
  await page.evaluate(() =>
    document.body.insertAdjacentHTML(
      'beforeend',
      `<a href="/join/?ref=1#plans">הרשמה</a> <a href="/joined/">הצטרפו</a> <button data-credit-shop>טוקנים</button>`,
    ),
  )
  await expect(page.getByText('הרשמה')).toBeHidden({ timeout: 1000 })
  await expect(page.getByText('הצטרפו')).toBeVisible()
  await expect(page.getByText('טוקנים')).toBeHidden()
  await page.getByText('הרשמה').dispatchEvent('click')

  const notice = page.waitForEvent('dialog').then(async (dialog) => {
    await dialog.accept()
    return dialog.message()
  })
  await page.evaluate('openTokenShop()')
  expect(await notice).toBe('רכישת טוקנים אינה זמינה באפליקציה. פנה למנהל המערכת.')
  expect(page.url()).toBe(`${shell}/login/index.html`)

  await page.goto(`${shell}/checkout/`)
  await expect(page.getByRole('heading', { name: 'הדף הזה אינו זמין באפליקציה' })).toBeVisible()
  await page.getByRole('button', { name: 'חזרה' }).click()
  await page.waitForURL('**/login/index.html')
})

test('a page opened from a file moves to the live site', async ({ page }) => {
  await page.goto(`file://${folder}/login/index.html?self=1#part`, { waitUntil: 'commit' })
  await page.waitForURL(`${town.url}/login/?self=1`)
})
