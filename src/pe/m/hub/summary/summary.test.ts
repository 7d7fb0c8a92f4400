import { describe, expect, test } from 'vitest'
import { cleanContext, contextOf } from '../outbox/record-context.ts'
import type { KnownClasses, RecordBasis } from '../outbox/services.ts'
import type { BusinessReceipt, ComputerIdentity, Payload, QueueItem } from '../records.ts'
import { hubPhone } from '../testing/hub-phone.ts'
import { type ItemFacts, queueRow, queueSummary } from './queue-summary.ts'
import { createReceiptRecordSummary, receiptRow } from './receipt-record-summary.ts'
import { navigationOf } from './record-navigation.ts'
import { todoCompletionStatus } from './todo-completion.ts'

/**
 * Two identities differ in the last digit of deviceId alone. The key text is the same for all, so
 * a mismatch between '1' and '2' comes from the device id.
 */
const identity = (digit: string): ComputerIdentity => ({
  version: 1,
  algorithm: 'ECDSA-P256-SHA256-DER',
  deviceId: `00000000-0000-4000-8000-00000000000${digit}`,
  publicKeySpki: 'key',
})
const scope = '["a1","s1"]'
const here = 'http://192.168.1.20:8765:aaaa'
/**
 * Two entries are ambiguous on purpose: 'twice' is listed two times as a class, and 'pe-shared'
 * belongs to both c1 and c2. Neither id can be settled to one entry, which the context and
 * navigation tests rely on.
 */
const known: KnownClasses = {
  owner: scope,
  classes: [
    { id: 'c1', name: '五(1)班' },
    { id: 'c2', name: '五(2)班' },
    { id: 'twice', name: '五(3)班' },
    { id: 'twice', name: '五(3)班' },
  ],
  peClasses: [
    { id: 'pe1', classId: 'c1' },
    { id: 'pe-shared', classId: 'c1' },
    { id: 'pe-shared', classId: 'c2' },
  ],
  fitnessBatches: [
    { id: 'b-open', locked: false },
    { id: 'b-locked', locked: true },
  ],
  live: true,
}
const basis: RecordBasis = { scope, destination: here, insideApp: true, computer: identity('1'), known }

/**
 * Agrees with basis in owner, destination and computer, so a test that changes one field sees the
 * effect of that field.
 */
const item = (changes: Partial<QueueItem> = {}): QueueItem => ({
  qid: 'q-1',
  type: 'classscore',
  data: { className: '五(1)班', classId: 'c1', peClassId: 'pe1', date: '2026-09-07', projectName: '跳绳' },
  at: '2026-09-07T00:00:00.000Z',
  destination: here,
  ownerScope: scope,
  computerIdentity: identity('1'),
  ...changes,
})
const receipt = (changes: Partial<BusinessReceipt> = {}): BusinessReceipt => ({
  qid: 'q-1',
  type: 'classscore',
  state: 'hub_received',
  ownerScope: scope,
  destination: here,
  updatedAt: '2026-09-07T01:00:00.000Z',
  computerIdentity: identity('1'),
  ...changes,
})
/**
 * What a proven booking carries: the state, the read-back mark and a business id made of the type
 * and the qid. With readback false the same receipt no longer counts as proof.
 */
const booked = { state: 'committed', readback: true, businessId: 'classscore:q-1' } as const
/**
 * The starting point is a record without any receipt that still waits, which gives the state
 * 'queued' and the retry mode 'queue'.
 */
const facts: ItemFacts = { receipt: null, pending: true, transferred: false, sentOn: false, givenUp: false }

