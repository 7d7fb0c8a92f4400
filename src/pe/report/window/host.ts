/** What a framed report asks of the page that frames it. The host has the report; it only lacks the notes. */
export interface ReportOutputRequest {
  type: 'pe-report-print' | 'pe-report-save-html'
  requestId: string
  notes: string
}

/** How an output ended, told by the framing page or by the native bridge. */
export interface OutputResult {
  status?: string
  bytes?: number
  fileName?: string
  /** A copy of the file that was overwritten, kept in the same folder. */
  recoveryFileName?: string
  error?: string
}

interface SaveBridge {
  save?(html: string, fileName: string): Promise<OutputResult | undefined>
  savePdf?(fileName: string): Promise<OutputResult | undefined>
}

const HOST_WAIT_MS = 300_000

let requests = 0

export const saveBridge = (): SaveBridge =>
  (globalThis as { peNativeReportSave?: SaveBridge }).peNativeReportSave ?? {}

/** In a sandboxed frame the report can neither print nor save on its own. */
export function isFramed(): boolean {
  return parent !== window && (origin === 'null' || location.origin === 'null')
}

export function askHost(type: ReportOutputRequest['type'], notes: string): Promise<OutputResult> {
  const requestId = `pe-report-${Date.now()}-${++requests}`
  return new Promise((resolve) => {
    const timer = setTimeout(() => end({ error: 'OUTPUT_TIMEOUT' }), HOST_WAIT_MS)
    function hear({ source, data }: MessageEvent): void {
      if (source === parent && data?.type === 'pe-report-output-result' && data.requestId === requestId)
        end(data)
    }
    function end(result: OutputResult): void {
      clearTimeout(timer)
      removeEventListener('message', hear)
      resolve(result)
    }
    addEventListener('message', hear)
    try {
      parent.postMessage({ type, requestId, notes } satisfies ReportOutputRequest, '*')
    } catch {
      end({ error: 'SAVE_FAILED' })
    }
  })
}
