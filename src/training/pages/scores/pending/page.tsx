/*
 * Lists the record submissions that this device still holds as unconfirmed and lets the coach
 * resend or drop each one. The hook at the end loads the list and owns the message; the component
 * only draws what it returns. Both actions run through one settling step, which clears the old
 * message, runs the write, shows its outcome and reads the list again.
 */
import { signal } from '@preact/signals'
import { useMemo, useState } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { Current } from '../../../identity/people.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useLoad } from '../../../page-kit/use/load.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useWrite } from '../../../page-kit/use/write.ts'
import type { RecordIntent } from '../../../records/intent.ts'
import { useTraining, useTrainingStorage } from '../../../use-training.ts'
import { forget, type Message, resend, titleOf } from './session.ts'

export function PendingRecords() {
  useRequireAuth()
  const { intents, message, busy, resentKey, retry, remove } = usePendingRecords()
  return (
    <div class="m-main">
      <p class="m-muted">
        网络中断时保留成绩和比赛时长的原提交。重试使用相同记录编号，确认保存后自动移出此页。
      </p>
      {message && <Notice tone={message.tone}>{message.text}</Notice>}
      {intents?.length === 0 && <EmptyState icon="task_alt" title="当前学校没有待确认提交。" />}
      {intents?.map((intent) => (
        <Card key={intent.key} title={titleOf(intent)} note={new Date(intent.createdAt).toLocaleString()}>
          <Button look="small" disabled={busy} onPress={() => retry(intent)}>
            {busy && intent.key === resentKey ? '核对中…' : '原样重试'}
          </Button>
          <Button look="small ghost" disabled={busy} onPress={() => remove(intent)}>
            已核对，移除本机待确认项
          </Button>
        </Card>
      ))}
    </div>
  )
}

function usePendingRecords() {
  const services = useTraining()
  const { outbox, overlays } = services
  const scope = useSchoolScope()
  const vaultOpen = useTrainingStorage()
  // While the storage is not open the value is undefined and not an empty list, so neither cards
  // nor the "nothing pending" state is shown.
  const list = useLoad(scope, [vaultOpen], async () =>
    vaultOpen ? outbox.pendingRecordIntents() : undefined,
  )
  const write = useWrite(scope, [vaultOpen])
  // A new signal for another school or a reopened storage, so that the outcome of an action there
  // does not stay on screen here.
  const said = useMemo(() => signal<Message>(), [scope, vaultOpen])
  const [resentKey, setResentKey] = useState('')

  async function settle(
    work: (current: Current) => Promise<Message | undefined>,
    failure: string,
  ): Promise<void> {
    said.value = undefined
    const outcome = await write.run(work)
    // Without an outcome the message stays cleared and the list is not read again.
    if (!outcome) return
    said.value = outcome.ok ? outcome.value : { tone: 'bad', text: failureText(outcome.error, failure) }
    // Also after a failure, so that the cards follow what the outbox holds now.
    await list.reload()
  }

  function retry(intent: RecordIntent): Promise<void> {
    // The button of this card alone reads 核对中… while the write is busy.
    setResentKey(intent.key)
    return settle((current) => resend(services, intent, current), '尚未确认，请稍后重试')
  }

  async function remove(intent: RecordIntent): Promise<void> {
    // Otherwise a card that was resent earlier would read 核对中… during this removal.
    setResentKey('')
    const checked = await overlays.confirm({
      title: '移除本机待确认项',
      content: '请先核对云端记录。此操作只清除本机待确认项，已保存的记录仍在云端。',
      confirmText: '已核对',
    })
    if (checked) await settle(() => forget(services, intent), '本机记录未移除，请重试')
  }

  // A list that failed to load takes precedence over the outcome of the last action.
  const message: Message | undefined = list.error ? { tone: 'bad', text: list.error.message } : said.value
  return { intents: list.value, message, busy: write.busy, resentKey, retry, remove }
}