describe('a queued record', () => {
  const other = { destination: 'http://10.0.0.2:1:bb', computerIdentity: identity('2') }
  const UNCLEAR = '电脑回执与原记录无法核对，请在原电脑检查；原件仍保留'
  const failed = receipt({ state: 'failed', reason: '学生不在名单' })

  // Each case lists changes to the record, changes to the facts, then the expected state, status,
  // retryMode and pendingSend. The last two are decided separately: a record for the present
  // destination but from another device is still pending, so pendingSend is true, yet it gets no
  // retry mode because its source is unclear.
  test.each<[string, Partial<QueueItem>, Partial<ItemFacts>, (string | boolean)[]]>([
    ['waits', {}, {}, ['queued', '等待补传到当前电脑', 'queue', true]],
    ['made without a computer', { destination: 'local' }, {}, ['local', '本机记录，待核对传送', '', false]],
    ['made for another computer', other, {}, ['needs', '等待连接原配对电脑', '', false]],
    [
      'sent on to this one',
      other,
      { sentOn: true },
      ['needs', '已转送当前电脑，等待电脑逐条确认', '', false],
    ],
    [
      'of a computer that now has another key',
      { computerIdentity: identity('2') },
      {},
      ['needs', '原账号或电脑来源暂不能核对，请回原环境查看', '', true],
    ],
    [
      'received',
      {},
      { receipt: receipt(), pending: false },
      ['received', '电脑已收到，等待业务入账', '', false],
    ],
    [
      'refused',
      {},
      { receipt: failed, pending: false },
      ['needs', '电脑业务入账失败：学生不在名单', 'classscore', false],
    ],
    [
      'refused and given up',
      {},
      { receipt: failed, pending: false, givenUp: true },
      ['needs', '电脑已确认放弃这次修改，手机原件保留', '', false],
    ],
    [
      'refused before the computer acknowledged this post: perhaps another phone',
      {},
      { receipt: { ...failed, awaitingLocalAck: true } },
      ['queued', '等待补传到当前电脑', 'queue', true],
    ],
    [
      'with a receipt of another kind',
      {},
      { receipt: receipt({ type: 'fitness' }) },
      ['needs', UNCLEAR, '', true],
    ],
    [
      'booked without being read back',
      {},
      { receipt: receipt({ ...booked, readback: false }), pending: false },
      ['needs', UNCLEAR, '', false],
    ],
    [
      'confirmed as a transfer, inside the app as well',
      { destination: 'local' },
      {
        receipt: receipt({ ...booked, destination: 'local', localTransfer: true }),
        transferred: true,
        pending: false,
      },
      ['committed', '已核对写入电脑，手机原件保留', '', false],
    ],
    [
      'changed since it was confirmed as a transfer',
      { destination: 'local' },
      { receipt: receipt({ ...booked, destination: 'local', localTransfer: true }) },
      ['local', '本机记录，待核对传送', '', false],
    ],
  ])('%s', (_, changes, known, expected) => {
    // Here `known` is the case's partial facts and hides the class lists of the same name.
    const row = queueRow(item(changes), basis, { ...facts, ...known })
    expect([row.state, row.status, row.retryMode, row.pendingSend]).toEqual(expected)
  })

  test('shows nothing of a record of another computer, and of its own what was recorded', () => {
    expect(queueRow(item(other), basis, facts)).toMatchObject({
      contextAvailable: false,
      className: '',
      projects: [],
      studentCount: 0,
    })
    // Student u1 appears in two records, so three records must give a studentCount of 2, while the
    // projects of both are gathered in the order they first appear.
    const records = [
      { student_uid: 'u1', items: { run_50m_s: 8 } },
      { student_uid: 'u1', items: { pull_up: 3 } },
      { student_uid: 'u2', items: { run_50m_s: 9 } },
    ]
    // The payload holds no class name; the row's '五(1)班' has to come from the known classes
    // through c1.
    const data = { classId: 'c1', batch_id: 'b-open', records }
    expect(queueRow(item({ type: 'fitness', data }), basis, facts)).toMatchObject({
      contextAvailable: true,
      className: '五(1)班',
      batchId: 'b-open',
      projects: ['run_50m_s', 'pull_up'],
      studentCount: 2,
      navigationReady: true,
      batchReady: true,
    })
  })
})

test('a record tells its context only when its class is beyond doubt', () => {
  const good = item().data
  // Each payload is paired with whether a context may be told. The refused ones have a name that
  // contradicts the id, an id listed twice, another account as owner, and a score row that names
  // another class.
  const cases: [Payload, boolean][] = [
    [good, true],
    [{ ...good, className: '五(2)班' }, false],
    [{ ...good, classId: 'twice', className: '五(3)班' }, false],
    [{ ...good, owner: { accountId: 'a2', workspaceId: 's1' } }, false],
    [{ ...good, scores: [{ student_uid: 'u1', class_text: '五(2)班' }] }, false],
  ]
  expect(cases.map(([data]) => contextOf(item({ data }), basis) !== null)).toEqual(cases.map(([, is]) => is))
  expect(contextOf(item(), { ...basis, known: { ...known, live: false } })).toBeNull()

  // There are 18 projects: one with a leading space, then '0' to '16'. The first is dropped and
  // the remaining 17 are cut to 16, so '0' to '15' are left.
  const stored = { ...contextOf(item(), basis), projects: [' 跳绳', ...Array(17).keys()].map(String) }
  expect(cleanContext(stored)?.projects).toEqual([...Array(16).keys()].map(String))
  expect(cleanContext({ ...stored, sourceOwner: '["a1"]' })).toBeNull()
})

test('leads back only where the class can be told from the live configuration', () => {
  const context = contextOf(item(), basis)
  // Six characters of the note are enough to tell the branches apart, so later wording can change
  // without breaking the test.
  const verdict = (changes: object, type: string, live = true) => {
    const now = { ...basis, known: { ...known, live } }
    const { navigationReady, batchReady, navigationNote } = navigationOf(
      context && { ...context, ...changes },
      type,
      now,
    )
    return [navigationReady, batchReady, navigationNote.slice(0, 6)]
  }
  expect(verdict({}, 'rollcall')).toEqual([true, false, '将回到本班点'])
  expect(verdict({}, 'rollcall', false)).toEqual([false, false, '请刷新电脑名'])
  // The type 'final' needs no PE class, but the class name is compared for every type, so a
  // differently written name still blocks the way back.
  expect(verdict({ className: '五年级1班' }, 'final')).toEqual([false, false, '原班级与当前'])
  expect(verdict({ peClassId: 'pe-shared' }, 'classscore')).toEqual([false, false, '原体育班与当'])
  expect(verdict({ peClassId: '' }, 'classscore')).toEqual([false, false, '原体育班与当'])
  expect(verdict({ batchId: 'b-open' }, 'fitness')).toEqual([true, true, '回本班后请核'])
  expect(verdict({ batchId: 'b-locked' }, 'fitness')).toEqual([true, false, '原批次未能定'])
})

