/*
 * Chooses the stored draft in which a class's item is worked on, and moves rows recorded under an
 * earlier list of students into it. findDraft settles the id, asks doubtOf whether those results
 * may be continued, and only then lets carryOver write. A doubtful draft is reported or left where
 * it is, not merged.
 */
import type { FitnessTest } from '../opening/open-test.ts'
import type { FitnessProject } from '../opening/projects.ts'
import { draftIdFor } from '../opening/tasks.ts'
import { pendingMatchesLaps } from './draft.ts'
import { recordsOf } from './message.ts'
import { givenTo } from './rows.ts'
import type { Shelf } from './shelf.ts'
import { hasInput, hasResults, hasRows, type Work, type WorkStamp } from './work.ts'

/** Why the results of a draft cannot be gone on with. It is left as it is until the teacher sets it aside. */
export type Doubt = 'roster' | 'task' | 'grade' | 'source' | 'unit'

export interface FoundDraft {
  id: string
  doubt: Doubt | undefined
  /** What the teacher should know of it; empty when nothing. */
  notice: string
}

interface Search {
  shelf: Shelf
  test: FitnessTest
  project: FitnessProject
  baseId: string
  stamp: WorkStamp
}

const UNVERIFIED = '旧成绩无法确认单位或来源，已保留原草稿；请到电脑核对后再重新录入'

const NOTICES: Readonly<Record<Doubt, string>> = {
  roster: '当前名单草稿身份不一致，原件已保留；请在电脑核对后再登记',
  task: '电脑任务版本或规则已变化，原草稿保留；请回电脑核对',
  grade: '旧草稿没有可核对的年级来源，原件已保留；请封存后按本班年级重新录入',
  source: UNVERIFIED,
  unit: UNVERIFIED,
}

/**
 * With this separator, a base id that ends in 1 does not claim the roster drafts of one that ends
 * in 10.
 */
const ROSTER = ':roster:'

/** Names one class, batch, item and task. */
export const baseDraftId = ({ roster, task }: FitnessTest, batchId: string, item: string): string =>
  draftIdFor(`fitness:${roster.key}:${batchId}:${item}`, task?.task_id)

/** Whether a draft was made for it, under whatever roster. */
export const isDraftOf = (baseId: string, id: string): boolean =>
  id === baseId || id.startsWith(baseId + ROSTER)

/** The draft to work in. What was recorded under an earlier roster of the class is carried over into it. */
export function findDraft(search: Search): FoundDraft {
  const { shelf, baseId, stamp } = search
  // Order counts as well as membership, so both lists must be sorted alike, as openSheet does. A
  // draft that does not exist never fits.
  const fits = (id: string) => JSON.stringify(shelf.peek(id)?.ids) === JSON.stringify(stamp.ids)
  const holdsRows = (id: string) => {
    const work = shelf.peek(id)
    return work !== undefined && hasRows(work)
  }
  const found = (id: string, doubt: Doubt | undefined) => ({ id, doubt, notice: doubt ? NOTICES[doubt] : '' })

  const rosterId = `${baseId}${ROSTER}${encodeURIComponent(JSON.stringify(stamp.ids))}`
  // The plain id is used only while its draft has exactly these students and the roster id has no
  // fitting draft.
  const id = !fits(rosterId) && fits(baseId) ? baseId : rosterId
  const doubt = holdsRows(id) && !fits(id) ? 'roster' : doubtOf(search, id)
  if (doubt) return found(id, doubt)

  const earlier = shelf.ids.filter((other) => other !== id && isDraftOf(baseId, other) && holdsRows(other))
  const doubtful = earlier.find((other) => doubtOf(search, other))
  // Without rows of its own, the current draft gives way to the doubtful one, so that the teacher
  // sees the reason.
  if (doubtful && !holdsRows(id)) return found(doubtful, doubtOf(search, doubtful))
  const sound = earlier.filter((other) => !doubtOf(search, other))
  // carryOver is called first, so sound drafts move even when a doubtful one stays behind.
  if (!carryOver(search, sound, id) || doubtful) {
    return { id, doubt: undefined, notice: '检测到旧名单体测草稿，原件已保留；当前名单另建草稿' }
  }
  const notice = '名单有变化，未提交的成绩已转入当前名单；已不在名单的学生，其成绩需重新选学生。'
  return { id, doubt: undefined, notice: sound.length > 0 ? notice : '' }
}

function doubtOf({ shelf, test, project, stamp }: Search, id: string): Doubt | undefined {
  const work = shelf.peek(id)
  if (!work || !hasResults(work)) return undefined
  const sameRules =
    work.taskRevision === stamp.taskRevision && work.taskRuleFingerprint === stamp.taskRuleFingerprint
  if (test.task?.__contract && !sameRules) return 'task'
  if (!test.task && work.grade !== stamp.grade) return 'grade'
  if (!pendingMatchesLaps(work)) return 'source'
  return !project.timing && work.laps.some(({ source }) => source !== 'manual') ? 'unit' : undefined
}

/** Wherever the app ends in between, each result is in one draft and is carried over once. */
function carryOver(search: Search, sources: readonly string[], id: string): boolean {
  const { shelf } = search
  const draft = shelf.draft(id)
  for (const source of sources) {
    const [work, earlier] = [draft.now.peek(), shelf.draft(source)]
    // The merged rows and the source's name are saved in one change, before the source is removed.
    // If the app ends in between, the next run finds the name and only removes, so no row is added
    // twice.
    if (!work.carriedFrom.includes(source)) {
      const carriedFrom = [...work.carriedFrom, source]
      if (!draft.change({ ...merged(search, work, earlier.now.peek()), carriedFrom })) return false
    }
    if (!shelf.remove(source)) return false
  }
  // A name left here would make a later draft under the same id be removed without being merged.
  const work = draft.now.peek()
  return work.carriedFrom.length === 0 || draft.change({ ...work, carriedFrom: [] })
}

function merged({ test, stamp }: Search, work: Work, earlier: Work): Work {
  // Rows already in this draft win. An earlier row of students a and b, with a taken, goes on for
  // b alone; when nobody stays, givenTo keeps the value as an unassigned row.
  const taken = new Set(work.laps.flatMap(({ ids }) => ids))
  const carried = earlier.laps.map((row) => {
    const staying = test.pupils.filter(({ key }) => row.ids.includes(key) && !taken.has(key))
    return staying.length === row.ids.length ? row : givenTo(row, staying)
  })
  const laps = [...work.laps, ...carried]
  return {
    ...(hasInput(work) ? work : earlier),
    ...stamp,
    laps,
    toRepeat: [...earlier.toRepeat, ...work.toRepeat],
    pending: Object.fromEntries(recordsOf(test, laps)),
    outgoing: [...earlier.outgoing, ...work.outgoing],
  }
}
