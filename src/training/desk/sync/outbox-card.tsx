/*
 * Lists score submissions that the cloud has not confirmed and lets the teacher resend one or
 * remove it from this device. The card renders the desk's queue, and both buttons go through one
 * shared action runner that reports the outcome and reloads the queue. Resending also refreshes
 * records and growth, while removal asks for confirmation first and touches local storage only.
 */
import { useState } from 'preact/hooks'
import { listOf } from '../../../kit/plain-data.ts'
import { useWrite } from '../../page-kit/use/write.ts'
import { BATCH_PATH, type RecordIntent, SINGLE_PATH } from '../../records/intent.ts'
import { useTraining } from '../../use-training.ts'
import { useDesk } from '../use-desk.ts'
import { DeskButton } from '../widgets/button.tsx'
import { Card } from '../widgets/cards.tsx'
import { EmptyState, Failure, Standby } from '../widgets/states.tsx'

export function OutboxCard() {
  const { queue } = useDesk()
  const { busyKey, retry, clear } = useIntentActions()
  return (
    <Card title="本机待确认成绩" note="重试使用原提交编号">
      <Failure text={queue.error} />
      {!queue.rows && <Standby>本机待确认队列暂不可用，请重新读取。</Standby>}
      {queue.rows?.length === 0 && (
        <EmptyState title="本机没有待确认成绩" text="当前账号和学校的本机队列为空。" />
      )}
      <ul class="desk-lanes">
        {queue.rows?.map((intent) => (
          <li key={intent.key}>
            <span class="m-grow">
              <b>{titleOf(intent)}</b>
              <small>{new Date(intent.createdAt).toLocaleString()}</small>
              <small>原提交编号 {intent.operationId}</small>
            </span>
            <DeskButton
              kind="primary"
              label={busyKey === intent.key ? '核对中…' : '原样重试'}
              disabled={busyKey !== ''}
              onClick={() => retry(intent)}
            />
            <DeskButton kind="ghost" label="已核对" disabled={busyKey !== ''} onClick={() => clear(intent)} />
          </li>
        ))}
      </ul>
    </Card>
  )
}

/** One row at a time. The queue is read again afterwards, never patched. */
function useIntentActions() {
  const { outbox, vault, overlays } = useTraining()
  const { scope, queue, records, growth, say, sayFailure } = useDesk()
  const write = useWrite(scope)
  const [lastKey, setLastKey] = useState('')

  // The work returns its success text or throws. Errors are caught inside the run, so the reload
  // below happens in both cases and the row reflects what is really stored.
  function act({ key }: RecordIntent, work: () => Promise<string>, failure: string): Promise<unknown> {
    return write.run(async () => {
      setLastKey(key)
      // Said from within the work: the teacher may have gone on to another view by now.
      try {
        say(await work(), 'success')
      } catch (error) {
        sayFailure(error, failure)
      }
      queue.reload()
    })
  }

  function retry(intent: RecordIntent): Promise<unknown> {
    const sendAgain = async () => {
      await outbox.retryRecordIntent(intent)
      // Not awaited: the confirmation is shown without waiting for these lists to load again.
      void Promise.all([records.reload(), growth.reload()])
      return '已确认保存，同一提交只记一次'
    }
    return act(intent, sendAgain, '尚未确认，请稍后重试')
  }

  async function clear(intent: RecordIntent): Promise<void> {
    const content = '确认这笔记录已在云端核对到？本机待确认项将被移除，云端记录不会改动。'
    const forget = async () => {
      outbox.forgetRecordIntent(intent)
      // The removal is flushed before success is reported. If the flush rejects, act shows the
      // failure text instead.
      await vault.flushTrainingStorage()
      return '已移除本机待确认项，云端记录未改动'
    }
    if (await overlays.confirm({ title: '移除待确认项', content }))
      await act(intent, forget, '本机记录未移除，请重试')
  }

  // lastKey is not cleared after a run, so busy decides whether it counts. While a write runs, the
  // matching row shows the checking label, and the buttons of all rows are disabled because the
  // key is not empty.
  return { busyKey: write.busy ? lastKey : '', retry, clear }
}

/**
 * A batch is titled with the number of its items. Any path that is neither batch nor single falls
 * through to the appearance-time title, so a new kind of intent needs its own case here.
 */
function titleOf({ path, payload }: RecordIntent): string {
  if (path === BATCH_PATH) return `批量成绩 · ${listOf(payload['items']).length} 条`
  return path === SINGLE_PATH ? '单项训练成绩' : '比赛出场时间'
}
