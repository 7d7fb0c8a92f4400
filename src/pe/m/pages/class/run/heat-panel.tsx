import { useLayoutEffect, useRef } from 'preact/hooks'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { VolumeKeys } from '../../../timing/device/volume-keys.ts'
import type { RunRosterAdapter } from '../../../timing/run-roster/adapter.ts'
import type { RunRosterHandle } from '../../../timing/run-roster/panel.tsx'
import { PE_RUN_ROSTER } from '../../../timing/run-roster/run-roster.ts'
import type { StopwatchLap } from '../../../timing/stopwatch/record.ts'
import { PE_SW } from '../../../timing/stopwatch/stopwatch.ts'
import { secondsText } from '../entry/results.ts'
import type { ClassTestSession } from '../session.ts'
import { startSignal } from './page-signal.ts'
import { type TimedTest, timingKey, timingSource } from './stopwatch-key.ts'

interface Props {
  session: ClassTestSession
  hub: MHub
  address: URL
}

/** Taken once for the page; what they are for changes with the test on the screen. */
let volume: VolumeKeys | undefined
let volumeReady = () => false

/** The stopwatch, and under it the heat that waits for its runners. */
export default function HeatPanel({ session, hub, address }: Props) {
  const host = useRef<HTMLDivElement>(null)
  const item = session.item.value
  useLayoutEffect(() => {
    if (host.current) mountStopwatch(host.current, { session, hub, address })
  }, [session, hub, address, item])
  return (
    <>
      <div ref={host} />
      {session.heat.laps.value.length > 0 && <Runners session={session} />}
    </>
  )
}

function mountStopwatch(host: HTMLElement, { session, address }: Props): void {
  const item = session.item.peek()
  const { heat, place, stopwatch, lessonScope } = session
  const timed: TimedTest = { ...place, item, lessonScope }
  const running = PE_SW.running()
  const open = running?.foreignScope ? undefined : (running ?? undefined)
  const key = timingKey(timed, open, address)
  const isOther = open !== undefined && open.key !== key
  const needsRunner = () => heat.laps.peek().length === 0 && !session.entry.selected.peek()
  /** Then it timed a heat, and the moment of its end is nobody's time. */
  const hasScores = (laps: readonly StopwatchLap[]) => {
    const scores = [...session.standings.peek().values()].map(({ shown }) => shown)
    return laps.some(({ ms }) => scores.includes(Number(secondsText(ms))))
  }
  stopwatch.connect(PE_SW.running)
  PE_SW.mount(host, {
    ...{ key, label: item.name, businessContext: timingSource(timed), context: place.className },
    confirmSheet: true,
    stopHint() {
      if (heat.laps.peek().length > 0) return '结束后按冲线顺序点学生'
      const timing = PE_SW.running()
      if (timing && !timing.foreignScope && hasScores(timing.laps))
        return '本组成绩已保存，结束后可以开始下一组'
      return needsRunner() ? '结束后点学生，这次时间就记给他' : '结束后这次时间记给当前学生'
    },
    ...(isOther && {
      otherTiming: { note: '原班级计时已保留，请返回原班级处理。', ...wayBack(open.origin, address) },
    }),
    beforeStart() {
      const reason = heat.refusesStart()
      if (reason) throw new Error(reason)
      return undefined
    },
    onLap: heat.lap,
    onStop(ms, _, { laps }) {
      if (hasScores(laps)) return
      heat.stop(ms)
      if (needsRunner()) session.listOpen.value = true
    },
    onState(type) {
      if (type === 'start' || type === 'resume') startSignal.play(item.name)
      if (type === 'pause' || type === 'stop') startSignal.stop()
      volume?.sync()
      // The stopwatch is still busy with this change.
      setTimeout(stopwatch.changed)
    },
  })
  volumeReady = () =>
    session.item.peek().preset.timing === true && session.mayRecord() && PE_SW.volumeReady(key)
  volume ??= PE_RUN_ROSTER.volumeKeys(() => volumeReady())
  volume.sync()
}

/** The way to another page of this site, without leaving the app. */
function wayBack(origin: string, address: URL): { back?: string } {
  try {
    const url = new URL(origin)
    return url.origin === address.origin ? { back: `${url.pathname}${url.search}${url.hash}` } : {}
  } catch {
    return {}
  }
}

function Runners({ session }: { session: ClassTestSession }) {
  const host = useRef<HTMLDivElement>(null)
  const panel = useRef<RunRosterHandle>(undefined)
  useLayoutEffect(() => {
    if (host.current) panel.current = PE_RUN_ROSTER.mount(host.current, rosterOf(session))
  }, [session])
  const laps = session.heat.laps.value
  const standings = session.standings.value
  const phase = session.stopwatch.phase.value
  useLayoutEffect(() => panel.current?.refresh(), [laps, standings, phase])
  return <div ref={host} />
}

/** How the test lends its heat to the panel. The button that saves it stands at the foot of the page. */
function rosterOf({ heat, pupils, standings, item, mayRecord }: ClassTestSession): RunRosterAdapter {
  const sentWords = (uid: string) => {
    const standing = standings.peek().get(uid)
    if (!standing) return {}
    const { refused, unsent } = standing
    return { sent: refused ? '电脑拒收，待核对' : unsent ? '手机待重试' : '已存手机待核对' }
  }
  return {
    rows: () => heat.laps.peek().map(({ raw, key }) => ({ text: raw, key })),
    students: () => pupils.map(({ uid, number, name }) => ({ key: uid, number, name, ...sentWords(uid) })),
    assign: heat.bind,
    unassign: heat.unbind,
    rowsList: { remove: heat.remove, swap: heat.swap, clear: heat.unbind, insert: heat.insert },
    clearRound: {
      count: () => (mayRecord() && !PE_SW.running()?.running ? heat.laps.peek().length : 0),
      run: heat.clear,
    },
    unit: item.peek().preset.unit,
    doneHint: '点「保存本组」记到成绩',
  }
}
