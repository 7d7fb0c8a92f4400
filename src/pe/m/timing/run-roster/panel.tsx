/*
 * Mounts a Preact panel in which the times of a heat are matched with students. The session holds
 * the state and checks what the teacher does; the components here draw that state and pass presses
 * on to the session's methods. Each draw first calls `show`, which reads the page's data into a
 * heat, and then renders the whole panel from this heat and the state. Nothing here watches the
 * data, so a redraw needs a call of `draw` by the session, as `refresh` makes for the page.
 */
import { render } from 'preact'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { SheetSource } from '../action-sheet.ts'
import type { GroupChoice, RunRosterAdapter, RunRosterGroup } from './adapter.ts'
import { GROUP_SIZES } from './groups.ts'
import { LapChips, LapList } from './laps.tsx'
import { createRosterSession, type RosterProps, type RosterSession } from './session.ts'
import { NumberEntry, StudentGrid } from './students.tsx'
import { statusOf } from './view.ts'
import '../../../../kit/ui/status/grade.css'
import '../../../../kit/ui/scores/student.css'
import './run-roster.css'

/** What a page does with the panel after mounting it. */
export type RunRosterHandle = Pick<RosterSession, 'refresh' | 'say' | 'clearHistory'>

/** Draws the panel into the element, once for each; call `refresh` whenever the page's own data changed. */
export const mountRoster =
  (hub: () => SheetSource | undefined) =>
  (host: HTMLElement, adapter: RunRosterAdapter): RunRosterHandle => {
    // `show` runs before `Panel` does, so a message that it sets about a lost choice is already in
    // the state when the status line is worked out. The session is named here before it exists,
    // which works because creating it does not call `draw`.
    const draw = () => render(<Panel adapter={adapter} session={session} heat={session.show()} />, host)
    const session = createRosterSession({ adapter, hub, onPage: () => host.isConnected, draw })
    host.classList.add('rr-card')
    draw()
    const { refresh, say, clearHistory } = session
    // These can be taken off the session because they work on its closure and not on `this`.
    return { refresh, say, clearHistory }
  }

function Panel(props: RosterProps) {
  const { adapter, session, heat } = props
  const { bind, input } = session.state
  const status = statusOf(session.state, heat, adapter)
  // An empty key marks a time without a student: with the keys `a`, `b` and an empty one, the line
  // below shows 3 times, 2 bound and 1 unused.
  const bound = heat.laps.filter(({ key }) => key).length
  return (
    <>
      {heat.group && (
        <Groups
          group={heat.group}
          sizes={adapter.group?.sizes ?? GROUP_SIZES}
          stepwise={!adapter.group}
          onChange={session.regroup}
        />
      )}
      <Switch
        label="计次绑定方式"
        options={{ next: '按下一条绑定', free: '自由选时间' }}
        chosen={bind}
        onChoose={session.setBind}
      />
      <p class="m-muted rr-counts">
        计次 {heat.laps.length} · 已绑 {bound} · 未用 {heat.laps.length - bound}
      </p>
      {adapter.rowsList && <LapList {...props} />}
      {!adapter.rowsList && bind === 'free' && <LapChips {...props} />}
      <div class="m-head rr-students">
        <h3>点对应学生</h3>
        <Switch
          label="点学生的方式"
          options={{ name: '点名字', num: '输学号' }}
          chosen={input}
          onChoose={session.setInput}
        />
      </div>
      <div class="rr-status">
        <Notice tone={status.tone === 'next' ? undefined : status.tone}>{status.text}</Notice>
      </div>
      {heat.students.length === 0 && <p class="m-muted">这个班还没有学生，请在电脑「学生名册」核对后刷新</p>}
      {input === 'num' ? <NumberEntry {...props} /> : <StudentGrid {...props} />}
      <p class="m-legend">
        <span class="rr-open">还没登记</span>
        <span class="m-tone good">已登记</span>
        <span class="m-tone warn">不及格（橙色分数）</span>
        <span class="rr-off">没参加</span>
      </p>
      <p class="m-muted">点错了可再点已绑学生取消；自由绑定时重新选未用时间。</p>
      <Bar {...props} />
    </>
  )
}

function Bar({ adapter, session }: RosterProps) {
  // An empty label counts like a missing `submit`: the button is left out, and the bar is then
  // only `on` while there is something to undo.
  const submit = adapter.submit?.label()
  return (
    <div class={session.canUndo || submit ? 'rr-bar on' : 'rr-bar'}>
      <Button look="ghost" disabled={!session.canUndo} onPress={session.undo}>
        撤销上一下
      </Button>
      {submit && <Button onPress={session.submit}>{submit}</Button>}
    </div>
  )
}

interface SwitchProps<T extends string> {
  label: string
  options: Readonly<Record<T, string>>
  chosen: T
  onChoose: (option: T) => void
}

/**
 * Draws one button for each option, in the order in which `options` lists them. Pressing the one
 * that is already chosen calls `onChoose` too, so choosing the same way of binding again still
 * drops the picked time.
 */
function Switch<T extends string>({ label, options, chosen, onChoose }: SwitchProps<T>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own
    <div class="m-switch" role="group" aria-label={label}>
      {(Object.keys(options) as T[]).map((option) => (
        <button
          key={option}
          type="button"
          class={option === chosen ? 'on' : undefined}
          aria-pressed={option === chosen}
          onClick={() => onChoose(option)}
        >
          {options[option]}
        </button>
      ))}
    </div>
  )
}

interface GroupsProps {
  group: RunRosterGroup
  sizes: readonly number[]
  /** Leads from one group to the next with one button. */
  stepwise: boolean
  onChange: (change: Partial<GroupChoice>) => void
}

/**
 * Each control reports only the fields that it changes, and the session or the page fills in the
 * rest. `index` counts from 0 while the labels count from 1. A new mode or size goes back to index
 * 0, because the old index could lie past the last group: 14 runners make 3 groups of 6 but only 2
 * groups of 10.
 */
function Groups({ group, sizes, stepwise, onChange }: GroupsProps) {
  const { mode, size, index, count } = group
  return (
    <>
      <Switch
        label="怎么跑"
        options={{ all: '全班一起（按学号）', grp: '分组跑' }}
        chosen={mode}
        onChoose={(next) => onChange({ mode: next, index: 0 })}
      />
      {mode === 'grp' && (
        <>
          <div class="m-row">
            <select
              class="m-input m-grow"
              aria-label="每组人数"
              value={size}
              onChange={(event) => onChange({ size: Number(event.currentTarget.value), index: 0 })}
            >
              {sizes.map((option) => (
                <option key={option} value={option}>
                  每组 {option} 人
                </option>
              ))}
            </select>
            {stepwise && index < count - 1 && (
              <Button look="small" onPress={() => onChange({ index: index + 1 })}>
                下一组
              </Button>
            )}
            <Button look="small ghost" onPress={() => onChange({ mode: 'all', index: 0 })}>
              回全班
            </Button>
          </div>
          <ChipRail label="第几组">
            {Array.from({ length: count }, (_, at) => (
              <Chip key={at} chosen={at === index} onPress={() => onChange({ index: at })}>
                第 {at + 1} 组
              </Chip>
            ))}
          </ChipRail>
        </>
      )}
    </>
  )
}