test('a receipt counts for the teacher, computer and record that it was given for', () => {
  const recordContext = contextOf(item(), basis) ?? undefined
  // The context is spread in only when there is one, so the field is left out instead of being set
  // to undefined.
  const full = receipt({ ...booked, ...(recordContext && { recordContext }) })
  const state = (changes: Partial<BusinessReceipt>, queued?: QueueItem, now = basis) => {
    const row = receiptRow({ ...full, ...changes }, now, queued)
    return [row.state, row.contextAvailable, row.status, row.className]
  }
  expect(state({})).toEqual(['committed', true, '', '五(1)班'])
  expect(state({ readback: false })[2]).toBe('电脑回执缺少原账读回证明，请在原电脑核对')
  expect(state({ state: 'failed', reason: '重名' }).slice(0, 3)).toEqual(['needs', true, '重名'])
  // A receipt from another device is not current, so the row leaves out the context fields
  // altogether: className is undefined, not an empty string.
  expect(state({ computerIdentity: identity('2') })).toEqual(['needs', false, '', undefined])
  expect(state({}, item({ type: 'final' }))[0]).toBe('needs')
  // Only the owner of the known classes changes here. The receipt still fits the basis, but its
  // context names a different owner, and that alone makes the row 'needs'.
  expect(state({}, undefined, { ...basis, known: { ...known, owner: '["a2","s1"]' } })[0]).toBe('needs')
  // Without a context of its own, a receipt's contextAvailable depends on being inside the app, or
  // on the record still lying in the outbox with a state other than 'committed'. The last check
  // uses 'failed' for that reason.
  const { recordContext: _, ...bare } = full
  expect(receiptRow(bare, basis).contextAvailable).toBe(true)
  const inBrowser = { ...basis, insideApp: false }
  expect(receiptRow(bare, inBrowser).contextAvailable).toBe(false)
  expect(receiptRow({ ...bare, state: 'failed' }, inBrowser, item()).contextAvailable).toBe(true)
})

test('follows a record and a ticked to-do from the phone into the books, past an unreadable receipt', async () => {
  const world = hubPhone()
  const { computer, phone, run } = world
  await world.pair()
  // This is cut-off JSON that cannot be parsed. The list at the end must hold exactly two rows, so
  // it may neither stop the reading nor show up as a row.
  phone.storage.set('pe-m-business-receipt:q-broken', '{"qid":')
  phone.storage.set('pe-m-queue-item:q-odd', JSON.stringify({ ...item(), data: null, ownerScope: scope }))
  const { hub } = world.open()
  const receiptRecordSummary = createReceiptRecordSummary(hub)
  await run(hub.account.verifyNativeAccount())
  await run(hub.config.getConfig(true))
  // Keeps the computer from booking at once, so that the state between received and committed can
  // be observed.
  computer.books = false
  const [todo] = computer.school.todos as { id: string; version: string }[]
  const { id = '', version = '' } = todo ?? {}
  const { qid = '' } = await run(hub.submission.submit('todo_complete', { id, version }))
  const score = await run(
    hub.submission.submit('rollcall', { className: '五年级3班', classId: 'c503', date: '2026-09-07' }),
  )
  // A receipt that only says received is neither booked nor refused, so the tick remains
  // 'pending'.
  expect(todoCompletionStatus(hub, id, version)).toEqual({ qid, state: 'pending' })
  expect(todoCompletionStatus(hub, id, 'another')).toBeNull()
  expect(queueSummary(hub).find((row) => row.qid === score.qid)).toMatchObject({ state: 'received' })

  await computer.inbox.settle()
  await run(hub.refresh.refreshKnown())
  expect(todoCompletionStatus(hub, id, version)).toEqual({ qid, state: 'committed' })
  // The roll call was submitted after the to-do and therefore comes first.
  expect(receiptRecordSummary()).toMatchObject([
    { qid: score.qid, state: 'committed', className: '五年级3班' },
    { qid, state: 'committed' },
  ])

  // Another account on the same phone must see neither the queue nor the receipts of the first
  // one.
  hub.account.setAccountScope({ accountId: 'a2', workspaceId: 's1', role: 'teacher', expiresAt: 4e12 })
  expect([queueSummary(hub), receiptRecordSummary()]).toEqual([[], []])
})
