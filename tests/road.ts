/**
 * What every road starts from: a town of its own, so that no test finds what another one left, and people who
 * have signed in on browsers of their own.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type BrowserContext, test as base, expect, type Locator, type Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { connect } from '../backend/client/client.ts'
import { openSession } from '../backend/identity/sessions.ts'
import { todayStr } from '../domain/calendar.ts'
import { copyOf, install, type Original, openTown, remove, type Town } from './town.ts'

export { expect }

interface Road {
  town: Town
  /** The town's database, past all row rules. */
  sql: Sql
  /** An empty page in a browser of his own, where the first person with this role has signed in. */
  pageOf(role: string): Promise<Page>
  /** The coach panel, opened by him. */
  panelOf(role: string): Promise<Page>
  /** The panel of the senior coach, whom most roads are about. */
  panel: Page
}

export const test = base.extend<Road>({
  // biome-ignore lint/correctness/noEmptyPattern: the fixtures that one needs are read from this pattern
  async town({}, use) {
    const first: Original = JSON.parse(process.env.FIRST_TOWN!)
    // After midnight, what its people ate today was eaten yesterday.
    const isOfToday = first.day === todayStr()
    const installation = await (isOfToday ? copyOf(first) : install(undefined, first.database.server))
    const town = await openTown(installation, { timetable: false })
    await use(town)
    await town.stop()
    await remove(installation)
  },

  /** So `page.goto('/login/')` goes to this town. */
  baseURL: ({ town }, use) => use(town.url),

  sql: ({ town }, use) => use(town.backend.sql),

  async pageOf({ browser, town }, use) {
    const contexts: BrowserContext[] = []
    await use(async (role) => {
      const context = await browser.newContext()
      contexts.push(context)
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

/** What people hold or sit at, for `test.use`. */
export const screens = {
  phone: { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true },
  desk: { viewport: { width: 1280, height: 800 } },
}

/** On the first page of a browser, before its own scripts. Whoever signs out there later stays so. */
function remember(kept: Record<string, string>) {
  if (document.cookie.includes('remembered')) return
  // biome-ignore lint/suspicious/noDocumentCookie: the other way to write one is only done after the page has begun
  document.cookie = 'remembered=1; path=/'
  Object.assign(localStorage, kept)
}

/** What a browser's local storage keeps of somebody who has signed in: here without his password, whose check is slow. */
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
  const [row] = await backend.sql`select id, proved_email from identity.accounts where email = ${email}`
  const session = await openSession(backend, backend.sql, row!.id, email, { proved_email: row!.proved_email })
  const { auth } = connect({ url, key: '', store, fetch: async () => Response.json(session) })
  await auth.signIn(email, '')
  return Object.fromEntries(kept)
}

/**
 * A line on which answers get lost, for requests with these words in their address (`food_logs/upsert`,
 * `rpc/spend_tokens`, `functions/v1/ai`): what they ask for is done, and the page hears nothing of it. Gives what mends it.
 */
export async function loseAnswer(page: Page, words: string): Promise<() => void> {
  let isMended = false
  await page.route(withWords(words), async (route) => {
    if (isMended) return route.fallback()
    await route.fetch()
    await route.abort()
  })
  return () => {
    isMended = true
  }
}

/** A line on which such requests hang: no answer, no error. Once mended, it carries also those that hang on it. */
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

/** The same page once more beside it, as somebody has it who forgot the first one. */
export async function secondTab(page: Page): Promise<Page> {
  const tab = await page.context().newPage()
  await tab.goto(page.url())
  return tab
}

/**
 * Tells how long the page's own thread has worked, in milliseconds: unlike a clock, it does not count what else the
 * machine does. Gives also how to run an expression there, past Playwright, which copies the page at each step.
 */
export async function workOf(page: Page) {
  const browser = await page.context().newCDPSession(page)
  await browser.send('Performance.enable', { timeDomain: 'threadTicks' })
  return {
    run: (expression: string) => browser.send('Runtime.evaluate', { expression, awaitPromise: true }),
    async worked(): Promise<number> {
      const { metrics } = await browser.send('Performance.getMetrics')
      return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
    },
  }
}

/** The short line at the foot of the page. */
export const notice = (page: Page, text: string) => expect(page.locator('.toasts')).toContainText(text)

/** The coach's trainees, and one of them. */
export const list = (page: Page) => page.getByRole('complementary', { name: 'המתאמנים שלי' })
export const trainee = (page: Page, name: string) => list(page).getByRole('button', { name, exact: true })

export async function openTrainee(page: Page, name: string): Promise<void> {
  await page.locator('#page-head').waitFor() // drawn together with the bar below
  const bar = page.getByRole('navigation', { name: 'ניווט', exact: true }) // of a phone, where the list is a drawer
  if (await bar.isVisible()) await bar.getByRole('button', { name: 'מתאמנים' }).click()
  await trainee(page, name).click()
  await expect(page.getByRole('heading', { level: 1, name })).toBeVisible()
}

/** Opens a section of a card, unless it is open: what one opens stays open on this device. */
export async function unfold(page: Page, title: string): Promise<void> {
  const line = page.getByRole('heading', { name: title }).getByRole('button')
  if ((await line.getAttribute('aria-expanded')) === 'false') await line.click()
}

/** The training plan on the open card, with its editor. */
export async function openPlan(page: Page): Promise<Locator> {
  await page.getByRole('navigation', { name: 'ניווט בכרטיס' }).getByRole('button', { name: 'אימון' }).click()
  return page.locator('#training')
}

/** How many credits a coach has. */
export const creditsOf = async (sql: Sql, coach = 'roni@example.test') =>
  (await sql`select balance from coach_tokens where coach_email = ${coach}`)[0]!.balance as number

/** The one-time link in the last mail to somebody. */
export async function newestLink({ settings }: Town, email: string): Promise<string> {
  const outbox = join(settings.dataDir, 'outbox')
  const mails = (await readdir(outbox)).filter((name) => name.includes(email)).sort()
  return (await readFile(join(outbox, mails.at(-1)!), 'utf8')).match(/href="([^"]+)"/)![1]!
}
