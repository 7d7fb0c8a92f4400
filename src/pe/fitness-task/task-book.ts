/*
 * Keeps the fitness tasks as one JSON list in a key-value store. Nothing is cached: each call
 * parses the list again, and a change writes the whole list back with no await between reading and
 * writing. Progress is counted from a roster under a second key and from batch records, either
 * handed in or loaded. Noting an ingestion stores a count or an estimate in the task's stats.
 */
import type { Clock, KeyStore, Random } from '../../kit/env/env.ts'
import { localDate } from '../../kit/time/local-date.ts'
import {
  classStudents,
  countProgress,
  type DetailRecord,
  type FitnessTaskProgress,
  type RosterRow,
} from './progress.ts'
import {
  configEntry,
  type FitnessTask,
  type FitnessTaskConfigEntry,
  newTask,
  type TaskPatch,
} from './task.ts'

export const KEY = 'mingtai.pe-fitness-tasks.v1'
const ROSTER_KEY = 'mingtai.students.v1'

/** The computer's fitness batches. */
export interface BatchStore {
  loadBatch(batchId: string): Promise<readonly DetailRecord[]>
}

export interface TaskWorld {
  local: Pick<KeyStore, 'get' | 'set'>
  clock: Pick<Clock, 'now'>
  random: Pick<Random, 'fraction'>
  /** Asked at each call: it may be loaded after the tasks, or not at all. */
  store(): BatchStore | undefined
}

/**
 * Either one left out is looked up: the students in the stored roster, the records in the task's
 * batch.
 */
interface Sources {
  students?: readonly RosterRow[] | undefined
  records?: readonly DetailRecord[] | undefined
}

interface Ingestion extends Pick<Sources, 'records'> {
  /** How many submissions were just seen; counts only where no records can be read. */
  fallbackCount?: number | undefined
  /**
   * Becomes both the task's updated_at and its last_ingest_at.
   */
  nowIso?: string | undefined
}

/** The computer's tasks. Each one that it gives is a copy; null stands for an id that is not in the list. */
export interface TaskBook {
  /** The newest first. */
  list(): FitnessTask[]
  get(id: unknown): FitnessTask | null
  create(patch: TaskPatch): FitnessTask
  /** Cancels the task; it stays in the list. */
  remove(id: unknown): boolean
  setStatus(id: unknown, status: string): FitnessTask | null
  progressOf(task: FitnessTask | null | undefined, sources?: Sources): Promise<FitnessTaskProgress>
  markIngested(id: unknown, ingestion?: Ingestion): Promise<FitnessTask | null>
  toConfigPayload(): FitnessTaskConfigEntry[]
  batchIdOf(task: Pick<FitnessTask, 'batch_id'> | null | undefined): string
}

interface TaskList {
  version: 1
  tasks: FitnessTask[]
}

