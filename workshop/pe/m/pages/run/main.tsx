/*
 * Runs one heat in the browser with its state held in memory. The query string sets the unit, the
 * opening laps and the optional parts. Each lap from the stopwatch is appended to laps and the
 * roster is refreshed; the roster reads and changes that same array through the adapter. With cue
 * in the query only the rope cue is mounted, and neither the clock nor the roster starts.
 */
import { render } from 'preact'
import { useEffect, useRef } from 'preact/hooks'
import '../../../../../src/kit/ui/page.css'
import { publish } from '../../../../../src/kit/publish.ts'
import { PageHeader } from '../../../../../src/kit/ui/page-header.tsx'
import { createSheet } from '../../../../../src/pe/m/hub/chrome/bottom-sheet.tsx'
import { PE_ROPE_CUE } from '../../../../../src/pe/m/timing/rope-cue/rope-cue.ts'
import type { GroupChoice, RunRosterAdapter } from '../../../../../src/pe/m/timing/run-roster/adapter.ts'
import { PE_RUN_ROSTER } from '../../../../../src/pe/m/timing/run-roster/run-roster.ts'
import { PE_SW } from '../../../../../src/pe/m/timing/stopwatch/stopwatch.ts'

publish('MHUB', { sheet: createSheet(document), formScope: () => 'workshop' })

const query = new URLSearchParams(location.search)
const names =
  '安子墨 白雨桐 蔡宇航 曹梓萱 陈浩然 陈宇轩 程诗涵 邓佳怡 丁一鸣 董思远 范晓彤 冯俊杰 高子涵 古丽努尔·艾合买提 欧阳若曦'
const students = names.split(' ').map((name, at) => ({
  key: `s${at}`,
  name,
  number: at % 7 === 6 ? '' : `2026${String(at + 1).padStart(2, '0')}`,
  off: at === 3 ? '请假' : '',
  sent: at === 8 ? '电脑已接收' : '',
  done: at === 11 ? '已有 8.31' : '',
}))
const inMinutes = query.get('unit') === '分.秒'
/**
 * Number('') is 0, so without the filter an absent laps parameter would open with one row of 0
 * seconds. laps=7.7,8.6 gives [7.7, 8.6].
 */
const times = (query.get('laps') ?? '').split(',').filter(Boolean).map(Number)
const table = inMinutes
  ? ([
      [200, 100],
      [230, 60],
      [260, 10],
    ] as const)
  : ([
      [7.7, 100],
      [8.6, 60],
      [9.9, 10],
    ] as const)
/**
 * An empty key marks a lap with no student yet. Changes replace the array instead of mutating it,
 * and the adapter's closures read this variable afresh on each call.
 */
let laps = times.map((seconds) => ({ seconds, key: '' }))
let groups: GroupChoice | undefined

/**
 * 65.5 seconds reads 1:05.50 in minutes, where the padding keeps two digits before the point, and
 * 65.50 otherwise.
 */
const textOf = (seconds: number) =>
  inMinutes ? `${Math.floor(seconds / 60)}:${(seconds % 60).toFixed(2).padStart(5, '0')}` : seconds.toFixed(2)

function bind(at: number, key: string): boolean {
  laps = laps.map((lap, place) => (place === at ? { ...lap, key } : lap))
  return true
}

const adapter: RunRosterAdapter = {
  rows: () => laps.map(({ seconds, key }) => ({ text: textOf(seconds), key })),
  students: () => students,
  assign: bind,
  unassign: (at) => bind(at, ''),
  score(at) {
    // Laps and both tables are in seconds, whatever unit is displayed. A score of 59 is low and 60
    // is not; null is passed on so that it never turns into text.
    const score = PE_RUN_ROSTER.scoreTimingTable(table, laps[at]?.seconds)
    return score === null ? null : { text: `${score}分`, low: score < 60 }
  },
  localGroup: {
    get: () => groups,
    save(choice) {
      groups = choice
      return true
    },
  },
  clearRound: {
    count: () => laps.length,
    run() {
      laps = []
      return true
    },
  },
  unit: inMinutes ? '分.秒' : '秒',
  doneHint: '点「提交本轮」发到电脑',
  ...(query.has('more') && { more: (key) => alert(key) }),
  submit: {
    label: () => {
      const bound = laps.filter(({ key }) => key).length
      return bound ? `提交本轮 ${bound} 人到电脑` : ''
    },
    run: () => {},
  },
  ...(!query.has('plain') && {
    rowsList: {
      remove(at) {
        laps = laps.filter((_, place) => place !== at)
      },
      swap(at) {
        // Only the keys trade places; the times stay put, so the row order holds. Both laps are
        // read before the first bind, which keeps the old first.key available for the second. The
        // last row has no successor and is left alone.
        const [first, second] = [laps[at], laps[at + 1]]
        if (!first || !second) return
        bind(at, second.key)
        bind(at + 1, first.key)
      },
      clear: (at) => void bind(at, ''),
      insert(text) {
        const seconds = Number(text)
        // Negating the comparison also turns away NaN, so 'abc' is refused along with '', 0 and
        // negative numbers.
        if (!(seconds > 0)) return false
        laps = [...laps, { seconds, key: '' }].sort((a, b) => a.seconds - b.seconds)
        return true
      },
    },
  }),
}

/** One heat as the recording pages run it: the clock, the class, and the cue for those who skip rope. */
function Page() {
  const stopwatch = useRef<HTMLDivElement>(null)
  const roster = useRef<HTMLDivElement>(null)
  const cue = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!stopwatch.current || !roster.current || !cue.current) return
    if (query.has('cue')) {
      const broadcast = query.get('cue') === 'broadcast'
      PE_ROPE_CUE.mount(cue.current, { context: () => document.title, broadcast })
      return
    }
    // The roster is mounted before the stopwatch because onLap needs its handle.
    const handle = PE_RUN_ROSTER.mount(roster.current, adapter)
    PE_SW.mount(stopwatch.current, {
      label: '50米跑',
      key: 'kit-run',
      context: '初一(3)班',
      confirmSheet: true,
      onLap(ms) {
        // Rounds to hundredths of a second: 7654 ms becomes 765, then 7.65. Since laps is a plain
        // variable, the roster is told of the new row through refresh.
        laps = [...laps, { seconds: Math.round(ms / 10) / 100, key: '' }]
        handle.refresh()
      },
    })
  }, [])
  return (
    <>
      <PageHeader title="一组跑" back={{ href: './kit.html', label: '返回' }} />
      <main class="m-main">
        <div ref={stopwatch} />
        <div ref={roster} />
        <div ref={cue} />
      </main>
    </>
  )
}

render(<Page />, document.getElementById('page') ?? document.body)
