import { type Fields, fieldsOf, listOf, textOf } from '../../../kit/plain-data.ts'
import { timeOf } from '../times.ts'
import { emptyFeed, isDemo } from './empty-feed.ts'
import { type AnalysisFeed, FEED_FORMAT, FEED_VERSION } from './feed.ts'

export interface FeedFile {
  feed: AnalysisFeed
  /** Where the file says that its data are from. */
  origin: string
}

/** Counted in characters of the decoded text, before any parsing. */
export const MAX_FILE_BYTES = 5 * 1024 * 1024

const ROW_LISTS = { fitness: 'batches', final: 'batches', entrance: 'records' }

/** True, or throws the first fault of the frame. The rows inside are not looked at. */
export function validateFeed(value: unknown): true {
  if (typeof value !== 'object' || value === null) throw new Error('导入内容不是有效对象')
  const feed = fieldsOf(value)
  if (feed['format'] !== FEED_FORMAT) {
    throw new Error('格式不对：缺少 pe-m-analysis-feed 标识（请使用电脑端「分析数据包」导出的文件）')
  }
  const version = typeof feed['version'] === 'object' ? textOf(feed['version']) : feed['version']
  if (Number(version) !== FEED_VERSION) throw new Error(`版本不支持：${version}（当前支持 1）`)
  for (const name of ['fitness', 'final', 'entrance', 'team']) {
    if (feed[name] != null && typeof feed[name] !== 'object') throw new Error(`字段 ${name} 形状不对`)
  }
  for (const [name, rows] of Object.entries(ROW_LISTS)) {
    if (feed[name] != null && !Array.isArray(fieldsOf(feed[name])[rows])) {
      throw new Error(`${name}.${rows} 必须是数组`)
    }
  }
  return true
}

/** The feed of a chosen file. It can never pass for another source, and never loses its demo mark. */
export function feedFromFile(text: string, fileName?: string, now?: number): { feed: AnalysisFeed } {
  return { feed: readFeedFile(text, fileName, now).feed }
}

/** As `feedFromFile`, for who has to know more of the file. */
export function readFeedFile(text: string, fileName?: string, now?: number): FeedFile {
  if (text.length > MAX_FILE_BYTES) throw new Error('文件过大（超过 5MB），请检查是否选错文件')
  const parsed = parse(text)
  validateFeed(parsed)
  const file = parsed as Partial<AnalysisFeed>
  const declared = fieldsOf(file.source)
  const originalAt = declaredTime(declared)
  const source = { label: '导入数据包', fileName: fileName ?? '', isDemo: isDemo(file), originalAt }
  const feed = emptyFeed('file', source, now)
  feed.identity = file.identity ?? feed.identity
  feed.fitness = file.fitness ?? feed.fitness
  feed.final = file.final ?? feed.final
  feed.entrance = file.entrance ?? feed.entrance
  feed.team = {
    teams: [...listOf(file.team?.teams)],
    members: [...listOf(file.team?.members)],
    records: [...listOf(file.team?.records)],
    attendance: [...listOf(file.team?.attendance)],
    recordPayloads: [...listOf(file.team?.recordPayloads)],
    attendPayloads: [...listOf(file.team?.attendPayloads)],
  }
  // A snapshot that was cut short is still so in a file.
  for (const mark of ['incomplete', 'incompleteReason', 'truncated'] as const) {
    if (file.team?.[mark]) Object.assign(feed.team, { [mark]: file.team[mark] })
  }
  return { feed, origin: textOf(declared['kind']) }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new Error(`不是有效的 JSON 文件：${(error as Error).message.slice(0, 80)}`)
  }
}

function declaredTime(source: Fields): string {
  const declared = 'originalAt' in source ? source['originalAt'] : source['at']
  return timeOf(declared) === null ? '' : textOf(declared)
}
