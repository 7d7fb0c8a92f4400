/*
 * Shows the countdown, its minutes field and its two buttons. It works on the session's countdown
 * alone and leaves the random tools' result untouched, so no result card follows it.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { TextField } from '../../../recording/forms/fields.tsx'
import type { ToolView } from './tool-view.ts'

export const timerTool: ToolView = {
  label: '计时',
  title: '课堂计时',
  hasResult: false,
  Controls: ({ session: { countdown } }) => (
    <>
      <p
        class={countdown.running.value ? 'm-card m-num tools-clock m-now' : 'm-card m-num tools-clock'}
        role="timer"
      >
        {countdown.face}
      </p>
      <TextField
        label="分钟"
        type="number"
        bounds={{ min: 1, max: 60 }}
        value={countdown.minutes.value}
        onChange={countdown.setMinutes}
      />
      <p class="m-muted">只在本机计时，不自动记录成绩或积分。</p>
    </>
  ),
  Action({ session: { countdown } }) {
    // Used only while the clock stands still: with 90 seconds left the button offers to start or
    // go on, at 0 to start again.
    const start = countdown.seconds.value > 0 ? '开始 / 继续' : '重新开始'
    return (
      <>
        <Button look="ghost" onPress={countdown.reset}>
          重置
        </Button>
        <Button onPress={countdown.toggle}>{countdown.running.value ? '暂停' : start}</Button>
      </>
    )
  },
}
