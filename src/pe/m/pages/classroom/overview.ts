/*
 * Picks one class out of the hub's config and gathers what the classroom page shows of it. The
 * class is settled first, from the name and id in the query, and an ambiguous one ends the work
 * with undefined. Duties are then matched against that class and filtered by day, while size and
 * parents come from its students.
 */
import { type Fields, fieldsOf, listOf, textOf } from '../../../../kit/plain-data.ts'
import type { HubConfig } from '../../hub/records.ts'

export interface Overview {
  className: string
  classId: string
  /** Another class has the same name. */
  namesake: boolean
  size: number
  onDuty: string[]
  committee: { name: string; role: string }[]
  parents: { name: string; number: string; phone: string }[]
}

const ON_DUTY = '值日生'

/** What the teacher needs of a class today; nothing where it could be another class, or be mixed with one. */
export function overviewOf(config: HubConfig, query: URLSearchParams, today: string): Overview | undefined {
  // An empty query is no refusal: it finds a class with an empty name, no id and no students.
  const found = findClass(config, query.get('c') ?? '', query.get('cid') ?? '')
  if (!found) return undefined
  const { className, classId, namesake, students } = found
  // Noon without a zone is read as local time, so the weekday is that of the date itself. A bare
  // date would be read as UTC and could slip to the day before. 2026-03-12 gives 4, hence 周四.
  const weekday = `周${'日一二三四五六'[new Date(`${today}T12:00`).getDay()]}`
  // A row without a date holds for any day. The weekday is asked of 值日生 rows alone.
  const duties = listOf(config['duties'])
    .map(fieldsOf)
    .filter((row) => className && belongs(row, found))
    .filter((row) => ['', today].includes(first(row, 'date', 'day', 'effective_date')))
    .filter((row) => row['role'] !== ON_DUTY || row['week_days'] === weekday)
    .map((row) => ({ name: first(row, 'student_name', 'student_uid'), role: first(row, 'role') }))
  // Parents can be fewer than size, because students without a guardian's phone are left out.
  return {
    className,
    classId,
    namesake,
    size: students.length,
    onDuty: duties.filter(({ role }) => role === ON_DUTY).map(({ name }) => name),
    committee: duties.filter(({ role }) => role !== ON_DUTY),
    parents: students
      .map((row) => ({
        name: first(row, 'name'),
        number: first(row, 'student_number'),
        phone: first(row, 'guardian_phone'),
      }))
      .filter(({ phone }) => phone),
  }
}

/** Hides the middle of a number that is digits alone. */
export function maskPhone(phone: string): string {
  return /^\d{8,}$/.test(phone) ? `${phone.slice(0, 3)} **** ${phone.slice(-4)}` : phone
}

type FoundClass = Pick<Overview, 'className' | 'classId' | 'namesake'> & { students: readonly Fields[] }

function findClass(config: HubConfig, className: string, askedId: string): FoundClass | undefined {
  const all = listOf(config.students)
  const idOf = (student: Fields) => first(student, 'classId')
  // A student without a class name is matched by the class id in its place.
  const named = all.filter((student) => className && first(student, 'className', 'classId') === className)
  const listed = listOf(config.classes).filter(
    (row) => className && first(row, 'name', 'className') === className,
  )
  // Ids come from the class list and from the students, so a class known to just one of them still
  // counts. The set merges duplicates: 1, 1 and 2 leave two ids, which makes a namesake.
  const ids = [...new Set([...listed.map((row) => first(row, 'id', 'class_id')), ...named.map(idOf)])].filter(
    Boolean,
  )
  const namesake = ids.length > 1
  // An asked id must be one of the name's ids. Without one, the name has to lead to a single
  // class.
  if (askedId ? !ids.includes(askedId) : namesake) return undefined

  const classId = askedId || ids[0]
  // No source gives an id, so the name is all that can gather the students.
  if (!classId) return { className, classId: '', namesake, students: named }
  const students = all.filter((student) => idOf(student) === classId)
  const renamed = students.some((student) => student.className && student.className !== className)
  // A student of this id under another class name, or one of this name without an id, means the
  // roster could mix two classes.
  return renamed || !named.every(idOf) ? undefined : { className, classId, namesake, students }
}

/**
 * The strongest evidence decides alone: the duty's own class id, then its student, and the class
 * name last, as long as no other class shares it.
 */
function belongs(duty: Fields, { className, classId, namesake, students }: FoundClass): boolean {
  const ownId = first(duty, 'classId', 'class_id')
  if (ownId) return ownId === classId
  const uid = first(duty, 'student_uid', 'studentUid', 'studentId')
  if (uid) return students.some((student) => first(student, 'student_uid', 'id') === uid)
  return !namesake && first(duty, 'className', 'class_name') === className
}

/**
 * Takes the first name whose text is not empty, so the order of names is their precedence.
 */
function first(row: Fields, ...names: string[]): string {
  return names.map((name) => textOf(row[name])).find(Boolean) ?? ''
}
