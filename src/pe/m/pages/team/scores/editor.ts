import { computed, signal } from '@preact/signals'
import { isInjured } from '../../../../team/statuses.ts'
import type { Desk } from '../desk.ts'
import { type Member, memberById } from '../opening/teams.ts'
import {
  type EventList,
  hasUnappliedScore,
  NO_INPUT,
  shownList,
  withdrawnEvents,
  withList,
} from '../work/state.ts'
import { raceKey } from './race.ts'
import { isTimed, legacyEditorInput, scoreEditorInput, scoreOf } from './values.ts'

export const INJURED = '伤病队员不能录入训练成绩'

export type Editor = ReturnType<typeof createEditor>

export const rowIndexOf = ({ pending }: EventList, memberId: string): number =>
  pending.findIndex(({ member_id }) => member_id === memberId)

/** Builds the shown event's list, at most one result a member. What is refused stays in the editor. */
export function createEditor(desk: Desk) {
  const { env, sheet, work, ready, edit, showBlocked } = desk
  const list = computed(() => shownList(work.value))
  const membersOpen = signal(false)
  /** Also of an earlier day: whoever is sent back to a race has to find it. */
  const hasRace = () => desk.stopwatch.isOpen(raceKey(sheet.peek(), work.peek().event))
  const stopwatchOpen = signal(hasRace())
  /** The event for which smart entry has added rows. */
  const reviewed = signal('')
  /** An event that is not offered any more stays within reach while it holds input, which bars every switch. */
  const events = computed(() => {
    const offered = sheet.value.events
    return [...new Set([...offered, ...withdrawnEvents(work.value, offered), work.value.event])]
  })
  /** What was unfolded and said belongs to one team's event. */
  const startOver = () => {
    membersOpen.value = false
    stopwatchOpen.value = hasRace()
    reviewed.value = ''
  }
  const change = (next: Partial<EventList>) => edit(withList(work.peek(), next))
  const isEmpty = () => {
    if (hasUnappliedScore(list.peek())) showBlocked('请先使用或更正当前成绩，也可取消本次输入')
    return !hasUnappliedScore(list.peek())
  }

  return {
    list,
    membersOpen,
    stopwatchOpen,
    reviewed,
    events,
    startOver,

    /** Whoever has looked into the list of events has chosen, even the same one. */
    touchEvents() {
      if (ready() && !work.peek().eventChosen) edit({ ...work.peek(), eventChosen: true })
    },

    chooseEvent(event: string) {
      if (!ready() || event === work.peek().event) return
      if (!events.peek().includes(event)) return showBlocked('任务未下发该项目')
      const timed = desk.timedEvent()
      if (timed && timed !== event) return showBlocked('请先结束计时再切换，已有成绩会保留')
      if (!sheet.peek().keep({ ...work.peek(), event, eventChosen: true }))
        return showBlocked('草稿未保存，暂不能切换项目')
      startOver()
    },

    type(rawValue: string) {
      if (ready()) change({ rawValue, fromStopwatch: false })
    },

    /** True when the member is chosen. */
    selectMember(member: Member): boolean {
      if (!ready()) return false
      const isTaken = list.peek().fromStopwatch && rowIndexOf(list.peek(), member.member_id) >= 0
      if (isInjured(member) || isTaken) {
        showBlocked(isInjured(member) ? INJURED : '这位运动员已有待提交成绩，请先点该记录更正')
        return false
      }
      change({ selectedMemberId: member.member_id })
      membersOpen.value = false
      return true
    },

    useScore() {
      if (!ready()) return
      const { pending, rawValue, selectedMemberId, editingIndex } = list.peek()
      const { event } = work.peek()
      const rawInput = scoreEditorInput(rawValue, event)
      const member = memberById(sheet.peek().team, selectedMemberId)
      const refusal = valueRefusal(rawInput, event) || memberRefusal(member, list.peek())
      if (refusal || !member) return showBlocked(refusal)
      const corrected = pending[editingIndex]
      const row = {
        member_id: member.member_id,
        name: member.name,
        rawInput,
        at: corrected?.at ?? env.clock.now(),
      }
      change({
        ...NO_INPUT,
        pending: corrected ? pending.map((one) => (one === corrected ? row : one)) : [...pending, row],
      })
      membersOpen.value = false
    },

    cancelScore() {
      if (ready()) change(NO_INPUT)
    },

    /** True when the row is in the editor. */
    correct(editingIndex: number): boolean {
      const row = list.peek().pending[editingIndex]
      if (!row || !ready() || !isEmpty()) return false
      const rawValue = legacyEditorInput(row.rawInput, work.peek().event)
      change({ selectedMemberId: row.member_id, rawValue, editingIndex })
      return true
    },

    undoRecent() {
      if (ready() && isEmpty()) change({ ...NO_INPUT, pending: list.peek().pending.slice(0, -1) })
    },
  }
}

function valueRefusal(rawInput: string, event: string): string {
  if (!rawInput) return '先输入成绩'
  if (scoreOf(rawInput, event)) return ''
  return isTimed(event)
    ? '成绩格式不对，请填写正数秒或“分:秒”'
    : '成绩格式不对，请填写正数；默认米，跳类项目按厘米录入时请写单位，如1000厘米'
}

function memberRefusal(member: Member | undefined, list: EventList): string {
  if (!member) return '先选择运动员'
  if (isInjured(member)) return INJURED
  const own = rowIndexOf(list, member.member_id)
  if (own < 0 || own === list.editingIndex) return ''
  return list.editingIndex < 0
    ? '该运动员已有成绩。请取消本次输入，再点待提交清单中的原成绩更正。'
    : '该运动员已有待提交成绩，请先取消本次更正，再选择对应记录修改'
}
