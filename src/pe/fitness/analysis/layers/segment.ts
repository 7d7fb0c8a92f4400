/*
 * Compares the grades item by item and, when a person is given, places that student among peers of
 * the same grade and gender. Both parts read items through unheldItem, so a value that waits for
 * release enters neither averages nor bands. The grade comparison has no minimum sample, whereas a
 * band needs 30 values in its item. Records from several school segments are still returned
 * together, marked as mixed and with a caution in the note.
 */
import { groupBy } from '../../../../kit/group-by.ts'
import { listOf } from '../../../../kit/plain-data.ts'
import { type ItemKey, keysOf } from '../../items.ts'
import { toTenth } from '../../rounding.ts'
import { syncScoreRuleVersion } from '../../tables/lookup-tables.ts'
import { countOf, isNumber, meanOf } from '../figures.ts'
import { directionOf, gapItemsOf } from '../gap-lines.ts'
import { type AnalysisRecord, gradeNumber, itemPresent, type Records, unheldItem } from '../record.ts'

const SEGMENT_NAMES = { primary: '小学', junior: '初中', senior: '高中', uni: '大学' }

type Segment = keyof typeof SEGMENT_NAMES

/**
 * Ordered from the weakest quarter up. The top quarter is left out on purpose of the list: index 3
 * and above finds nothing and falls back to the name given in bandsOf.
 */
const BANDS = ['后25%', '中下', '中上']
const FEWEST_PEERS = 30

/** The grades side by side in each item, and where one of the records stands among its peers. */
export function layerSegmentOf(given: Records, { personRec }: { personRec?: AnalysisRecord | null } = {}) {
  const records = listOf(given)
  const segments = keysOf(SEGMENT_NAMES).filter((segment) =>
    records.some(({ grade }) => segmentOfGrade(grade) === segment),
  )
  const mixed = segments.length > 1
  // The items found in any of the records, so all grades are asked for the same keys; itemsOf then
  // drops those a grade has not done.
  const keys = [...new Set(records.flatMap(gapItemsOf))]
  const names = segments.map((segment) => SEGMENT_NAMES[segment]).join('＋')
  const caution = mixed
    ? `；本范围跨学段（${names}）：年级对比按各自学段分组展示，不同学段评分表不同，不跨段直接比较`
    : ''
  return {
    segment: mixed ? 'mixed' : (segments[0] ?? 'primary'),
    segments,
    mixed,
    grades: [...groupBy(records, ({ grade }) => gradeNumber(grade))]
      .sort(([one], [other]) => one - other)
      .map(([grade, members]) => ({
        grade,
        segment: segmentOfGrade(grade),
        n: members.length,
        items: itemsOf(members, keys),
      })),
    person: personRec ? bandsOf(personRec, records) : null,
    scoreVersion: syncScoreRuleVersion(),
    note: `段内对比=同学段各年级同项；比例分母=该年级该项实测人数${caution}`,
  }
}

/**
 * A missing or unreadable grade counts as year 0 and so falls into primary.
 */
function segmentOfGrade(grade: unknown): Segment {
  const year = gradeNumber(grade)
  if (year <= 6) return 'primary'
  if (year <= 9) return 'junior'
  return year <= 12 ? 'senior' : 'uni'
}

function itemsOf(records: readonly AnalysisRecord[], keys: readonly ItemKey[]) {
  const entries = keys.map((key) => {
    const results = records.map((record) => unheldItem(record, key)).filter(itemPresent)
    // The divisor is the number of measured students, scored or not. It is 0 for an item nobody
    // did, which gives NaN; the filter at the end removes such items before they are returned.
    const share = (...words: unknown[]) =>
      countOf(results, ({ grade }) => words.includes(grade)) / results.length
    // Measured students without a score are skipped here, so the average can rest on fewer
    // students than `tested` says.
    const avgScore = meanOf(
      results.flatMap(({ score }) => score ?? []),
      toTenth,
    )
    return [
      key,
      { tested: results.length, avgScore, ylRate: share('优', '良'), failRate: share('不及') },
    ] as const
  })
  return Object.fromEntries(entries.filter(([, { tested }]) => tested > 0))
}

function bandsOf(person: AnalysisRecord, records: readonly AnalysisRecord[]) {
  // Grades are compared as numbers, so '7' matches 7, but gender must be strictly equal. The
  // person is a peer too when the records contain them.
  const peers = records.filter(
    ({ grade, gender }) => Number(grade) === Number(person.grade) && gender === person.gender,
  )
  const bands: Partial<Record<ItemKey, { band: string; percentile: number; n: number }>> = {}
  let n = 0
  for (const key of gapItemsOf(person)) {
    const own = unheldItem(person, key)?.raw
    if (!isNumber(own)) continue
    const raws = peers.map((peer) => unheldItem(peer, key)?.raw).filter(isNumber)
    // Taken before the sample check, so `n` is the largest sample of any item. One item with 30
    // values opens the gate, and smaller items are then simply absent from the bands.
    n = Math.max(n, raws.length)
    if (raws.length < FEWEST_PEERS) continue
    // The share of the others who did worse, with ties not counted as worse; the person's own
    // value is the one subtracted. Of 41 values, 30 worse ones give 30 / 40 = 0.75, index 3 and
    // the top quarter, while 29 give 0.725, index 2 and '中上'.
    const percentile =
      countOf(raws, (raw) => (directionOf(key) === 'lower' ? raw > own : raw < own)) / (raws.length - 1)
    bands[key] = { band: BANDS[Math.floor(percentile * 4)] ?? '前25%', percentile, n: raws.length }
  }
  if (n >= FEWEST_PEERS) return { gate: true, bands, n, segment: segmentOfGrade(person.grade), descText: '' }
  const descText = `本年级同性别对应项目有效原值样本最多 ${n} 人（不足 30），不出百分位分档；缺项与异常待核对不入样本，可用各年级均值/优良率做描述性参考`
  return { gate: false, bands: null, n, descText }
}
