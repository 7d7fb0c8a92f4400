import type { Message } from './messages.ts'

interface Attendance {
  ok: number
  late: number
  leave: number
  absent: number
}

interface Points {
  total: number
  count: number
  recent: { at: string; name: string; delta: number }[]
}

/** What roll calls and points add up to for each student. */
export function createStudentBook() {
  const attendance = new Map<string, Attendance>()
  const points = new Map<string, Points>()

  const attendanceOf = (student: string) => attendance.get(student) ?? { ok: 0, late: 0, leave: 0, absent: 0 }
  const pointsOf = (student: string) => points.get(student) ?? { total: 0, count: 0, recent: [] }

  return {
    enter({ type, data }: Message) {
      if (type === 'rollcall') {
        const kinds = new Map<string, keyof Attendance>(data.rosterUids.map((student) => [student, 'ok']))
        for (const kind of ['late', 'leave', 'absent'] as const) {
          for (const { student_uid } of data[kind]) kinds.set(student_uid, kind)
        }
        for (const [student, kind] of kinds) {
          const counts = attendanceOf(student)
          attendance.set(student, { ...counts, [kind]: counts[kind] + 1 })
        }
      }
      if (type === 'points') {
        const taken = data.reversal?.originalPayload.rows.map((row) => ({ ...row, delta: -row.delta }))
        for (const { student_uid, rule_name, delta, at } of taken ?? data.rows) {
          const { total, count, recent } = pointsOf(student_uid)
          points.set(student_uid, {
            total: total + delta,
            count: count + 1,
            recent: [...recent, { at, name: rule_name, delta }].slice(-20),
          })
        }
      }
    },
    attendanceOf,
    pointsOf,
  }
}
