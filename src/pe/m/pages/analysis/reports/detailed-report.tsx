import { useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { TickBox } from '../../../../../kit/ui/controls/tick-box.tsx'
import { useLayer } from '../../../../../kit/ui/layers/use-layer.ts'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { PE_REPORT } from '../../../../report/pe-report.ts'
import type { ReportSnapshot } from '../../../../report/snapshot.ts'
import type { Session } from '../session.ts'
import type { Shown } from '../shown.ts'
import { hostReport } from './frame-host.ts'

export function DetailedReportOffer({ session, shown }: { session: Session; shown: Shown }) {
  const [includeNames, setIncludeNames] = useState(false)
  const [refusal, setRefusal] = useState('')
  return (
    <>
      <Button
        look="ghost"
        icon="description"
        onPress={() => setRefusal(session.openDetailed(shown, includeNames))}
      >
        打开详细数据报告
      </Button>
      <TickBox ticked={includeNames} onTick={setIncludeNames}>
        详细报告里显示学生姓名（默认只写 R001 等行号）
      </TickBox>
      {refusal && <Notice tone="bad">{refusal}</Notice>}
    </>
  )
}

/** Covers the page. The hub knows the frame by its parent's id, and lets it take the focus without masking. */
export function DetailedReport({ session, snapshot }: { session: Session; snapshot: ReportSnapshot }) {
  const layer = useLayer(session.closeDetailed)
  const frame = useRef<HTMLIFrameElement>(null)
  const markup = useMemo(() => PE_REPORT.buildHtml(snapshot), [snapshot])
  useLayoutEffect(
    () => (frame.current ? hostReport(frame.current, snapshot, session.sameTeacher) : undefined),
    [snapshot, session],
  )
  return (
    <div
      id="m-detailed-report"
      role="dialog"
      aria-modal="true"
      aria-label="详细数据报告"
      tabIndex={-1}
      ref={layer}
    >
      <div class="m-head">
        <h2>详细数据报告</h2>
        <TextButton onPress={session.closeDetailed}>关闭</TextButton>
      </div>
      <iframe title="详细数据报告" sandbox="allow-scripts allow-modals" srcdoc={markup} ref={frame} />
    </div>
  )
}
