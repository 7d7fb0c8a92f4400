/*
 * Turns roster rows into the pupils of a test and moves the turn among them. The turn functions
 * reduce pupils to a key and a free flag, let the shared turn rules choose, and spread the answer
 * over a copy of the test. The flag comes from the test's rows, so a new score must be in the test
 * before the turn passes on.
 */
import type { StudentRow } from '../../../hub/records.ts'
import { studentUid } from '../../../recording/class/roster.ts'
import { type InLine, turnAfter, turnFound, turnTo } from '../../../score-page/turn.ts'
import { type ClassTest, type Pupil, rowOf, typedText } from './class-test.ts'

export function pupilsOf(students: readonly StudentRow[]): Pupil[] {
  // Collected before the mapping because whether a uid is certain depends on the whole roster.
  const uids = students.map(studentUid)
  return students.map((student, at) => {
    const { name, student_number, number, gender } = student
    const uid = uids[at] ?? ''
    // For the uids a, b, a the first and last places of a are 0 and 2, so both of its pupils are
    // uncertain, while b is certain. An empty uid is never certain.
    return {
      uid,
      name: String(name ?? ''),
      number: String(student_number ?? number ?? ''),
      gender: { 1: '男', 2: '女' }[String(gender)] ?? String(gender ?? ''),
      certain: uid !== '' && uids.indexOf(uid) === uids.lastIndexOf(uid),
    }
  })
}

/** It is this student's turn. */
export const turnedTo = (test: ClassTest, pupil: Pupil): ClassTest => ({
  ...test,
  ...turnTo(test, placeIn(test, pupil)),
})

/** The turn passes on from a student who has a score by now. */
export const turnedOn = (test: ClassTest, pupils: readonly Pupil[]): ClassTest => ({
  ...test,
  ...turnAfter(test, lineOf(test, pupils)),
})

/** The test as an earlier visit has left it. */
export const turnedBack = (test: ClassTest, pupils: readonly Pupil[]): ClassTest =>
  typedText(test) ? test : { ...test, ...turnFound(test, lineOf(test, pupils)) }

/**
 * A pupil with an empty or shared uid is never free, even without a score.
 */
const placeIn = (test: ClassTest, { uid, certain }: Pupil): InLine => ({
  key: uid,
  free: certain && !rowOf(test, uid),
})

const lineOf = (test: ClassTest, pupils: readonly Pupil[]) => pupils.map((pupil) => placeIn(test, pupil))
