import type { LineUpPoint } from '../view.ts'

/** Present, absent, late. On this page 假 is absence, not leave. */
export type LineUpMark = '到' | '假' | '迟'

/** By line-up key. Whoever has none has not been looked at yet. */
export type Marks = ReadonlyMap<string, LineUpMark>

export const withMark = (marks: Marks, key: string, mark: LineUpMark): Marks => new Map(marks).set(key, mark)

export const allPresent = (points: readonly LineUpPoint[]): Marks =>
  new Map(points.map(({ key }) => [key, '到']))

/** On the photo a head that nobody has looked at seems present, so the first tap makes it absent. */
export const afterHeadTap = (mark: LineUpMark | undefined): LineUpMark => (mark === '假' ? '到' : '假')

/** On the card the first tap confirms. */
export const afterCardTap = (mark: LineUpMark | undefined): LineUpMark => (mark === '到' ? '假' : '到')

/** Marks may outlive their labels; only those of the present points count. */
export function confirmedCount(marks: Marks, points: readonly LineUpPoint[]): number {
  return new Set(points.map(({ key }) => key).filter((key) => marks.get(key) === '到')).size
}
