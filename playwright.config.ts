import { defineConfig } from '@playwright/test'
import { chromiumShell } from './commands/system.ts'

process.env.TZ = 'Asia/Jerusalem' // a test's "today" is then also the page's, even late in the evening

/** Runs the end-to-end tests ("roads") in a real browser. `tests/road.ts` gives each test its own server and data. */
export default defineConfig({
  testDir: 'tests',
  testMatch: '*.road.ts',
  globalSetup: './tests/first-town.ts',
  fullyParallel: true,
  workers: '75%', // of the processors
  timeout: 120_000, // only ends what hangs, because a busy machine may be slow
  retries: 1, // for a machine that was busy for a moment: a real fault fails twice
  quiet: true, // hides the mail that tests send
  expect: { timeout: 20_000 },
  use: {
    actionTimeout: 30_000,
    launchOptions: { executablePath: chromiumShell() },
    locale: 'he-IL',
    timezoneId: 'Asia/Jerusalem',
    contextOptions: { reducedMotion: 'reduce' }, // a click waits for animations, which took a third of the time
    serviceWorkers: 'block', // it takes over a page at some point, and its requests then bypass the tests' routes
    screenshot: 'only-on-failure',
    trace: 'on-first-retry',
  },
})
