/*
 * Builds three inbox items, so what was there before goes in the same form as what a phone sends.
 * The roll call and the points concern the fifth grade class three days before the given day, the
 * run concerns the seventh grade class. Their ids are fixed texts.
 */
import type { InboxItem } from '../../../src/pe/m/hub/records.ts'
import { localDate } from './calendar.ts'
import { fifthGrade, type SchoolClass, seventhGrade } from './roster.ts'
import type { School } from './school.ts'

/** What was booked before this phone came: a roll call, some points, and half a class in the 50 m run. */
export function earlierRecords(school: School, now: Date): InboxItem[] {
  const date = localDate(now, -3)
  const members = (group: SchoolClass) => school.students.filter((student) => student.classId === group.id)
  const fifth = members(fifthGrade)
  // Picks by position in the class and keeps class order; a position beyond the end gives no row.
  const rowsAt = (...places: number[]) => fifth.filter((_, index) => places.includes(index))
  // Of the twelve pupils with points, those at 0, 3, 6 and 9 get 2 and the others 1, which makes
  // 16 in all. The running times go from 7.4 up to 9.11 for the twentieth pupil, rounded to two
  // digits to drop floating-point noise.
  return [
    {
      qid: 'earlier-rollcall',
      type: 'rollcall',
      data: {
        date,
        submission_id: 'earlier-rollcall',
        rosterUids: fifth.map((student) => student.student_uid),
        absent: rowsAt(4),
        late: rowsAt(11, 30),
        leave: rowsAt(25),
      },
    },
    {
      qid: 'earlier-points',
      type: 'points',
      data: {
        classId: fifthGrade.id,
        sid: 'earlier-points',
        rows: fifth.slice(0, 12).map(({ student_uid, name }, index) => ({
          student_uid,
          name,
          rule_id: index % 3 ? 'pe_active' : 'pe_help',
          rule_name: index % 3 ? '积极练习' : '帮助同学',
          delta: index % 3 ? 1 : 2,
          at: `${date}T02:00:00.000Z`,
        })),
      },
    },
    {
      qid: 'earlier-fitness',
      type: 'fitness',
      data: {
        batch_id: 'fit-school',
        classId: seventhGrade.id,
        records: members(seventhGrade)
          .slice(0, 20)
          .map(({ student_uid, name, className }, index) => ({
            student_uid,
            name,
            class_text: className,
            items: { run_50m_s: { raw: Number((7.4 + index * 0.09).toFixed(2)) } },
          })),
      },
    },
  ]
}
