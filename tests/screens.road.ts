/**
 * Checks the accessibility of every main screen on a phone: names for screen readers, contrast, sizes. Add a new screen
 * to the list of those who see it.
 */
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import type { Page } from '@playwright/test'
import { addClass, addWeeklyClass } from './classes.ts'
import { minutesAgo } from './moments.ts'
import { expect, screens, test, trainee } from './road.ts'

/** Screens by name, each with the way to it from the one before. */
type Screens = Record<string, (page: Page) => Promise<unknown>>

/**
 * Returns a step, so the result can stand in a list as it is or be called at once with a page. A
 * string matches a name that contains it, and `first` avoids a failure when several buttons match.
 */
const press = (name: string) => (page: Page) => page.getByRole('button', { name }).first().click()
/**
 * With two dialogs open this presses the close button that comes first in the document, so a step
 * after such a screen has to close them in the right order, as `types` does.
 */
const close = (page: Page) => page.getByRole('dialog').getByRole('button', { name: 'סגור' }).first().click()

/**
 * Each entry loads its own address, so these don't depend on one another. In the other lists an
 * entry mostly starts from what the one before left open.
 */
const atTheDoor: Screens = {
  'sign-in': (page) => page.goto('/login/'),
  privacy: (page) => page.goto('/privacy/'),
  async calculator(page) {
    await page.goto('/calculator/')
    for (const name of ['חיטוב', 'גבר', 'א׳']) await press(name)(page)
    for (const [name, value] of Object.entries({ משקל: '80', גובה: '178', גיל: '28' }))
      await page.getByLabel(name).fill(value)
    // The check that follows runs once and doesn't wait. Without this line it could look at the
    // form before the result is there.
    await expect(page.getByText('1,960')).toBeVisible()
  },
  'terms of the track': (page) => page.goto('/freelancer-terms/'),
  join: (page) => page.goto('/join/'),
  'coach sign-up': (page) => page.goto('/coach-signup/'),
  film: (page) => page.goto('/zorvane-ad/'),
  async shop(page) {
    await page.goto('/shop/')
    await expect(page.getByText('שייקר')).toBeVisible()
  },
}

/**
 * One walk through the panel, where the order matters: a dialog stays open for its check, and a
 * later entry closes it. A new entry in the middle has to leave the page as the next one expects
 * it.
 */
const ofCoach: Screens = {
  lobby: (page) => expect(page.getByRole('region', { name: 'דורשים תשומת לב' })).toBeVisible(),
  async records(page) {
    await page.getByRole('navigation', { name: 'ניווט', exact: true }).getByText('ניהול').click()
    await press('ליגה')(page)
    await expect(page.locator('.podium li')).toHaveCount(3)
  },
  async league(page) {
    await press('ליגת החודש')(page)
    await expect(page.locator('.league li').first()).toBeVisible()
  },
  async notices(page) {
    await page.getByRole('dialog', { name: 'ליגת הקבוצה' }).getByRole('button', { name: 'סגור' }).click()
    await close(page)
    await press('התראות')(page)
  },
  async list(page) {
    await close(page)
    await page.getByRole('navigation', { name: 'ניווט', exact: true }).getByText('מתאמנים').click()
    await expect(trainee(page, 'אורי כהן')).toBeInViewport()
  },
  'new trainee': press('+ הוסף'),
  async card(page) {
    await press('ביטול')(page)
    await trainee(page, 'דנה לוי').click()
    await expect(page.getByRole('heading', { level: 1, name: 'דנה לוי' })).toBeFocused()
  },
  'contact card': press('כרטיס קשר'),
  async 'open sections'(page) {
    await close(page)
    const closed = page.locator('.surface > .fold > header').getByRole('button', { expanded: false })
    // The locator is looked up anew each time: a section that opens no longer counts as closed, so
    // the next one becomes the first. A section that stayed closed would keep the loop going until
    // the test times out.
    while (await closed.count()) await closed.first().click()
    await expect(page.locator('main').locator('.loading, .skeleton')).toHaveCount(0)
  },
  receipt: press('+ הנפק קבלה'),
  async exercise(page) {
    await close(page)
    await page.locator('#training .line').first().click()
  },
  declaration: press('צפה'),
  async strength(page) {
    await close(page)
    await press('גרף התקדמות לפי תרגיל')(page)
  },
  async 'lost films'(page) {
    await close(page)
    await press('תקן סרטונים בתוכניות')(page)
    await expect(page.getByRole('dialog')).toContainText('בטוח להחיל')
  },
  async report(page) {
    await close(page)
    await press('דוח AI')(page)
    await expect(page.getByRole('dialog')).toContainText('מה התחזק')
  },
}

