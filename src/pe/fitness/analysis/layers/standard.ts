/*
 * Holds results against the standard in two ways: one student item by item, and all records summed
 * up per item. For a student the standing is settled first, because an exempt or special one gets
 * no gaps and no missing or anomalous rows. In the sums, measured, missing and held results are
 * counted apart, so an absent result never passes for a score of 0. Both ways take the items
 * expected for grade and gender and add others that the record holds.
 */
import { listOf } from '../../../../kit/plain-data.ts'
import { byCodeUnits } from '../../../../kit/text/by-code-units.ts'
import { ITEM_KEYS, type ItemKey } from '../../items.ts'
import { personOf } from '../../record.ts'
import { anomalyPending } from '../../scoring/plausibility.ts'
import { syncScoreRuleVersion } from '../../tables/lookup-tables.ts'
import { expectedItemsOf, missingCountOf } from '../expected.ts'
import { countOf } from '../figures.ts'
import {
  averageGapOf,
  type GapLines,
  gapItemsOf,
  gapNameOf,
  gapTriple,
  isGapItem,
  type Tables,
} from '../gap-lines.ts'
import {
  type AnalysisRecord,
  itemPresent,
  listedIn,
  type Records,
  type RegisterEntry,
  unheldItem,
} from '../record.ts'

interface Standing {
  status: 'ok' | 'missing' | 'anomaly' | 'exempt' | 'special'
  note: string
}

interface StandardRow extends Standing {
  key: ItemKey
  name: string
  raw: number | null
  score: number | null
  grade: string | null
  gaps: GapLines | null
}

interface StandardOptions {
  exemptList?: Records<RegisterEntry>
  specialList?: Records<RegisterEntry>
  tables?: Tables
}

/** One student against the standard, item by item. */
export function layerStandardOf(record: AnalysisRecord | null | undefined, options: StandardOptions = {}) {
  if (!record) return null
  const { grade, gender, items = {} } = record
  const standing = standingOf(record, options)
  const expected = expectedItemsOf(grade, gender)
  // Expected items get a row even without a result, which is how a missing one becomes visible.
  // The rows follow the order of ITEM_KEYS.
  const keys = ITEM_KEYS.filter(
    (key) => expected.includes(key) || (key in items && (isGapItem(key) || key === 'bmi')),
  )
  const rows = keys.map((key) => rowOf(record, key, standing, expected.includes(key), options.tables))
  const { name, cls } = personOf(record)
  return {
    name,
    classText: cls,
    grade,
    gender,
    ...standing,
    rows,
    missing: countOf(rows, ({ status }) => status === 'missing'),
    anomaly: countOf(rows, ({ status }) => status === 'anomaly'),
  }
}

/**
 * The exempt list is asked first, so a student on both lists counts as exempt.
 */
function standingOf(record: AnalysisRecord, { exemptList, specialList }: StandardOptions): Standing {
  const exempt = listedIn(exemptList, record)
  if (exempt) return { status: 'exempt', note: `免测（${exempt.note || '未填事由'}），不参与判分与差距统计` }
  const special = listedIn(specialList, record)
  if (!special) return { status: 'ok', note: '' }
  return {
    status: 'special',
    note: `特异体质（${special.note || '未填'}）：差距与处方请遵校医/医嘱，本表只做记录`,
  }
}

function rowOf(
  record: AnalysisRecord,
  key: ItemKey,
  student: Standing,
  expected: boolean,
  tables: Tables,
): StandardRow {
  const item = record.items?.[key]
  const unjudged = {
    key,
    name: gapNameOf(key),
    raw: item?.raw ?? item?.value ?? null,
    score: null,
    grade: null,
    gaps: null,
  }
  // The student's standing is spread last and fills status and note. Existing scores and grades
  // stay visible for exempt and special students, with `gaps` left null.
  const judged = { ...unjudged, score: item?.score ?? null, grade: item?.grade || null, ...student }
  if (student.status !== 'ok') return judged
  // Has to come before the presence test, since a held item has a value and would pass as judged.
  // The raw value stays in the row for checking, but score and grade are blanked.
  if (anomalyPending(item)) {
    return {
      ...unjudged,
      status: 'anomaly',
      note: '成绩超出常见范围，待老师核对放行（不判分、不计入实测与评价）',
    }
  }
  if (itemPresent(item))
    return { ...judged, gaps: gapTriple(key, item.raw, tables, record.grade, record.gender) }
  return {
    ...unjudged,
    status: 'missing',
    note: expected ? '本学期未测，不参与评价（绝不算 0 分）' : '无数据',
  }
}

/** Each item over all the records, the one with most failures first. */
export function layerStandardAgg(given: Records, { tables }: { tables?: Tables } = {}) {
  const records = listOf(given)
  // The union over all records, so an item expected in one grade alone is listed too. No exempt
  // list is taken here: whoever is in the records is counted.
  const keys = new Set(
    records.flatMap((record) => [...expectedItemsOf(record.grade, record.gender), ...gapItemsOf(record)]),
  )
  return {
    items: [...keys]
      .map((key) => aggregateOf(records, key, tables))
      .filter(({ tested, missing, anomaly }) => tested + missing + anomaly > 0)
      .sort((one, other) => other.failN - one.failN || byCodeUnits(one.key, other.key)),
    scoreVersion: syncScoreRuleVersion(),
    note: '分母=实测人数（缺测、异常待核对均单列，绝不算 0 分）；差值口径=国标查分表反查',
  }
}

function aggregateOf(records: readonly AnalysisRecord[], key: ItemKey, tables: Tables) {
  // Held items are still in this list and are left out of the next one; the difference between the
  // two lengths is the anomaly count.
  const present = records.filter(({ items }) => itemPresent(items?.[key]))
  const tested = present.filter((record) => unheldItem(record, key))
  // A measured item without a score is compared as NaN, which fails each test below, so it counts
  // as tested but in none of the score bands.
  const scoring = (fits: (score: number) => boolean) =>
    tested.filter(({ items }) => fits(items?.[key]?.score ?? Number.NaN))
  const failing = scoring((score) => score < 60)
  // The score bands overlap with the failures: 57 counts in `failN` and `failWithin5`, 52 in
  // `failN` alone, 48 in `failN` and `failBeyond10`.
  return {
    key,
    name: gapNameOf(key),
    tested: tested.length,
    missing: missingCountOf(records, key),
    anomaly: present.length - tested.length,
    failN: failing.length,
    failWithin5: scoring((score) => score >= 55 && score < 60).length,
    failBeyond10: scoring((score) => score < 50).length,
    nearGood: scoring((score) => score >= 70 && score < 75).length,
    avgGapRaw: averageGapOf(failing, key, tables),
  }
}
