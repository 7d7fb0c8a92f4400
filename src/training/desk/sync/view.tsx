/*
 * Puts together the sync page from a fixed explanation of how phone, service and desktop share
 * data, three working cards and a list of review rules. The cards take no props and read the desk
 * themselves, so the page passes no state between them. The reload action is exported apart from
 * the page body.
 */
import { Icon } from '../../../kit/ui/icon.tsx'
import { useDesk } from '../use-desk.ts'
import { DeskButton } from '../widgets/button.tsx'
import { Card } from '../widgets/cards.tsx'
import { OldDraftsCard, RoundsCard } from './device-cards.tsx'
import { OutboxCard } from './outbox-card.tsx'

const STATIONS = [
  { name: '手机现场', icon: 'person', line: '签到 · 秒表 · 计数 · 快速录分 · 离线草稿' },
  { name: '统一训练服务', icon: 'group_work', line: '唯一账本 · 幂等记录 ID · 版本与回执' },
  { name: '电脑管理', icon: 'query_stats', line: '台账 · 批量录入 · 队伍 · 成长 · 报告' },
] as const

const RULES = [
  '在线保存：拿到云端确认回执才算成功。',
  '离线记录：按唯一记录 ID 幂等上传，失败项保留在本机。',
  '冲突处理：由老师核对原记录后再处理，不静默覆盖。',
  '旧数据：只做只读盘点、迁移预览和归属确认。',
]

/**
 * The keys are the visible titles, and Object.entries yields them in the order written here.
 */
const REVIEW = {
  本机队列可重试: '失败项保留原始提交编号和载荷，重试不会重复入账。',
  冲突需要老师核对: '云端已被别端修改时，先核对原记录再决定；本版不提供静默覆盖按钮。',
  历史原地改值未开放:
    '当前成绩接口没有版本化原地更正；桌面先提供新增、撤销和 CSV 导出，避免把删除重建伪装成“已更正”。',
}

/**
 * reload is handed over detached from queue, so it must not rely on this.
 */
export const SyncActions = () => (
  <DeskButton icon="sync" label="重新读取本机队列" onClick={useDesk().queue.reload} />
)

export const SyncView = () => (
  <>
    <FlowCard />
    <div class="desk-columns halves">
      <OutboxCard />
      <RoundsCard />
      <OldDraftsCard />
      <ReviewCard />
    </div>
  </>
)

/**
 * An arrow follows each station but the last: with three stations, positions 0 and 1 get one and
 * position 2 does not. Names and rules double as list keys, so they must stay distinct.
 */
const FlowCard = () => (
  <Card title="手机现场 → 统一训练服务 → 电脑管理" note="同一套账号、学校、队伍、队员、课次、成绩和附件 ID">
    <ol class="desk-lanes desk-flow">
      {STATIONS.map(({ name, icon, line }, at) => (
        <li key={name}>
          <Icon name={icon} />
          <span class="m-grow">
            <b>{name}</b>
            <small>{line}</small>
          </span>
          {at < STATIONS.length - 1 && <Icon name="arrow_forward" />}
        </li>
      ))}
    </ol>
    <ul class="desk-hint desk-rules">
      {RULES.map((rule) => (
        <li key={rule}>{rule}</li>
      ))}
    </ul>
  </Card>
)

const ReviewCard = () => (
  <Card title="冲突与人工核对" note="不静默覆盖">
    <ul class="desk-lanes">
      {Object.entries(REVIEW).map(([title, text]) => (
        <li key={title}>
          <span class="m-grow">
            <b>{title}</b>
            <small>{text}</small>
          </span>
        </li>
      ))}
    </ul>
  </Card>
)
