/*
 * Finds values a teacher should look at again and carries out the release of one of them. Listing
 * changes nothing: it passes each measured value through a chain of doubts and reports the first
 * that fits. Releasing writes to the given record itself, marking the item as cleared, then
 * filling in a missing score and deriving totals. A cleared item is no longer listed, and validRaw
 * accepts it as tested. Both sides read BMI through the same fallback, so an item with just the
 * rounded value is covered as well.
 */
import { textOf } from '../../../kit/plain-data.ts'
import { writeItemScore } from '../batch/auto-score.ts'
import { derivedScoreSource, preflightScoreMeta, recordItemSource } from '../batch/score-provenance.ts'
import { msToClock } from '../clock-text.ts'
import { entriesOf, type ItemKey, MS_LOOKUP_ITEMS } from '../items.ts'
import { type FitnessItemValue, flag, personOf, sexOf } from '../record.ts'
import { judgeBmi } from '../scoring/bmi.ts'
import { type LookupTables, scoreByTable } from '../scoring/ladder-score.ts'
import { anomalyPending, inPhysicalRange, legacyLungRangePending } from '../scoring/plausibility.ts'
import { deriveTotals } from '../scoring/totals.ts'
import { getLookup } from '../tables/lookup-tables.ts'
import { gapNameOf, type Tables } from './gap-lines.ts'
import { type AnalysisRecord, gradeNumber, type Records } from './record.ts'

interface Doubt {
  kind: string
  reason: string
}

/** Possible, and still worth a second look. */
const SUSPICIOUS: Partial<Record<ItemKey, Doubt & { applies(raw: number, grade: number): boolean }>> = {
  bmi: {
    kind: 'bmi',
    // The limits themselves are not doubted: 11 and 38 pass.
    applies: (raw) => raw < 11 || raw > 38,
    reason: '体形指标极端，请核查身高体重单位——确认无误可放行',
  },
  rope_skip_1min: {
    kind: 'excess',
    applies: (raw) => raw >= 290,
    reason: '一分钟跳绳达到 290 个及以上，请核对是否为一分钟计数、是否重复计数——确认无误即可保留',
  },
  football_dribble_20m_s: {
    kind: 'fast',
    // An unknown grade arrives as 0 and is outside 1 to 6, so this doubt is not raised for it.
    applies: (raw, grade) => grade >= 1 && grade <= 6 && raw < 5,
    reason: '小学足球绕杆少于 5 秒，请核对计时单位、路线和杆距——确认无误即可保留',
  },
  situps_1min: {
    kind: 'excess',
    applies: (raw) => raw > 80,
    reason: '一分钟仰卧起坐超过 80 个，请核对是否为一分钟计数、是否重复计数——确认无误即可保留',
  },
  sit_and_reach_cm: {
    kind: 'excess',
    applies: (raw) => raw > 35,
    reason: '坐位体前屈超过 35 cm，请核对测量单位和录入值——确认无误即可保留',
  },
  shuttle_run_50x8_ms: {
    kind: 'fast',
    // The raw value is in milliseconds; exactly one minute passes.
    applies: (raw) => raw < 60_000,
    reason: '50米×8往返跑少于 1 分钟，请核对计时和往返次数——确认无误即可保留',
  },
}

/**
 * These are never listed for checking, whatever their value.
 */
const UNCHECKED: readonly ItemKey[] = ['height_cm', 'weight_kg', 'rope_skip_bonus']

const SUFFIXES: Partial<Record<ItemKey, string>> = {
  run_50m_s: ' 秒',
  football_dribble_20m_s: ' 秒',
  vital_capacity_ml: 'ml',
  sit_and_reach_cm: 'cm',
  standing_long_jump_cm: 'cm',
}

/** Whether an item counts as tested: it has a result that nothing holds. */
export function validRaw(item: FitnessItemValue | null | undefined, key: ItemKey): boolean {
  // A result of 0 counts as tested, since only null means that there is none. Any anomaly mark
  // other than 'cleared' rules the item out.
  return gapRawValue(key, item) !== null && (!item?.anomaly || item.anomaly === 'cleared')
}

/** A student's values that deserve a look and were not released yet. */
export function valuesToCheck(record: AnalysisRecord) {
  return entriesOf<ItemKey, FitnessItemValue>(record.items ?? {}).flatMap(([key, item]) => {
    const raw = gapRawValue(key, item)
    // The null test stands first because an empty item has no `anomaly` to read.
    if (raw === null || UNCHECKED.includes(key) || item.anomaly === 'cleared') return []
    const doubt = doubtOf(key, item, raw, gradeNumber(record.grade))
    if (!doubt) return []
    return {
      ...personOf(record),
      pk: record.pk ?? null,
      uid: record.student_uid || null,
      item: key,
      itemName: gapNameOf(key),
      raw,
      rawText: MS_LOOKUP_ITEMS.has(key) ? msToClock(raw) : `${raw}${SUFFIXES[key] ?? ''}`,
      kind: doubt.kind,
      reason: doubt.reason,
      pending: anomalyPending(item),
    }
  })
}

