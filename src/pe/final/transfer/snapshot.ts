/*
 * Rebuilds a batch of unknown shape, member by member, into the form that is serialized and
 * digested. The scheme is read first because it decides which weights the projects need, and the
 * projects come before the students because their names are the only keys allowed among a
 * student's values. createTransfer runs normalize before sending and assembleParts runs it again
 * on arrival, so its output must pass through it unchanged.
 */
import { listOf } from '../../../kit/plain-data.ts'
import {
  BATCH_DATE,
  BATCH_ID,
  isWeighted,
  type LocalFinalBatch,
  type LocalProject,
  type LocalStudent,
  refuseReservedName,
} from '../local-batch/batch.ts'
import { LONGEST, looksLikeFormula, MOST_COLUMNS, MOST_ROWS } from '../score-file/limits.ts'
import {
  isAbsent,
  isTextLike,
  numberUpTo,
  optionalText,
  positiveUpTo,
  readOwner,
  readRecord,
  requiredText,
  type TransferOwner,
} from './member-rules.ts'
import { readScheme, schemeUnder } from './snapshot-scheme.ts'

/** A batch in the one form in which it travels. The order of all members is part of that form. */
export interface FinalBatchSnapshot {
  version: 1
  owner: TransferOwner
  batch: Omit<LocalFinalBatch, 'computerStatus'>
}

/**
 * The status is left out on purpose: assembleParts reads received batches with this list and so
 * refuses one that carries it.
 */
export const BATCH_MEMBERS = ['id', 'name', 'date', 'source', 'createdAt', 'projects', 'students', 'scheme']

const PROJECT_MEMBERS = ['key', 'name', 'sourceKind', 'mode', 'maxScore', 'weight']
const STUDENT_MEMBERS = [
  'localRowId',
  'name',
  'className',
  'fileNumber',
  'fileUid',
  'gender',
  'raws',
  'source',
]

/** Checks a batch member by member and gives its snapshot; throws, in the teacher's words, at the first fault. */
export function normalize(batch: unknown, owner: unknown): FinalBatchSnapshot {
  const given = readRecord(batch, '批次', [...BATCH_MEMBERS, 'computerStatus'])
  const id = requiredText(given['id'], '批次编号', 92)
  const { date, computerStatus } = given
  if (!BATCH_ID.test(id) || !isTextLike(date, BATCH_DATE) || computerStatus !== 'local-only') {
    throw new Error('本机批次标识或状态无效')
  }
  // The limits are written out in these messages, so a change to either constant needs a change of
  // the text too.
  const givenProjects = someOf(given['projects'], MOST_COLUMNS, '项目数量须为 1～80')
  const givenStudents = someOf(given['students'], MOST_ROWS, '学生数量须为 1～5000')
  const givenScheme = readScheme(given['scheme'])
  const projects = readProjects(givenProjects, isWeighted(givenScheme))
  const scheme = givenScheme && schemeUnder(projects, givenScheme)
  const students = readStudents(givenStudents, id, projects)
  // The order of members here decides the JSON text and with it the revision. A null scheme
  // spreads to nothing, so such a batch has no `scheme` member at all.
  return {
    version: 1,
    owner: readOwner(owner),
    batch: {
      id,
      name: requiredText(given['name'], '批次名', 80),
      date,
      source: optionalText(given['source'], '文件名', 120),
      createdAt: optionalText(given['createdAt'], '创建时间', 64),
      projects,
      students,
      ...(scheme && { scheme }),
    },
  }
}

function someOf(value: unknown, most: number, refusal: string): readonly unknown[] {
  const list = listOf(value)
  if (list.length === 0 || list.length > most) throw new Error(refusal)
  return list
}

