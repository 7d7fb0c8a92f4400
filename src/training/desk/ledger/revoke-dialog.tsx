/*
 * Asks before a score is deleted in the cloud and carries the deletion out. A confirmed success
 * clears the selection and rereads both the records and the growth data; a failure is reported and
 * leaves the dialog open for another try.
 */
import { succeeded } from '../../page-kit/replies.ts'
import { useWrite } from '../../page-kit/use/write.ts'
import type { ScoreRecord } from '../../records/records-api.ts'
import { useTraining } from '../../use-training.ts'
import { fullRecordDate, scoreWithUnit, subEventName } from '../formats.ts'
import { ownerOf } from '../team.ts'
import { useDesk } from '../use-desk.ts'
import { DeskButton } from '../widgets/button.tsx'
import { Modal } from '../widgets/modal.tsx'

export function RevokeDialog({ record, onClose }: { record: ScoreRecord; onClose: () => void }) {
  const { recordsApi } = useTraining()
  const { scope, team, records, growth, selectedRecord, say, sayFailure } = useDesk()
  // While busy, both buttons are disabled and the modal's own closing is ignored, so the dialog
  // stays until the outcome is known.
  const { busy, run } = useWrite(scope)

  async function revoke(): Promise<void> {
    const outcome = await run(async () => succeeded(await recordsApi.remove(record.id), '撤销未被云端确认'))
    // No outcome is not treated as a failure: nothing is said and nothing changes.
    if (!outcome) return
    if (!outcome.ok) return sayFailure(outcome.error, '撤销失败，原成绩未改动')
    say('已撤销这条成绩，云端 PB 将按剩余记录重算', 'success')
    // This also removes the dialog, which hangs below the selected record, so onClose isn't needed
    // here. It comes before the reloads, so the deleted record doesn't stay on display while they
    // run.
    selectedRecord.value = undefined
    await Promise.all([records.reload(), growth.reload()])
  }

  return (
    <Modal
      title="撤销成绩"
      subtitle="云端删除后不可恢复，PB 会按剩余记录重算"
      width="560px"
      onClose={() => busy || onClose()}
      footer={
        <>
          <DeskButton label="保留成绩" disabled={busy} onClick={onClose} />
          <DeskButton kind="danger" label={busy ? '撤销中…' : '确认撤销'} disabled={busy} onClick={revoke} />
        </>
      }
    >
      <h3>
        {ownerOf(team.members, record).name} · {subEventName(record.event)} ·{' '}
        {scoreWithUnit(record.score, record.event)}
      </h3>
      <p>
        记录日期 {fullRecordDate(record.date)}。此操作会从云端删除该条成绩；不会删除队员，也不会改动其他成绩。
      </p>
    </Modal>
  )
}
