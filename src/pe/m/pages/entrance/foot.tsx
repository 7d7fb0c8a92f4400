import { useComputed } from '@preact/signals'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { submitText } from '../../score-page/heat/roster.ts'
import { goToComputer, goToEntry, goToRecords } from './places.ts'
import type { EntranceSession } from './session.ts'

interface Props {
  session: EntranceSession
}

/** The ways to the three parts of the page; once a lap has its runner, the next step instead. */
export function Foot({ session }: Props) {
  const { heat, stopped } = session
  const bound = heat.bound.value
  if (bound > 0) {
    return (
      <Button id="run-submit" disabled={stopped.value} onPress={heat.submit}>
        {submitText(bound)}
      </Button>
    )
  }
  return (
    <div class="entrance-ways">
      <button type="button" class="m-link" id="go-manual" onClick={goToEntry}>
        手动录入
      </button>
      <SavedCount session={session} />
      <button type="button" class="m-link" id="check-computer" onClick={goToComputer}>
        核对电脑
      </button>
    </div>
  )
}

/** In sight while the teacher types, and the strips at the top are not. */
function SavedCount({ session: { book, standing, recorder } }: Props) {
  const unsent = useComputed(() => (recorder.stuck.value ? book.now.value.unsent.length : 0)).value
  const refused = standing.refused.value
  const trouble = unsent > 0 ? `${unsent} 条还没进入待传队列` : refused > 0 && `${refused} 条电脑未保存`
  return (
    <button type="button" id="entrance-local-state" title="查看本项目成绩" onClick={goToRecords}>
      {book.trouble.value ? <b>手机记录保存失败，请重试</b> : `已保存 ${standing.attempts.value.length} 条`}
      {trouble && !book.trouble.value && <b>{trouble}</b>}
    </button>
  )
}
