import type { OpenTiming } from '../../../timing/stopwatch/record.ts'
import { isTimingOf, type TimedTest } from '../run/stopwatch-key.ts'
import { PRESETS, plainItem, runNamed, type TestItem } from './items.ts'

interface Deps {
  /** The class and lesson of the page. */
  place: Omit<TimedTest, 'item'>
  address: URL
  /** The teacher's own timing, whatever it is for. */
  open: OpenTiming | undefined
  /** The item that the class was last tested in. */
  recalled: TestItem
  /** The item's test has times that are nobody's scores. */
  holdsTimes(item: TestItem): boolean
  /** The item of this name, where a typed result was forgotten in its test. */
  forgotten(name: string): TestItem | undefined
}

/**
 * The item that the page opens with. A race goes on whichever way the page was left, and so does a heat that waits for
 * its runners: another class may have chosen its own item since.
 */
export function firstItem({ place, address, open, recalled, holdsTimes, forgotten }: Deps): TestItem {
  const named = (name: string) => (name === recalled.name ? recalled : runNamed(name))
  const timed = open && named(open.label)
  if (timed && isTimingOf({ ...place, item: timed }, open, address)) return timed
  const asked = address.searchParams.get('p')
  const left = asked && forgotten(asked)
  if (left) return left
  const runs = PRESETS.filter(({ timing }) => timing).map(plainItem)
  return [...(asked ? [named(asked)] : []), recalled, ...runs].find(holdsTimes) ?? recalled
}
