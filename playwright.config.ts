import { defineConfig } from '@playwright/test'

/** Roads through the whole system in a real browser; each file's server and data come from `tests/town.ts`. */
export default defineConfig({
  testDir: 'tests',
  testMatch: '*.road.ts',
  fullyParallel: false,
  workers: 4,
  timeout: 60_000,
  expect: { timeout: 10_000 },
  use: {
    launchOptions: { executablePath: process.env.CHROMIUM || '/usr/bin/chromium' },
    locale: 'he-IL',
    timezoneId: 'Asia/Jerusalem',
    screenshot: 'only-on-failure',
    trace: 'retain-on-failure',
  },
})
