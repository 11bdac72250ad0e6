/**
 * The base of all end-to-end tests ("roads"). Each test gets a copy of the whole system ("town"), so that it finds
 * nothing that another test left, and people who are signed in on browsers of their own.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import {
  type BrowserContext,
  test as base,
  expect,
  type Locator,
  type Page,
  type Request,
  type Route,
} from '@playwright/test'
import type { Sql } from 'postgres'
import { connect } from '../backend/client/client.ts'
import { openSession } from '../backend/identity/sessions.ts'
import { currentDay } from '../domain/calendar.ts'
import { waitOutMidnight } from './moments.ts'
import { copyOf, install, type Original, openTown, remove, type Town } from './town.ts'

export { expect }

interface Road {
  town: Town
  /** Connects to the town's database, bypassing all row rules. */
  sql: Sql
  /** Opens an empty page in a new browser, signed in as the first person with this role. */
  pageOf(role: string): Promise<Page>
  /** Opens the coach panel in a new browser, signed in as the first person with this role. */
  panelOf(role: string): Promise<Page>
  /** The senior coach's panel, which most tests use. */
  panel: Page
}

export const test = base.extend<Road>({
  // biome-ignore lint/correctness/noEmptyPattern: the fixtures that one needs are read from this pattern
  async town({}, use, info) {
    await waitOutMidnight(info)
    const first: Original = JSON.parse(process.env.FIRST_TOWN!)
    // After midnight the example is a day old: what its people ate "today" was eaten yesterday. Fill a new one.
    const isOfToday = first.day === currentDay()
    const installation = await (isOfToday ? copyOf(first) : install(first.database.server))
    const town = await openTown(installation)
    // These happen at fixed hours in the example. Depending on the time of day, they would get in a test's way.
    await town.backend
      .sql`truncate studio_slots, studio_recurring_classes, coach_meetings, scheduled_messages cascade`
    await use(town)
    await town.stop()
    await remove(installation)
  },

  /** Makes `page.goto('/login/')` open this town. */
  baseURL: ({ town }, use) => use(town.url),

  sql: ({ town }, use) => use(town.backend.sql),

  async context({ context }, use) {
    await context.addInitScript(keepNotices)
    await use(context)
  },

  async pageOf({ browser, town }, use) {
    const contexts: BrowserContext[] = []
    await use(async (role) => {
      const context = await browser.newContext()
      contexts.push(context)
      await context.addInitScript(keepNotices)
      await context.addInitScript(remember, await signedIn(town, role))
      return context.newPage()
    })
    for (const context of contexts) {
      for (const page of context.pages()) await page.unrouteAll({ behavior: 'ignoreErrors' })
      await context.close()
    }
  },

  panelOf: ({ pageOf }, use) =>
    use(async (role) => {
      const page = await pageOf(role)
      await page.goto('/coach/')
      return page
    }),

  panel: async ({ panelOf }, use) => use(await panelOf('senior')),
})

/** Screens for `test.use`. */
export const screens = {
  phone: { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true },
  desk: { viewport: { width: 1280, height: 800 } },
}

/** Stores the session before the browser's first page runs its own scripts. After signing out there, it stays so. */
function remember(kept: Record<string, string>) {
  if (document.cookie.includes('remembered')) return
  // biome-ignore lint/suspicious/noDocumentCookie: the Cookie Store API is asynchronous, which is too late here
  document.cookie = 'remembered=1; path=/'
  Object.assign(localStorage, kept)
}

/** Returns the local storage of a browser signed in with this role. Skips the password, whose check is slow. */
export async function signedIn(
  { account, backend, url }: Town,
  role: string,
): Promise<Record<string, string>> {
  const kept = new Map<string, string>()
  const store = {
    getItem: (name: string) => kept.get(name) ?? null,
    setItem: (name: string, value: string) => void kept.set(name, value),
    removeItem: (name: string) => void kept.delete(name),
  }
  const { email } = account(role)
  const [row] = await backend.sql`select id, lender from identity.accounts where email = ${email}`
  const session = await openSession(backend, backend.sql, row!.id, email, row!.lender)
  const { auth } = connect({ url, key: '', store, fetch: async () => Response.json(session) })
  await auth.signIn(email, '')
  return Object.fromEntries(kept)
}

