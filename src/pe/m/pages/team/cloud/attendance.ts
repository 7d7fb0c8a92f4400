/*
 * Submits a team's attendance for one half day and holds each request in local storage until the
 * cloud has answered it. When the draft's fingerprint still matches attRetry, the stored request
 * goes out again; otherwise the cloud's day is read and a new one is built. The steps run in a
 * fixed order: store the request, name it in the draft, send it, clear the draft, retire it.
 * Requests that the draft no longer names are offered for a retry, the earliest first.
 */
import { computed, signal } from '@preact/signals'
import { isDate } from '../../../shell/schedule/times.ts'
import { halfDayLabel } from '../attendance/sessions.ts'
import type { Outcome, Unconfirmed } from '../channel.ts'
import type { Sheet } from '../work/sheet.ts'
import { afterSending, MARK_KINDS, markedAs } from '../work/state.ts'
import { attendanceItems, attFingerprint, cloudAttendText } from './attendance-items.ts'
import { type CloudLink, isExpiry } from './link.ts'
import { isSameCall, openOperations, type PendingAttendanceOp } from './operations.ts'

/**
 * Nine to 128 characters in all: att-abcde passes, att-abcd is too short.
 */
const OPERATION_ID = /^att-[\w-]{5,124}$/

/** Attendance for the cloud: stored before it is sent, and sent again unchanged until it is acknowledged. */
export function createCloudAttendance({ env, hub, answer, cloud, scope, isCurrent }: CloudLink) {
  const operations = openOperations(env.local, scope)
  // The stored list is no signal, so this counter makes unconfirmed read it again after a request
  // has left.
  const retired = signal(0)
  const retire = (operation: PendingAttendanceOp) => {
    operations.retire(operation)
    retired.value++
  }

  function sendAttOp({ team, work }: Sheet, operation: PendingAttendanceOp) {
    const { opId, items, day, teamId, session } = operation
    // Reading the list checks no more than that it holds maps, so the fields are checked here.
    if (!OPERATION_ID.test(opId) || !Array.isArray(items) || !isDate(day)) {
      throw new Error('原考勤操作记录不完整，已停止提交；请核对本机草稿')
    }
    if (
      !isCurrent() ||
      operation.scope !== scope ||
      teamId !== team.id ||
      session !== work.peek().attSession
    ) {
      throw new Error('账号、学校、队伍或课次已变化；原考勤操作留在本机，请切回原范围核对')
    }
    return answer(cloud.submitAttendanceBatch(items, opId, { session }))
  }

  async function deliver(sheet: Sheet, operation: PendingAttendanceOp): Promise<Outcome> {
    const { sessionAck } = await sendAttOp(sheet, operation)
    // The request outlives a failure to clear the draft, so it can be sent again under the same
    // id.
    if (!sheet.keep(afterSending(sheet.work.peek()))) {
      throw new Error('云端已确认考勤，但本机草稿清理失败；原操作仍保留，请核对后重试')
    }
    retire(operation)
    return { tone: 'ok', text: cloudAttendText(operation.info, sessionAck) }
  }

  async function sendNew(sheet: Sheet, sid: string): Promise<Outcome> {
    const { team } = sheet
    const work = sheet.work.peek()
    const day = work.attDay || cloud.todayStr()
    const reading = cloud.getAttendanceDay(day, work.attSession)
    // An expired session ends the submission. After any other failed read, recorded is undefined
    // and the items can still go out.
    const recorded = await answer(
      reading.catch((error) => (isExpiry(error) ? Promise.reject(error) : undefined)),
    )
    const { items, info } = attendanceItems(team, work, day, recorded)
    if (items.length === 0) {
      if (!recorded) throw new Error('未能核对云端当天记录，本次没有提交，请重试')
      return { tone: 'ok', text: cloudAttendText(info) }
    }

    const operation = {
      opId: `att-${sid}`,
      scope,
      teamId: team.id,
      day,
      session: work.attSession,
      items,
      info,
    }
    // Stored before the draft names it: the other way round, a stop in between would leave an
    // attRetry without its request, which submitCloudAttend refuses.
    operations.add(operation)
    const attRetry = { opId: operation.opId, fp: attFingerprint(team, work, day) }
    if (!sheet.keep({ ...work, attRetry })) throw new Error('考勤草稿未能保存，请勿提交')
    const outcome = await deliver(sheet, operation)
    const [absent, late, leave] = MARK_KINDS.map((kind) => markedAs(work, kind).length)
    const label = `考勤 缺${absent} 迟${late} 假${leave} 到${info.present}（云端${day}${halfDayLabel(info.session)}）`
    hub.log('team_attend', { cls: team.name, n: team.members.length, label })
    return outcome
  }

  function waitingFor(sheet: Sheet): Unconfirmed | undefined {
    const { attSession, attRetry } = sheet.work.value
    // The order of the last two filters matters. With A and its correction B stored, and B named
    // by the draft, A drops out because of B, then B because of attRetry. Were B taken out first,
    // A would be offered.
    const waiting = operations
      .all()
      .filter((one) => one.scope === scope && one.teamId === sheet.team.id && one.session === attSession)
      // The later one may have arrived without its reply, and the earlier would overwrite that correction.
      .filter((one, at, all) => !all.slice(at + 1).some((later) => isSameCall(later, one)))
      .filter(({ opId }) => opId !== attRetry?.opId)
    const [first] = waiting
    if (!first || !isCurrent()) return undefined
    return {
      text: `${waiting.length} 次考勤回执待确认（${first.day} · ${halfDayLabel(attSession)}），可按原请求重试；不会覆盖后续更正。`,
      // The draft is left as it is, unlike in deliver. A failure skips retire, so the request
      // stays on offer.
      async retry() {
        await sendAttOp(sheet, first)
        retire(first)
      },
    }
  }

  return {
    async submitCloudAttend(sheet: Sheet, sid: string): Promise<Outcome> {
      if (!isCurrent()) throw new Error('账号或学校已切换；请刷新并核对本机考勤草稿')
      const work = sheet.work.peek()
      if (work.attRetry?.fp !== attFingerprint(sheet.team, work, cloud.todayStr())) return sendNew(sheet, sid)
      const held = operations.all().find((one) => one.opId === work.attRetry?.opId && one.scope === scope)
      if (!held) throw new Error('原考勤操作号或请求体缺失，已停止提交；请核对本机草稿')
      return deliver(sheet, held)
    },

    unconfirmed: (sheet: Sheet) =>
      computed(() => {
        // Read for the subscription alone.
        retired.value
        try {
          return waitingFor(sheet)
        } catch {
          return { text: '本机待确认考勤记录无法读取，请先核对，暂不能提交' }
        }
      }),
  }
}
