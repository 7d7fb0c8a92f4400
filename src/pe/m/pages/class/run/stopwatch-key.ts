import type { OpenTiming } from '../../../timing/stopwatch/record.ts'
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
    open?.key === earlier && !open.businessContext && !test.lessonScope && sameClass(open.origin, address)
  return isOurs ? earlier : `class:${timingSource(test)}`
}

function sameClass(origin: string, address: URL): boolean {
  try {
    const { origin: site, pathname, searchParams } = new URL(origin)
    const same = (name: string) => (searchParams.get(name) ?? '') === (address.searchParams.get(name) ?? '')
    return site === address.origin && pathname === address.pathname && ['c', 'cid', 'pcid', 't'].every(same)
  } catch {
    return false
  }
}
