import { defineConfig } from 'vitest/config'

const elsewhere = ['node_modules/**', 'dist*/**', '.data*/**']
/** Tests that need no server and leave nothing behind, so that one process can run file after file. */
const alone = ['domain/**/*.test.ts', 'public/**/*.test.ts', 'exercise-clips/**/*.test.ts']

export default defineConfig({
  test: {
    hookTimeout: 180_000,
    testTimeout: 180_000, // generous, because a busy machine may be slow
    expect: { poll: { timeout: 20_000 } },
    silent: 'passed-only', // prints the output of failed tests only
    projects: [
      {
        extends: true,
        test: {
          name: 'pages',
          include: alone,
          exclude: elsewhere,
          isolate: false,
          setupFiles: ['tests/afresh.ts'],
          env: { TZ: 'Asia/Jerusalem' }, // some tests are about the clock changes there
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