const ofTrainee: Screens = {
  home: (page) => expect(page.locator('#home-launcher')).toBeVisible(),
  async menu(page) {
    await press('תפריט')(page)
    await press('תפריט מוצע')(page)
  },
  async meal(page) {
    await press('ארוחת בוקר — נאכל')(page)
    await expect(page.getByRole('dialog')).toContainText('בטל סימון')
  },
  async 'own values'(page) {
    await close(page)
    await page.getByRole('tab', { name: 'הערכים שלי' }).click()
    await press('הוסף מזון ידני')(page)
  },
  'food chat': press('תמליץ לי על ארוחה'),
  async water(page) {
    await close(page)
    await press('מדידות')(page)
  },
  async 'records boards'(page) {
    await press('שיאים')(page)
    await expect(page.locator('.podium li')).toHaveCount(3)
  },
  async history(page) {
    await press('היסטוריה')(page)
    await expect(page.locator('.workout-journal')).toBeVisible()
  },
  async account(page) {
    await press('חבילת ליווי')(page)
    await press('מצב כספי')(page)
  },
  'reported payment': press('שילמתי'),
  'food library': (page) => page.goto('/food/'),
  food: (page) => page.locator('.food-tile').first().click(),
  'exercise library': (page) => page.goto('/exercises/'),
  'exercise film': (page) => page.locator('.exercise-card').first().click(),
}

const aroundWorkout: Screens = {
  profile: press('הפרטים שלי'),
  async guide(page) {
    await close(page)
    await press('איך זה עובד')(page)
  },
  async plan(page) {
    await close(page)
    await press('תוכנית האימונים שלי')(page)
    await press('נפח שבועי')(page)
    await press('יום א׳')(page)
  },
  workout: press('▶ החל אימון'),
  // `inWorkout` is a constant declared further down, so it may be used only inside a function that
  // runs later. Calling it while this list is being built would throw.
  swap: (page) => inWorkout(page, '🔄 החלפה'),
  async journal(page) {
    await close(page)
    // The pattern ties the match to the start of the name and leaves the rest open, whereas a
    // plain string would match anywhere in it.
    await inWorkout(page, /^יומן הערות/)
  },
}

const ofOwner: Screens = {
  home: (page) => expect(page.getByText('הזמנות שממתינות לתשלום')).toBeVisible(),
  async shop(page) {
    await press('הזמנות שממתינות לתשלום')(page)
    await press('קטלוג')(page)
    await press('שיחות שלא הושלמו')(page)
    await expect(page.getByText('יוני')).toBeVisible()
  },
  presenter: press('+ הגדר פרזנטור'),
  async product(page) {
    await close(page)
    await press('+ מוצר')(page)
  },
}

