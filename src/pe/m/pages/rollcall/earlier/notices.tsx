import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { pageLink } from '../../../score-entry/page-link.ts'
import type { RollCallSession } from '../session.ts'
import type { EarlierCalls } from './calls.ts'
import type { LeftCalls } from './left-calls.ts'

interface Props {
  session: RollCallSession
  token: string
}

/** What came of earlier visits and earlier roll calls. */
export function EarlierNotices({ session, token }: Props) {
  const phase = session.phase.value
  const notice = phase === 'marking' && session.notice.value
  return (
    <>
      {phase === 'legacy' && <Legacy session={session} token={token} />}
      {notice && <Notice tone="warn">{notice}</Notice>}
      <Left left={session.left} />
      {session.earlier && <Troubles earlier={session.earlier} />}
    </>
  )
}

/** Stands there while a roll call of an earlier version of the page is unclear. */
const Legacy = ({ session, token }: Props) => (
  <Notice tone="warn">
    旧点名记录待核对：这份旧手机草稿没有原提交编号，可能已有点名请求在待传队列或电脑中。为避免重复点名，本页暂不能新提交。原草稿已保留，请查看旧待传记录并到原电脑核对。
    <span class="m-row">
      <Button look="small" href={pageLink('connection', { t: token })}>
        查看旧待传记录
      </Button>
      <Button look="small ghost" onPress={session.dropLegacy}>
        已核对，重新点名
      </Button>
    </span>
  </Notice>
)

/** A roll call of the class that nobody handed in. */
function Left({ left }: { left: LeftCalls }) {
  const one = left.next.value
  if (!one) return null
  return (
    <Notice tone="warn">
      {one.call.date} 有{one.isLessons ? '一节课的' : '一次'}点名{one.refused ? '电脑没能保存' : '没提交'}（
      {one.label}）{one.isSecond && '；这天已交过一次点名，补交会多记一条'}
      <span class="m-row">
        <Button look="small" onPress={() => void left.submit(one)}>
          补交到那一天
        </Button>
        <Button look="small ghost" onPress={() => left.drop(one)}>
          不要了
        </Button>
      </span>
    </Notice>
  )
}

/** Roll calls that the computer did not take as they were, while the next one is being taken. */
const Troubles = ({ earlier }: { earlier: EarlierCalls }) => (
  <>
    {earlier.troubled.value.map(({ call, verdict }) => (
      <Notice key={call.qid} tone="warn">
        {call.payload.date} 的点名（{call.meta.label}）：
        {verdict === 'failed' ? '电脑没能保存' : '电脑保存的和手机里的不一样'}
        ，请在电脑上看一下；手机里的点名还在。
        <span class="m-row">
          {verdict === 'failed' && (
            <Button look="small" onPress={() => earlier.repeat(call)}>
              重新提交
            </Button>
          )}
          <Button look="small ghost" onPress={() => earlier.drop(call)}>
            知道了
          </Button>
        </span>
      </Notice>
    ))}
  </>
)
