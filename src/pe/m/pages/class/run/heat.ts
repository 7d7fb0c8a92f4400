import { computed, type ReadonlySignal } from '@preact/signals'
import type { Say } from '../../../recording/messages.ts'
import { type RoundRoster, roundRoster } from '../../../score-page/run/round-roster.ts'
import { boundLaps, lapSeconds, type Round, withLap } from '../../../timing/run-roster/round.ts'
import { readResult, timeText } from '../entry/results.ts'
import type { Scoring } from '../entry/scoring.ts'
import type { TestBook } from '../test/book.ts'
import {
  type ClassTest,
  type Pupil,
  rowOf,
  withMeasured,
  withTimeAsLap,
  withTyped,
} from '../test/class-test.ts'
import { turnedOn } from '../test/pupils.ts'

/** Times on their way from the stopwatch to the runners. */
export interface Heat {
  readonly laps: ReadonlySignal<Round>
  /** How many laps have their student. */
  readonly bound: ReadonlySignal<number>
  /** What the run roster does to the laps. */
  readonly roster: RoundRoster
  /** Why no new timing may start; empty when it may. */
  refusesStart(): string
  lap(ms: number): void
  /** The timing has ended. Without laps, its time is the result of one runner. */
  stop(ms: number): void
  /** Takes over times that were measured on another page. */
  take(times: readonly number[]): boolean
  /** Makes the laps that have their student into scores. */
  save(): void
}

interface Deps {
  book: TestBook
  scoring: Scoring
  pupils: readonly Pupil[]
  mayRecord(): boolean
  maySettle(): boolean
  /** Nobody can be chosen for a result any more. */
  isClosed(): boolean
  stopwatchRuns(): boolean
  /** Hands over what was saved. */
  send(): void
  say: Say
}

const CHANGED = '当前课次或名单已变化，计次仍保留，请重新核对'

export function createHeat(deps: Deps): Heat {
  const { book, scoring, pupils, mayRecord, maySettle, isClosed, stopwatchRuns, send, say } = deps
  const laps = computed(() => book.test.value.laps)
  const refuse = (reason: string) => {
    say('warn', reason)
    return false
  }
  const keep = (next: Round) =>
    maySettle() ? book.change({ ...book.test.peek(), laps: next }) : refuse(CHANGED)
  const edits = roundRoster({
    round: () => laps.value,
    keep,
    text: timeText,
    read: (typed) => readResult(typed, book.item.peek().preset),
    mayClear: () => !stopwatchRuns(),
    place: withLap,
  })

  return {
    laps,
    bound: computed(() => boundLaps(laps.value).length),
    roster: {
      ...edits,
      assign(at, key) {
        if (rowOf(book.test.peek(), key)) return refuse('该学生本项目已录成绩，如需修改请先点他的名字改成绩')
        return pupils.some(({ uid, certain }) => certain && uid === key) && edits.assign(at, key)
      },
      clearRound: {
        count: edits.clearRound.count,
        run() {
          const count = laps.peek().length
          const cleared = edits.clearRound.run()
          if (cleared) say('ok', `已清除 ${count} 条计时成绩`, { ms: 4000 })
          return cleared
        },
      },
    },

    refusesStart() {
      if (!mayRecord()) return '请先核对本轮成绩和当前名单'
      const left = laps.peek().length
      return left > 0 ? `上一轮还有 ${left} 条成绩没处理，请先保存或清除本轮计时` : ''
    },
    lap(ms) {
      book.add({ ...book.test.peek(), laps: withLap(laps.peek(), lapSeconds(ms)) })
    },
    stop(ms) {
      const test = book.test.peek()
      if (test.laps.length > 0) return
      const measured = withMeasured(test, test.current, timeText(lapSeconds(ms)))
      book.add(isClosed() ? withTimeAsLap(measured) : measured)
    },
    take: (times) => keep(times.map(lapSeconds).reduce(withLap, laps.peek())),

    save() {
      if (!maySettle()) return say('warn', CHANGED)
      const item = book.item.peek()
      let test: ClassTest = book.test.peek()
      let trouble = ''
      for (const lap of test.laps) {
        const pupil = pupils.find(({ uid }) => uid === lap.key)
        if (!pupil || lap.seconds <= 0) continue
        const recorded = rowOf(test, pupil.uid)
          ? '该学生已有另一条登记，不能按同分数认领计次；请核对原记录'
          : scoring.record(test, item, pupil, lap.seconds)
        if (typeof recorded === 'string') trouble ||= recorded
        else {
          const laps = recorded.laps.filter((one) => one !== lap)
          test = { ...withTyped(recorded, pupil.uid, ''), laps }
        }
      }
      const saved = laps.peek().length - test.laps.length
      if (rowOf(test, test.current)) test = turnedOn(test, pupils)
      // One step: a lap is either still a lap or already a score, whatever happens to the phone.
      if (!book.change(test)) return
      if (trouble) say('warn', `本组未全部存入手机待传队列，剩余计次已保留：${trouble}`)
      else say('ok', `本组 ${saved} 人的成绩已保存`)
      send()
    },
  }
}