/**
 * The order decides which reason the teacher sees. The old lung limit comes before the general
 * hold, so it gets its own advice; then follow held values, values out of range that nothing
 * holds, and last the merely suspicious ones.
 */
function doubtOf(key: ItemKey, item: FitnessItemValue, raw: number, grade: number): Doubt | null {
  if (key === 'vital_capacity_ml' && legacyLungRangePending(item)) {
    return {
      kind: 'legacy-lung',
      reason:
        '旧规则曾因肺活量超过 6000 毫升挂起；现已取消高值限制。单独选择本批，点「一键补判分」可更新；绑定固定规则的批次仍按原规则处理',
    }
  }
  if (anomalyPending(item))
    return { kind: 'phys', reason: '超出常见范围——请核查单位或录入值，确认无误可放行' }
  if (!inPhysicalRange(key, raw)) {
    return {
      kind: 'range',
      reason: '超出常见范围，请核对单位或录入值；原值和已有分数已保留，未自动改分——确认无误可保留',
    }
  }
  return SUSPICIOUS[key]?.applies(raw, grade) ? SUSPICIOUS[key] : null
}

/**
 * Accepts a value in place, scores it when it has no score, and derives the totals that are still open.
 * Throws before any change when the record's provenance is damaged. Saving is the caller's task.
 */
export function releaseAnomaly(
  records: Records,
  studentKey: string | number,
  key: ItemKey,
  { lookup }: { lookup?: Tables } = {},
) {
  // Key and ids are compared as text, so a number matches its written form. An empty key finds
  // nobody, even though records may lack an id.
  const wanted = textOf(studentKey)
  const record = records?.find(
    ({ pk, student_uid }) => wanted && [pk, student_uid].map(textOf).includes(wanted),
  )
  // Only an own property counts, so a key that names something inherited by objects is reported as
  // not found.
  const item = record?.items && Object.hasOwn(record.items, key) ? record.items[key] : undefined
  if (!record || !item) return { ok: false, msg: '未找到该学生的这项成绩' }
  // Must stay above the first write, because a throw here has to leave the record as it was.
  preflightScoreMeta([record])
  // Set before scoring and totals, so that both already meet a released item.
  item.anomaly = 'cleared'
  const tables = getLookup(lookup)
  // An existing score is kept and `scored` is then false. BMI is judged by zone, the other items
  // by table.
  const scored =
    item.score == null && (key === 'bmi' ? scoreBmi(record, item) : scoreResult(record, key, tables))
  if (scored) flag(record, 'score:builtin')
  // Runs even when no score was added, since the release alone has changed the record.
  const totals = deriveTotals([record], tables)
  const { single = null, national = null, city = null } = record.total ?? {}
  const total = record.total ? { single, national, city } : null
  return { ok: true, item: key, scored, score: item.score ?? null, grade: item.grade ?? null, totals, total }
}

/**
 * Without a zone nothing is written and the item stays unscored, though cleared. The sources are
 * recorded before the zone's fields overwrite those of the item.
 */
function scoreBmi(record: AnalysisRecord, bmi: FitnessItemValue): boolean {
  const zone = judgeBmi(record.gender, record.grade, gapRawValue('bmi', bmi))
  if (!zone) return false
  for (const field of ['score', 'grade'] as const)
    recordItemSource(record, 'bmi', field, derivedScoreSource())
  Object.assign(bmi, zone)
  return true
}

function scoreResult(record: AnalysisRecord, key: ItemKey, tables: LookupTables): boolean {
  const sex = sexOf(record.gender)
  // The table is chosen by sex, then grade, then item. A grade without a table passes undefined on
  // instead of failing.
  const earned = sex && scoreByTable(tables[sex][gradeNumber(record.grade)]?.[key], record.items?.[key]?.raw)
  if (earned) writeItemScore(record, key, earned.score, derivedScoreSource())
  return earned !== null
}

/** Imported files keep only the rounded BMI. */
function gapRawValue(key: ItemKey, item: FitnessItemValue | null | undefined): number | null {
  // The rounded `value` stands in for BMI alone; for other items a missing raw result stays null
  // even if a `value` exists.
  return item?.raw ?? (key === 'bmi' ? item?.value : null) ?? null
}
