import type { OpenTiming } from '../../../timing/stopwatch/record.ts'
import { isSamePage } from '../../../timing/stopwatch/way-back.ts'
import type { TestItem } from '../test/items.ts'

/** What a timing of this page is for. */
export interface TimedTest {
  /** As far as they are known: the roster class, or else its name. */
  classId: string
  className: string
  peClassId: string
  item: TestItem
  /** Tells lessons apart; empty outside one. */
  lessonScope: string
}

export function timingSource({ classId, className, peClassId, item, lessonScope }: TimedTest): string {
  return JSON.stringify([classId || className, peClassId, className, item.name, '', lessonScope])
}

/**
 * The key of the page's timing. Earlier versions named the item alone: such a timing goes on where it was started,
 * and nowhere else.
 */
export function timingKey(test: TimedTest, open: OpenTiming | undefined, address: URL): string {
  const earlier = `class:${test.item.name}`
  const isOurs =
    open?.key === earlier &&
    !open.businessContext &&
    !test.lessonScope &&
    isSamePage(open.origin, address, ['c', 'cid', 'pcid', 't'])
  return isOurs ? earlier : `class:${timingSource(test)}`
}

/** Whether the teacher's open timing is for this test. */
export const isTimingOf = (test: TimedTest, open: OpenTiming | undefined, address: URL): boolean =>
  open !== undefined && open.key === timingKey(test, open, address)
