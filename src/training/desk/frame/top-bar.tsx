/*
 * Draws the desk's header: the eyebrow of the open view, the team picker, today's date, and the
 * buttons that reload the data and leave the training page. Reloading goes through useWrite, whose
 * busy flag disables the button meanwhile. Leaving first lets the host finish its work and then
 * asks the parent page's tab bar to close the tab.
 */
import { fieldsOf } from '../../../kit/plain-data.ts'
import { WEEKDAY_LABELS } from '../../catalogue/attendance-schedule.ts'
import { SPORT_LABELS } from '../../catalogue/sports.ts'
import { weekdayUtc8 } from '../../catalogue/utc8-dates.ts'
import { useWrite } from '../../page-kit/use/write.ts'
import type { PageFrame } from '../../training-env.ts'
import { useTraining, useTrainingStore } from '../../use-training.ts'
import { useDesk } from '../use-desk.ts'
import { DeskButton } from '../widgets/button.tsx'
import { DeskSelect } from '../widgets/select.tsx'
import { VIEWS } from './views.ts'

export function TopBar() {
  const { env, host } = useTraining()
  const { scope, choices, today, plans, records, attendance, growth, queue, say } = useDesk()
  const refreshing = useWrite(scope)

  // The queue is reread outside the guarded run; the four reads start together inside it, so busy
  // covers them until the last one settles or one fails.
  function refresh(): Promise<unknown> {
    queue.reload()
    return refreshing.run(() =>
      Promise.all([plans, records, attendance, growth].map(({ reload }) => reload())),
    )
  }

  // The order matters: the tab may close only after the host has agreed to the exit. A falsy
  // answer keeps the page open with an error, and if the tab can't be closed from here the user is
  // told to do it.
  async function leave(): Promise<void> {
    if (!(await host.prepareTrainingExit())) say('本机记录尚未保存，请重试', 'error')
    else if (!closeOwnTab(env.frame)) say('已保存。请从工作台标签关闭训练页。')
  }

  return (
    <header class="desk-top">
      <b class="m-grow">{VIEWS[choices.view.value].eyebrow}</b>
      <TeamPicker />
      <time dateTime={today}>
        {today} · {WEEKDAY_LABELS[weekdayUtc8(env.clock.now()) - 1] ?? '今天'}
      </time>
      <DeskButton
        kind="ghost"
        icon="sync"
        label={refreshing.busy ? '刷新中…' : '刷新数据'}
        disabled={refreshing.busy}
        onClick={refresh}
      />
      <DeskButton kind="ghost" icon="close" label="关闭训练" onClick={leave} />
    </header>
  )
}

function TeamPicker() {
  const store = useTrainingStore()
  const { team } = useDesk()
  const teams = store.teams.value.map(({ id, name, sport }) => ({
    value: id,
    label: `${name} · ${SPORT_LABELS[sport] ?? sport}`,
  }))
  // One text per team status, looked up only once a team is chosen. An empty teamError falls back
  // to the general wording.
  const notes = {
    idle: '名单读取中…',
    loading: '名单读取中…',
    error: store.teamError.value || '名单读取失败',
    ready: `${team.memberIds.length} 名队员`,
  }
  return (
    <div class="desk-team-picker">
      <span>当前队伍</span>
      <DeskSelect
        label="选择队伍"
        value={team.id ?? ''}
        options={[{ value: '', label: '选择队伍' }, ...teams]}
        disabled={teams.length === 0}
        onChange={(id) => id && void store.setCurrentTeam(id)}
      />
      <span role="status">{team.id && notes[store.teamStatus.value]}</span>
    </div>
  )
}

/** Whether the workbench has taken the wish. */
function closeOwnTab({ parent, location }: PageFrame): boolean {
  // Reading a property of a parent from another origin throws, and so may the tab bar itself; both
  // count as not closed.
  try {
    const { close } = fieldsOf(parent.PE_TABS)
    if (typeof close !== 'function') return false
    // Taking close out of the object loses its receiver, so PE_TABS is passed back as this. The
    // tab is named by its address without query or hash.
    close.call(parent.PE_TABS, location.origin + location.pathname)
    return true
  } catch {
    return false
  }
}
