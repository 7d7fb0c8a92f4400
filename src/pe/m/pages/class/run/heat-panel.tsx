import { useComputed } from '@preact/signals'
import { useEffect } from 'preact/hooks'
import { RunCard } from '../../../score-page/run/card.tsx'
import { RunRoster } from '../../../score-page/run/roster.tsx'
import { showStudents } from '../../../score-page/run/scrolling.ts'
import type { RunRosterAdapter } from '../../../timing/run-roster/adapter.ts'
import { lapSeconds } from '../../../timing/run-roster/round.ts'
import { ownTiming, type StopwatchLap } from '../../../timing/stopwatch/record.ts'
import { PE_SW } from '../../../timing/stopwatch/stopwatch.ts'
import type { ClassTestSession } from '../session.ts'
import { startSignal } from './start-signal-card.tsx'
import { type TimedTest, timingKey, timingSource } from './stopwatch-key.ts'

/** The stopwatch, and under it the heat that waits for its runners. */
export function HeatPanel({ session, address }: { session: ClassTestSession; address: URL }) {
  const { heat, place, lessonScope, listOpen } = session
  const item = session.item.value
  const timed: TimedTest = { ...place, item, lessonScope }
  const hasLaps = useComputed(() => heat.laps.value.length > 0).value
  // Times from the timer page, or of an earlier visit: all that is left to do is to find their runners.
  useEffect(() => {
    if (hasLaps && !session.timing()?.running) showStudents()
  }, [hasLaps, session])
  const needsRunner = () => heat.laps.peek().length === 0 && !session.entry.selected.peek()
  /** Then it timed a heat, and the moment of its end is nobody's time. */
  const hasScores = (laps: readonly StopwatchLap[] = []) => {
    const scores = [...session.standings.peek().values()].map(({ shown }) => shown)
    return laps.some(({ ms }) => scores.includes(lapSeconds(ms)))
  }
  return (
    <RunCard
      stopwatch={{
        key: timingKey(timed, ownTiming(PE_SW.running()), address),
        label: item.name,
        businessContext: timingSource(timed),
        context: place.className,
        stopHint() {
          if (heat.laps.peek().length > 0) return '结束后按冲线顺序点学生'
          if (hasScores(ownTiming(PE_SW.running())?.laps)) return '本组成绩已保存，结束后可以开始下一组'
          return needsRunner() ? '结束后点学生，这次时间就记给他' : '结束后这次时间记给当前学生'
        },
        beforeStart() {
          const reason = heat.refusesStart()
          if (reason) throw new Error(reason)
          return undefined
        },
        pending: heat.laps,
        onLap: heat.lap,
        onStop(ms, _, { laps }) {
          if (hasScores(laps)) return
          heat.stop(ms)
          if (needsRunner()) listOpen.value = true
        },
        onState(change) {
          // It stands above the stopwatch, and would go with the first lap.
          if (change === 'start') listOpen.value = false
          if (change === 'start' || change === 'resume') startSignal.play(item.name)
          if (change === 'pause' || change === 'stop') startSignal.stop()
        },
      }}
      keys={{ ready: () => item.preset.timing === true && session.mayRecord() }}
    >
      {hasLaps && <RunRoster adapter={rosterOf(session)} />}
    </RunCard>
  )
}

/** How the test lends its heat to the roster. The button that saves it stands at the foot of the page. */
export function rosterOf({ heat, pupils, standings, item, closed }: ClassTestSession): RunRosterAdapter {
  const sentWords = (uid: string) => {
    const standing = standings.value.get(uid)
    if (!standing) return {}
    const { refused, unsent, state } = standing
    if (refused) return { sent: '电脑拒收，待核对' }
    if (unsent) return { sent: '手机待重试' }
    return { sent: state === 'committed' ? '电脑已保存' : '已存手机待核对' }
  }
  const { insert: _, ...ofMeasured } = heat.roster.rowsList
  return {
    ...heat.roster,
    rowsList: closed ? ofMeasured : heat.roster.rowsList,
    students: () => pupils.map(({ uid, number, name }) => ({ key: uid, number, name, ...sentWords(uid) })),
    unit: item.value.preset.unit,
    doneHint: '点「保存本组」记到成绩',
  }
}
