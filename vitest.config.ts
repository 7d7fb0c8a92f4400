import { defineConfig, type TestProjectConfiguration } from 'vitest/config'
import { builtText } from './build/built-text.ts'
import LongFirst from './build/long-first.ts'

/** These look at milliseconds, so they run apart, with cores to spare. */
const MILLISECONDS = [
  'scenarios/timing/stopwatch.test.ts',
  'scenarios/timing/timer.test.ts',
  'scenarios/scores/fitness-timing.test.ts',
]

export default defineConfig({
  plugins: [builtText()],
  test: {
    // Code of a tab that a test has ended may throw with nobody waiting for it; see src/kit/env/testing/life.ts.
    onUnhandledError: (error) => error.name !== 'TabDied',
    sequence: { sequencer: LongFirst },
    // A busy machine needs the one second that is usual for itself.
    expect: { poll: { timeout: 10_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['{src,stand-ins,build,bench}/**/*.test.{ts,tsx}'],
          environment: 'node',
          // For each of some 200 files, a thread starts in half a process's time.
          pool: 'threads',
          testTimeout: 30_000,
        },
      },
      scenarios('milliseconds', { include: MILLISECONDS, groupOrder: 1, maxWorkers: '50%' }),
      scenarios('scenarios', {
        include: ['scenarios/**/*.test.ts'],
        exclude: MILLISECONDS,
        groupOrder: 2,
        maxWorkers: '90%',
      }),
    ],
  },
})

interface ScenarioRun {
  include: string[]
  exclude?: string[]
  groupOrder: number
  maxWorkers: string
}

/** Teachers' journeys in a real browser, over one site and one browser for all of them. */
function scenarios(name: string, { groupOrder, ...run }: ScenarioRun): TestProjectConfiguration {
  return {
    extends: true,
    test: {
      ...run,
      name,
      environment: 'node',
      // Each wait has a limit of its own: this one only ends what hangs.
      testTimeout: 600_000,
      hookTimeout: 120_000,
      // They race a real browser against real time, on machines that others use too.
      retry: 2,
      // Every test brings its own phone, computer and cloud, so the files share what they import.
      isolate: false,
      sequence: { groupOrder },
      globalSetup: ['build/scenario-setup.ts', 'scenarios/support/browser-server.ts'],
    },
  }
}
