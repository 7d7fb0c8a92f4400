import { type IngestMatch, matchIngestRow } from '../../../src/pe/final/ingest/match-row.ts'
import { rejudge } from '../../../src/pe/final/scoring/rejudge.ts'
import type { FinalBatch } from '../school/exams.ts'
import type { Student } from '../school/roster.ts'
import type { School } from '../school/school.ts'
import type { Message } from './messages.ts'

type FinalMessage = Extract<Message, { type: 'final' }>['data']
type FinalRow = FinalMessage['rows'][number]

export type FinalJudge = ReturnType<typeof createFinalJudge>

/** Knows whose a term-end result is and what it is worth. The students of an exam are those of the roster. */
export function createFinalJudge(school: School, exams: () => FinalBatch[]) {
  const listed = (uid: string) => school.students.find((student) => student.student_uid === uid)
  const examOf = (batchId: string) => exams().find(({ id }) => id === batchId)

  const match = (row: FinalRow, { classId, className }: FinalMessage): IngestMatch<Student> => {
    const members = school.students.filter((student) =>
      classId ? student.classId === classId : student.className === className,
    )
    return matchIngestRow(members, row, className, listed(row.student_uid))
  }

  return {
    objection({ type, data }: Message): string | undefined {
      if (type !== 'final') return undefined
      const exam = examOf(data.batchId)
      if (!exam) return '电脑里没有这次期末考试'
      if (data.rows.length > 0 && !exam.items.some(({ name }) => name === data.itemName)) {
        return `这次考试里没有项目「${data.itemName}」`
      }
      return data.rows.map((row) => doubtAbout(row, match(row, data))).find(Boolean)
    },

    /** The uid under which a row is booked; its own, perhaps none, when the roster has nobody for it. */
    uidOf(row: FinalRow, data: FinalMessage): string {
      const found = match(row, data)
      return ('hit' in found && found.hit?.student_uid) || row.student_uid
    },

    /** By the exam's standard as it is now; empty where that gives no score. */
    scoreOf(row: { batchId: string; project: string; student_uid: string; raw: unknown }): string {
      const student = { gender: listed(row.student_uid)?.gender, raws: { [row.project]: row.raw } }
      const [change] = rejudge(examOf(row.batchId)?.items, [student]).changes
      return String(change?.to ?? '')
    },
  }
}

function doubtAbout({ name }: FinalRow, found: IngestMatch<Student>): string | undefined {
  if ('hit' in found) return undefined
  return 'ambiguous' in found ? `班里有不止一位${name}，分不清是谁的成绩` : `${name}的身份与电脑名单不一致`
}
