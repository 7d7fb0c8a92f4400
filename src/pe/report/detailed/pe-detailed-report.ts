import { listOf } from '../../../kit/plain-data.ts'
import { publish, published } from '../../../kit/publish.ts'
import type { ReportSnapshot } from '../snapshot.ts'

type Presenter = (snapshot: ReportSnapshot) => unknown

export interface ReportRequest {
  getSnapshot(): ReportSnapshot | null | undefined
  /** Shows the report and says so with a true value. Without it, the report gets a window of its own. */
  present?: Presenter
  /** Exactly true while account, school and scope are those that the teacher asked for. */
  isCurrent?(): unknown
  /** Gets the words for the teacher when the request is refused. */
  onMessage?(message: string): void
}

const REFUSALS = {
  REPORT_COMPONENT_UNAVAILABLE: '详细报告组件尚未加载，请重新打开本页。',
  REPORT_EMPTY: '当前范围没有可生成详细报告的记录，请先导入或登记成绩。',
  REPORT_DATA_UNAVAILABLE: '当前数据或评分规则尚未准备好，请核对后重新生成。原成绩未改变。',
  REPORT_SCOPE_CHANGED: '账号、学校或分析范围已变化，请按当前范围重新生成。',
  REPORT_DISPLAY_FAILED: '报告未能打开，请允许报告窗口或重新打开本页后重试。',
}

type Refusal = keyof typeof REFUSALS

/** Turns a request for a detailed report into an open report or a clear refusal. */
export const PE_DETAILED_REPORT = publish('PE_DETAILED_REPORT', { generate })

function generate(request: ReportRequest): { ok: true } | { ok: false; code: Refusal } {
  const code = showOrRefuse(request)
  if (!code) return { ok: true }
  if (typeof request.onMessage === 'function') request.onMessage(REFUSALS[code])
  return { ok: false, code }
}

function showOrRefuse({ getSnapshot, present, isCurrent = () => true }: ReportRequest): Refusal | undefined {
  const scopeHolds = () => attempt(isCurrent)?.value === true
  if (!scopeHolds()) return 'REPORT_SCOPE_CHANGED'
  const show = present ?? published<{ open?: Presenter }>('PE_REPORT')?.open
  if (typeof getSnapshot !== 'function' || !show) return 'REPORT_COMPONENT_UNAVAILABLE'
  const built = attempt(getSnapshot)
  if (!built) return 'REPORT_DATA_UNAVAILABLE'
  const snapshot = built.value
  if (!snapshot || listOf(snapshot.sections).length === 0) return 'REPORT_EMPTY'
  if (!scopeHolds()) return 'REPORT_SCOPE_CHANGED'
  return attempt(() => show(snapshot))?.value ? undefined : 'REPORT_DISPLAY_FAILED'
}

/** Nothing when the work fails. */
function attempt<T>(work: () => T): { value: T } | undefined {
  try {
    return { value: work() }
  } catch {
    return undefined
  }
}
