import type { InboxItem } from '../../../src/pe/m/hub/records.ts'
import { Refusal } from '../../common/refusal.ts'
import type { Todo } from '../school/classroom.ts'
import type { FinalBatch, FitnessBatch } from '../school/exams.ts'
import type { School } from '../school/school.ts'
import { businessIdOf } from './business-id.ts'
import { createClassTestBook } from './class-test-book.ts'
import { createEntranceBook } from './entrance-book.ts'
import { createFinalJudge } from './final-judge.ts'
import { createMeetBook } from './meet-book.ts'
import { type Message, readMessage } from './messages.ts'
import { openPointsBook } from './points-book.ts'
import { createRosterBook } from './roster-book.ts'
import { createScoreBook } from './score-book.ts'
import { createStudentBook } from './student-book.ts'
import { createTeamBook } from './team-book.ts'

export type Books = ReturnType<typeof openBooks>

/** One teacher's books. Entered again in the same order, the same records give the same books. */
export function openBooks(school: School, pointsFile: string, adoptedExams: () => FinalBatch[]) {
  const exams = (): FinalBatch[] => [
    ...school.finalBatches,
    ...notes.finalBatches.values(),
    ...adoptedExams(),
  ]
  const finals = createFinalJudge(school, exams)
  const entrance = createEntranceBook(school)
  const scores = createScoreBook(entrance.rows, finals)
  const classTests = createClassTestBook()
  const students = createStudentBook()
  const roster = createRosterBook(school)
  const teams = createTeamBook(school)
  const meets = createMeetBook(school)
  const points = openPointsBook(school, pointsFile)
  const notes = createNotes()

  const objectionTo = async (message: Message): Promise<string | undefined> => {
    if (message.type === 'points') return points.objection(message.data)
    if (message.type === 'entrance') return entrance.objection(message.data)
    const ofSport = teams.objection(message) ?? meets.objection(message)
    if (ofSport) return ofSport
    const stranger = studentsIn(message.data).find(
      (uid) => !school.students.some((student) => student.student_uid === uid),
    )
    if (stranger) return `名单里没有这位学生：${stranger}`
    const batch = message.type === 'fitness' && message.data.batch_id
    if (school.fitnessBatches.some((row) => row.batch_id === batch && row.locked)) return '这个体测批次已锁定'
    return classTests.objection(message) ?? finals.objection(message) ?? notes.objection(message, school)
  }

  return {
    scores,
    entrance,
    students,
    points,
    teams,
    notes,
    /** The term-end exams: the teacher's own, those that phones asked for, and those adopted from phones. */
    exams,
    /** Why a record should not be entered; undefined when nothing speaks against it. */
    async objection(item: InboxItem): Promise<string | undefined> {
      const message = readMessage(item)
      return message instanceof Error ? message.message : objectionTo(message)
    },
    /** The number under which a record stands in the books; throws when its message cannot be read. */
    numberOf(item: InboxItem): string {
      const message = readMessage(item)
      if (message instanceof Error) throw new Refusal(409, 'RECORD_UNREADABLE', message.message)
      return businessIdOf(message)
    },
    /** What the computer would like to know about the students of a record that has just come. */
    questionsOn(item: InboxItem) {
      const message = readMessage(item)
      return !(message instanceof Error) && message.type === 'roster' ? roster.conflictsIn(message.data) : []
    },
    /** Enters a record whatever the objection. */
    async enter(item: InboxItem) {
      const message = readMessage(item)
      if (message instanceof Error) return
      for (const book of [roster, scores, entrance, classTests, students, points, teams, meets, notes])
        await book.enter(message)
    },
  }
}

/** What comes back to the phone in the configuration, apart from scores and students' sums. */
function createNotes() {
  const fitnessBatches = new Map<string, FitnessBatch>()
  const finalBatches = new Map<string, FinalBatch>()
  const todos: Todo[] = []
  const doneTodos = new Set<string>()
  const queueViews: Record<string, unknown> = {}
  const avatars: Record<string, string> = {}

  return {
    fitnessBatches,
    finalBatches,
    queueViews,
    avatars,
    openTodos: (own: readonly Todo[]) =>
      [...own, ...todos].filter((todo) => !doneTodos.has(`${todo.id} ${todo.version}`)),
    objection({ type, data }: Message, school: School): string | undefined {
      if (type !== 'todo_complete') return undefined
      const known = [...school.todos, ...todos].find((todo) => todo.id === data.id)
      return known?.version === data.version ? undefined : '这条待办已在电脑上改过，请核对后再完成'
    },
    enter({ qid, type, data }: Message) {
      switch (type) {
        case 'fitness':
          // Once it lists a batch, phones send no school year with it.
          if (data.batch && !fitnessBatches.has(data.batch_id)) {
            fitnessBatches.set(data.batch_id, { batch_id: data.batch_id, ...data.batch, locked: false })
          }
          break
        case 'final_config': {
          const id = `phone-final-${data.sourceBatchId}`
          finalBatches.set(id, {
            id,
            name: data.batch.name,
            date: data.batch.date,
            items: data.batch.items.map((item) => ({
              name: item.name,
              unit: item.unit,
              criterion: item.kind === 'raw' ? 'measure' : '',
              maxScore: item.maxScore ?? null,
            })),
          })
          break
        }
        case 'todo':
          todos.push(...data.items.map((item, place) => ({ ...item, id: `${qid}-${place}`, version: '1' })))
          break
        case 'todo_complete':
          doneTodos.add(`${data.id} ${data.version}`)
          break
        case 'queueview':
          queueViews[data.classId ? `id:${data.classId}` : `k:${data.className}`] = {
            photo: data.photo,
            points: data.points,
          }
          break
        case 'avatar':
          avatars[data.key] = data.dataUrl
          break
      }
    },
  }
}

/** Every student whom a message names, wherever it names them. */
function studentsIn(data: unknown): string[] {
  if (typeof data !== 'object' || data === null) return []
  return Object.entries(data).flatMap(([key, value]) =>
    (key === 'student_uid' || key === 'studentUid') && value ? [String(value)] : studentsIn(value),
  )
}
