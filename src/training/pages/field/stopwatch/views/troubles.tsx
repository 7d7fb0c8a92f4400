/*
 * Shows what needs the coach's attention: the latest message, a warning with a retry, a clock
 * fault and, unless the watch is offline, ways to read again or clear the local timing. Each block
 * stands only as long as the watch's signals call for it.
 */
import { useLayoutEffect, useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { RetryStrip } from '../../../../widgets/retry-strip.tsx'
import type { Watch } from '../session.ts'

/** What comes and goes stands below the pad, which must not move under a finger that waits for a runner. */
export function Troubles({ watch }: { watch: Watch }) {
  const said = watch.message.value
  const warning = watch.warning.value
  const restored = watch.restored.value
  const line = useRef<HTMLDivElement>(null)

  // The save button is a whole lap list further down.
  useLayoutEffect(() => {
    // A running round must not scroll, since that would move the pad. The effect depends on the
    // message object, not its text, so the same words in a new object scroll into view again.
    if (!watch.round.peek().running) line.current?.scrollIntoView({ block: 'center' })
  }, [watch, said])

  function readAgain(): void {
    // The round is read again only if it has not been restored yet, the roster in either case.
    if (!restored) void watch.restore()
    void watch.roster.reload()
  }

  return (
    <>
      {said.text && (
        <div ref={line}>
          <Notice>{said.text}</Notice>
        </div>
      )}
      {warning && <RetryStrip onPress={watch.retry}>{warning}</RetryStrip>}
      {watch.clockFault.value && (
        <Notice tone="bad">系统时间早于起跑时间，请校准后核对，当前不提交成绩。</Notice>
      )}
      {!watch.offline && (!restored || !watch.roster.ready.value || watch.roster.unread.value) && (
        <div class="stopwatch-actions">
          <Button look="small ghost" onPress={readAgain}>
            重新读取
          </Button>
          {!restored && watch.current() && (
            <Button look="small ghost" bad onPress={watch.endRound}>
              清空本机计时
            </Button>
          )}
        </div>
      )}
    </>
  )
}
