/*
 * Turns taps on students and groups into ops, and undos into intents, and puts both into the draft
 * through work.keep. Each action first checks the editing lock and reads signals with peek, since
 * it acts on the moment and follows nothing. Giving points is announced at once, whereas an undo
 * is announced only from the callback of keep. Sending happens elsewhere, from the draft.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import { listOf } from '../../../../kit/plain-data.ts'
import type { PointsGroup } from '../../../points/boards/groups.ts'
import type { PointsRule } from '../../../points/rules.ts'
import type { ClassAddress } from '../../recording/class/roster.ts'
import type { Message } from '../../recording/messages.ts'
import type { HandOver } from '../../recording/sending/hand-over.ts'
import type { Choice } from './choice.ts'
import type { Pupil, Roster } from './class/roster.ts'
import { withoutEntries, withTap, withUndo } from './drafts/changes.ts'
import type { PointsLastStep, PointsPendingOp, PointsUndoIntent } from './drafts/format.ts'
import { operationId } from './drafts/message.ts'
import type { Work } from './drafts/work.ts'
import { displayOf, ruleName, signed } from './words.ts'

/** What the teacher's finger does. Every tap is an op of its own: the phone never merges them. */
export interface Tapping {
  /** The points that were given; nothing when the tap was refused. */
  assign(pupil: Pupil): number | undefined
  assignGroup(group: PointsGroup): void
  /** The id of the group that has just got points. */
  readonly awarded: ReadonlySignal<string>
  undoLast(): void
  /** A long press takes back the last step, if it was this student's. */
  clearOne(pupil: Pupil): void
}

interface Deps {
  env: Pick<Env, 'clock' | 'random'>
  place: ClassAddress
  roster: Pick<Roster, 'hasMembersOf'>
  choice: Choice
  work: Work
  handOver: Pick<HandOver, 'number'>
  editingLocked(): boolean
  /** Says what the last step was, or why there was none. */
  tell(step: Message, plainAfterMs?: number): void
  refuse(tone: 'warn' | 'bad', text: string): void
}

const AWARDED_MS = 500
const WARNING_MS = 2000

export function createTapping(deps: Deps): Tapping {
  const { env, place, roster, choice, work, handOver, editingLocked, tell, refuse } = deps
  const { clock } = env
  const awarded = signal('')

  // Group and single ops share this path. The announcement does not wait for the draft to be
  // stored; a failed save is reported through the session's problem.
  const record = (op: PointsPendingOp, text: string) => {
    work.keep((draft) => withTap(draft, op))
    tell({ text })
  }
  // Copies what the step knows of its original message, so the undo can be matched to it later.
  // Before the tap has been sent these are empty, and opId is the link that remains. The qid and
  // sid are the undo's own.
  const intentFor = (step: PointsLastStep, opId: string): PointsUndoIntent => {
    const { qid, at, binding } = handOver.number()
    return {
      opId,
      originalQid: step.qid ?? '',
      originalSid: step.sid ?? '',
      originalPayload: step.payload ?? null,
      qid,
      sid: operationId(env, 'reverse'),
      at,
      binding,
      ...(step.op && { display: displayOf(step.op) }),
    }
  }
  const undoLast = () => {
    // The step that the button names, even if another page has just made a later one.
    const { last, journal } = work.draft.peek()
    if (!last || editingLocked()) return
    if (last.pending_id) {
      const intent = intentFor(last, last.pending_id)
      // Blanks the previous step's text first, so that if the save fails nothing on screen
      // suggests that the undo was noted.
      tell({ text: '' })
      work.keep(
        (draft) => withUndo(draft, intent, place),
        () => tell({ text: '撤销已记下，电脑确认原积分后会自动抵消' }),
      )
    } else if (!journal) work.keep((draft) => withoutEntries(draft, [...listOf(last.entries)]))
  }

  return {
    awarded,
    undoLast,
    assign({ uid, name, hint }) {
      const rule = choice.rule.peek()
      if (!rule || editingLocked()) return undefined
      if (hint) {
        refuse('warn', hint)
        return undefined
      }
      // Has to come before the date is read below, or the op could carry a day that is no longer
      // current.
      choice.refreshDate()
      const op: PointsPendingOp = {
        pending_id: operationId(env, 'point'),
        student_uid: uid,
        name,
        ...pointsOf(rule),
        at: new Date(clock.now()).toISOString(),
        date: choice.date.peek(),
        n: 1,
      }
      record(op, `${op.rule_name} ${signed(op.delta)} → ${name}`)
      return op.delta
    },
    // Does nothing without a reason or a group id. An empty group and one whose members do not
    // match the class are refused with a message, as the op carries the member list along.
    assignGroup(group) {
      const { group_id, member_uids, name } = group
      const rule = choice.rule.peek()
      if (!rule || editingLocked() || !group_id) return
      if (member_uids.length === 0) return refuse('warn', '该小组还没有成员，请先在电脑端添加成员')
      if (!roster.hasMembersOf(group))
        return refuse('bad', '小组名单与当前班级不一致，请在电脑端核对分组后刷新')
      choice.refreshDate()
      const date = choice.date.peek()
      const op: PointsPendingOp = {
        pending_id: operationId(env, 'group'),
        scope: 'class_collective',
        group_id,
        member_uids,
        group_name: name || '小组',
        ...pointsOf(rule),
        date,
        at: onDay(date, clock.now()),
      }
      record(op, `${op.group_name} 集体分 ${signed(op.delta)}，组员个人分不变`)
      awarded.value = group_id
      // Clears the mark only if it is still this group's: if another group gets points 300 ms
      // later, this timer leaves that mark standing for its own 500 ms.
      clock.after(AWARDED_MS, () => {
        if (awarded.peek() === group_id) awarded.value = ''
      })
    },
    clearOne({ uid, hint }) {
      if (hint || editingLocked()) return
      const { last } = work.draft.peek()
      // A single op names its student directly, and steps without one list theirs in entries. A
      // group's op is not matched by its members, so a long press on a member does not find it
      // there.
      const taps = last?.op && !last.op.scope ? [last.op] : listOf(last?.entries)
      if (taps.some(({ student_uid }) => student_uid === uid)) undoLast()
      else tell({ tone: 'warn', text: '此前的积分已自动保存，旧记录请在电脑上更正' }, WARNING_MS)
    },
  }
}

/**
 * Name and points are copied into the op, so a later change to the rule does not alter what was
 * given.
 */
function pointsOf(rule: PointsRule) {
  return { rule_id: rule.rule_id, rule_name: ruleName(rule), delta: rule.delta }
}

/** The present time of day on that date. */
function onDay(date: string, now: number): string {
  // Months count from zero in setFullYear, so '2030-03-05' becomes (2030, 2, 5) with the local
  // time of day kept. The result is written in UTC and may therefore show a neighbouring day. A
  // date that is not numeric gives NaN and falls back to the present moment.
  const [year = Number.NaN, month = 1, day = 1] = date.split('-').map(Number)
  const time = new Date(now).setFullYear(year, month - 1, day)
  return new Date(Number.isNaN(time) ? now : time).toISOString()
}
