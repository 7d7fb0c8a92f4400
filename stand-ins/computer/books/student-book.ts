import type { Message } from './messages.ts'

export interface Attendance {
  ok: number
  late: number
  leave: number
  absent: number
}

export interface Leave {
  student_uid: string
  name: string
  date: string
  reason: string
  return_date: string
  /** Empty while the student is still away. */
  closed_at: string
}

type RollCall = Extract<Message, { type: 'rollcall' }>['data']

/** What roll calls add up to for each student, and the leaves that they brought. */
export function createStudentBook() {
  const attendance = new Map<string, Attendance>()
  const leaves = new Map<string, Leave>()

  const attendanceOf = (student: string) => attendance.get(student) ?? { ok: 0, late: 0, leave: 0, absent: 0 }

  /** A student has one leave a day; its closing names it by that day. */
  const putLeave = (leave: Leave) => leaves.set(`${leave.student_uid || leave.name} ${leave.date}`, leave)

  return {
    enter({ type, data }: Message) {
      if (type === 'rollcall') {
        for (const [student, kind] of kindsIn(data)) {
          const counts = attendanceOf(student)
          attendance.set(student, { ...counts, [kind]: counts[kind] + 1 })
        }
        for (const row of data.leave) putLeave({ ...row, date: data.date, closed_at: '' })
      }
      if (type === 'leave_close') {
        const { student_name, ...closed } = data
        putLeave({ ...closed, name: student_name })
      }
    },
    attendanceOf,
    leaves: () => [...leaves.values()],
  }
}

/** A roll call of the class names its roster and the exceptions; an individual one names just its student. */
function kindsIn(call: RollCall): Map<string, keyof Attendance> {
  const present = [...call.rosterUids, ...call.present.map(({ student_uid }) => student_uid)]
  const kinds = new Map<string, keyof Attendance>(present.map((student) => [student, 'ok']))
  for (const kind of ['late', 'leave', 'absent'] as const) {
    for (const { student_uid } of call[kind]) kinds.set(student_uid, kind)
  }
  // The line-up lists nobody as late: that stands in its marks alone.
  for (const { key, status } of call.marks) if (status === '迟') kinds.set(key, 'late')
  return kinds
}
