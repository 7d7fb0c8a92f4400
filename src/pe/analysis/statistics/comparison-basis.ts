/*
 * Decides whether two results of one student can be read as progress or decline. Each record is
 * first reduced to a side with its scheme, score and date; then checks of the student, the scoring
 * and the order run in turn, and the first fault becomes the reason. The verdict carries both
 * scores and dates whatever the outcome. Results of the same day pass only under bound rules and
 * with measuring times from one device.
 */
import { entryOf, isMap, listOf, textOf } from '../../../kit/plain-data.ts'
import { countOf, isNumber } from '../../fitness/analysis/figures.ts'
import {
  type AnalysisRecord,
  type BatchMeta,
  heldItemsOf,
  type Records,
} from '../../fitness/analysis/record.ts'
import { type AskedScheme, analysisSchemeOf } from '../../fitness/analysis/totals.ts'
import { entriesOf, type ItemKey, type Scheme } from '../../fitness/items.ts'
import { timeOf } from '../times.ts'
import { totalOf } from './counts.ts'
import { validGrade } from './exempt.ts'
import { totalSourceOf } from './result-source.ts'

/** Scores and schemes are there in any case, so that the two results can be shown side by side. */
export interface ComparisonVerdict {
  /**
   * When false, `before` and `after` may still both be numbers, so a difference must not be drawn
   * from them without looking here.
   */
  comparable: boolean
  reason: string
  before: number | null
  after: number | null
  schemeBefore: Scheme | ''
  schemeAfter: Scheme | ''
  fromDate: string
  toDate: string
  sameDayEvidence?: string
}

export interface ComparisonOptions {
  scheme?: AskedScheme
  /** The records of each batch, to tell whether the student is there more than once. */
  fromRows?: Records
  toRows?: Records
  /** Both batches were scored by the frozen rules that they name. */
  boundRules?: boolean
}

interface Side {
  record: AnalysisRecord
  meta: BatchMeta
  scheme: Scheme | ''
  score: number | null
  date: string
}

export const SIDE_BY_SIDE = '仅对照，无法判定进退'

const SAME_DAY = '同日先后依据同一来源设备的原始实测时间；更正时间不作为新测次'

/**
 * The unit in which each item's raw result is stored. A unit written in a record is checked
 * against this, not converted to it.
 */
const UNITS: Readonly<Record<ItemKey, string>> = {
  height_cm: 'cm',
  weight_kg: 'kg',
  vital_capacity_ml: 'ml',
  run_50m_s: 's',
  sit_and_reach_cm: 'cm',
  rope_skip_1min: 'count',
  situps_1min: 'count',
  pull_up: 'count',
  shuttle_run_50x8_ms: 'ms',
  run_800m_ms: 'ms',
  run_1000m_ms: 'ms',
  football_dribble_20m_s: 's',
  standing_long_jump_cm: 'cm',
  rope_skip_bonus: 'score',
  bmi: 'bmi',
}

const UNIT_WORDS = {
  秒: 's',
  厘米: 'cm',
  千克: 'kg',
  毫升: 'ml',
  毫秒: 'ms',
  次: 'count',
  个: 'count',
  分: 'score',
}

/** Whether two results of a student may be read as progress; if not, the first condition that fails. */
export function comparisonBasis(
  earlier: AnalysisRecord | null | undefined,
  later: AnalysisRecord | null | undefined,
  earlierMeta?: BatchMeta | null,
  laterMeta?: BatchMeta | null,
  options: ComparisonOptions = {},
): ComparisonVerdict {
  const from = sideOf(earlier, earlierMeta ?? {}, options.scheme)
  const to = sideOf(later, laterMeta ?? {}, options.scheme)
  const shown = {
    before: from.score,
    after: to.score,
    schemeBefore: from.scheme,
    schemeAfter: to.scheme,
    fromDate: from.date,
    toDate: to.date,
  }
  // Without bound rules the measuring times are not looked at, so two results of one day then fail
  // the order check.
  const sameDay = Boolean(options.boundRules) && measuredLaterThatDay(from, to)
  // The scoring checks assume one student, so identity goes first. `??` stops at the first text,
  // and the later checks do not run.
  const failure =
    studentFault(from.record, to.record, options) ??
    scoringFault(from, to, options) ??
    orderFault(from, to, sameDay)
  if (failure) return { comparable: false, reason: `${failure}；${SIDE_BY_SIDE}`, ...shown }
  const reason = '同一稳定身份、年级、性别、口径、规则和项目量纲，测次先后明确'
  return sameDay
    ? { comparable: true, reason: `${reason}；${SAME_DAY}`, ...shown, sameDayEvidence: SAME_DAY }
    : { comparable: true, reason, ...shown }
}

/** A student's id when it is fit to match by: a text without blanks around it. Else empty. */
export function stableIdentityOf({ student_uid: uid }: AnalysisRecord): string {
  return typeof uid === 'string' && uid === uid.trim() ? uid : ''
}

/**
 * A missing record becomes an empty one, so the checks can read it and fail on the identity. The
 * record's own date goes before that of its batch.
 */
function sideOf(record: AnalysisRecord | null | undefined, meta: BatchMeta, asked: AskedScheme): Side {
  return {
    record: record ?? {},
    meta,
    scheme: record ? analysisSchemeOf(record, asked) : '',
    score: totalOf(record, asked).score ?? null,
    date: record?.test_date || record?.date || meta.test_date || meta.date || '',
  }
}

