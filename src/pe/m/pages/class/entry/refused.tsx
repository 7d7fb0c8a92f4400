/*
 * Takes the place of the keys while a score stands refused, and words the confirmation once a
 * correction was given up. Both parts print the raw score through scoreText, so a time keeps its
 * zeros. The alert draws its state from the session's signals and hands both buttons to the
 * session's recovery, whose busy signal disables them.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { rawOf } from '../records/operations.ts'
import type { ClassTestSession } from '../session.ts'
import type { ClassScoreOperation } from '../test/class-test.ts'
import { scoreText } from './results.ts'

/** In place of the keys: while the computer refuses a score, nothing new can be saved for the student. */
export function Refused({
  session,
  operation,
}: {
  session: ClassTestSession
  operation: ClassScoreOperation
}) {
  const { recovery, item } = session
  const busy = recovery.busy.value
  const { name } = session.entry.selected.value ?? { name: '' }
  const { preset, name: project } = item.value
  // An empty reason drops its own paragraph; one that mentions the old test or account also brings
  // the advice to start a new test.
  const reason = session.reasonOf(operation)
  // A cancel means that giving up was already asked for: that button stays disabled, while sending
  // again depends on busy alone.
  const gaveUp = operation.cancel !== undefined
  return (
    <div class="class-refused" role="alert">
      <p>
        {name}的{project} {scoreText(rawOf(operation), preset.unit)}
        {preset.unit}，电脑没收下。已确认的成绩仍保留。
      </p>
      {reason && <p>{reason}</p>}
      <p class="m-muted">
        请在原电脑「班级体育课 → 随堂测试成绩」核对；记录仍保存在手机里。
        {reason.includes('原测试或账号归属') &&
          '旧版原成绩不能直接改分；核对后可从“更多设置”开始新一次测试。'}
        {gaveUp && '正在等原电脑确认放弃；确认前不能另改这条成绩。'}
      </p>
      <div class="m-row">
        <Button look="small" disabled={busy} onPress={() => void recovery.sendAgain(operation)}>
          重新发送
        </Button>
        {'correction' in operation.payload && (
          <Button
            look="small ghost"
            disabled={busy || gaveUp}
            onPress={() => void recovery.giveUp(operation)}
          >
            放弃这次修改
          </Button>
        )}
      </div>
    </div>
  )
}

/** Under the keys, once the computer has agreed to forget a correction. */
export const GivenUp = ({ operation, unit }: { operation: ClassScoreOperation; unit: string }) => (
  <p class="class-given-up">
    原电脑已确认放弃错误修改 {scoreText(rawOf(operation), unit)}
    {unit}，原件已保留，后续成绩可照常登记。
  </p>
)
