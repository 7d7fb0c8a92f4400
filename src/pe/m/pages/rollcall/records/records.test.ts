/*
 * Pins down two things that outlast a page: the exact JSON of a roll call and the bookkeeping of
 * leaves. One set of four pupils and three marks feeds both tests, so changing these fixtures
 * shifts the expected strings, counts and ids below.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../../kit/env/test-env.ts'
import { createLeaveLedger, isOfClass, originWarning } from '../leave/ledger.ts'
import { leaveMark, type Marks, type Pupil, simpleMark } from '../marking/marks.ts'
import { logEntry, rollCallMessage, type SentRollCall } from './message.ts'

/**
 * Keys and uids are both s0 to s3, so these tests would not notice the two being mixed up.
 */
const pupils: Pupil[] = ['甲', '乙', '丙', '丁'].map((name, at) => ({
  key: `s${at}`,
  uid: `s${at}`,
  name,
  number: `${at}`,
  className: '三1班',
}))
const call = (marks: Marks = new Map()) => ({
  date: '2026-09-07',
  className: '三1班',
  classId: 'c1',
  peClassId: 'p1',
  pupils,
  marks,
})
/**
 * The fourth pupil, s3, has no mark and so counts as present. The spaces around 发烧 and the return
 * date given for 见习 are there to be dropped: the expected message has neither.
 */
const exceptions: Marks = new Map([
  ['s0', simpleMark('缺勤')],
  ['s1', leaveMark('请假', ' 发烧 ', '2026-09-09')],
  ['s2', leaveMark('见习', '', '2026-09-09')],
])
const sent = (qid: string, destination = 'pc'): SentRollCall => ({
  qid,
  at: '2026-09-07T00:00:00.000Z',
  binding: { formScope: 'f', destination, computerIdentity: null },
  payload: rollCallMessage(call(exceptions), qid),
  meta: {},
  notEnqueued: false,
})

test('writes what the computer reads, member by member', () => {
  const head = '"date":"2026-09-07","className":"三1班","classId":"c1","peClassId":"p1"'
  const uids = '"rosterUids":["s0","s1","s2","s3"]'
  const row = (uid: string, name: string, rest: string) =>
    `{"student_uid":"${uid}","name":"${name}","class_text":"三1班",${rest}}`
  // Compares strings rather than objects because the order of members is part of the format;
  // toEqual would accept any order.
  expect(JSON.stringify(rollCallMessage(call(), 'q-1'))).toBe(
    `{${head},"mode":"all-present","count":4,${uids},"submission_id":"q-1"}`,
  )
  expect(JSON.stringify(rollCallMessage(call(exceptions), 'q-1'))).toBe(
    `{${head},"mode":"exceptions","total":4,${uids},` +
      `"absent":[${row('s0', '甲', '"reason":"","return_date":"","kind":""')}],"late":[],"leave":[` +
      `${row('s1', '乙', '"reason":"发烧","return_date":"2026-09-09","kind":"请假"')},` +
      `${row('s2', '丙', '"reason":"未填原因","return_date":"","kind":"见习"')}],"submission_id":"q-1"}`,
  )
  // Four pupils less one absent, one on leave and one watching leave 到1; 习 appears in the label
  // only when somebody is watching.
  expect([logEntry(call()).label, logEntry(call(exceptions)).label]).toEqual([
    '全员到齐 4 人',
    '到1 缺1 迟0 假1 习1',
  ])
})

test('notes each leave once, gives up the oldest, and tells where it can be closed', () => {
  const ledger = createLeaveLedger(testPhone().openTab().env, { ownedKey: (key) => key })
  // Each roll call adds two leaves, s1 and s2, while the absent s0 adds none. So 101 calls make
  // 202 entries, of which 200 are kept: both of q-0 go, and q-1 becomes the oldest. Recording
  // q-100 again adds nothing.
  for (let at = 0; at < 101; at++) ledger.record(sent(`q-${at}`))
  ledger.record(sent('q-100'))
  const entries = ledger.read()
  expect([entries.length, entries[0]?.lid, entries.at(-1)?.lid]).toEqual([200, 'll-q-1-s1', 'll-q-100-s2'])

  // These two entries push out two more of the oldest, which is why the lookup uses q-99.
  ledger.record(sent('q-local', 'local'))
  const [here, local] = [ledger.find('ll-q-99-s1'), ledger.find('ll-q-local-s1')]
  if (!here || !local) throw new Error('They were not noted')
  expect([originWarning(here, 'pc'), originWarning(here, 'other'), originWarning(local, 'local')]).toEqual([
    '',
    '请连接原登记电脑后销假',
    '原点名电脑无法核对，请到原电脑人工核对销假',
  ])
  const roster = { className: '三1班', classId: '', key: '三1班', students: [], unassigned: 0 }
  // A leave noted with class id c1 does not match a list without an id, although the names agree;
  // once its id is empty too, the name is enough.
  expect([isOfClass(here, roster), isOfClass({ ...here, classId: '' }, roster)]).toEqual([false, true])
})
