/*
 * Lays out the ledger page: the filter bar, the list of matching records and the detail panel
 * beside it. The filter lives in the desk's choices, so each change writes the signal and the list
 * is worked out anew from records already read. A click on a row stores the record in
 * selectedRecord, which RecordDetail reads; the two halves share nothing else directly.
 */
import { SearchBox } from '../../../kit/ui/controls/search-box.tsx'
import { Icon } from '../../../kit/ui/icon.tsx'
import type { ScoreRecord } from '../../records/records-api.ts'
import { useTraining } from '../../use-training.ts'
import { fullRecordDate, scoreWithUnit, subEventName } from '../formats.ts'
import { useDesk } from '../use-desk.ts'
import { useExports } from '../use-exports.ts'
import { DeskButton } from '../widgets/button.tsx'
import { Figure, Pill } from '../widgets/cards.tsx'
import { DeskSelect } from '../widgets/select.tsx'
import { EmptyState, Failure, WhenRead } from '../widgets/states.tsx'
import { Table } from '../widgets/table.tsx'
import { RecordDetail } from './detail.tsx'
import {
  classOptions,
  filteredLedger,
  LEDGER_INCOMPLETE,
  type LedgerFilter,
  NO_FILTER,
  subEventOptions,
  WINDOWS,
} from './filter.ts'
import { RecordOwner } from './record-owner.tsx'

/**
 * Both handlers come from hooks called during rendering, so this too must be used as a component.
 */
export const LedgerActions = () => (
  <>
    <DeskButton kind="primary" icon="edit" label="批量录成绩" onClick={useDesk().openEntry} />
    <DeskButton icon="save" label="导出 CSV" onClick={useExports().exportLedger} />
  </>
)

/**
 * A truncated read doesn't hide the list: the notice with its retry stands above whatever rows did
 * arrive. The count in the footer is that of the filtered rows, not of the whole ledger.
 */
export function LedgerView() {
  const { records, team, choices } = useDesk()
  const filter = choices.ledgerFilter.value
  // The time window is measured from the clock at each render, so its edge moves forward with
  // later renders. Records not yet read count as an empty list, and WhenRead decides what is shown
  // meanwhile.
  const list = filteredLedger(records.value ?? [], team.members, filter, useTraining().env.clock.now())
  // Takes just the fields that change: { days: '30' } keeps the search, event and class. NO_FILTER
  // names all four fields and so resets everything, including the time window, which becomes
  // unlimited.
  const change = (part: Partial<LedgerFilter>) => {
    // A new object is assigned because a signal notifies on a new value, not on a changed field.
    // peek reads the latest filter at the time of the event without subscribing to it.
    choices.ledgerFilter.value = { ...choices.ledgerFilter.peek(), ...part }
  }
  return (
    <div class="desk-columns filling">
      <section class="desk-card" aria-label="成绩列表">
        <div class="desk-toolbar">
          <SearchBox
            label="搜索队员、班级或项目"
            value={filter.search}
            onSearch={(search) => change({ search })}
          />
          <DeskSelect
            label={subEventName(filter.subEvent === 'all' ? '项目' : filter.subEvent)}
            value={filter.subEvent}
            options={subEventOptions(team.subEvents, records.value ?? [])}
            onChange={(subEvent) => change({ subEvent })}
          />
          <DeskSelect
            label={filter.className === 'all' ? '班级' : filter.className}
            value={filter.className}
            options={classOptions(team.roster)}
            onChange={(className) => change({ className })}
          />
          <DeskSelect
            label="时间"
            value={filter.days}
            options={WINDOWS}
            onChange={(days) => change({ days })}
          />
        </div>
        {records.truncated && <Failure text={LEDGER_INCOMPLETE} onRetry={records.reload} />}
        <WhenRead read={records} waiting="正在读取成绩…">
          {() =>
            list.length > 0 ? (
              <RecordTable list={list} />
            ) : (
              <EmptyState
                title="没有符合条件的成绩"
                text="调整筛选条件，或从右上角批量录入新成绩。"
                action={{ label: '清空筛选', onClick: () => change(NO_FILTER) }}
              />
            )
          }
        </WhenRead>
        <footer class="desk-hint desk-ledger-foot">
          <b>共 {list.length} 条</b>
          撤销成绩会由服务端重算 PB；历史原地改值需版本接口，本版不静默伪造。
        </footer>
      </section>
      <RecordDetail />
    </div>
  )
}

/**
 * The heads name five columns while the row buttons hold a sixth cell, the arrow. Rows are
 * compared by id and not by object, so the mark survives a reload that brings new objects for the
 * same records.
 */
function RecordTable({ list }: { list: readonly ScoreRecord[] }) {
  const { selectedRecord } = useDesk()
  return (
    <Table kind="ledger" heads={['日期', '队员', '项目', '成绩', '状态']}>
      {list.map((record) => (
        <button
          key={record.id}
          type="button"
          aria-pressed={record.id === selectedRecord.value?.id}
          onClick={() => {
            // Keeps the record itself, not its id, so the detail panel still shows it when a later
            // filter takes the row off the list.
            selectedRecord.value = record
          }}
        >
          <span>{fullRecordDate(record.date)}</span>
          <RecordOwner record={record} />
          <span>{subEventName(record.event)}</span>
          <Figure>{scoreWithUnit(record.score, record.event)}</Figure>
          <Pill tone="green">云端已保存</Pill>
          <Icon name="chevron_right" />
        </button>
      ))}
    </Table>
  )
}
