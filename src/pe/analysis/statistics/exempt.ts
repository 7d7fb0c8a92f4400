/*
 * Lists the exemption entries of chosen batches that belong to a person, class, grade or school.
 * Each pair of a batch and its register is first matched against the asked batch ids, then its
 * entries are filtered by scope, and what remains is given a uniform shape. Identity is strict
 * throughout: an id that cannot be used matches nothing, and a person is found by id and not by
 * name.
 */
import { isBlank, isSet, listOf, textOf } from '../../../kit/plain-data.ts'
import type { AnalysisRecord, BatchPair, Records, RegisterEntry } from '../../fitness/analysis/record.ts'
import { batchIdOf, batchLabelOf } from './result-source.ts'

export interface ExemptEntry {
  name: string
  classText: string
  grade: number | null
  note: string
  batchId: string
  batchLabel: string
  status: '免测'
}

export interface ExemptScope {
  scope?: string
  /** The student of the scope "person". */
  record?: AnalysisRecord | null
  batchIds?: Records<string | number>
  grades?: Records<string | number>
  grade?: string | number | null
  classText?: string | null
}

type Identified = Pick<RegisterEntry, 'student_uid' | 'pk'>

/** The entries of the batches' exemption registers that can be tied to the scope. */
export function exemptForScope(pairs: Records<BatchPair>, options: ExemptScope = {}): ExemptEntry[] {
  // Without batch ids nothing is chosen, so the result is empty and not the entries of every
  // batch.
  const chosen = listOf(options.batchIds).map(identityOf)
  const person = options.scope === 'person' ? options.record : null
  return listOf(pairs).flatMap((pair) => {
    const batchId = identityOf(pair?.meta?.batch_id)
    if (batchId === null || !chosen.includes(batchId)) return []
    // An entry without a batch id of its own is taken to belong to the batch of its register; one
    // that names another batch is dropped.
    return listOf(pair.exempt)
      .filter((entry) => entry && (!isSet(entry.batch_id) || identityOf(entry.batch_id) === batchId))
      .filter((entry) => (person ? namesPerson(entry, person, pair) : liesInScope(entry, options)))
      .map((entry) => ({
        name: trimmed(entry.name) || trimmed(person?.match?.name),
        classText: textOf(entry.class_text || person?.class_text),
        grade: validGrade(entry.grade),
        note: typeof entry.note === 'string' ? entry.note : '',
        batchId,
        batchLabel: batchLabelOf(pair.meta) || '原批免测册',
        status: '免测' as const,
      }))
  })
}

function namesPerson(entry: RegisterEntry, person: AnalysisRecord, pair: BatchPair): boolean {
  if (identityOf(batchIdOf(person)) !== identityOf(pair.meta?.batch_id) || !isSamePerson(entry, person))
    return false
  // The entry must point to exactly one stored record of the batch. A second match makes the id
  // ambiguous, and then nobody is tied to it.
  const [record, another] = listOf(pair.records).filter((stored) => isSamePerson(entry, stored))
  if (!record || another || !isSamePerson(person, record)) return false
  // Name, class and grade cannot establish a match; they can only contradict one. What the entry
  // leaves blank is not compared.
  return (
    (isBlank(entry.name) || trimmed(entry.name) === trimmed(person.match?.name)) &&
    (!entry.class_text || entry.class_text === person.class_text) &&
    (isBlank(entry.grade) || validGrade(entry.grade) === validGrade(person.grade))
  )
}

function liesInScope(entry: RegisterEntry, { scope, grades, grade, classText }: ExemptScope): boolean {
  const own = validGrade(entry.grade)
  // The list of grades narrows every scope but that of a person. An entry without a valid grade
  // has null here, which no listed number equals.
  if (listOf(grades).length > 0 && !listOf(grades).some((listed) => Number(listed) === own)) return false
  const inGrade = own !== null && own === validGrade(grade)
  if (scope === 'class') return inGrade && !isBlank(classText) && classText === entry.class_text
  if (scope === 'grade' || scope === 'item') return inGrade
  // A scope that is none of the known words lists nothing.
  return !scope || scope === 'school'
}

/** Every id that the first one gives must be a usable one, and the second one's too. */
function isSamePerson(one: Identified, other: Identified | null): boolean {
  // Only the ids of the first argument are demanded, so the order of arguments matters: an id that
  // only the second one has is not compared.
  const given = (['student_uid', 'pk'] as const).filter((field) => isSet(one[field]))
  const agrees = (field: keyof Identified) =>
    identityOf(one[field]) !== null && identityOf(one[field]) === identityOf(other?.[field])
  return given.length > 0 && given.every(agrees)
}

/**
 * The number 5 and the text "5" become the same id. Blank texts, texts with control characters and
 * integers beyond the exact range give null; other texts are kept as they are, outer spaces
 * included.
 */
function identityOf(value: unknown): string | null {
  if (Number.isSafeInteger(value)) return String(value)
  if (typeof value !== 'string' || isBlank(value)) return null
  return [...value].some((sign) => sign < ' ' || sign === '\x7f') ? null : value
}

/** A school year from 1 to 14, or null. */
export function validGrade(value: unknown): number | null {
  // Texts such as "8" are accepted. Null and the empty text both convert to 0 and fail the lower
  // bound.
  const grade = Number(value)
  return Number.isInteger(grade) && grade >= 1 && grade <= 14 ? grade : null
}

const trimmed = (text: unknown) => textOf(text).trim()
