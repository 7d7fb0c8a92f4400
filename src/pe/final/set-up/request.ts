/*
 * Builds the message for a new exam from what the page holds, trimming and checking on the way.
 * Eligibility comes first because it also supplies the roster; then follow name, date and source
 * id, a clash with exams already on the computer, and finally the items. The first failure throws,
 * so a payload is never returned half checked.
 */
import { type Fields, fieldsOf, rowsOf } from '../../../kit/plain-data.ts'
import { BATCH_DATE } from '../local-batch/batch.ts'
import { unitKeyOf } from '../scoring/units.ts'
import { numberOf } from '../scoring/values.ts'
import { eligible, type SetUpClass, type SetUpStudent } from './eligibility.ts'
import { isFullMarks, ownerOf, trimmedString } from './members.ts'

/**
 * `kind` tells the two apart: a raw item has a unit and no full marks, a score item has full marks
 * and an empty unit.
 */
export type RequestedItem =
  { name: string; kind: 'raw'; unit: string } | { name: string; kind: 'score'; unit: ''; maxScore: number }

/** The message that asks the computer for an exam. */
export interface FinalConfigPayload {
  version: 1
  operation: 'create'
  owner: { accountId: string; workspaceId: string }
  sourceBatchId: string
  classId: string
  className: string
  roster: SetUpStudent[]
  batch: { name: string; date: string; items: RequestedItem[] }
}

interface Wish extends SetUpClass {
  sourceBatchId: string
  name: string
  date: string
  items: unknown
}

/**
 * Takes 8 to 128 characters, the first a letter or digit; 'source-1' is just long enough.
 */
const SOURCE_ID = /^[A-Za-z0-9][A-Za-z0-9._:-]{7,127}$/
const LONGEST_NAME = 80
/**
 * The message in `requireItemCount` spells out this number too, so both have to change together.
 */
const MOST_ITEMS = 80

/** The request for a new exam; throws, in the teacher's words, at the first thing that the computer would refuse. */
export function makePayload(wish: Wish): FinalConfigPayload {
  const verdict = eligible(wish)
  if (!verdict.ok) throw new Error(verdict.reason)
  const [name, date, sourceBatchId] = [
    trimmedString(wish.name),
    trimmedString(wish.date),
    trimmedString(wish.sourceBatchId),
  ]
  if (!name || name.length > LONGEST_NAME || !BATCH_DATE.test(date) || !SOURCE_ID.test(sourceBatchId)) {
    throw new Error('请核对批次名称、日期和来源编号')
  }
  const exams = rowsOf(fieldsOf(wish.config)['finalBatches'])
  // Name and date must both agree to clash; the same name on another date is accepted.
  if (exams.some((exam) => trimmedString(exam['name']) === name && trimmedString(exam['date']) === date)) {
    throw new Error('电脑已有同名同日期批次，请换一个名称；手机只创建新批次')
  }
  return {
    version: 1,
    operation: 'create',
    owner: ownerOf(wish.owner),
    sourceBatchId,
    classId: trimmedString(wish.classId),
    className: trimmedString(wish.className),
    roster: verdict.roster,
    batch: { name, date, items: readItems(rowsOf(wish.items)) },
  }
}

/** Refuses a list of projects that is empty or too long for one exam. */
export function requireItemCount({ length }: readonly unknown[]): void {
  if (length === 0 || length > MOST_ITEMS) throw new Error('请选择 1～80 个项目')
}

/** Whether a project can be called so: one line, neither empty nor too long. */
export function isItemName(name: string): boolean {
  // Control signs below the blank include line breaks and tabs; \x7f lies above it and is
  // therefore named separately.
  return (
    name !== '' && name.length <= LONGEST_NAME && ![...name].some((sign) => sign < ' ' || sign === '\x7f')
  )
}

function readItems(rows: readonly Fields[]): RequestedItem[] {
  requireItemCount(rows)
  const names = rows.map((row) => trimmedString(row['name']))
  return rows.map((row, at) => {
    const name = trimmedString(row['name'])
    // `indexOf` finds the first place of a name, so a repeat shows itself: in 跳绳, 50米, 跳绳 the
    // third stands at 2 but is found at 0.
    if (!isItemName(name) || names.indexOf(name) < at) throw new Error('项目名称重复或无效')
    return readItem(name, row)
  })
}

function readItem(name: string, row: Fields): RequestedItem {
  const [kind, unit] = [trimmedString(row['kind']), trimmedString(row['unit'])]
  if (kind === 'raw') {
    // The lookup only decides whether the unit is known; the trimmed text itself is sent, not the
    // key found.
    if (!unitKeyOf(unit)) throw new Error('原始值项目须选择受支持的单位')
    return { name, kind, unit }
  }
  if (kind !== 'score') throw new Error('项目类型无效')
  // Full marks may come as text: '100' becomes 100, while an empty text becomes null and is
  // refused.
  const maxScore = numberOf(row['maxScore'])
  if (unit || !isFullMarks(maxScore)) throw new Error('直录分数项目须填写正数满分')
  return { name, kind, unit: '', maxScore }
}
