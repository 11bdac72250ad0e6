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
const town = await openTown(installation)
const onPhone = { viewport: { width: 390, height: 800 }, isMobile: true, hasTouch: true }
const browser = await browsers.launch({ executablePath: chromiumShell() || chromium(), handleSIGINT: false })
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => browser.close())
try {
  await town.backend.sql`delete from pending_changes` // a deputy's proposals would cover the top of the panel
  await takeLobby()
  await takeTrainee()
} finally {
  await browser.close()
  await town.stop()
  await remove(installation)
}

async function takeLobby() {
  const style = '.watermark { display: none } :root { scrollbar-gutter: auto }'
  const phone = await open('senior', { ...onPhone, deviceScaleFactor: 2 })
  const clip = { x: 0, y: 0, width: 390, height: 600 }
  await endAbove(phone, clip.height)
  await phone.screenshot({ path: 'public/coaches/panel-phone.jpg', quality: 85, style, clip })
  const desk = await open('senior', { viewport: { width: 1280, height: 800 } })
  await desk.screenshot({ path: 'docs/lobby.png', style })
  await desk.setViewportSize({ width: 1200, height: 630 })
  await endAbove(desk, 630)
  await desk.screenshot({ path: 'public/icons/panel.jpg', quality: 85, style })
}

/** Shortens the lists and cards that the picture's lower edge would cut in two, by whole lines. */
async function endAbove(page: Page, edge: number) {
  await page.evaluate((edge) => {
    for (const card of document.querySelectorAll<HTMLElement>('.surface, ul')) {
      if (card.getBoundingClientRect().top >= edge) continue
      const lines = [...card.querySelectorAll('li')]
      while (card.getBoundingClientRect().bottom > edge && lines.length > 1) lines.pop()!.remove()
      if (card.getBoundingClientRect().bottom > edge) card.style.visibility = 'hidden'
    }
  }, edge)
}

/** Takes the trainee's home screen, workout and menu, and joins them to one picture. */
async function takeTrainee() {
  const page = await open('trainee', onPhone)
  const press = (name: string) => page.getByRole('button', { name }).first().click()
  const home = await page.screenshot()
  await press('תפריט')
  await press('תפריט מוצע')
  await settled(page)
  const menu = await page.screenshot()

  await press('אימונים')
  await press('▶ החל אימון')
  for (const set of (await page.locator('.exercise .set:not([aria-hidden])').all()).slice(0, 3)) {
    for (const field of await set.locator('input').all())
      await field.fill((await field.getAttribute('placeholder'))!)
    await set.getByRole('button', { name: 'בוצע' }).click()
  }
  await page
    .locator('.exercise')
    .first()
    .evaluate((exercise) => exercise.scrollIntoView())
  const workout = await page.screenshot()

  const images = [menu, workout, home].map(
    (shot) => `<img src="data:image/png;base64,${shot.toString('base64')}">`,
  )
  const joined = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await joined.setContent(`
    <style>body { display: flex; justify-content: space-between; margin: 0 } img { border-radius: 24px }</style>
    ${images.join('')}`)
  await joined.screenshot({ path: 'docs/trainee.png', omitBackground: true })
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