function studentFault(from: AnalysisRecord, to: AnalysisRecord, { fromRows, toRows }: ComparisonOptions) {
  const uid = stableIdentityOf(from)
  if (!uid || uid !== to.student_uid) return '稳定学生身份未能一致核对'
  // Without the rows of a batch this passes unchecked. With them the id must occur exactly once:
  // twice leaves open which test counts, and zero means that the record is not from those rows.
  const isUnique = (rows: Records) => !rows || countOf(rows, (row) => row?.student_uid === uid) === 1
  if (!isUnique(fromRows) || !isUnique(toRows)) return '同一批次该身份有多条记录，不能猜测哪次重测有效'
  // Names can only contradict. When one side has none, the id alone is enough.
  const [name, laterName] = [from, to].map((record) => record.name || record.match?.name)
  if (name && laterName && name !== laterName) return '同一标识的姓名不一致，需核对原记录'
  const [grade, sex] = [validGrade(from.grade), sexWordOf(from)]
  // The later grade goes through `Number`, so "5" matches 5. A grade or sex that is missing on
  // both sides is a fault too, not a match.
  if (!grade || grade !== Number(to.grade) || !sex || sex !== sexWordOf(to))
    return '年级或性别评分依据不同或未提供'
  return null
}

/**
 * Brings the number and the word to one form, so that 1 in one batch agrees with 男 in the other.
 * Anything else is unknown.
 */
function sexWordOf({ gender }: AnalysisRecord): string {
  if (gender === 1 || gender === '男') return '男'
  return gender === 2 || gender === '女' ? '女' : ''
}

function scoringFault(from: Side, to: Side, { boundRules }: ComparisonOptions) {
  if (from.scheme !== to.scheme) return '实际总评口径不同'
  if (!isNumber(from.score) || !isNumber(to.score)) return '有一次缺测或总评待核对，缺项不计零'
  if (isSetApart(from.record) || isSetApart(to.record)) return '免测或异常记录不参与进退判断'
  const rules = ruleVersionOf(from, boundRules)
  // Two unknown versions are both empty texts and would compare as equal, hence the test for an
  // empty one first.
  if (!rules || rules !== ruleVersionOf(to, boundRules)) return '原得分规则版本不同或未留可核对依据'
  const coverage = coverageOf(from.record)
  // Totals over different items do not compare: a score may rise just because a weak item was not
  // taken. Having no items at all is a fault as well.
  if (coverage.length === 0 || coverage.join() !== coverageOf(to.record).join()) return '原项目或缺项覆盖不同'
  // The keys of the earlier record serve for both, since the line before has shown the two lists
  // to be equal.
  const inKnownUnits = coverage.every((key) => hasItsUnit(from.record, key) && hasItsUnit(to.record, key))
  return inKnownUnits ? null : '原始单位与项目量纲无法核对'
}

/**
 * A flag that mentions either word is enough, and so is a single held item.
 */
function isSetApart(record: AnalysisRecord): boolean {
  return listOf(record.flags).some((flag) => /免测|异常/.test(textOf(flag))) || heldItemsOf(record).length > 0
}

/** A total that a file brought names no rules. */
function ruleVersionOf({ record, meta, scheme }: Side, boundRules: boolean | undefined): string {
  // The key of the bound rules replaces whatever version the record names, but only if the caller
  // says that the batch was scored by them.
  if (boundRules && meta.boundRuleKey) return meta.boundRuleKey
  const { kind, ruleVersion } = totalSourceOf(record, scheme)
  return (kind === 'derived' || kind === 'sync') && typeof ruleVersion === 'string' ? ruleVersion : ''
}

/**
 * An item is covered if its raw result, value or score is there, the first found being enough. A
 * raw of 0 counts, while an item with all three null does not. Sorting makes the joined lists
 * comparable whatever order the items were stored in.
 */
function coverageOf(record: AnalysisRecord): ItemKey[] {
  return entriesOf<ItemKey, unknown>(record.items ?? {})
    .filter(([, item]) => (isMap(item) ? (item['raw'] ?? item['value'] ?? item['score']) : item) != null)
    .map(([key]) => key)
    .sort()
}

/**
 * An item without a written unit is taken to be in its storage unit. For `run_50m_s` the word 秒
 * becomes s and fits; for `run_800m_ms` the same word fails, as s is not ms.
 */
function hasItsUnit(record: AnalysisRecord, key: ItemKey): boolean {
  const [unit, written] = [entryOf(UNITS, key), textOf(record.items?.[key]?.unit)]
  return unit !== undefined && (!written || (entryOf(UNIT_WORDS, written) ?? written) === unit)
}

function orderFault(from: Side, to: Side, sameDay: boolean) {
  const [start, end] = [timeOf(from.date), timeOf(to.date)]
  // Equal dates fail here unless the measuring times have already settled the order. An unreadable
  // date fails too.
  if (!sameDay && (start === null || end === null || end <= start)) {
    return '测次先后未明确；同日记录需有实际时间或原始顺序依据'
  }
  // Two entries of one batch may be an original and its correction, so even a clear order of dates
  // does not make them two tests.
  return from.meta.batch_id && from.meta.batch_id === to.meta.batch_id
    ? '同一批次原件或修订不冒充新增测试'
    : null
}

/** Only one device's clock can put two tests of one day in order. */
function measuredLaterThatDay(from: Side, to: Side): boolean {
  const [first, second] = [from.record._comparison_window, to.record._comparison_window]
  if (timeOf(from.date) === null || timeOf(from.date) !== timeOf(to.date)) return false
  if (!first?.sourceDeviceId || first.sourceDeviceId !== second?.sourceDeviceId) return false
  // The earlier measuring must have ended before the later one began: an end of 100 and a start of
  // 101 pass, 100 and 100 do not.
  return Number.isSafeInteger(first.end) && Number.isSafeInteger(second.start) && first.end < second.start
}
