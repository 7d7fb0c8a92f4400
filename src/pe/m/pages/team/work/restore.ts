import { sameData } from '../../../../../kit/text/canonical-text.ts'
import type { DraftStamp, TeamDraft } from './draft.ts'
import { type EventList, hasWork, type TeamWork } from './state.ts'

export interface Restored {
  /** Nothing: the page begins afresh. */
  work: TeamWork | undefined
  /** The stored draft holds something that does not come along. */
  leftBehind: boolean
  notice: string
}

const CARRIED = '队员名单有变化，仍在队内队员的未提交内容已保留，请核对后再提交'
const LEFT_BEHIND = '旧队员名单草稿已保留，当前名单另存；请在电脑核对旧队员成绩'

/** What of a stored draft the page goes on with, now that task and roster are `now`. */
export function restore({ stamp, work }: TeamDraft, now: DraftStamp): Restored {
  if (sameData(stamp, now) || !hasWork(work)) return { work, leftBehind: false, notice: '' }
  if (stamp.taskRevision !== now.taskRevision || stamp.taskRuleFingerprint !== now.taskRuleFingerprint) {
    return { work: undefined, leftBehind: true, notice: '任务版本已变化，旧草稿保留待电脑核对' }
  }
  const listed = new Set(now.ids)
  const carried = {
    ...work,
    marks: new Map([...work.marks].filter(([id]) => listed.has(id))),
    lists: new Map([...work.lists].map(([event, list]) => [event, ofMembers(list, listed)])),
  }
  const leftBehind = countOf(carried) < countOf(work)
  const notice = [countOf(carried) > 0 && CARRIED, leftBehind && LEFT_BEHIND].filter(Boolean).join('。')
  return { work: carried, leftBehind, notice }
}

function ofMembers(list: EventList, listed: ReadonlySet<string>): EventList {
  const pending = list.pending.filter(({ member_id }) => listed.has(member_id))
  const corrected = list.pending[list.editingIndex]
  return {
    ...list,
    pending,
    selectedMemberId: listed.has(list.selectedMemberId) ? list.selectedMemberId : '',
    editingIndex: corrected ? pending.indexOf(corrected) : -1,
  }
}

const countOf = ({ marks, lists }: TeamWork) =>
  [...lists.values()].reduce((count, { pending }) => count + pending.length, marks.size)
