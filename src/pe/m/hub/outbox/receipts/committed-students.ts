import type { Env } from '../../../../../kit/env/env.ts'
import { mapsIn } from '../../../../../kit/plain-data.ts'
import type { HubServices } from '../../hub-services.ts'
import type { StudentMark } from '../../mhub-api.ts'
import type { Payload, QueueItem } from '../../records.ts'

const COMMITTED_KEY = 'pe-m-fitness-committed.v1'
const MOST_BATCHES = 12

type Student = Required<StudentMark>
/** By batch; the one that changed last stands last, and is kept longest. */
type Batches = Map<string, Student[]>

/** Whose fitness results the computer has booked: receipts hold no students. */
export function committedStudents({ local }: Pick<Env, 'local'>, hub: Pick<HubServices, 'scope'>): Batches {
  try {
    return new Map(JSON.parse(local.get(hub.scope.ownedKey(COMMITTED_KEY)) ?? '[]') as [string, Student[]][])
  } catch {
    return new Map()
  }
}

/** Remembers from now on, per fitness batch, whose results leave the phone for the computer's books. */
export function noteCommitted(env: Pick<Env, 'local'>, hub: Pick<HubServices, 'scope' | 'bus'>): void {
  hub.bus.on('settled', ({ items }) => {
    const fitness = items.filter(({ type }) => type === 'fitness')
    if (fitness.length === 0) return
    const batches = committedStudents(env, hub)
    for (const item of fitness) takeIn(item, batches)
    env.local.set(hub.scope.ownedKey(COMMITTED_KEY), JSON.stringify([...batches].slice(-MOST_BATCHES)))
  })
}

function takeIn({ data }: QueueItem, batches: Batches): void {
  const batchId = String(data['batch_id'] ?? '')
  if (!batchId) return
  const students = new Map((batches.get(batchId) ?? []).map((student) => [keyOf(student), student]))
  for (const student of mapsIn(data['records']).map(readStudent)) {
    if (student.name) students.set(keyOf(student), student)
  }
  // A student whose one project was voided may have results in others.
  if (!data['project'])
    for (const mark of mapsIn(data['void_marks'])) students.delete(keyOf(readStudent(mark)))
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
