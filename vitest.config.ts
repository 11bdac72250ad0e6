import { defineConfig } from 'vitest/config'

const elsewhere = ['node_modules/**', 'dist*/**', '.data*/**']
/** Rules that need no server and leave nothing behind: one process may take file after file. */
const alone = ['domain/**/*.test.ts', 'public/**/*.test.ts']

export default defineConfig({
  test: {
    hookTimeout: 60_000,
    testTimeout: 20_000,
    silent: 'passed-only', // only a failed test shows what it printed
    projects: [
      { extends: true, test: { name: 'pages', include: alone, exclude: elsewhere, isolate: false } },
      {
        extends: true,
        test: {
          name: 'server',
          include: ['**/*.test.ts'],
          exclude: [...elsewhere, ...alone],
          globalSetup: ['tests/setup.ts'],
        },
      },
    ],
  },
})
