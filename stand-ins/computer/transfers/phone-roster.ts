import { normClass } from '../../../src/pe/class-key.ts'
import type { Student } from '../school/roster.ts'
import type { School } from '../school/school.ts'
import type { PhoneRecords } from './parts.ts'

type Roster = PhoneRecords['roster']
type Row = Roster[number]
type Payload = Record<string, unknown>

/** Those of a phone's own roster whom the school does not know, as one roster message for each class. */
export function missingStudents(school: School, roster: Roster): Payload[] {
  const missing = roster.filter((row) => !studentOf(school, roster, row))
  return [...new Set(missing.map(({ className }) => className))].map((className) => {
    const students = missing
      .filter((row) => row.className === className)
      .map(({ name, number, gender }) => ({ name, number, gender }))
    const keep = students.map(({ name, number }) => `${number}:${name}`)
    return { className, students, decisions: { merge: [], keep } }
  })
}

/** A payload with the school's students and class in place of those that the phone made up for itself. */
export function inSchoolTerms(school: School, roster: Roster, data: Payload): Payload {
  const text = JSON.stringify(data)
  const terms = new Map<unknown, string>()
  const classIds = new Set<string>()
  for (const row of roster) {
    const student = text.includes(JSON.stringify(row.uid)) ? studentOf(school, roster, row) : undefined
    if (!student) continue
    terms.set(row.uid, student.student_uid).set(row.className, student.className)
    classIds.add(student.classId)
  }
  const [classId = ''] = classIds
  return JSON.parse(text, (key, value: unknown) =>
    key === 'classId' ? value || classId : (terms.get(value) ?? value),
  )
}

/** As the teacher would confirm it: by class and name, and namesakes by their number or else in list order. */
function studentOf(school: School, roster: Roster, row: Row): Student | undefined {
  const isNamesake = ({ name, className }: Row | Student) =>
    name === row.name && normClass(className) === normClass(row.className)
  const known = school.students.filter(isNamesake)
  const sameNumber = known.find(({ student_number }) => row.number !== '' && student_number === row.number)
  return sameNumber ?? known[roster.filter(isNamesake).indexOf(row)]
}
