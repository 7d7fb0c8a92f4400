import { entryOf, listOf, textOf } from '../../../../../kit/plain-data.ts'
import type { AnalysisFeed } from '../../../../analysis/feed/feed.ts'
import type { QueueFeedSummary } from '../../../../analysis/feed/queue-feed.ts'
import { feedIdentity } from '../../../../analysis/feed/summaries.ts'
import type { NativeQueueSummary } from '../../../../analysis/native-queue/project.ts'
import type { AnalysisKind } from '../../../score-page/analysis-route.ts'

/** The one feed that all numbers on the page speak of. */
export interface Selection {
  feed: AnalysisFeed
  label?: string
  /** The only business that a computer put into it. */
  covers?: AnalysisKind
  /** The business that it was chosen for. */
  madeFor?: AnalysisKind
  /** What the source left out, or how its records stand. */
  remarks: string[]
  /** Reads it anew. What belongs to the teacher has this, and is not kept beyond her lease. */
  again?: () => Promise<Selection>
}

const REASONS = {
  'storage-invalid': '电脑上保存的资料无法读取',
  'data-invalid': '电脑上有资料格式异常',
  'idb-missing': '电脑没能提供成绩库',
}

/** What the feed itself says that it lacks. */
export function gapsOf(feed: AnalysisFeed, business: AnalysisKind): string[] {
  const incomplete = [feed[business], feed.identity].find((part) => part?.incomplete === true)
  const reason = entryOf(REASONS, textOf(incomplete?.incompleteReason)) ?? '原因未说明'
  return [
    incomplete && `这份资料不完整（${reason}）：没有列出的成绩不等于没有测，请到电脑端核对。`,
    feed[business].truncated === true && '这份资料因条数过多被截断，统计只代表其中一部分记录。',
  ].filter((gap) => typeof gap === 'string')
}

export function outboxRemarks({ skipped, otherOwner }: QueueFeedSummary): string[] {
  return [
    skipped > 0 && `另有 ${skipped} 条待传内容不是可分析的成绩（如点名、作废申请），未纳入。`,
    otherOwner > 0 && `另有 ${otherOwner} 条属于其他教师或学校，未读取。`,
  ].filter((remark) => typeof remark === 'string')
}

const STATUS_WORDS = [
  ['pending', '待发送'],
  ['received', '电脑已收到'],
  ['committed', '已入账'],
  ['rejected', '被退回'],
  ['stopped', '已停止'],
  ['review', '待复核'],
  ['unassigned', '未绑定任务'],
  ['conflict', '更正冲突'],
  ['superseded', '已被更正'],
  ['invalid', '数值无效'],
] as const

export function registrationRemarks(summary: NativeQueueSummary): string[] {
  const counts = STATUS_WORDS.filter(([status]) => summary[status] > 0).map(
    ([status, word]) => `${word} ${summary[status]}`,
  )
  return [
    `共 ${summary.totalRecords} 条登记，${summary.validRecords} 条纳入分析。`,
    counts.join(' · '),
    summary.archivedTaskCount > 0 ? `另有 ${summary.archivedTaskCount} 个任务已归档，未纳入。` : '',
  ].filter(Boolean)
}

export function holdsRecords(feed: AnalysisFeed, business: AnalysisKind): boolean {
  const { fitnessRecords, finalBatches, entranceRecords, teamRecords } = feedIdentity(feed)
  const team = teamRecords + listOf(feed.team?.members).length + listOf(feed.team?.attendPayloads).length
  return { fitness: fitnessRecords, final: finalBatches, entrance: entranceRecords, team }[business] > 0
}
