import { fieldsOf, listOf } from '../../src/kit/plain-data.ts'
import type { OwnerIds } from '../../src/pe/m/hub/records.ts'
import type { Cloud } from '../../stand-ins/cloud/index.ts'
import { leaves } from '../../stand-ins/cloud/training/parents/tables.ts'
import { athletes, marks } from '../../stand-ins/cloud/training/tables.ts'
import type { Computer } from '../../stand-ins/computer/index.ts'
import { fifthGrade, ninthGrade } from '../../stand-ins/computer/school/roster.ts'

/** What the signed-in teacher's books hold at this moment. Names are the school's, for the ids that were booked. */
export function computerBooks(computer: Computer) {
  const { students } = computer.school
  const received = computer.received()
  // An id outside the roster gives undefined, which shows up in the line, as in "undefined 98".
  const nameOf = (uid: unknown) => students.find(({ student_uid }) => student_uid === uid)?.name
  // One entry per fifth-grader in roster order, so a roll call booked twice would make a student's
  // sum 4 where 3 is expected.
  const attendance = students
    .filter(({ classId }) => classId === fifthGrade.id)
    .map(({ name, student_uid }) => ({ name, ...computer.attendance(student_uid) }))
  const results = (...where: Parameters<Computer['scores']>) =>
    computer.scores(...where).map(({ student_uid, raw }) => `${nameOf(student_uid)} ${raw}`)

  // Class test rows come from the received records themselves, whatever their state; only an empty
  // unbooked list shows that they were committed.
  return {
    classSizes: countOf(students.map(({ className }) => className)),
    records: countOf(received.map(({ type }) => type)),
    unbooked: received.filter(({ state }) => state !== 'committed'),
    timesCalled: attendance.map(({ ok, late, leave, absent }) => ok + late + leave + absent),
    absences: attendance.filter(({ absent }) => absent > 0).map(({ name, absent }) => `${name} ${absent}`),
    points: computer
      .points()
      .personal.filter(({ point_id }) => point_id.includes('hub-point-'))
      .map(({ student_uid, delta }) => `${nameOf(student_uid)} ${delta}`),
    classTest: received
      .filter(({ type }) => type === 'classscore')
      .flatMap(({ data }) => listOf(data['scores']).map(fieldsOf))
      .map((row) => `${nameOf(row['student_uid'])} ${row['score']}`),
    fitness: results('fitness', fifthGrade.id),
    entrance: results('entrance', ninthGrade.id),
    termEnd: results('final', fifthGrade.id),
  }
}

/** What the cloud holds of one school's attendance and leaves. */
export function cloudBooks(cloud: Cloud, { workspaceId }: OwnerIds) {
  return cloud.withWorld(({ db }) => {
    // Sorting is by code units: date, then session, then name, so 张子轩 stands before 李梓涵.
    const lines = (
      rows: readonly Record<'schoolId' | 'athleteId' | 'date' | 'session' | 'status', string>[],
    ) =>
      rows
        .filter(({ schoolId }) => schoolId === workspaceId)
        .map((row) => `${row.date} ${row.session} ${db(athletes).get(row.athleteId)?.name} ${row.status}`)
        .sort()
    return { marks: lines(db(marks).all()), leaves: lines(db(leaves).all()) }
  })
}

/**
 * A text that never occurs gets no key, not a zero: a, b, a gives a 2 and b 1.
 */
function countOf(texts: readonly string[]): Record<string, number> {
  const counts: Record<string, number> = {}
  for (const text of texts) counts[text] = (counts[text] ?? 0) + 1
  return counts
}
