/*
 * Shows the record held in the desk's selectedRecord signal, or a hint when there is none. From
 * here the user can open the athlete's growth page or start a revocation, which RevokeDialog
 * carries out. When the dialog clears the signal after a success, this panel returns to the hint
 * and the dialog disappears with it.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks'
import type { ScoreRecord } from '../../records/records-api.ts'
import { fullRecordDate, scoreWithUnit, subEventName } from '../formats.ts'
import { ownerOf } from '../team.ts'
import { useDesk } from '../use-desk.ts'
import { DeskButton } from '../widgets/button.tsx'
import { Figure, Pill } from '../widgets/cards.tsx'
import { EmptyState } from '../widgets/states.tsx'
import { RevokeDialog } from './revoke-dialog.tsx'

export function RecordDetail() {
  const record = useDesk().selectedRecord.value
  return (
    <aside aria-label="成绩详情">
      {record ? (
        <Selected key={record.id} record={record} />
      ) : (
        <EmptyState
          title="选择一条成绩"
          text="左侧表格支持按项目、班级、时间和姓名筛选。选中后可查看详情、撤销或跳到成长分析。"
        />
      )}
    </aside>
  )
}

/**
 * Keyed by the record's id in RecordDetail, so another selection mounts it afresh: an open
 * question is dropped and the card scrolls into view again. That is why the scroll effect can do
 * without dependencies.
 */
function Selected({ record }: { record: ScoreRecord }) {
  const { team, choices, growthAthlete, openPage } = useDesk()
  const [asking, setAsking] = useState(false)
  const card = useRef<HTMLDivElement>(null)
  // On a narrow window it stands below the list.
  useLayoutEffect(() => card.current?.scrollIntoView({ block: 'nearest' }), [])
  const { name, className } = ownerOf(team.members, record)
  const item = subEventName(record.event)
  // The keys serve as both the labels and the element keys below, and their order is the order on
  // screen.
  const facts = { 队员: name, 班级: className, 项目: item, '记录 ID': `#${record.id}` }

  // Sets up the growth page before opening it. The athlete is written directly, after the event,
  // since choosing an event in the growth page's filter bar would clear the athlete. A record
  // without an event leaves the earlier choice of event standing.
  function showGrowth(): void {
    if (record.event) choices.growthEvent.value = record.event
    growthAthlete.value = record.athleteId
    openPage('growth')
  }

  return (
    <div class="desk-card" ref={card}>
      <div class="desk-lanes desk-detail">
        <header>
          <small>成绩详情</small>
          <Pill tone="green">云端已保存</Pill>
          <h2>
            {name} · {item}
          </h2>
          <Figure>{scoreWithUnit(record.score, record.event)}</Figure>
          <small>记录日期 {fullRecordDate(record.date)}</small>
        </header>
        {Object.entries(facts).map(([label, value]) => (
          <p key={label}>
            <span class="m-grow">{label}</span>
            <b>{value}</b>
          </p>
        ))}
      </div>
      <div class="desk-toolbar">
        <DeskButton kind="primary" label="查看队员成长" onClick={showGrowth} />
        <DeskButton kind="danger" label="撤销本条" onClick={() => setAsking(true)} />
      </div>
      <p class="desk-hint">
        撤销由服务端删除并重算
        PB；失败时原成绩不动。若只想纠正数值，本版不直接覆盖历史记录，避免把“没入账”误报成已更正。
      </p>
      {asking && <RevokeDialog record={record} onClose={() => setAsking(false)} />}
    </div>
  )
}
