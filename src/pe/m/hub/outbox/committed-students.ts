import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { StudentMark } from '../mhub-api.ts'
import type { Payload, QueueItem } from '../records.ts'

const KEY = 'pe-m-fitness-committed.v1'
const MOST_BATCHES = 12

type Student = Required<StudentMark>
/** By batch; the one that changed last stands last, and is kept longest. */
type Batches = Map<string, Student[]>
type Deps = Pick<HubServices, 'scope' | 'bus'>

/** Remembers, per fitness batch, whose results the computer has booked: receipts hold no students. */
export function createCommittedStudents(env: Pick<Env, 'local'>, hub: Deps): (batchId: string) => Student[] {
  const read = (): Batches => {
    try {
      return new Map(JSON.parse(env.local.get(hub.scope.ownedKey(KEY)) ?? '[]') as [string, Student[]][])
    } catch {
      return new Map()
    }
  }
  hub.bus.on('settled', ({ items }) => {
    const fitness = items.filter(({ type }) => type === 'fitness')
    if (fitness.length === 0) return
    const batches = read()
    for (const item of fitness) takeIn(item, batches)
    env.local.set(hub.scope.ownedKey(KEY), JSON.stringify([...batches].slice(-MOST_BATCHES)))
  })
  return (batchId) => read().get(batchId) ?? []
}

function takeIn({ data }: QueueItem, batches: Batches): void {
  const batchId = String(data['batch_id'] ?? '')
  if (!batchId) return
  const students = new Map((batches.get(batchId) ?? []).map((student) => [keyOf(student), student]))
  for (const student of rows(data['records']).map(readStudent)) {
    if (student.name) students.set(keyOf(student), student)
  }
  // A student whose one project was voided may have results in others.
  if (!data['project']) for (const mark of rows(data['void_marks'])) students.delete(keyOf(readStudent(mark)))
  batches.delete(batchId)
  batches.set(batchId, [...students.values()])
}

function readStudent(row: Payload): Student {
  const match = row['match'] as { name?: unknown } | undefined
  const text = (value: unknown) => (value ? String(value) : '')
  return {
    student_uid: text(row['student_uid'] ?? row['uid']),
    name: text(match?.name ?? row['name']),
    class_text: text(row['class_text']),
  }
}

function keyOf({ student_uid, name, class_text }: Student): string {
  return student_uid || JSON.stringify([name, class_text])
}

function rows(value: unknown): Payload[] {
  return Array.isArray(value) ? value.filter((row) => typeof row === 'object' && row !== null) : []
}
