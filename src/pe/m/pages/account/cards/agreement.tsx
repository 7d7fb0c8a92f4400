import { useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { TickBox } from '../../../../../kit/ui/controls/tick-box.tsx'
import { trainingAddress } from '../onward.ts'
import { AGREEMENT_VERSION } from '../password/checks.ts'
import { useReveal } from './pieces.tsx'

/** The texts are read inside the form: leaving the page would lose what was typed. */
export function Agreement({ ticked, onTick }: { ticked: boolean; onTick: (ticked: boolean) => void }) {
  const [reading, setReading] = useState<'user' | 'privacy'>()
  const panel = useReveal<HTMLDivElement>(reading)
  return (
    <div class="account-agreement">
      <TickBox ticked={ticked} onTick={onTick}>
        我已阅读并同意
      </TickBox>
      <p>
        <TextButton onPress={() => setReading('user')}>用户服务协议</TextButton>
        <TextButton onPress={() => setReading('privacy')}>隐私政策</TextButton>
        <span class="m-muted">（版本 {AGREEMENT_VERSION}）</span>
      </p>
      {reading && (
        <div class="m-block" role="dialog" aria-label="协议阅读" ref={panel}>
          <iframe
            // A frame that is given another address would add a step to the way back.
            key={reading}
            title="协议内容"
            src={trainingAddress(`/packages/agreement/index?type=${reading}`)}
          />
          <Button look="small ghost" onPress={() => setReading(undefined)}>
            关闭协议
          </Button>
        </div>
      )}
    </div>
  )
}
