/*
 * Fills in who a student is for the report, from the fitness record itself or from the workbench's
 * stored student list. For the list, the stored text is parsed first, then indexed by name once,
 * and the function that comes back answers for one record after another. A match needs name and
 * class, and the student number too when the record has one. Where no single student fits, the
 * fields taken from the list stay empty, while the sex may still come from the record.
 */
import type { KeyStore } from '../../../kit/env/env.ts'
import { groupBy } from '../../../kit/group-by.ts'
import { type Fields, fieldsOf, isSet, listOf, textOf } from '../../../kit/plain-data.ts'
import { clsKeyPe } from '../batch/special-list.ts'
import { type FitnessDetailRecord, sexOf } from '../record.ts'
import { strip } from '../sheets/cell-text.ts'
import { dayOfSerial, dayOfText } from '../sheets/serial-days.ts'

/** Who a student is beyond name and class. What no source says stays empty, for the teacher to fill in. */
export interface Identity {
  number: string
  ethnic: number | string
  sex: 1 | 2 | ''
  birthday: string
  address: string
}

const STUDENTS_KEY = 'mingtai.students.v1'

/** The workbench's list of students; none when it cannot be read. */
export function storedStudents(storage: Pick<KeyStore, 'get'>): readonly unknown[] {
  try {
    return listOf(JSON.parse(storage.get(STUDENTS_KEY) ?? '[]') as unknown)
  } catch {
    return []
  }
}

export function identityInRecord(record: FitnessDetailRecord): Identity {
  const born = record.birth_serial
  return {
    number: trimmed(record.student_uid),
    ethnic: record.ethnic ?? '',
    sex: sexOf(record.gender) ?? '',
    birthday: typeof born === 'number' ? (dayOfSerial(born) ?? '') : birthday(born),
    address: trimmed(record.address),
  }
}

/** Looks records up in a list of students. Name, class and number must agree, for one student only. */
export function identitiesIn(students: readonly unknown[]): (record: FitnessDetailRecord) => Identity {
  // Built once per call, so students added to the list afterwards are not found by the returned
  // function.
  const byName = groupBy(students.map(fieldsOf), ({ name }) => trimmed(name))
  return (record) => {
    const student = onlyStudent(byName.get(trimmed(record.match?.name)) ?? [], record) ?? {}
    const { ethnic } = student
    // The first character is enough: '女生' gives '女', index 1, and so code 2. A word that starts
    // otherwise gives index -1 and so 0. The record's own gender goes first.
    const sexWord = textOf(student['gender']).charAt(0)
    return {
      number: numberOf(student),
      ethnic: typeof ethnic === 'number' ? ethnic : textOf(ethnic),
      sex: sexOf(record.gender) ?? sexOf(['男', '女'].indexOf(sexWord) + 1) ?? '',
      birthday: birthday(student['birth_date']),
      address: trimmed(student['address'] || student['home_address']),
    }
  }
}

function onlyStudent(namesakes: readonly Fields[], record: FitnessDetailRecord): Fields | undefined {
  const uid = record.student_uid
  // A record without a number keeps all namesakes, and the class alone must then tell them apart.
  const numbered = namesakes.filter((student) => !isSet(uid) || digitsOf(numberOf(student)) === digitsOf(uid))
  // Two namesakes under one number are refused here, even if their classes differ.
  if (isSet(uid) && numbered.length !== 1) return undefined
  const inClass = numbered.filter(
    (student) =>
      clsKeyPe(textOf(student['className'] || student['class_name'])) === clsKeyPe(record.class_text),
  )
  // Two classmates of the same name give nobody, so that one child's data never lands on another.
  return inClass.length === 1 ? inClass[0] : undefined
}

const trimmed = (value: unknown) => textOf(value).trim()

const numberOf = (student: Fields) => trimmed(student['student_number'] || student['studentId'])

const digitsOf = (number: string) => strip(String(number).replace(/^G/i, ''))

/**
 * Text that cannot be read as a day is kept as written, not dropped.
 */
const birthday = (value: unknown) => dayOfText(textOf(value)) ?? trimmed(value)