export function createTaskBook({ local, clock, random, store }: TaskWorld): TaskBook {
  const now = () => new Date(clock.now()).toISOString()

  function stored(key: string): unknown {
    try {
      // A key that was never written is parsed as the text 'null', so it ends as null just like
      // broken JSON.
      return JSON.parse(local.get(key) ?? 'null')
    } catch {
      return null
    }
  }

  function read(): TaskList {
    const list = stored(KEY) as Partial<TaskList> | null
    if (!Array.isArray(list?.tasks)) return { version: 1, tasks: [] }
    // Other members of the stored object are kept, so writing back does not drop them. Empty
    // entries go, because find takes each task apart and would throw on null.
    return { ...list, version: 1, tasks: list.tasks.filter(Boolean) }
  }

  function write(list: TaskList): void {
    try {
      local.set(KEY, JSON.stringify(list))
    } catch {
      throw new Error('本地存储写入失败（localStorage 可能已满），任务未保存')
    }
  }

  function roster(): RosterRow[] {
    const rows = stored(ROSTER_KEY)
    return Array.isArray(rows) ? rows : []
  }

  // Ids are compared as text, so 7 finds '7'. A missing id becomes '' and not the word
  // 'undefined'.
  const find = ({ tasks }: TaskList, id: unknown) =>
    tasks.find(({ task_id }) => String(task_id) === String(id ?? '')) ?? null

  /** Reads, changes and writes in one step, so that no other change is lost. */
  function update(id: unknown, change: (task: FitnessTask) => Partial<FitnessTask>): FitnessTask | null {
    const list = read()
    const task = find(list, id)
    if (!task) return null
    // The change is laid over the new time, so markIngested can put its own updated_at in its
    // place.
    Object.assign(task, { updated_at: now() }, change(task))
    write(list)
    return task
  }

  async function recordsOf(task: FitnessTask): Promise<readonly DetailRecord[]> {
    try {
      return (await store()?.loadBatch(book.batchIdOf(task))) ?? []
    } catch {
      return []
    }
  }

  /** Without records to count, a class that cannot be counted shows no number rather than too high a one. */
  function estimate(task: FitnessTask, seen: number): number {
    const before = task.stats?.ingested_students || 0
    const size = classStudents(task, roster()).length
    // With 38 counted before, 5 just seen and a class of 40, this gives min(43, 40) = 40. The cap
    // is needed because a student who submits twice is seen twice.
    return seen > 0 && size > 0 ? Math.min(before + seen, size) : before
  }

  // The methods reach one another through `book` and not `this`, so they still work when they are
  // spread into another object or passed on alone.
  const book: TaskBook = {
    // ISO times in UTC sort as text in order of time. Sorting in place touches only the freshly
    // parsed array.
    list: () => read().tasks.sort((a, b) => String(b.created_at).localeCompare(String(a.created_at))),
    get: (id) => find(read(), id),
    create(patch) {
      // A fraction below 1 gives at most four base-36 digits: 0.5 gives 839808, which is 'i000'.
      // Shorter ones are padded with zeros below.
      const tail = Math.floor(random.fraction() * 36 ** 4).toString(36)
      // A bad patch throws here, before the list is read, so nothing is written for it.
      const task = newTask(patch ?? {}, `ft-${clock.now()}-${tail.padStart(4, '0')}`, now())
      const list = read()
      write({ ...list, tasks: [...list.tasks, task] })
      return task
    },
    remove: (id) => update(id, () => ({ status: 'cancelled' })) !== null,
    setStatus(id, status) {
      // 'cancelled' is refused like any other word, since remove sets it. A cancelled task can be
      // opened again from here.
      if (status !== 'done' && status !== 'open') throw new Error('状态只支持 done / open')
      return update(id, () => ({ status }))
    },
    async progressOf(task, { students, records } = {}) {
      if (!task) return { ingested: 0, total: 0 }
      // An empty array counts as given: it is not replaced by the stored roster or a loaded batch.
      return countProgress(task, students ?? roster(), records ?? (await recordsOf(task)))
    },
    async markIngested(id, { records, fallbackCount = 0, nowIso } = {}) {
      const task = book.get(id)
      if (!task) return null
      const counted =
        records || store() ? await book.progressOf(task, { records }).catch(() => undefined) : undefined
      const at = nowIso || now()
      // Counting has to wait, and the list may change meanwhile. So the new stats are laid over
      // the task as it is now, not over the copy read at the start.
      return update(id, (latest) => ({
        updated_at: at,
        stats: {
          ...latest.stats,
          ingested_students: counted?.total ? counted.ingested : estimate(latest, fallbackCount),
          last_ingest_at: at,
        },
      }))
    },
    // The tasks come in stored order, the oldest first, unlike in list.
    toConfigPayload: () =>
      read()
        .tasks.filter(({ status }) => status === 'open')
        .map(configEntry),
    // A task without a batch belongs to the batch of the current day, so its progress is read from
    // another batch tomorrow.
    batchIdOf: (task) => task?.batch_id || `m-${localDate(clock)}`,
  }
  return book
}
