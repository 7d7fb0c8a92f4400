import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** Short to read and long to run: begun last, they would be waited for. */
const LONG = /\/scenarios\/(term|whole-pages|look|no-dead-end)\.test\.ts$/

/** Where no durations are known, as in a fresh clone, the largest files come first; these few still before them. */
export default class LongFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files)
    const groupOf = ({ project }: TestSpecification) => project.config.sequence.groupOrder
    const isLong = ({ moduleId }: TestSpecification) => LONG.test(moduleId)
    return sorted.sort((a, b) => groupOf(a) - groupOf(b) || Number(isLong(b)) - Number(isLong(a)))
  }
}
