import type { Reporter, TestModule } from 'vitest/node'

/** Ends the run with one plain line that continuous integration reads, below the tests that passed by luck. */
export default class ClosingLine implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]): void {
    const count = { passed: 0, failed: errors.length, skipped: 0, pending: 0 }
    const unsteady: string[] = []
    for (const module of modules) {
      // A file that breaks outside its tests would otherwise not count at all.
      count.failed += module.errors().length
      for (const test of module.children.allTests()) {
        count[test.result().state] += 1
        if (test.diagnostic()?.flaky) unsteady.push(`${module.relativeModuleId}: ${test.fullName}`)
      }
    }
    if (unsteady.length > 0) console.log(`\nPassed only at a further try:\n${unsteady.join('\n')}`)
    const skipped = count.skipped + count.pending
    console.log(`\n${count.passed} passed, ${count.failed} failed${skipped ? `, ${skipped} skipped` : ''}`)
  }
}
