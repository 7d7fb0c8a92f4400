import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { nextOpen } from './rules.ts'
import type { RosterProps } from './session.ts'
import { ScoreBadge } from './students.tsx'
import { timeOf } from './view.ts'
import '../../../../kit/ui/controls/field.css'

/** The heat's times in finish order, each with what can be done to it. */
export function LapList(props: RosterProps) {
  const { adapter, session, heat } = props
  const { bind, pick } = session.state
  const current = bind === 'next' ? nextOpen(heat.laps) : (pick ?? -1)
  const clearable = adapter.clearRound?.count() ?? 0
  const list = useRef<HTMLOListElement>(null)
  // The list keeps its height, so that the class below stays where it is while runners come in.
  useLayoutEffect(() => bringIn(list.current, current), [current])
  return (
    <>
      <div class="m-head">
        <h3>本轮成绩</h3>
        {clearable > 0 ? (
          <TextButton onPress={() => void session.clearRound()}>清除本轮计时（{clearable}）</TextButton>
        ) : (
          <span class="m-muted">点 ⋯ 可互换、删除</span>
        )}
      </div>
      <ol class="m-lanes rr-laps" ref={list}>
        {heat.laps.map((_, at) => (
          <LapRow key={at} at={at} current={at === current} {...props} />
        ))}
        {heat.laps.length === 0 && <li class="m-muted">计次后在这里按名次显示</li>}
      </ol>
      {adapter.rowsList?.insert && <MissedLap {...props} />}
    </>
  )
}

function LapRow({ at, current, adapter, session, heat }: RosterProps & { at: number; current: boolean }) {
  const free = session.state.bind === 'free'
  const { text, key } = heat.laps[at] ?? { text: '', key: '' }
  const owner = heat.students.find((student) => key && student.key === key)
  const open = current ? (free ? '当前选中' : '← 下一个点的学生') : '未用'
  return (
    <li class={current ? 'm-now' : undefined}>
      <span>第{at + 1}名</span>
      <span class="m-num">{text}</span>
      <span class="m-grow">
        {owner && <small>{owner.no}</small>} {owner ? owner.name : key ? '已绑' : open}
      </span>
      {key && <ScoreBadge score={adapter.score?.(at, key)} />}
      {!key && free && (
        <Chip chosen={current} onPress={() => session.choose(at)}>
          选这条
        </Chip>
      )}
      <button
        type="button"
        class="rr-more"
        aria-label={`第${at + 1}名的更多操作`}
        onClick={() => void session.openLap(at)}
      >
        ⋯
      </button>
    </li>
  )
}

/** For pages that draw the list of times themselves. */
export function LapChips({ adapter, session, heat }: RosterProps) {
  return (
    <ChipRail label="计次状态">
      {heat.laps.map((lap, at) => (
        <Chip
          key={at}
          chosen={session.state.pick === at}
          disabled={lap.key !== ''}
          onPress={() => session.choose(at)}
        >
          第 {at + 1} 名 · {timeOf(lap, adapter.unit)} · {lap.key ? '已绑' : '未用'}
        </Chip>
      ))}
    </ChipRail>
  )
}

function MissedLap({ adapter, session }: RosterProps) {
  const field = useRef<HTMLInputElement>(null)
  if (!session.adding) {
    return (
      <Button look="small ghost" onPress={() => session.setAdding(true)}>
        ＋ 补一条（漏按的）
      </Button>
    )
  }
  const inMinutes = adapter.unit === '分.秒'
  return (
    <div class="m-row">
      <input
        class="m-input m-grow"
        ref={field}
        aria-label="漏按的成绩"
        placeholder={inMinutes ? '如 3:38.50' : '秒，如 9.05'}
        // The phone's keys for numbers have no colon.
        inputMode={inMinutes ? 'text' : 'decimal'}
        autocomplete="off"
      />
      <Button look="small" onPress={() => session.insert(field.current?.value ?? '')}>
        插入
      </Button>
      <Button look="small ghost" onPress={() => session.setAdding(false)}>
        取消
      </Button>
    </div>
  )
}

/** Scrolls the list alone; the page stays where the teacher has it. */
function bringIn(list: HTMLElement | null, at: number): void {
  const row = list?.children[at]
  if (!list || !row) return
  const [outer, inner] = [list.getBoundingClientRect(), row.getBoundingClientRect()]
  if (inner.bottom > outer.bottom) list.scrollTop += inner.bottom - outer.bottom
  else if (inner.top < outer.top) list.scrollTop += inner.top - outer.top
}
