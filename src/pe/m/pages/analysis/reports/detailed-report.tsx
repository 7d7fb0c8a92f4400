/*
 * Offers the detailed report and shows it in a sandboxed frame over the page. The offer calls
 * `session.detailed.open`, and `DetailedReport` follows the signals behind it. Closing takes only
 * the `open` class away: the frame stays mounted, and with it whatever was entered there.
 * `ReportFrame` writes the markup and lets `hostReport` serve the frame's requests.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { TickBox } from '../../../../../kit/ui/controls/tick-box.tsx'
import { pushLayer } from '../../../../../kit/ui/layers/open-layers.ts'
import { Notice, Wait } from '../../../../../kit/ui/status/notice.tsx'
import { PE_REPORT } from '../../../../report/pe-report.ts'
import type { ReportSnapshot } from '../../../../report/snapshot.ts'
import type { Session } from '../session.ts'
import type { Shown } from '../shown.ts'
import { hostReport } from './frame-host.ts'

export function DetailedReportOffer({ session, shown }: { session: Session; shown: Shown }) {
  // Names stay out until the box is ticked, and a tick counts for the next report that is opened.
  const [includeNames, setIncludeNames] = useState(false)
  // An opened report gives an empty string, which also clears the refusal of an earlier try.
  const [refusal, setRefusal] = useState('')
  return (
    <>
      <Button
        look="ghost"
        icon="description"
        onPress={() => setRefusal(session.detailed.open(shown, includeNames))}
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

/** Covers the page. The hub knows a frame by its parent's id, and lets it take the focus without masking. */
export function DetailedReport({ session: { detailed, sameTeacher } }: { session: Session }) {
  const layer = useRef<HTMLDivElement>(null)
  const report = detailed.report.value
  const isOpen = detailed.isOpen.value
  // What `pushLayer` returns is the clean-up, so the layer is given up on closing as well as on
  // unmounting.
  useLayoutEffect(
    () => (isOpen && layer.current ? pushLayer(layer.current, detailed.close) : undefined),
    [isOpen, detailed],
  )
  // Has to stay below the hooks, which must run in the same order on every render.
  if (!report) return null
  return (
    <div
      id="m-detailed-report"
      role="dialog"
      aria-modal="true"
      aria-label="详细数据报告"
      tabIndex={-1}
      class={isOpen ? 'open' : ''}
      ref={layer}
    >
      <div class="m-head">
        <h2>详细数据报告</h2>
        <TextButton onPress={detailed.close}>关闭</TextButton>
      </div>
      <ReportFrame key={report.content} snapshot={report.snapshot} sameTeacher={sameTeacher} />
    </div>
  )
}

interface ReportFrameProps {
  snapshot: ReportSnapshot
  /**
   * Asked anew for each request of the frame, not once at the opening.
   */
  sameTeacher(): Promise<boolean>
}

function ReportFrame({ snapshot, sameTeacher }: ReportFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  // Undefined until the effect below has run, and there is no frame before that.
  const [markup, setMarkup] = useState<string>()
  const [loaded, setLoaded] = useState(false)
  // Writing a whole school's report takes a while: the teacher sees first that it is on its way.
  useEffect(() => setMarkup(PE_REPORT.buildHtml(snapshot)), [snapshot])
  // Depends on `markup` because the frame enters the page with it. As a layout effect it listens
  // before the frame's scripts get to run, so no early request is lost.
  useLayoutEffect(
    () => (markup && frame.current ? hostReport(frame.current, snapshot, sameTeacher) : undefined),
    [markup, snapshot, sameTeacher],
  )
  return (
    <>
      {!loaded && <Wait>正在生成详细数据报告…</Wait>}
      {markup && (
        <iframe
          title="详细数据报告"
          sandbox="allow-scripts allow-modals"
          srcdoc={markup}
          onLoad={() => setLoaded(true)}
          ref={frame}
        />
      )}
    </>
  )
}
