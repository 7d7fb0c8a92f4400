/*
 * Stacks the overview's side cards: open work, shortcuts and a fixed hint about what stays on the
 * phone. The to-do card reads the local queue and the team from the desk, and its rows open the
 * page where that work is handled. Nothing is changed here; clicks only hand over to desk actions.
 */
import type { ComponentChildren } from 'preact'
import { Icon } from '../../../kit/ui/icon.tsx'
import { NO_VALUE } from '../formats.ts'
import type { ViewKey } from '../frame/views.ts'
import { openLapCount } from '../local-queue.ts'
import { useDesk } from '../use-desk.ts'
import { useExports } from '../use-exports.ts'
import { Card } from '../widgets/cards.tsx'
import { Failure } from '../widgets/states.tsx'

export const SideColumn = () => (
  <div class="desk-stack">
    <ToDo />
    <Shortcuts />
    <Card title="手机仍在做现场">
      <p class="desk-hint">
        签到、秒表、计数、快速录分和照片留在手机；电脑不做手机界面的放大版。两端通过统一训练服务共享同一份队伍、课次和成绩。
      </p>
    </Card>
  </div>
)

function ToDo() {
  const { queue, team } = useDesk()
  return (
    <Card title="待处理" note="不静默覆盖，不把失败当成功">
      <Failure text={queue.error} />
      <div class="desk-lanes">
        <ToDoRow view="sync" title="本机待确认成绩" line="提交失败或网络中断，原样重试不会重复入账">
          <Count of={queue.rows?.length} />
        </ToDoRow>
        <ToDoRow view="sync" title="秒表待归属" line="计次已完成，但还没有绑定队员">
          <Count of={openLapCount(queue)} />
        </ToDoRow>
        <ToDoRow
          view="teams"
          title="队伍名单"
          line={`${team.name || '尚未选择队伍'} · ${team.memberIds.length} 名队员`}
        >
          <Icon name="chevron_right" />
        </ToDoRow>
      </div>
    </Card>
  )
}

/**
 * The row itself is a button, so children must be display content such as a count or an icon; a
 * nested button would be invalid HTML.
 */
function ToDoRow(props: { view: ViewKey; title: string; line: string; children: ComponentChildren }) {
  const { openPage } = useDesk()
  return (
    <button type="button" onClick={() => openPage(props.view)}>
      <span class="m-grow">
        <b>{props.title}</b>
        <small>{props.line}</small>
      </span>
      {props.children}
    </button>
  )
}

/**
 * 3 shows as 3 with the waiting class, 0 shows as 0 without it, and undefined, meaning the list
 * could not be read, shows NO_VALUE. Using || instead of ?? would hide a real 0.
 */
const Count = ({ of }: { of: number | undefined }) => (
  <span class={of ? 'm-num desk-count waiting' : 'm-num desk-count'}>{of ?? NO_VALUE}</span>
)

function Shortcuts() {
  const { openEntry, openPage } = useDesk()
  // useExports is called while the array is built during rendering, and only exportLedger is kept
  // for the click; calling it inside a click handler would break the rule for hooks. The click
  // discards what run returns, so an action has to report its own failure.
  const shortcuts = [
    { label: '批量录成绩', icon: 'edit', run: openEntry },
    { label: '成长分析', icon: 'trending_up', run: () => openPage('growth') },
    { label: '队伍名单', icon: 'groups', run: () => openPage('teams') },
    { label: '导出成绩', icon: 'save', run: useExports().exportLedger },
  ] as const
  return (
    <Card title="快捷工作">
      <div class="desk-lanes desk-shortcuts">
        {shortcuts.map(({ label, icon, run }) => (
          <button key={label} type="button" onClick={() => void run()}>
            <Icon name={icon} />
            <b>{label}</b>
          </button>
        ))}
      </div>
    </Card>
  )
}
