/*
 * Serves the print and save requests that a framed report posts to the page. `hear` picks out the
 * messages of that one frame, `output` carries them out, and the result goes back with the
 * `requestId` it came with, so the frame can tell which request it answers.
 */
import { startDownload } from '../../../../../kit/download.ts'
import { fieldsOf } from '../../../../../kit/plain-data.ts'
import { safeFileName } from '../../../../report/page/file-name.ts'
import { savedCopyHtml } from '../../../../report/page/html.ts'
import type { ReportSnapshot } from '../../../../report/snapshot.ts'
import type { OutputResult } from '../../../../report/window/host.ts'

const DOWNLOAD_KEPT_MS = 10_000

/** Prints and saves for a framed report, which may do neither on its own. Gives the function that ends it. */
export function hostReport(
  frame: HTMLIFrameElement,
  snapshot: ReportSnapshot,
  sameTeacher: () => Promise<boolean>,
): () => void {
  async function output(type: unknown, notes: unknown): Promise<OutputResult> {
    // Comes first, so that nothing is written once the teacher has changed.
    if (!(await sameTeacher())) return { error: 'WORKSPACE_CHANGED' }
    if (typeof notes !== 'string') return { error: 'INVALID_NOTES' }
    // Nothing is printed here; the frame only gets this status back.
    if (type === 'pe-report-print') return { status: 'browser-print' }
    const file = new Blob([savedCopyHtml(snapshot, notes)], { type: 'text/html;charset=utf-8' })
    startDownload(file, safeFileName(snapshot.title), DOWNLOAD_KEPT_MS)
    return { status: 'download-requested' }
  }

  async function hear({ source, data }: MessageEvent): Promise<void> {
    const { type, requestId, notes } = fieldsOf(data)
    // Any window may post here, so the sender is compared by its window. A removed frame has a
    // null `contentWindow`, which a message without a source would otherwise match.
    if (!source || source !== frame.contentWindow) return
    if (type !== 'pe-report-print' && type !== 'pe-report-save-html') return
    // A failure becomes an answer too, so the frame is not left waiting.
    const result = await output(type, notes).catch(() => ({ error: 'SAVE_FAILED' }))
    // A sandboxed frame has no origin that could be named.
    frame.contentWindow?.postMessage({ type: 'pe-report-output-result', requestId, ...result }, '*')
  }

  addEventListener('message', hear)
  return () => removeEventListener('message', hear)
}
