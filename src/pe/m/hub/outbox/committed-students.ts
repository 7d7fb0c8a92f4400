import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { StudentMark } from '../mhub-api.ts'
import type { Payload, QueueItem } from '../records.ts'

const KEY = 'pe-m-fitness-committed.v1'
const MOST_BATCHES = 12

type Student = Required<StudentMark>
type Batches = Record<string, Student[]>
type Deps = Pick<HubServices, 'scope' | 'bus'>

/** Remembers, per fitness batch, whose results the computer has booked: receipts hold no students. */
export function createCommittedStudents(env: Pick<Env, 'local'>, hub: Deps): (batchId: string) => Student[] {
  const read = (): Batches => {
    try {
      return (JSON.parse(env.local.get(hub.scope.ownedKey(KEY)) ?? '{}') as Batches | null) ?? {}
    } catch {
      return {}
    }
  }
  hub.bus.on('settled', ({ items }) => {
    const fitness = items.filter(({ type }) => type === 'fitness')
    if (fitness.length === 0) return
    const batches = Object.entries(fitness.reduce(withItem, read())).slice(-MOST_BATCHES)
    env.local.set(hub.scope.ownedKey(KEY), JSON.stringify(Object.fromEntries(batches)))
  })
  return (batchId) => read()[batchId] ?? []
}

function withItem({ ...batches }: Batches, { data }: QueueItem): Batches {
  const batchId = String(data['batch_id'] ?? '')
  if (!batchId) return batches
  const booked = rows(data['records']).map(readStudent)
  const voided = new Set(rows(data['void_marks']).map((mark) => keyOf(readStudent(mark))))
  const students = new Map((batches[batchId] ?? []).map((student) => [keyOf(student), student]))
  for (const student of booked) if (student.name) students.set(keyOf(student), student)
  for (const key of voided) students.delete(key)
  // The batch that changed last stands last, and is kept longest.
  delete batches[batchId]
  batches[batchId] = [...students.values()]
  return batches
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