/**
 * Loses the answers to requests with these words in their address (`food_logs/upsert`, `rest/v1/transaction`,
 * `functions/v1/ai`): the server does its work, but the page hears nothing. Returns a function that ends this. By default
 * it loses all answers until then.
 */
export async function loseAnswer(page: Page, words: string, times?: number): Promise<() => void> {
  let isMended = false
  const lose = async (route: Route) => {
    if (isMended) return route.fallback()
    await route.fetch()
    await route.abort()
  }
  await page.route(withWords(words), lose, { times })
  return () => {
    isMended = true
  }
}

/** Makes such requests hang, without an answer or an error. The returned function lets these and later ones through. */
export async function hang(page: Page, words: string): Promise<() => void> {
  let mend = () => {}
  const mended = new Promise<void>((done) => {
    mend = done
  })
  await page.route(withWords(words), async (route) => {
    await mended
    await route.fallback()
  })
  return mend
}

const withWords = (words: string) => (address: URL) => address.pathname.includes(words)

/**
 * Lets a failed read succeed (`mend`) and presses "נסה שוב", unless the page has already loaded the data by itself: it tries again
 * some seconds after a failure.
 */
export async function retry(part: Page | Locator, mend: () => unknown): Promise<void> {
  const button = part.getByRole('button', { name: 'נסה שוב' }).first()
  await expect(button).toBeVisible()
  await mend()
  await expect(async () => {
    if (await button.isVisible()) await button.click({ timeout: 1000 })
  }).toPass()
}

/** Waits until all requests of the page are answered, and the answers led to no further ones. */
export async function settled(page: Page): Promise<void> {
  for (let last: Request | undefined; ; ) {
    const requests = (await page.requests()).filter((request) => !request.url().includes('/realtime/')) // stays open
    if (requests.at(-1) === last) return
    last = requests.at(-1)
    await Promise.all(requests.map((request) => request.response()))
    await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))))
  }
}

/** Opens the same page in a second tab, as people do who forget about the first one. */
export async function secondTab(page: Page): Promise<Page> {
  const tab = await page.context().newPage()
  await tab.goto(page.url())
  return tab
}

/**
 * Measures how much a page's main thread works. `run` evaluates an expression without Playwright, which would copy the page at
 * each step.
 */
export async function workOf(page: Page) {
  const measured = await mainThread(page)
  const other = await mainThread(await page.context().newPage())
  const known = () => other.timeOf(() => other.run(`(${buildLines})()`))
  return {
    run: measured.run,
    /**
     * Returns how many times the work of building 500 simple lines these steps take on average. Both are measured in turn, because
     * a busy machine slows both down: the times can triple, but their ratio hardly changes.
     */
    async ratioOf(...steps: (() => Promise<unknown>)[]): Promise<number> {
      let [own, lines] = [0, await known()]
      for (const step of steps) {
        own += await measured.timeOf(step)
        lines += await known()
      }
      return own / steps.length / (lines / (steps.length + 1))
    },
  }
}

/** Builds 500 lines and removes them again. */
function buildLines() {
  for (let place = 0; place < 500; place++) {
    const line = document.createElement('p')
    line.innerHTML = `<b>line ${place}</b> <button>press</button>`
    document.body.append(line)
  }
  document.body.getBoundingClientRect()
  document.body.replaceChildren()
}

