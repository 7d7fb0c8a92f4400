/*
 * Sends the shown result to the computer and reports what became of it. A send first needs a
 * configuration that vouches for class, lesson and roster, then an owner that matches the verified
 * one, and only then is the message submitted. The last submitted result is remembered by
 * identity, which prevents a second copy and lets receipts be matched to it. Receipts are looked
 * up on a timer and on hub events, and a changed configuration can refuse the lesson at any time,
 * though the result itself stays.
 */
import { type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { sameRoster } from '../../../class-tools/participants.ts'
import { errorFlags } from '../../hub/hub-error.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { BusinessReceipt, HubConfig, OwnerIds } from '../../hub/records.ts'
import type { Message } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { LessonResolution } from '../../shell/lessons/resolution.ts'
import { classToolsMessage, type ShownResult, studentsIn } from './message.ts'
import { findLesson, findPlace, type Place } from './place.ts'
import type { ToolState } from './state.ts'

export interface SendingDeps {
  env: Pick<Env, 'clock' | 'page'>
  hub: Pick<MHub, 'cachedConfig' | 'connection' | 'localDate' | 'receipt' | 'submit' | 'verifiedOwner'>
  life: PageLife
}

interface Work {
  place: Place
  lesson: Signal<LessonResolution>
  state: ToolState
}

const RECEIPT_MS = 4000
const QUEUED: Message = { text: '保存在手机待发送' }
const RECEIVED: Message = { text: '电脑已收到，等待打开课堂助手展示' }

/** Sends a result once to the computer's own assistant, and only while it is there to show it. */
export function createSending({ env, hub, life }: SendingDeps, { place, lesson, state }: Work) {
  const busy = signal(false)
  // Has no qid when the submission failed after it may have been queued; such a result counts as
  // sent but has no receipt to look up.
  let sent: { result: ShownResult; qid?: string | undefined } | undefined

  // A configuration marked as local does not come from the computer and cannot vouch for anything.
  const computerConfig = () => {
    const config = hub.cachedConfig()
    return config && !config.__local ? config : undefined
  }

  /** A lesson that no longer takes place stays refused. */
  function lessonRefusal(config: HubConfig | undefined, peClassId: string): string {
    // Judged by today's date and by the address as it is now, not as they were when the page
    // opened.
    const now =
      config && findLesson(config, env.page.address().search, place, { peClassId, date: hub.localDate() })
    const found: LessonResolution = now?.active
      ? now.lesson
      : { ok: false, reason: '当前没有可核对的课表或体育班，请连接原电脑后重试' }
    if (found.ok) return ''
    // Writing the refusal into the shared signal is what makes it last: vouchingConfig reads it on
    // the next send and stops there, even if a later configuration would list the lesson again.
    lesson.value = found
    return found.reason
  }

  /** The configuration that vouches for the result; fails with why there is none. */
  function vouchingConfig(result: ShownResult): HubConfig {
    const known = lesson.peek()
    const connected = life.holds() && !life.config.__local && hub.connection().mode === 'connected'
    // A lesson may be valid or absent, but not refused.
    if (!connected || !place.classId || !place.className || !(known.ok || known.absent)) {
      throw new Error('请先连接并核对同一电脑账号、学校、班级和本节课，再发送展示')
    }
    // With no lesson to check, the configuration that the page opened with is enough. A valid
    // lesson needs the newest one from the computer.
    if (!known.ok) return life.config
    const latest = computerConfig()
    const reason = lessonRefusal(latest, known.context.peClassId)
    if (reason || !latest) throw new Error(`${reason}；当前抽签与分组结果已保留，请回今日课重新选择`)
    // Numbers and activities name no students, so there is no roster to compare.
    if (result.mode !== 'roster') return latest
    const { students, refusal } = findPlace(latest, place)
    if (refusal) throw new Error('最新班级名单无法核对，结果保留，请刷新后重试')
    if (!sameRoster(studentsIn(result), students))
      throw new Error('最新班级名单已变化，抽签结果保留，请刷新后重新核对')
    return latest
  }

  function ownerOf({ owner }: HubConfig): OwnerIds {
    if (!owner?.accountId || !owner.workspaceId)
      throw new Error('电脑未提供账号与学校身份，无法安全发送课堂结果')
    try {
      // The owner named in the configuration must be the one the hub has verified, in both account
      // and workspace; a match in one alone is refused.
      const { accountId, workspaceId } = hub.verifiedOwner()
      if (accountId !== owner.accountId || workspaceId !== owner.workspaceId)
        throw new Error('账号或学校已变化')
      return owner
    } catch (error) {
      throw new Error(`${errorText(error)}，请重新核对电脑连接`)
    }
  }

  async function submit(result: ShownResult): Promise<Message> {
    // Built outside the try, so a refusal here leaves nothing marked as sent and the teacher can
    // press again.
    const message = classToolsMessage(result, place, ownerOf(vouchingConfig(result)), state.excluded.peek())
    try {
      const { qid, queued } = await life.wait(hub.submit('class_tools', message))
      sent = { result, qid }
      return queued ? QUEUED : RECEIVED
    } catch (error) {
      // Known not to be queued, so the result stays unsent and may be tried again. In any other
      // failure the message may already be waiting, and a second submit could show it twice.
      if (errorFlags(error).notEnqueued) throw error
      sent = { result }
      throw new Error(`${errorText(error)}；原件保留在手机待传队列`)
    }
  }

  function showReceipt(): void {
    // A receipt is shown only while its result is still the one on the card; a newer draw must not
    // get the status of an older one.
    const receipt = sent?.qid && sent.result === state.result.peek() && life.holds() && hub.receipt(sent.qid)
    if (receipt) state.status.value = wordsOf(receipt)
  }

  env.clock.every(RECEIPT_MS, showReceipt)
  env.page.listen('pe-m-hub', showReceipt)
  env.page.listen('pe-m-config', () => {
    const known = lesson.peek()
    // Once refused, the lesson is no longer ok, so the warning is written one time and later
    // events pass by.
    if (!known.ok || !life.holds()) return
    const latest = computerConfig()
    const reason = latest && lessonRefusal(latest, known.context.peClassId)
    if (reason)
      state.status.value = { tone: 'warn', text: `${reason}；当前课堂结果已保留，请回今日课重新选择` }
  })

  return {
    busy,
    async send() {
      const result = state.result.peek()
      if (!result || result.kind === 'task' || busy.peek()) return
      // The same object was sent before, so a press asks for its receipt and submits nothing. A
      // new draw is a new object and goes out, even if it names the same students.
      if (sent?.result === result) return showReceipt()
      busy.value = true
      const status = await submit(result).catch(
        (error: unknown): Message => ({ tone: 'warn', text: errorText(error) }),
      )
      busy.value = false
      // The teacher may have drawn again during the wait; then the outcome belongs to a result no
      // longer shown and is dropped.
      if (state.result.peek() === result) state.status.value = status
    },
  }
}

function wordsOf({ state, reason }: BusinessReceipt): Message {
  if (state === 'committed') return { tone: 'ok', text: '电脑课堂助手已实际显示' }
  if (state === 'failed') return { tone: 'bad', text: `电脑未能展示：${reason || '请在电脑端核对'}` }
  // A state not named here reads as still waiting on the phone, so nothing is reported as shown
  // without a committed receipt.
  return state === 'hub_received' ? RECEIVED : QUEUED
}
