import { defineConfig } from 'vitest/config'
import { builtText } from './build/built-text.ts'

export default defineConfig({
  plugins: [builtText()],
  test: {
    // Code of a tab that a test has ended may throw with nobody waiting for it; see src/kit/env/testing/life.ts.
    onUnhandledError: (error) => error.name !== 'TabDied',
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['{src,stand-ins,build,bench}/**/*.test.{ts,tsx}'],
          environment: 'node',
          testTimeout: 30_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'scenarios',
          include: ['scenarios/**/*.test.ts'],
          environment: 'node',
          testTimeout: 240_000,
          hookTimeout: 120_000,
          // They race a real browser against real time, on machines that others use too.
          retry: 2,
          // After the unit tests and with cores to spare: some look at milliseconds.
          sequence: { groupOrder: 1 },
          maxWorkers: '50%',
          globalSetup: ['build/scenario-setup.ts', 'scenarios/support/browser-server.ts'],
        },
      },
    ],
  },
})
