/*
 * Keeps the figures of the live grade board in step with the field and the class. An effect
 * follows item, student, text and standings, and fills `shown` after a short rest. While something
 * is typed, the latest entry is graded from that text; afterwards it is looked up among the
 * class's entries by the student last typed for.
 */
import { computed, effect, type ReadonlySignal, signal } from '@preact/signals'
import type { Clock } from '../../../../../kit/env/env.ts'
import type { GradeEntry } from '../../../score-entry/live-grade/board.ts'
import { judge } from '../../../score-entry/live-grade/judge.ts'
import type { LiveGradeProps } from '../../../score-page/live-grade.tsx'
import { type ExamItem, isGraded } from '../work/exams.ts'
import type { Pupil } from '../work/pupils.ts'
import { resultOf, type Standing } from '../work/standings.ts'
import type { Entry } from './entry.ts'
import { previewScore, readResult } from './results.ts'

/** Keys and the next student are drawn first. */
const REST_MS = 150

interface Deps {
  clock: Pick<Clock, 'after'>
  item: ReadonlySignal<ExamItem>
  entry: Pick<Entry, 'current' | 'text'>
  standings: ReadonlySignal<ReadonlyMap<string, Standing>>
  classSize: number
}

/** What the typed result, or the one just saved, is worth, and how the class stands; nothing without full marks. */
export function followLiveGrade(deps: Deps): ReadonlySignal<LiveGradeProps | undefined> {
  const { clock, entry, standings, classSize } = deps
  const shown = signal<LiveGradeProps | undefined>(undefined)
  const entries = computed(() =>
    [...standings.value.values()].map((one) => liveGradeOf(deps.item.value, one.pupil, resultOf(one))),
  )
  // Saving moves the turn on and empties the field, so the student just typed for is remembered
  // here. It counts for the same item only: after a switch the key is undefined and finds nobody.
  let last: { item: ExamItem; key: string } | undefined

  effect(() => {
    const [item, pupil, typed] = [deps.item.value, entry.current.value, entry.text.value.trim()]
    standings.value
    if (pupil && typed) last = { item, key: pupil.key }
    const key = last?.item === item ? last.key : undefined
    // The returned value becomes the effect's cleanup, which runs before its next round: a second
    // key after 100 ms drops the first wait and starts a new one of 150 ms.
    return clock.after(REST_MS, () => {
      const { maxScore, table } = item.rules
      // The class is graded at this point, since a computed does its work when read. The effect
      // therefore reads `standings` itself, or a saved result would not wake it.
      const all = entries.peek()
      const latest = pupil && typed ? liveGradeOf(item, pupil, typed) : all.find((one) => one.key === key)
      shown.value =
        maxScore && maxScore > 0
          ? {
              entries: all,
              latest,
              maxScore,
              total: classSize,
              unit: isGraded(item) ? '' : item.unit,
              title: `本班 · ${item.name}`,
              mixedGender: !!(table?.男 ?? table?.女),
            }
          : undefined
    })
  })
  return shown
}

function liveGradeOf(item: ExamItem, { key, name, sex }: Pupil, text: string): GradeEntry {
  const { table, maxScore, criterion } = item.rules
  const result = isGraded(item) ? text : readResult(item, text)
  const score = result === undefined ? undefined : previewScore(item, sex, result)
  // Without a score the student stays in the list, by key and name alone.
  if (score === undefined) return { key, name }
  if (criterion !== 'measure') return { key, name, score, judge: judge({ score, maxScore }) }
  // The rows for the student's sex come first, then those under the empty key, which also serve a
  // student of unknown sex.
  const rows = table?.[sex === '男' || sex === '女' ? sex : ''] ?? table?.['']
  return { key, name, score, raw: result, judge: judge({ rows, raw: result, score, maxScore }) }
}