const inStudio: Screens = {
  async week(page) {
    await page.getByRole('navigation', { name: 'ניווט', exact: true }).getByText('ניהול').click()
    await page.getByRole('dialog').getByRole('button', { name: 'מצב סטודיו' }).click()
    await expect(page.locator('#studio .day .slot').first()).toBeVisible()
  },
  async class(page) {
    await page.locator('#studio .day .slot').first().click()
    await expect(page.locator('.class-people li').first()).toBeVisible()
    await press('מאמן ותפוסה')(page)
  },
  contact: (page) => page.locator('.class-people .studio-person').first().click(),
  async types(page) {
    // The contact card was opened from the class, so the last dialog is closed first and `close`
    // then gets the one beneath.
    await page.getByRole('dialog').last().getByRole('button', { name: 'סגור' }).click()
    await close(page)
    await press('עוד: סוגי שיעורים')(page)
    await page.getByRole('menuitem', { name: 'סוגי שיעורים' }).click()
    await expect(page.getByRole('dialog').getByRole('listitem').first()).toBeVisible()
  },
  async template(page) {
    await close(page)
    await press('עוד: סוגי שיעורים')(page)
    await page.getByRole('menuitem', { name: 'תבנית שבועית' }).click()
    await expect(page.getByRole('dialog').getByRole('listitem').first()).toBeVisible()
  },
}

/**
 * Looks only inside dialogs, so the workout has to be open already, and a button of the same name
 * on the page beneath isn't pressed.
 */
const inWorkout = (page: Page, name: string | RegExp) =>
  page.getByRole('dialog').getByRole('button', { name }).first().click()

test.use({
  ...screens.phone,
  contextOptions: { reducedMotion: 'reduce' }, // nothing is checked while it is still fading in
})

test('the main screens have no serious accessibility problems', async ({ page, panel, pageOf }) => {
  test.slow()
  await askAbout(page, atTheDoor)
  await askAbout(panel, ofCoach)
  const app = await pageOf('trainee')
  await app.goto('/dashboard/')
  await askAbout(app, ofTrainee)
})

test('the screens around a workout have no serious accessibility problems', async ({ pageOf }) => {
  test.slow()
  const app = await pageOf('trainee')
  await app.goto('/dashboard/')
  await askAbout(app, aroundWorkout)
})

test('the studio’s screens have no serious accessibility problems', async ({ panelOf, sql }) => {
  await addClass(sql, minutesAgo(1), { people: ['noam@example.test'] })
  await addWeeklyClass(sql, 0, '18:30')
  await askAbout(await panelOf('studio-owner'), inStudio)
})

test('the owner’s console has no serious accessibility problems', async ({ pageOf }) => {
  const page = await pageOf('owner')
  await page.goto('/admin/')
  await askAbout(page, ofOwner)
})

async function askAbout(page: Page, screens: Screens): Promise<void> {
  // Entries come in the order they were written, as the walk needs. A name made of digits alone,
  // such as '2', would jump to the front, because JavaScript lists such keys first.
  for (const [name, go] of Object.entries(screens)) {
    await go(page)
    // A soft failure is recorded under the screen's name and the walk goes on, so one run can
    // report several screens. A step in `go` that fails does end the walk.
    expect.soft(await barriers(page), name).toEqual([])
  }
}

/**
 * The file is read once, when the module loads, and the calls share the promise. `resolve` only
 * finds the path, because the browser needs the script as text.
 */
const axeSource = readFile(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

async function barriers(page: Page): Promise<string[]> {
  // Loading another address discards the page's globals, so the script is put in again before each
  // check.
  await page.evaluate(await axeSource)
  // This function runs in the browser and can't use variables from outside it. What it returns has
  // to survive being copied back to the test.
  const violations = await page.evaluate(async () => {
    const { axe } = window as unknown as { axe: typeof import('axe-core') }
    const asked = { exclude: '.watermark' } // meant for cameras
    return (await axe.run(asked, { resultTypes: ['violations'] })).violations
  })
  // Minor and moderate findings are dropped, and a rule lists at most three elements: one that
  // fails on ten gives three texts. An empty list means that the screen passed.
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) =>
      nodes.slice(0, 3).map(({ target, failureSummary }) => `${id} ${target}\n${failureSummary}`),
    )
}
