import { defineConfig } from '@playwright/test'
import { chromium, chromiumShell } from './commands/system.ts'

process.env.TZ = 'Asia/Jerusalem' // so that tests and pages agree on the day, even late in the evening

/** Runs the end-to-end tests ("roads") in a real browser. `tests/road.ts` gives each test its own server and data. */
export default defineConfig({
  testDir: 'tests',
  testMatch: '*.road.ts',
  globalSetup: './tests/first-town.ts',
  fullyParallel: true,
  workers: '50%', // of the processors: a test keeps two busy, with its browser, server and database
  timeout: 120_000, // generous, because a busy machine may be slow
  retries: 1, // a busy machine may fail a test once; a real fault fails twice
  quiet: true, // hides the mail that tests send
  expect: { timeout: 20_000 },
  use: {
    actionTimeout: 30_000,
    launchOptions: {
      executablePath: chromiumShell() || chromium(),
      args: ['--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream'], // a microphone for voice messages
    },
    locale: 'he-IL',
    timezoneId: 'Asia/Jerusalem',
    contextOptions: { reducedMotion: 'reduce' }, // clicks wait for animations to end, which took a third of the time
    serviceWorkers: 'block', // a service worker's requests would bypass the routes that tests set up
    screenshot: 'only-on-failure',
    trace: 'on-first-retry',
  },
})
