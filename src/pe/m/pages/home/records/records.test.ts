/*
 * Checks what the home page tells teachers about their records: the outcome of sending, the queue
 * card, the standing of a recent record, the class banner and the stored avatar. The functions get
 * small objects in place of the hub and the configuration, holding just the fields that the case
 * needs. Most expectations are the exact texts on the screen, so a change of wording has to be
 * made here as well.
 */
import { expect, test } from 'vitest'
import type { BusinessReceipt, HubConfig, LogEntry, QueueSummaryRow } from '../../../hub/records.ts'
import { classSummary } from '../classes/summary.ts'
import { sendQueue } from '../queue/sending.ts'
import { queueBreakdown, queueView } from '../queue/view.ts'
import { readAppearance } from '../teacher/appearance-record.ts'
import { recentRecords } from './recent.ts'

test('sends round after round, and tells a computer out of reach from records for another one', async () => {
  // Plays a hub with `waiting` records for this computer and `elsewhere` for another one. It
  // starts offline, so `sendQueue` must ask for the configuration before anything can go out.
  const run = (waiting: number, { reached = true, elsewhere = 0 } = {}) => {
    let [left, mode] = [waiting, 'offline']
    return sendQueue({
      connection: () => ({ mode: mode as 'offline' | 'connected', label: '' }),
      async getConfig() {
        if (!reached) throw new Error('out of reach')
        mode = 'connected'
        return { ok: true }
      },
      // At most 100 go in a round: 250 leave as 100, 100 and 50, and the fourth call returns 0,
      // which ends the loop. While offline each call returns 0.
      async flushQueue() {
        const sent = mode === 'connected' ? Math.min(left, 100) : 0
        left -= sent
        return sent
      },
      // Records for another computer are counted here but have no pending row below. That is how
      // two records elsewhere end in an empty message, not in one about the network.
      queueCount: () => left + elsewhere,
      queueSummary: () => Array.from({ length: left }, () => ({ pendingSend: true }) as QueueSummaryRow),
    })
  }
  expect(await run(250)).toBe('已送到电脑收件箱，等待电脑入库')
  expect(await run(3, { reached: false })).toBe('本次未能连上电脑，请确认仍在同一局域网。')
  expect(await run(0, { elsewhere: 2 })).toBe('')
})

test('the card counts what waits for whom', () => {
  // One state that needs the teacher and two that run in the background, hence 1 and 2 in the text
  // below.
  const rows = ['needs', 'queued', 'received'].map((state) => ({ state }) as QueueSummaryRow)
  const facts = { note: '', connection: '已连接电脑', classes: 3, config: { ok: true } as HubConfig }
  const breakdown = queueBreakdown(rows)
  expect(queueView({ ...facts, breakdown, count: 2 })).toMatchObject({
    main: '待老师处理 1 条 · 后台待传或待入账 2 条',
    canSend: true,
  })
  // The same count of 2, but a phone roster forbids sending.
  expect(queueView({ ...facts, breakdown, count: 2, config: { ok: true, __local: true } }).canSend).toBe(
    false,
  )
  // With nothing waiting and no note, the connection becomes the main line. The configuration has
  // no `mirrorAt`, so the roster reads as not yet fetched.
  expect(queueView({ ...facts, breakdown: '', count: 0 })).toEqual({
    main: '已连接电脑',
    small: '3 个班级；还未读取电脑名单',
    canSend: false,
  })
})

/**
 * A receipt that proves saving in full. The rows below spoil one part at a time: a blank number,
 * or a destination that is not the entry's.
 */
const committed = { state: 'committed', readback: true, businessId: 'b1' }

test.each<[string, Partial<BusinessReceipt> | null, Partial<LogEntry>]>([
  ['已存到电脑', committed as Partial<BusinessReceipt>, {}],
  ['还没发到电脑', { ...committed, businessId: ' ' } as Partial<BusinessReceipt>, {}],
  ['还没发到电脑', { ...committed, destination: 'other' } as Partial<BusinessReceipt>, {}],
  ['电脑已收到，等待保存', { state: 'hub_received' }, {}],
  ['电脑未保存，请查看', { state: 'failed' }, {}],
  ['已保存在手机里', null, { destination: 'local' }],
  ['已同步青禾练伴', null, { type: 'team_attend', qid: '' }],
])('a record reads %s', (status, receipt, changes) => {
  // The time has no zone, so it is read as local time. The fields of `changes` come last and
  // replace the defaults.
  const entry = {
    at: '2026-09-07T08:05:00',
    type: 'rollcall',
    qid: 'q1',
    destination: 'pc',
    cls: '三班',
    ...changes,
  }
  const [row] = recentRecords({
    weekLog: () => [{ n: 1, label: '', day: '', ...entry }],
    // A row with null has no receipt at all; the others get the entry's type and destination
    // unless the row names its own.
    receipt: () => receipt && ({ type: 'rollcall', destination: 'pc', ...receipt } as BusinessReceipt),
    crossComputerSent: () => false,
    localDate: (at) => String(at).slice(0, 10),
  })
  // Only the cloud row sets a type, and that type has no label, so its title is the general one.
  expect(row).toMatchObject({
    title: `${changes.type ? '登记记录' : '点名签到'} · 三班`,
    note: '2026-09-07 08:05',
    status,
  })
})

test('the class banner counts 60 days and names who is missing too often', () => {
  // Five students with the same marks: 5 + 5 present or late out of 13 gives 10/13, about 77%.
  // Leave adds up to 5 and points to 10. All five are missing too often, but the text names three
  // and then gives the total.
  const students = ['甲', '乙', '丙', '丁', '戊'].map((name, at) => ({ student_uid: `u${at}`, name }))
  const studentSummary = Object.fromEntries(
    students.map(({ student_uid }) => [
      student_uid,
      { att: { ok: 5, late: 5, absent: 2, leave: 1 }, points: 2 },
    ]),
  )
  const config = { ok: true, studentSummary } as HubConfig
  expect(classSummary(config, { id: '3', name: '三班', students })).toEqual({
    title: '三班 · 近 60 天',
    text: '出勤率 77% · 请假见习 5 人次 · 积分 10',
    watch: '需要关注：甲 缺勤 2 次；乙 缺勤 2 次；丙 缺勤 2 次 等 5 人',
  })
  expect(classSummary(config, { id: '4', name: '四班', students: [] })).toBeUndefined()
})

test('only a small picture is taken for an avatar', () => {
  const avatar = 'data:image/png;base64,AAAA'
  const read = (record: object) => readAppearance(JSON.stringify(record), true)
  expect(read({ avatar, character: 'female' })).toEqual({ avatar, character: 'female', motion: false })
  // One character over 400,000, a picture type that is not accepted, and an address in place of
  // the data itself: each leaves the avatar empty.
  for (const other of [
    avatar.padEnd(400_001, 'A'),
    'data:image/svg+xml;base64,AAAA',
    'https://x.test/a.png',
  ]) {
    expect(read({ avatar: other }).avatar).toBe('')
  }
})
