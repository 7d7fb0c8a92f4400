/*
 * Turns the shown list of results into one batch for the cloud. The batch's operation id is saved
 * in the draft before sending, so a try after a lost reply repeats the same operation. The draft
 * is cleared after the answer, and a failure leaves its rows in place.
 */
import { sha256Hex } from '../../../../../kit/bytes/text-digest.ts'
import { DAY_MS } from '../../../../../kit/time/cloud-days.ts'
import { cloudEventOf } from '../../../../team-cloud/events.ts'
import type { CloudRecordItem } from '../../../../team-cloud/writes.ts'
import type { Outcome } from '../channel.ts'
import { eventLabel, scoreOf } from '../scores/values.ts'
import type { Sheet } from '../work/sheet.ts'
import { afterSending, shownList, type TeamPendingRow } from '../work/state.ts'
import type { CloudLink } from './link.ts'

const HIGHEST_SCORE = 100_000
/** The cloud takes no older time for a result. */
const OLDEST_MS = 90 * DAY_MS

/** Sends the shown list. While its content is unchanged, it stays the same operation. */
export async function submitCloudRecord(link: CloudLink, sheet: Sheet, newSid: string): Promise<Outcome> {
  if (!link.isCurrent()) throw new Error('账号或学校已切换；请刷新并核对本机成绩草稿')
  const work = sheet.work.peek()
  const { pending } = shownList(work)
  const event = sheet.events.includes(work.event) && cloudEventOf(work.event)
  if (!event) throw new Error('该项目云端暂不支持，请换用其他项目')
  // All rows are converted before anything is saved or sent, so one bad score stops the whole
  // list.
  const items = pending.map((row) => ({ ...recordItem(row, work.event, link.env.clock.now()), event }))
  // Two rows of 100m give, say, m1:14.8|m2:15.1#100m. A changed value, member, order or event
  // changes it, and newSid is used.
  const fp = `${pending.map(({ member_id, rawInput }) => `${member_id}:${rawInput}`).join('|')}#${work.event}`
  const sid = work.cloudRetry?.fp === fp ? work.cloudRetry.sid : newSid
  if (!sheet.keep({ ...work, cloudRetry: { sid, fp } }))
    throw new Error('成绩草稿保存失败，本次未发送；请保留页面并重试')

  await link.answer(link.cloud.submitRecordsBatch(items, `rec-${sid}`))
  sheet.show(afterSending(work))
  const label = `${eventLabel(work.event)} ${items.length} 人（云端）`
  link.hub.log('team_record', { cls: sheet.team.name, n: items.length, label })
  return { tone: 'ok', text: '已同步青禾练伴，可在“训练”→“训练成绩与 PB”查看' }
}

function recordItem(
  { member_id, rawInput, at }: TeamPendingRow,
  localEvent: string,
  now: number,
): Omit<CloudRecordItem, 'event'> {
  const score = scoreOf(rawInput, localEvent)
  // Zero is refused like an unreadable score; exactly 100,000 still passes.
  if (!score || score > HIGHEST_SCORE) throw new Error(`成绩数值不合法：${rawInput}`)
  // Of the row alone: after a lost reply the cloud knows it again, in whatever list it comes.
  const clientRecordId = `ph-${sha256Hex(JSON.stringify([member_id, localEvent, at, rawInput])).slice(0, 32)}`
  // A time in the future, or 90 or more days back, is left out and the result goes without a date:
  // 89 days ago is sent, exactly 90 is not.
  return {
    athleteId: member_id,
    score,
    clientRecordId,
    ...(at <= now && now - at < OLDEST_MS && { date: at }),
  }
}
