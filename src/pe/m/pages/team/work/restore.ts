import { sameData } from '../../../../../kit/text/canonical-text.ts'
import { type Place, taskSession } from '../opening/place.ts'
import { memberById } from '../opening/teams.ts'
import { eventLabel } from '../scores/values.ts'
import type { DraftStamp, TeamDraft } from './draft.ts'
import { type EventList, hasWork, type TeamWork } from './state.ts'

export interface Restored {
  work: TeamWork
  /** The stored draft holds something that does not come along. */
  leftBehind: boolean
  notice: string
}

const ROSTER_CHANGED = ['队员名单有变化', '仍在队内队员的未提交内容已保留，请核对后再提交']
const TASK_CHANGED = ['任务版本已变化', '仍在任务内的未提交成绩已保留，请核对后再提交']

/** What of a stored draft the page goes on with, now that task and roster are those of `now`. */
export function restore({ stamp, work }: TeamDraft, now: DraftStamp, place: Place): Restored {
  if (sameData(stamp, now) || !hasWork(work)) return { work, leftBehind: false, notice: '' }
  const listed = new Set(now.ids)
  const carried = {
    ...work,
    marks: new Map([...work.marks].filter(([id]) => listed.has(id))),
    lists: new Map(
      [...work.lists]
        .filter(([event]) => takesEvent(place, work, event))
        .map(([event, list]) => [event, ofMembers(list, listed)]),
    ),
  }
  const isRevised =
    stamp.taskRevision !== now.taskRevision || stamp.taskRuleFingerprint !== now.taskRuleFingerprint
  const [changed, kept] = isRevised ? TASK_CHANGED : ROSTER_CHANGED
  const left = leftOf(work, carried, place)
  const notice = [
    hasWork(carried) ? `${changed}，${kept}` : changed,
    left.length > 0 && `没有带入：${left.join('、')}。如仍需要，请另行补录`,
  ]
  return { work: carried, leftBehind: left.length > 0, notice: notice.filter(Boolean).join('。') }
}

/** A revised task may be for another day or session, where its earlier results do not belong. */
const takesEvent = ({ task }: Place, { date, sessionId }: TeamWork, event: string): boolean =>
  !task ||
  ((task.date ?? '') === date &&
    taskSession(task) === sessionId &&
    task.projects.some(({ key }) => key === event))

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

/** What does not come along, in words: no page shows it again. */
function leftOf(work: TeamWork, carried: TeamWork, { team }: Place): string[] {
  const results = [...work.lists].flatMap(([event, { pending, rawValue, selectedMemberId }]) => {
    const taken = carried.lists.get(event)
    const name = memberById(team, selectedMemberId)?.name ?? ''
    const typed = taken || !rawValue ? [] : [{ name, rawInput: rawValue }]
    const left = [...pending.filter((row) => !taken?.pending.includes(row)), ...typed]
    return left.map((row) => `${row.name} ${eventLabel(event)} ${row.rawInput}`.trim())
  })
  const marks = work.marks.size - carried.marks.size
  return marks > 0 ? [...results, `${marks} 人的考勤标记`] : results
}
