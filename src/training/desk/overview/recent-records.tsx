/*
 * Draws the overview card with the first few saved scores the desk holds. WhenRead hands over the
 * list once there is one, and an empty list leads to batch entry instead of a table. Clicking a
 * row passes its record to the ledger page through the desk's shared selectedRecord.
 */
import type { ScoreRecord } from '../../records/records-api.ts'
import { scoreWithUnit, shortRecordDate, subEventName } from '../formats.ts'
import { RecordOwner } from '../ledger/record-owner.tsx'
import { useDesk } from '../use-desk.ts'
import { Card, Figure } from '../widgets/cards.tsx'
import { EmptyState, WhenRead } from '../widgets/states.tsx'
import { Table } from '../widgets/table.tsx'

/**
 * This cuts and does not sort: the rows are the newest only if records already stand newest first.
 * Nine records show the first six, four show all four.
 */
const MOST_SHOWN = 6

export function RecentRecords() {
  const { records, selectedRecord, openPage, openEntry } = useDesk()
  // The selection is set before the page changes, so it is already in place when the ledger opens.
  const show = (record: ScoreRecord) => {
    selectedRecord.value = record
    openPage('ledger')
  }
  return (
    <Card
      title="最近训练记录"
      note="仅显示当前队伍，来源为云端已保存成绩"
      action={{ label: '查看全部', onClick: () => openPage('ledger') }}
    >
      <WhenRead read={records} waiting="正在读取成绩…">
        {(list) =>
          list.length > 0 ? (
            <Table kind="recent" heads={['队员', '项目', '成绩', '日期']}>
              {list.slice(0, MOST_SHOWN).map((record) => (
                <button key={record.id} type="button" onClick={() => show(record)}>
                  <RecordOwner record={record} />
                  <span>{subEventName(record.event)}</span>
                  <Figure>{scoreWithUnit(record.score, record.event)}</Figure>
                  <span>{shortRecordDate(record.date)}</span>
                </button>
              ))}
            </Table>
          ) : (
            <EmptyState
              title="还没有成绩记录"
              text="手机端保存的成绩会进入这里；也可以从电脑批量录入。"
              action={{ label: '批量录成绩', onClick: openEntry }}
            />
          )
        }
      </WhenRead>
    </Card>
  )
}
