/*
 * Turns a batch into reminders about students with too few valid results, class items that are
 * mostly undone, and values to check. Each examinee's expected items become duties, marked done or
 * not. The same duties are counted once by student and once by class and item, so both views rest
 * on one idea of a valid result.
 */
import { groupBy } from '../../../kit/group-by.ts'
import { listOf } from '../../../kit/plain-data.ts'
import { byCodeUnits } from '../../../kit/text/by-code-units.ts'
import type { ItemKey } from '../items.ts'
import { personOf } from '../record.ts'
import { expectedViewOf, GENDER_PENDING } from './expected.ts'
import { countOf } from './figures.ts'
import { gapNameOf } from './gap-lines.ts'
import { type AnalysisRecord, listedIn, type Records, type RegisterEntry } from './record.ts'
import { validRaw, valuesToCheck } from './suspicious-values.ts'

interface Student {
  name: string
  cls: string
}

interface StudentAlert extends Student {
  kind: 'none' | 'partial' | 'gender'
  /**
   * Set for 'partial' alone, like `expected`.
   */
  valid?: number
  expected?: number
  label: string
}

/** An item that a student must take, and whether they have. */
interface Duty {
  cls: string
  item: ItemKey
  done: boolean
}

/** Reminders of missing results and doubtful values. Nobody with a special constitution is reminded of a test. */
export function gapAlerts(given: Records, meta?: { special?: Records<RegisterEntry> } | null) {
  const records = listOf(given).filter((record) => record?.items)
  // The special list takes students out of the missing-result counts only; the value check further
  // down still runs over all `records`.
  const examinees = records.filter((record) => !listedIn(meta?.special, record))
  const alerts = groupBy(
    examinees.flatMap((record) => alertOf(record) ?? []),
    ({ kind }) => kind,
  )
  // A kind without alerts has no group, so it gets an empty list here.
  const [none, partial, gender] = [
    alerts.get('none') ?? [],
    alerts.get('partial') ?? [],
    alerts.get('gender') ?? [],
  ]
  return {
    students: [...none, ...partial, ...gender],
    studentsView: {
      noneText: foldNameList(none),
      partialText: foldNameList(partial),
      genderText: foldNameList(gender),
    },
    classItems: classGapsOf(examinees.flatMap(dutiesOf)),
    anomaly: records.flatMap(valuesToCheck),
  }
}

/**
 * A student whose sex is pending has no expected items, hence no duties, and does not weigh on the
 * class figures. A result that is present but not valid leaves the duty undone.
 */
function dutiesOf(record: AnalysisRecord): Duty[] {
  const { items } = expectedViewOf(record.grade, record.gender)
  return items.map((item) => ({
    cls: personOf(record).cls,
    item,
    done: validRaw(record.items?.[item], item),
  }))
}

function alertOf(record: AnalysisRecord): StudentAlert | null {
  const student = personOf(record)
  // This has to come first: a pending sex leaves no duties, and the test for 0 expected items
  // would drop the student silently.
  if (expectedViewOf(record.grade, record.gender).genderPending)
    return { ...student, kind: 'gender', label: GENDER_PENDING }
  const duties = dutiesOf(record)
  const [valid, expected] = [countOf(duties, ({ done }) => done), duties.length]
  // Exactly half is still reported: 3 of 6 gives an alert, 4 of 6 does not. Students with nothing
  // expected leave here, before the next line could say that they lack every result.
  if (expected === 0 || valid * 2 > expected) return null
  if (valid === 0) return { ...student, kind: 'none', label: '全部项目无成绩' }
  return { ...student, kind: 'partial', valid, expected, label: `仅测 ${valid}/${expected} 项` }
}

function classGapsOf(duties: readonly Duty[]) {
  return [...groupBy(duties, ({ cls, item }) => `${item} ${cls}`).values()]
    .map((group) => {
      // A group has at least one duty, so `total` is never 0 in the division below, and its
      // members share class and item.
      const [{ cls, item }] = group
      // `total` counts those who must take the item, not the whole class. 8 done of 20 gives 0.4
      // and is listed; 10 of 20 gives 0.5 and is not, unlike the half that counts for a single
      // student.
      const [valid, total] = [countOf(group, ({ done }) => done), group.length]
      const label = valid === 0 ? '全班未测' : `大面积未测（${valid}/${total}）`
      return { cls, item, itemName: gapNameOf(item), valid, total, rate: valid / total, label }
    })
    .filter(({ rate }) => rate < 0.5)
    .sort((one, other) => byCodeUnits(one.cls, other.cls) || byCodeUnits(one.item, other.item))
}

function foldNameList(students: readonly Student[]): string {
  const names = students.map(({ name, cls }) => (cls ? `${name}（${cls}）` : name))
  // Twelve names are written out in full; thirteen become the first five and the count 13.
  return names.length > 12 ? `${names.slice(0, 5).join('、')} 等共 ${names.length} 人` : names.join('、')
}
