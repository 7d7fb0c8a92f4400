/*
 * Turns a queued task's manifest into the students, target and rules that its results may be
 * scored with, or into nothing when the manifest carries no context. Control runs from the outside
 * in: task, roster and owner first, then size and digest, and only then the target, students,
 * items and rule package inside. The code after each demand relies on what it has established, so
 * their order matters. Separately, a rule set can be turned into the list of items due for each
 * sex and grade.
 */
import { fieldsOf, hasExactly, isCount } from '../../../kit/plain-data.ts'
import { canonicalText, sameData } from '../../../kit/text/canonical-text.ts'
import { keysOf, type Sex } from '../../fitness/items.ts'
import { verifyRulePackage } from '../../fitness/rules/package.ts'
import type { FitnessRuleSnapshot, FitnessRules } from '../../fitness/rules/rules.ts'
import type { IdentityLease } from '../lease.ts'
import {
  byteLengthOf,
  CONTEXT_PAGE_BYTES,
  demand,
  digestOf,
  isDigest,
  isText,
  isUuid,
  type NativeTaskRef,
  type QueueOwner,
  REGISTRATION_ITEMS,
  taskKey,
} from './forms.ts'

export interface ContextStudent {
  /** What registrations name the student by. */
  localStudentId: string
  /**
   * This id, `localStudentId` and `recordPk` must each be unique within a context; names and
   * classes may repeat.
   */
  student_uid: string
  recordPk: string | number
  name: string
  class_text: string
  grade: number
  gender: Sex
}

/** The computer's test batch that a task's results belong to. */
interface Target {
  batchId: string
  schoolYear: string
  term: 1 | 2
  round: string
  testDate: string
}

/** A task whose context is intact, this teacher's, and scored by verified rules of its own. */
export interface ResolvedNativeTask {
  digest: string
  dataGeneration: string
  target: Target
  students: ContextStudent[]
  fixed: FitnessRuleSnapshot
}

const CONTEXT_FIELDS = [
  'format',
  'version',
  'kind',
  'contextId',
  'task',
  'owner',
  'dataGeneration',
  'target',
  'students',
  'items',
  'digest',
] as const
const STUDENT_FIELDS = [
  'localStudentId',
  'student_uid',
  'recordPk',
  'name',
  'class_text',
  'grade',
  'gender',
] as const
/**
 * An accepted context therefore spans at most six pages.
 */
const LARGEST_CONTEXT_BYTES = 6 * CONTEXT_PAGE_BYTES
const MOST_STUDENTS = 200

/** Nothing for a task without context: its students cannot be told from namesakes, so it is never analysed. */
export async function contextFor(
  task: NativeTaskRef,
  manifest: unknown,
  owner: QueueOwner,
  lease: Pick<IdentityLease, 'check'>,
): Promise<ResolvedNativeTask | undefined> {
  const {
    classSessionId,
    ruleRef,
    roster,
    dataGeneration,
    rulePackage,
    analysisContext: context,
    analysisContextRef: reference,
  } = fieldsOf(manifest)
  // The manifest must belong to this task even when it has no context, so a mismatch fails here
  // and is not taken for a task without one.
  demand(classSessionId === task.classSessionId && ruleRef === task.ruleRef && Array.isArray(roster))
  // Only the absence of both counts as no context. One without the other fails the next demand.
  if (!context && !reference) return undefined

  demand(hasExactly(context, CONTEXT_FIELDS) && reference)
  // A digest cannot cover itself, so it is taken out before the content is hashed.
  const { digest, ...content } = context
  demand(context.format === 'lanyue-analysis-context' && context.version === 1 && context.kind === 'fitness')
  demand(isUuid(context.contextId) && isDigest(digest) && taskKey(context.task) === taskKey(task))
  checkOwner(context.owner, owner)
  // The roster's hash comes from the task, which lets the students be compared with the roster
  // further down.
  demand(
    isText(dataGeneration) &&
      context.dataGeneration === dataGeneration &&
      digestOf(roster) === task.rosterHash,
  )

  // The size is taken of the whole context, digest included, while the digest covers only the
  // rest. A context one byte longer than a page gives a `pageCount` of 2, and the reference must
  // state exactly these figures.
  const byteLength = byteLengthOf(context)
  const pageCount = Math.ceil(byteLength / CONTEXT_PAGE_BYTES)
  const intact =
    byteLength <= LARGEST_CONTEXT_BYTES &&
    digestOf(content) === digest &&
    sameData(reference, { version: 1, contextId: context.contextId, digest, byteLength, pageCount })
  demand(intact, '本机任务摘要不一致，请重新核对来源')
  lease.check()

  const { target } = context
  demand(isTarget(target))
  const students = readStudents(context.students, roster)
  demand(sameData(context.items, REGISTRATION_ITEMS))
  // The package must carry the key that the task names; current rules are no substitute, even if
  // they would score the same items.
  demand(fieldsOf(rulePackage)['key'] === task.ruleRef, '缺少任务原评分规则，不能改用当前规则')
  const fixed = await verifyRulePackage(rulePackage)
  // Other code can run during the await, so the lease is checked again before anything is
  // returned.
  lease.check()
  return { digest, dataGeneration, target, students, fixed }
}

