import { defineConfig } from 'vitest/config'

const elsewhere = ['node_modules/**', 'dist*/**', '.data*/**']
/** Rules that need no server and leave nothing behind: one process may take file after file. */
const alone = ['domain/**/*.test.ts', 'public/**/*.test.ts']

export default defineConfig({
  test: {
    hookTimeout: 60_000,
    testTimeout: 60_000, // ends what hangs; a busy machine may take its time
    silent: 'passed-only', // only a failed test shows what it printed
    projects: [
      {
        extends: true,
        test: {
          name: 'pages',
          include: alone,
          exclude: elsewhere,
          isolate: false,
          setupFiles: ['tests/afresh.ts'],
          env: { TZ: 'Asia/Jerusalem' }, // where the clocks change that some of them ask about
        },
      },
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