function readProjects(values: readonly unknown[], weighted: boolean): LocalProject[] {
  const names = new Set<string>()
  // Array.from also visits the holes of a sparse array, which `map` would skip and leave
  // unchecked.
  return Array.from(values, (value) => {
    const given = readRecord(value, '项目', PROJECT_MEMBERS)
    const { key, sourceKind, mode, maxScore, weight } = given
    const name = requiredText(given['name'], '项目名', LONGEST.title)
    refuseReservedName(name)
    const known =
      (sourceKind === 'raw' || sourceKind === 'score') && (mode === 'pending' || mode === 'direct')
    // Students' values are keyed by project name, so names must be unique and the key may not
    // differ from the name.
    if (key !== name || names.has(name) || !known) throw new Error('项目标识、来源或模式无效')
    names.add(name)
    const marks = mode === 'direct' ? readMarks(maxScore, weight, weighted) : noMarks(maxScore, weight)
    return { key: name, name, sourceKind, mode, ...marks }
  })
}

function readMarks(maxScore: unknown, weight: unknown, weighted: boolean) {
  // When weights count, each must be above 0 and none may be missing; otherwise 0 is allowed and a
  // missing weight becomes null.
  const readWeight = weighted ? positiveUpTo : numberUpTo
  return {
    maxScore: positiveUpTo(maxScore, '项目满分', 1_000_000),
    weight: !weighted && isAbsent(weight) ? null : readWeight(weight, '项目权重', 100),
  }
}

function noMarks(maxScore: unknown, weight: unknown) {
  if (!isAbsent(maxScore) || !isAbsent(weight)) throw new Error('待配置项目不能携带满分或权重')
  // Members that were undefined become null, because JSON would drop them and change the text.
  return { maxScore: null, weight: null }
}

function readStudents(
  values: readonly unknown[],
  batchId: string,
  projects: readonly LocalProject[],
): LocalStudent[] {
  const projectNames = projects.map(({ name }) => name)
  // The id enters the pattern unescaped, which relies on normalize having tested it against
  // BATCH_ID. Row numbers start at 1 without leading zeros: `-r1` fits, `-r0` and `-r01` do not.
  const rowId = new RegExp(`^${batchId}-r[1-9]\\d*$`)
  const rowIds = new Set<string>()
  return Array.from(values, (value) => {
    const given = readRecord(value, '学生', STUDENT_MEMBERS)
    const localRowId = requiredText(given['localRowId'], '本机行编号', 112)
    if (!rowId.test(localRowId) || rowIds.has(localRowId)) throw new Error('本机学生行编号无效或重复')
    rowIds.add(localRowId)
    const raws = readRaws(given['raws'], projectNames)
    const source = readRecord(given['source'] ?? {}, '来源', ['table', 'row'])
    // One row more than the students allowed leaves room for a header: the first student is then
    // in row 2 and the 5000th in row 5001. A missing row becomes 0.
    const row = numberUpTo(source['row'] ?? 0, '来源行号', MOST_ROWS + 1)
    if (!Number.isInteger(row)) throw new Error('来源行号无效')
    return {
      localRowId,
      name: requiredText(given['name'], '姓名', LONGEST.name),
      className: requiredText(given['className'], '班级', LONGEST.identity),
      fileNumber: optionalText(given['fileNumber'], '文件学号', LONGEST.identity),
      fileUid: optionalText(given['fileUid'], '文件 UID', LONGEST.identity),
      gender: optionalText(given['gender'], '性别', LONGEST.identity),
      raws,
      source: { table: optionalText(source['table'], '来源表', LONGEST.title), row },
    }
  })
}

/** Sorted by name, so that the order in which values were typed makes no new revision. */
function readRaws(value: unknown, projectNames: readonly string[]): Record<string, string> {
  const given = readRecord(value, '成绩', projectNames)
  const entries = Object.keys(given)
    .sort()
    .map((name) => {
      // An empty value is refused, so a student without a result must lack the key altogether.
      const raw = requiredText(given[name], '原始成绩', LONGEST.value)
      if (looksLikeFormula(raw)) throw new Error('原始成绩含公式样式文本')
      return [name, raw] as const
    })
  // Objects list integer-like keys first and in ascending order, whatever the sorting gave: '10'
  // sorts before '9' as text, but 9 comes first in the JSON. The result is still the same for any
  // input order.
  return Object.fromEntries(entries)
}