/** By sex and grade, the items that a student was due to take under these rules. */
export function boundExpected({ expected, lookup }: FitnessRules): Record<string, Record<string, string[]>> {
  // Grades come from `expected` alone; a grade that has only a table gets no entry.
  const bySex = (sex: Sex) =>
    Object.fromEntries(
      Object.entries(expected).map(([grade, items]) => {
        const scored = keysOf(lookup.tables[sex][Number(grade)] ?? {})
        // An expected item without a table for this sex and grade is dropped, except `bmi`. With
        // `bmi`, a and b expected and b and c scored, `due` is `bmi` and b, and the result is
        // `bmi`, b and c.
        const due = items.filter((item) => item === 'bmi' || scored.includes(item))
        return [grade, [...new Set([...due, ...scored])]]
      }),
    )
  return { 1: bySex(1), 2: bySex(2) }
}

function checkOwner(named: unknown, owner: QueueOwner): void {
  const ids = ['accountId', 'workspaceId', 'sourceDeviceId'] as const
  demand(hasExactly(named, [...ids, 'sourcePublicKeyHash']) && isDigest(named.sourcePublicKeyHash))
  demand(
    ids.every((id) => named[id] === owner[id]),
    '本机任务的账号、学校或电脑归属不符',
  )
}

function readStudents(rows: unknown, roster: readonly unknown[]): ContextStudent[] {
  demand(
    Array.isArray(rows) && rows.length >= 1 && rows.length <= MOST_STUDENTS && rows.length === roster.length,
  )
  // Malformed rows are dropped here but not forgiven: `isUnique` compares with the number of all
  // rows. Three rows with one malformed leave two students, so at most two ids, and the demand
  // fails.
  const students = rows.filter(isStudent)
  const isUnique = (id: keyof ContextStudent) =>
    new Set(students.map((student) => canonicalText(student[id]))).size === rows.length
  // Students must stand in the roster's order, since each is compared with the entry at the same
  // place. Places line up because the uniqueness checks run first and fail if a row was dropped.
  const isListed = ({ localStudentId, name }: ContextStudent, place: number) => {
    const entry = fieldsOf(roster[place])
    return entry['localStudentId'] === localStudentId && entry['name'] === name
  }
  demand(
    isUnique('localStudentId') && isUnique('student_uid') && isUnique('recordPk') && students.every(isListed),
    '学生身份映射不完整或重复，不能按姓名合并',
  )
  return students
}

function isStudent(row: unknown): row is ContextStudent {
  return (
    hasExactly(row, STUDENT_FIELDS) &&
    isUuid(row.localStudentId) &&
    [row.student_uid, row.name, row.class_text].every(isText) &&
    (isText(row.recordPk) || isCount(row.recordPk)) &&
    isCount(row.grade) &&
    row.grade >= 1 &&
    row.grade <= 12 &&
    (row.gender === 1 || row.gender === 2)
  )
}

function isTarget(target: unknown): target is Target {
  // `schoolYear` and `round` may be empty strings, but the term must be the number 1 or 2.
  return (
    hasExactly(target, ['batchId', 'schoolYear', 'term', 'round', 'testDate']) &&
    isText(target.batchId) &&
    typeof target.schoolYear === 'string' &&
    typeof target.round === 'string' &&
    (target.term === 1 || target.term === 2) &&
    isCalendarDay(target.testDate)
  )
}

/** 30 February comes back as a day in March, or as none. */
function isCalendarDay(day: unknown): boolean {
  // The pattern is needed because a shorter text such as 2026-03 would also pass the prefix test.
  // A date without a time is read as UTC and written back as UTC, so the local time zone cannot
  // shift the day.
  return (
    typeof day === 'string' &&
    /^\d{4}-\d{2}-\d{2}$/.test(day) &&
    new Date(day).toJSON()?.startsWith(day) === true
  )
}
