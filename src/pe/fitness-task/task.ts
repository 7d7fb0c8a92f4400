import { trimmed } from '../../kit/plain-data.ts'
import { TASK_ITEMS } from './items.ts'

/** What the phone is told of an open task. */
export interface FitnessTaskConfigEntry {
  task_id: string
  title: string
  /** Empty: the results go to the phone's batch of the day. */
  batch_id: string
  batch: { school_year: string; term: number; round: string }
  classId: string
  class_text: string
  grade: number
  items: string[]
  group_size: number
  created_at: string
}

/** One class, one grade and the items that the teacher wants measured on the phone. */
export interface FitnessTask extends FitnessTaskConfigEntry {
  domain: 'fitness'
  status: 'open' | 'done' | 'cancelled'
  updated_at: string
  stats: { ingested_students: number; last_ingest_at: string }
}

/** What the computer's form hands in. */
export interface TaskPatch {
  grade?: unknown
  items?: unknown
  title?: unknown
  batch_id?: unknown
  batch?: Partial<FitnessTask['batch']> | null | undefined
  classId?: unknown
  class_text?: unknown
  group_size?: unknown
}

export interface IngestFilterResult<Item> {
  accepted: Record<string, Item>
  rejectedKeys: string[]
}

const GROUP_SIZE = 6

/** An open task; throws with words for the teacher when the patch describes none. */
export function newTask(patch: TaskPatch, id: string, at: string): FitnessTask {
  const grade = Number(patch.grade)
  if (!(grade >= 1 && grade <= 14)) throw new Error('年级必须是 1-14 的数字（13=大一大二、14=大三大四）')
  const items = Array.isArray(patch.items) ? patch.items.map(String) : []
  if (items.length === 0) throw new Error('任务至少需要一个测试项目')
  const unknown = items.find((key) => !TASK_ITEMS.some((item) => item.key === key))
  if (unknown !== undefined) throw new Error(`项目「${unknown}」不在手机端支持清单内，不能下发任务`)

  const className = trimmed(patch.class_text)
  const size = Number(patch.group_size)
  return {
    task_id: id,
    domain: 'fitness',
    title: trimmed(patch.title) || `${className || '不限班级'} 现场测试`,
    batch_id: String(patch.batch_id ?? ''),
    batch: batchOf(patch.batch, '现场测试'),
    classId: trimmed(patch.classId),
    class_text: className,
    grade,
    items,
    group_size: size >= 1 ? size : GROUP_SIZE,
    status: 'open',
    created_at: at,
    updated_at: at,
    stats: { ingested_students: 0, last_ingest_at: '' },
  }
}

export function configEntry(task: FitnessTask): FitnessTaskConfigEntry {
  return {
    task_id: task.task_id,
    title: task.title,
    batch_id: task.batch_id,
    batch: batchOf(task.batch, ''),
    classId: task.classId || '',
    class_text: task.class_text || '',
    grade: task.grade,
    items: Array.isArray(task.items) ? [...task.items] : [],
    group_size: task.group_size || GROUP_SIZE,
    created_at: task.created_at,
  }
}

/** The results that an open task asked for. A missing or closed task never has a score dropped. */
export function ingestFilter<Item>(
  task: Pick<FitnessTask, 'status' | 'items'> | null | undefined,
  items: Readonly<Record<string, Item>> | null | undefined,
): IngestFilterResult<Item> {
  const wanted = task?.status === 'open' && Array.isArray(task.items) ? task.items : []
  const passes = (key: string) => wanted.length === 0 || wanted.includes(key)
  return {
    accepted: Object.fromEntries(Object.entries(items ?? {}).filter(([key]) => passes(key))),
    rejectedKeys: Object.keys(items ?? {}).filter((key) => !passes(key)),
  }
}

function batchOf(batch: TaskPatch['batch'], round: string): FitnessTask['batch'] {
  return {
    school_year: batch?.school_year || '',
    term: Number(batch?.term) || 1,
    round: batch?.round || round,
  }
}
