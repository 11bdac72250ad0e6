import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['**/*.test.ts'],
    exclude: ['node_modules/**', 'dist/**', '.data/**'],
    globalSetup: ['tests/setup.ts'],
    hookTimeout: 60_000,
    testTimeout: 20_000,
    silent: 'passed-only', // only a failed test shows what it printed
  },
})
