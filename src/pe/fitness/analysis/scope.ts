/*
 * Prepares records for the analysis and derives class statistics and the state of completion from
 * them. Scoping yields copies, one per student by default, from which pending totals are removed,
 * so the stored records keep theirs. The class statistics check for pending totals again and
 * therefore also work on stored records. The completion check looks at measured values alone and
 * ignores scores and totals.
 */
import { groupBy } from '../../../kit/group-by.ts'
import { listOf } from '../../../kit/plain-data.ts'
import { byCodeUnits } from '../../../kit/text/by-code-units.ts'
import { totalPending } from '../batch/total-pending.ts'
import { EXPECTED, entriesOf, type ItemKey, keysOf, type Scheme } from '../items.ts'
import { countOf, shareOf } from './figures.ts'
import { itemsBySex } from './items-by-sex.ts'
import { type AnalysisRecord, type BatchPair, classLabelOf, gradeNumber, type Records } from './record.ts'
import { gradeCountsOf } from './totals.ts'

export interface MidStateResult {
  isMid: boolean
  itemFillRate: Partial<Record<ItemKey, number>>
  expectedFill?: number | null
}

/** Copies of the batches' records, newest batch first: each student once, unless the mode is "records". */
export function analysisScopeRecords(pairs: Records<BatchPair>, mode?: string): AnalysisRecord[] {
  // Shared by all the batches, so the first record met of a student wins. The pairs must arrive
  // newest first for that to be the latest one.
  const seen = new Set<string>()
  const isNew = ({ student_uid, pk }: AnalysisRecord) => {
    // A record with neither id cannot be matched to another and is kept.
    if (mode === 'records' || (!student_uid && pk == null)) return true
    // The prefixes keep a uid of 12 apart from a pk of 12. The pk counts only where there is no
    // uid.
    const key = student_uid ? `uid:${student_uid}` : `pk:${pk}`
    // `add` returns the set, which is truthy, so an unseen key is noted and let through in one
    // step.
    return !seen.has(key) && seen.add(key)
  }
  return listOf(pairs).flatMap((pair) =>
    listOf(pair.records ?? pair.recs)
      .filter(isNew)
      .map((record) => analysisCopy(record, pair)),
  )
}

function analysisCopy(record: AnalysisRecord, { meta }: BatchPair): AnalysisRecord {
  // Copied before the deletions below, which would otherwise remove totals from the stored record.
  // Items are copied one level deep as well, and an empty item stays as it is.
  const total = { ...record.total }
  const copy = {
    ...record,
    items: Object.fromEntries(entriesOf(record.items ?? {}).map(([key, item]) => [key, item && { ...item }])),
    total,
    flags: [...listOf(record.flags)],
    match: { ...record.match },
    _analysis_source: {
      batch_id: meta?.batch_id ?? '',
      round: meta?.round ?? '',
      mid_state: Boolean(meta?.mid_state),
    },
  }
  for (const scheme of keysOf<Scheme>(total)) if (totalPending(copy, scheme)) delete total[scheme]
  return copy
}

/** Total grades by class, under exactly the given scheme. `pass_rate` is the share of all who passed. */
export function computeClassStats(
  records: Records,
  scheme: Scheme,
  { midState }: { midState?: boolean } = {},
) {
  const wordOf = (record: AnalysisRecord) =>
    totalPending(record, scheme, midState) ? null : record.total?.[scheme]?.grade
  return [...groupBy(listOf(records), classLabelOf)]
    .map(([class_text, members]) => {
      const counts = gradeCountsOf(members.map(wordOf))
      const { ex, good, pass, pending } = counts
      // Pending totals leave the denominator. Of 45 members with 5 pending, n is 40; 4, 16 and 18
      // in the upper three grades then give rates of 0.1, 0.5 and 0.95.
      const n = members.length - pending
      return {
        class_text,
        grade: members[0].grade,
        class_no: members[0].class_no,
        n,
        ...counts,
        ex_rate: shareOf(ex, n),
        youliang_rate: shareOf(ex + good, n),
        pass_rate: shareOf(ex + good + pass, n),
      }
    })
    .sort(
      (one, other) =>
        gradeNumber(one.grade) - gradeNumber(other.grade) ||
        Number(one.class_no ?? 0) - Number(other.class_no ?? 0) ||
        byCodeUnits(one.class_text, other.class_text),
    )
}

/** Whether too few of a grade's items were measured yet for the file's own totals to be trusted. */
export function detectMidState(given: Records, grade?: number | null): MidStateResult {
  const records = listOf(given)
  if (records.length === 0) return { isMid: false, itemFillRate: {} }
  const itemFillRate: MidStateResult['itemFillRate'] = {}
  for (const key of new Set(records.flatMap(({ items }) => keysOf<ItemKey>(items ?? {})))) {
    const filled = filledIn(records, key)
    if (filled > 0) itemFillRate[key] = filled / records.length
  }
  // One grade stands for all the records, the first record's when none is passed, so the records
  // should be of a single grade.
  const expectedFill = expectedFillOf(records, gradeNumber(grade ?? records[0]?.grade))
  // Exactly 0.7 still counts as mid-state. A grade without expected items gives null and is not
  // judged to be one.
  return { isMid: expectedFill !== null && expectedFill <= 0.7, itemFillRate, expectedFill }
}

/** Boys first, and in this order of steps: the last digit decides the cases on the line. */
function expectedFillOf(records: readonly AnalysisRecord[], grade: number): number | null {
  const expected = EXPECTED[grade]
  if (!expected) return null
  let sum = 0
  let count = 0
  for (const sex of [1, 2] as const) {
    const members = records.filter(({ gender }) => gender === sex)
    const items = itemsBySex(expected, grade, sex)
    // An item counts as done when more than half of that sex have a value; exactly half is too
    // few. If each sex had 8 items, 20 boys with 6 done add 15 and 30 girls with 5 done add 18.75,
    // so 33.75 of 50 is 0.675 and the state is mid. A sex without members adds 0.
    sum +=
      (countOf(items, (key) => filledIn(members, key) > members.length / 2) / items.length) * members.length
    count += members.length
  }
  return shareOf(sum, count)
}

/**
 * Values held for checking count as filled too, because the anomaly mark is not looked at.
 */
function filledIn(records: readonly AnalysisRecord[], key: ItemKey): number {
  return countOf(records, ({ items }) => (items?.[key]?.raw ?? items?.[key]?.value) != null)
}
