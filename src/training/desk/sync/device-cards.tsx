/*
 * Shows two device-side checks on the sync page: stopwatch rounds with open laps, and old form
 * drafts in this browser. The rounds come from the desk's local queue and are only displayed,
 * since laps are assigned on the phone. The drafts are counted on request, and the result is kept
 * in the desk's choices.
 */
import type { StopwatchRound } from '../../records/stopwatch-round.ts'
import { useTraining } from '../../use-training.ts'
import { openLapsOf } from '../local-queue.ts'
import { useDesk } from '../use-desk.ts'
import { Card, Pill } from '../widgets/cards.tsx'
import { EmptyState, Standby } from '../widgets/states.tsx'
import { countOldDrafts } from './old-drafts.ts'

export function RoundsCard() {
  // Rounds whose laps are all settled are dropped, so the empty state also covers a device that
  // holds only finished rounds. A list that could not be read stays undefined through the filter
  // and gets the standby text instead.
  const rounds = useDesk().queue.rounds?.filter(({ draft }) => openLapsOf(draft).total > 0)
  return (
    <Card title="秒表轮次" note="本机加密分区，按账号与学校隔离">
      {!rounds && <Standby>本机秒表轮次暂不可用，请重新读取。</Standby>}
      {rounds?.length === 0 && (
        <EmptyState title="没有待处理秒表轮次" text="手机秒表结束后，未归属或未确认的计次会在这里出现。" />
      )}
      <ul class="desk-lanes">
        {rounds?.map(({ key, draft }) => (
          <RoundRow key={key} round={draft} />
        ))}
      </ul>
      <p class="desk-hint">秒表计次的队员归属仍在手机记录页完成；电脑只读取和核对，不替老师猜队员。</p>
    </Card>
  )
}

function RoundRow({ round }: { round: StopwatchRound }) {
  const { prepared, event, laps, running } = round
  const { unassigned, unconfirmed } = openLapsOf(round)
  return (
    <li>
      <span class="m-grow">
        <b>
          {prepared?.teamName || '未标注队伍'} · {prepared?.eventLabel || event || '秒表计时'}
        </b>
        <small>
          {laps.length} 条计次 · 待归属 {unassigned} · 待确认 {unconfirmed}
        </small>
      </span>
      <Pill tone={running ? 'blue' : 'slate'}>{running ? '计时中' : '已暂停'}</Pill>
    </li>
  )
}

export function OldDraftsCard() {
  const { local } = useTraining().env
  const { choices, say } = useDesk()
  // Undefined means not scanned. A scan that finds nothing still gives an object, so the card then
  // shows a count of 0 rather than the invitation to scan.
  const found = choices.oldDrafts.value

  function scan(): void {
    try {
      choices.oldDrafts.value = countOldDrafts(local)
    } catch {
      // Drops an earlier result, so that old figures do not stand beside the failure message.
      choices.oldDrafts.value = undefined
      say('旧训练草稿读取失败，原资料未改动', 'error')
    }
  }

  return (
    <Card
      title="旧桌面 / 旧手机草稿"
      note="只读盘点，不自动导入、不替换原件"
      action={{ label: '扫描本机草稿', onClick: scan }}
    >
      {found ? (
        <>
          <div class="desk-lanes">
            <p>
              <span class="m-num">{found.count}</span>
              <b class="m-grow">份旧训练登记草稿</b>
              {found.unreadable > 0 && <Pill tone="amber">{`其中 ${found.unreadable} 份格式待核对`}</Pill>}
            </p>
          </div>
          <p class="desk-hint">
            旧 `/体育模块/训练队.html`
            与新工作台并存期间，旧计划、报告和队员管理入口仍保留；迁移前要先核对账号、学校、队伍和日期归属。
          </p>
        </>
      ) : (
        <Standby>
          还没有扫描。扫描只读浏览器本机的旧训练草稿，不会上传、不会自动提交，也不会改写原键值。
        </Standby>
      )}
    </Card>
  )
}
