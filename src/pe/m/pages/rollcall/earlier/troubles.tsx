import { Button } from '../../../../../kit/ui/button.tsx'
import { Notice } from '../../../../../kit/ui/notice.tsx'
import type { EarlierCalls } from './calls.ts'

/** Roll calls that the computer did not take as they were, while the next one is being taken. */
export const EarlierTroubles = ({ earlier }: { earlier: EarlierCalls }) => (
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
