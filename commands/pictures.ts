/**
 * `npm run pictures`: takes the screenshots on the page for coaches and in README from a new copy of the example. Run it
 * after a change that they show.
 */
import { type BrowserContextOptions, chromium as browsers, type Page } from '@playwright/test'
import { settled } from '../tests/road.ts'
import { install, openTown, remove } from '../tests/town.ts'
import { buildPages } from './build.ts'
import { chromium, chromiumShell, prepareBrowsers, preparePostgres } from './system.ts'

preparePostgres()
prepareBrowsers()
await buildPages()
const installation = await install()
const town = await openTown(installation, { timetable: false })
const browser = await browsers.launch({ executablePath: chromiumShell() || chromium(), handleSIGINT: false })
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => browser.close())
try {
  await panel()
  await trainee()
} finally {
  await browser.close()
  await town.stop()
  await remove(installation)
}

/** The coach's lobby, on a day without proposals to decide. */
async function panel() {
  await town.backend.sql`delete from pending_changes`
  const style = '.watermark { display: none }'
  const phone = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, isMobile: true }
  const onPhone = await open('senior', phone)
  await onPhone.screenshot({
    path: 'public/coaches/panel-phone.jpg',
    clip: { x: 0, y: 0, width: 390, height: 600 },
    quality: 85,
    style,
  })
  const onDesk = await open('senior', { viewport: { width: 1200, height: 630 } })
  await onDesk.screenshot({ path: 'public/icons/panel.jpg', quality: 85, style })
  await onDesk.setViewportSize({ width: 1280, height: 800 })
  await onDesk.screenshot({ path: 'docs/lobby.png', style })
}

/** The trainee's home screen, workout and menu, side by side. */
async function trainee() {
  const home = await open('trainee', {
    viewport: { width: 390, height: 800 },
    isMobile: true,
    hasTouch: true,
  })
  const shots = [await home.screenshot()]
  await home.getByRole('button', { name: 'תוכנית האימונים שלי' }).click()
  await home.getByRole('button', { name: '▶ החל אימון' }).first().click()
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await page.setContent(`
    <style>body { display: flex; justify-content: space-between; margin: 0 } img { border-radius: 24px }</style>
    ${shots.map((shot) => `<img src="data:image/png;base64,${shot.toString('base64')}">`).join('')}`)
  await page.screenshot({ path: 'docs/trainee.png', omitBackground: true })
}

/** Signs in on a new browser, and waits until the first screen has loaded. */
async function open(role: string, screen: BrowserContextOptions): Promise<Page> {
  const page = await browser.newPage({
    ...screen,
    locale: 'he-IL',
    timezoneId: 'Asia/Jerusalem',
    reducedMotion: 'reduce',
    serviceWorkers: 'block',
  })
  const { email, password } = town.account(role)
  await page.goto(`${town.url}/login/`)
  await page.getByLabel('כתובת אימייל').fill(email)
  await page.getByLabel('סיסמה', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
  await page.waitForURL((url) => !url.pathname.startsWith('/login'))
  await settled(page)
  return page
}