async function mainThread(page: Page) {
  const browser = await page.context().newCDPSession(page)
  await browser.send('Performance.enable', { timeDomain: 'threadTicks' }) // leaves out the time of other programs
  const worked = async () =>
    (await browser.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value
  return {
    run: (expression: string) => browser.send('Runtime.evaluate', { expression, awaitPromise: true }),
    async timeOf(step: () => Promise<unknown>): Promise<number> {
      const before = await worked()
      await step()
      return (await worked()) - before
    },
  }
}

/**
 * Keeps the short messages that appear after a press in an attribute of the page. They leave the page within seconds, before a busy
 * machine has looked.
 */
export function keepNotices() {
  const known = new WeakSet<Element>()
  let kept: string[] = []
  const keep = (texts: string[]) => {
    kept = texts
    document.documentElement.setAttribute('data-notices', kept.join('\n'))
  }
  new MutationObserver(() => {
    for (const toast of document.querySelectorAll('.toast')) {
      if (!known.has(toast)) keep([...kept, toast.textContent.replace(/\s+/g, ' ').trim()])
      known.add(toast)
    }
  }).observe(document, { childList: true, subtree: true })
  const forget = ({ detail }: UIEvent) => {
    if (detail <= 1) keep([]) // not at the second click of a double click
  }
  addEventListener('mousedown', forget, true)
  addEventListener('keydown', forget, true)
}

/** Returns the short messages that have appeared at the bottom of the page since the last press, also those that are gone. */
export const notices = async (page: Page): Promise<string[]> =>
  (await page.locator('html').getAttribute('data-notices'))?.split('\n').filter(Boolean) ?? []

/** Expects this text in one of these messages. */
export const notice = (page: Page, text: string) =>
  expect(page.locator('html')).toHaveAttribute(
    'data-notices',
    new RegExp(text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')),
  )

/** Waits until an element shows this text, even if only for a moment. Call it before the press that leads to it. */
export const appears = (part: Locator, text: string): Promise<void> =>
  part.evaluate(
    (element, text) =>
      new Promise<void>((done) => {
        const look = () => {
          if (!element.textContent.includes(text)) return
          observer.disconnect()
          done()
        }
        const observer = new MutationObserver(look)
        observer.observe(element, { childList: true, characterData: true, subtree: true })
        look()
      }),
    text,
  )

/** The list of the coach's trainees, and the button of one of them. */
export const list = (page: Page) => page.getByRole('complementary', { name: 'המתאמנים שלי' })
export const trainee = (page: Page, name: string) => list(page).getByRole('button', { name, exact: true })

export async function openTrainee(page: Page, name: string): Promise<void> {
  await page.locator('#page-head').waitFor() // rendered together with the navigation bar
  // Only on a phone, where the list is a drawer.
  const bar = page.getByRole('navigation', { name: 'ניווט', exact: true })
  if (await bar.isVisible()) await bar.getByRole('button', { name: 'מתאמנים' }).click()
  await trainee(page, name).click()
  await expect(page.getByRole('heading', { level: 1, name })).toBeVisible()
}

/** Opens a section of a card if it is closed. The device remembers which sections were opened. */
export const unfold = (page: Page, title: string): Promise<void> =>
  openLine(page.getByRole('heading', { name: title }).getByRole('button'))

/** Presses the button of a closed line. Looks and presses in one step: between two, the line could open by itself. */
export async function openLine(button: Locator): Promise<void> {
  await button.evaluate((button: HTMLElement) => button.ariaExpanded === 'false' && button.click())
  await expect(button).toHaveAttribute('aria-expanded', 'true')
}

/** Opens the training plan of the open card, and returns its editor. */
export async function openPlan(page: Page): Promise<Locator> {
  await page.getByRole('navigation', { name: 'ניווט בכרטיס' }).getByRole('button', { name: 'אימון' }).click()
  return page.locator('#training')
}

/** Signs a form's canvas with one stroke. */
export async function drawSignature(page: Page, canvas: Locator): Promise<void> {
  await canvas.scrollIntoViewIfNeeded()
  const { x, y } = (await canvas.boundingBox())!
  await page.mouse.move(x + 40, y + 30)
  await page.mouse.down()
  await page.mouse.move(x + 120, y + 50, { steps: 5 })
  await page.mouse.up()
}

/** Returns a coach's credits. */
export const creditsOf = async (sql: Sql, coach = 'roni@example.test') =>
  (await sql`select balance from coach_tokens where coach_email = ${coach}`)[0]!.balance as number

/** Returns the one-time link from the last mail to this address. */
export async function newestLink({ settings }: Town, email: string): Promise<string> {
  const outbox = join(settings.dataDir, 'outbox')
  const mails = (await readdir(outbox)).filter((name) => name.includes(email)).sort()
  return (await readFile(join(outbox, mails.at(-1)!), 'utf8')).match(/href="([^"]+)"/)![1]!
}
