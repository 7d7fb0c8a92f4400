import { normClass } from '../../../src/pe/class-key.ts'
import { type SchoolClass, type Student, studentRow } from '../school/roster.ts'
import type { School } from '../school/school.ts'
import type { Message } from './messages.ts'

type SentRoster = Extract<Message, { type: 'roster' }>['data']
type SentStudent = SentRoster['students'][number]

/** A student of the phone's list whom the class does not hold as sent, and those who might be the same. */
interface Newcomer extends SentStudent {
  key: string
  namesakes: Student[]
}

/** Adds what a phone's list brings to the school's roster. It never takes anybody away. */
export function createRosterBook(school: School) {
  const classOf = (name: string) => school.classes.find((row) => normClass(row.name) === normClass(name))

  function newcomersIn({ className, students }: SentRoster): Newcomer[] {
    const held = school.students.filter(({ classId }) => classId === classOf(className)?.id)
    const unclaimed = held.filter((row) => !students.some((sent) => isSame(row, sent)))
    return students
      .filter((sent) => !held.some((row) => isSame(row, sent)))
      .map((sent) => ({
        ...sent,
        key: `${sent.number}:${sent.name}`,
        namesakes: unclaimed.filter(({ name }) => name === sent.name),
      }))
  }

  function addClass(name: string): SchoolClass {
    const id = `c${1000 + school.classes.length}`
    const group = { id, name, grade: Number(normClass(name)[0]) || 0 }
    school.classes.push(group)
    school.peClasses.push({ peClassId: `pe-${id}`, rosterClassId: id, name })
    return group
  }

  function addStudent(group: SchoolClass, { name, number, gender }: SentStudent): void {
    const rowAt = (place: number) =>
      studentRow(group, place, name, gender === '男' || gender === '女' ? gender : '')
    const isTaken = ({ student_uid }: Student) =>
      school.students.some((row) => row.student_uid === student_uid)
    let place = school.students.filter(({ classId }) => classId === group.id).length + 1
    while (isTaken(rowAt(place))) place++
    school.students.push({ ...rowAt(place), student_number: number })
  }

  return {
    /** The names that the class holds under other numbers, and that the list has not decided on. */
    conflictsIn(roster: SentRoster) {
      const decided = [...roster.decisions.merge, ...roster.decisions.keep]
      return newcomersIn(roster)
        .filter(({ key, namesakes }) => namesakes.length > 0 && !decided.includes(key))
        .map(({ key, name, number, namesakes }) => ({
          key,
          name,
          number,
          existing: namesakes.map(({ student_number }) => ({ number: student_number })),
        }))
    },
    enter({ type, data }: Message) {
      if (type !== 'roster') return
      const group = classOf(data.className) ?? addClass(data.className)
      for (const newcomer of newcomersIn(data)) {
        const [namesake] = newcomer.namesakes
        if (!namesake || data.decisions.keep.includes(newcomer.key)) addStudent(group, newcomer)
        else if (data.decisions.merge.includes(newcomer.key)) namesake.student_number = newcomer.number
      }
    },
  }
}

/** Without a number, the name has to do. */
const isSame = (row: Student, { name, number }: SentStudent) =>
  row.name === name && (!number || row.student_number === number)
