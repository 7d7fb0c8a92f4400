/*
 * Words where a feed comes from and how old it is, for display beside an analysis. The kind of
 * source selects the description and which time is quoted, and demo data overrides the description
 * in the note. Missing details get a wording of their own, so the note is complete even without a
 * feed.
 */
import { entryOf, textOf } from '../../../../kit/plain-data.ts'
import { isDemo } from '../../feed/empty-feed.ts'
import type { FeedKind, FeedSource } from '../../feed/feed.ts'
import { timeOf } from '../../times.ts'

/** Shown with every analysis, and kept with every saved report. */
export interface SourceNote {
  kind: string
  label: string
  demo: boolean
  time: string
  note: string
}

const DESCRIPTIONS: Record<FeedKind, string> = {
  queue: '本机登记预览，未证明电脑已入账',
  'native-queue': '本机任务登记预览，按原任务规则',
  computer: '已批准电脑提供的只读快照',
  file: '导入文件，原始来源未由本页核验',
  synthetic: '虚构演示数据',
}

/** Where a feed is from, from when, and how far it can be trusted. */
export function sourceInfo(
  feed: { source?: Partial<FeedSource> } | null | undefined,
  label?: string,
): SourceNote {
  const source = feed?.source ?? {}
  const [kind, demo] = [textOf(source.kind), isDemo(feed)]
  const description = entryOf(DESCRIPTIONS, kind)
  // For a file, the time is the one declared for the original material, not `at`.
  const at = timeOf(kind === 'file' ? source.originalAt : source.at)
  const time = at === null ? '' : new Date(at).toLocaleString('zh-CN')
  const origin = demo ? '演示数据 · 虚构样例，不能用于真实学生评价。' : (description ?? '来源尚待核对')
  const timeWord = kind === 'file' ? '文件声明的资料时间：' : '快照时间：'
  // The caller's label comes first, then the source's own, then the description of its kind.
  return {
    kind,
    label: label || source.label || description || '来源待核对',
    demo,
    time,
    note: `${origin}；${time ? timeWord + time : '原始资料时间未提供'}。统计只代表当前选中的快照；缺项不计零，缺测不等于退步。`,
  }
}
