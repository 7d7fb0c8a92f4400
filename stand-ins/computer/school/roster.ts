/*
 * Holds the three classes of the school and derives students and PE classes from them. Each
 * student's ids, number and phone come from the class id and the place in the name list, so moving
 * a name in the list changes who owns a number. The list functions build new objects on each call.
 */
import { twoDigits } from '../../../src/kit/text/two-digits.ts'
import { classNames } from './names.ts'

export interface SchoolClass {
  id: string
  name: string
  grade: number
}

export interface Student {
  /** The computer's row number: never what a record names a student by. */
  id: string
  student_uid: string
  name: string
  classId: string
  className: string
  student_number: string
  /** Empty for one who came from a phone's list without it. */
  gender: '男' | '女' | ''
  grade: number
  guardian_phone: string
}

export interface PeClass {
  peClassId: string
  rosterClassId: string
  name: string
}

export const fifthGrade: SchoolClass = { id: 'c503', name: '五年级3班', grade: 5 }
export const seventhGrade: SchoolClass = { id: 'c702', name: '七年级2班', grade: 7 }
export const ninthGrade: SchoolClass = { id: 'c901', name: '九年级1班', grade: 9 }

export function allClasses(): SchoolClass[] {
  // Copies are handed out, so a caller that changes a class does not change the shared constants,
  // which other modules import too.
  return [fifthGrade, seventhGrade, ninthGrade].map((row) => ({ ...row }))
}

export function allStudents(): Student[] {
  return [
    ...studentsOf(fifthGrade, classNames.五年级3班),
    ...studentsOf(seventhGrade, classNames.七年级2班),
    ...studentsOf(ninthGrade, classNames.九年级1班),
  ]
}

export function allPeClasses(): PeClass[] {
  return allClasses().map(({ id, name }) => ({ peClassId: `pe-${id}`, rosterClassId: id, name }))
}

/** A student's row; `place` counts from 1 within the class. */
export function studentRow(
  group: SchoolClass,
  place: number,
  name: string,
  gender: Student['gender'],
): Student {
  // The class id without its first letter is followed by the place: place 12 of `c503` gives
  // 50312, and from it `row-50312`, `stu-50312` and the phone 10000050312.
  const number = group.id.slice(1) + twoDigits(place)
  return {
    id: `row-${number}`,
    student_uid: `stu-${number}`,
    name,
    classId: group.id,
    className: group.name,
    student_number: number,
    gender,
    grade: group.grade,
    guardian_phone: `100000${number}`,
  }
}

function studentsOf(group: SchoolClass, names: { boys: string; girls: string }): Student[] {
  const boys = names.boys.split(/\s+/)
  // Boys come first and girls carry on the count, so with 20 boys the first girl has place 21. The
  // index against the number of boys also decides the gender.
  return [...boys, ...names.girls.split(/\s+/)].map((name, index) =>
    studentRow(group, index + 1, name, index < boys.length ? '男' : '女'),
  )
}
