import { defineConfig } from '@playwright/test'
import { chromiumShell } from './commands/system.ts'

process.env.TZ = 'Asia/Jerusalem' // what a road calls today is the day on the page, late in the evening too

/** Roads through the whole system in a real browser; `tests/road.ts` gives each its own server and data. */
export default defineConfig({
  testDir: 'tests',
  testMatch: '*.road.ts',
  globalSetup: './tests/first-town.ts',
  fullyParallel: true,
  workers: '75%', // of the processors
  timeout: 120_000, // ends what hangs; a busy machine may take its time
  retries: 1, // a machine that was busy for a moment is asked again; what fails twice is a fault
  quiet: true, // mail that a road sends is printed otherwise
  expect: { timeout: 20_000 },
  use: {
    actionTimeout: 30_000,
    launchOptions: { executablePath: chromiumShell() },
    locale: 'he-IL',
    timezoneId: 'Asia/Jerusalem',
    contextOptions: { reducedMotion: 'reduce' }, // a press waits until nothing moves, which took a third of the time
    serviceWorkers: 'block', // it takes over a page at some moment, and its requests then pass by what a road does to the line
    screenshot: 'only-on-failure',
    trace: 'on-first-retry',
  },
})
