import { type ReadonlySignal, signal } from '@preact/signals'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { Current } from '../../../identity/people.ts'
import type { Overlays } from '../../../runtime/overlays/overlays.ts'
import type { AttendanceOp } from '../queue/ops-file.ts'
import type { AttendanceQueue, RetryResult } from '../queue/queue.ts'

/** What waits on the phone, for all teams and days of the school. */
export interface Pending {
  readonly ops: ReadonlySignal<readonly AttendanceOp[]>
  /** Why the last retry or discarding did not end well. */
  readonly message: ReadonlySignal<string>
  /** Why the cloud refused one for good. That one is no longer listed, so this stays until the coach has read it. */
  readonly refusal: ReadonlySignal<string>
  /** Lists them again, with this message or else the one before. */
  refresh(message?: string): void
  retry(): Promise<RetryResult>
  /** Asks first; false when the coach keeps it. */
  discard(id: string): Promise<boolean>
  acknowledgeRefusal(): void
}

export function createPending(queue: AttendanceQueue, overlays: Overlays, current: Current): Pending {
  const ops = signal(queue.listPendingAttendanceOps())
  const message = signal('')
  const refusal = signal('')

  function refresh(said = message.peek()): void {
    ops.value = queue.listPendingAttendanceOps()
    message.value = said
  }

  return {
    ops,
    message,
    refusal,
    refresh,
    async retry() {
      const result = await queue.retryPendingAttendanceOps()
      if (result.refusal) refusal.value = result.refusal.message
      refresh(result.error && result.error !== result.refusal ? result.error.message : '')
      return result
    },
    async discard(id) {
      const agreed = await overlays.confirm({
        title: '放弃这次提交？',
        content: '放弃后这次提交不会再发送。服务器可能已经收到它，请放弃后点“重新读取”核对实际状态。',
        confirmText: '放弃',
        cancelText: '保留',
        bad: true,
      })
      if (!agreed || !current()) return false
      try {
        await queue.discardAttendanceOp(id)
        refresh()
        return true
      } catch (error) {
        // No new load follows: it would send what the coach has just given up.
        refresh(failureText(error, '放弃失败，请重试'))
        return false
      }
    },
    acknowledgeRefusal() {
      refusal.value = ''
    },
  }
}
