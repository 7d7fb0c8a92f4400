/*
 * Checks the record list in two layers. The first tests feed hand-built outbox rows, receipts and
 * log entries straight into the functions that merge, search, link and describe. The later ones
 * run createRecordIndex with a real hub on a simulated phone, where network, clock and account are
 * changed by hand, and read the result from a screen that keeps just the last view or warning.
 */
import { expect, test } from 'vitest'
import { createHub } from '../../../hub/create-hub.ts'
import type { QueueSummaryRow, ReceiptRecordRow } from '../../../hub/records.ts'
import { hubPhone } from '../../../hub/testing/hub-phone.ts'
import { recordHref } from './link.ts'
import { createRecordIndex, type IndexView, type RecordListBookmark } from './record-index.ts'
import { rosterStatus } from './roster-status.ts'
import { collectRecords, type RecordIndexRow } from './rows.ts'
import { selectRecords } from './selection.ts'

/**
 * A row that can still be sent, so each test names just what differs. It shares the number q-1 and
 * the type with `answered` and `logged`, which is what lets the three merge.
 */
const queued = (changes: Partial<QueueSummaryRow> = {}): QueueSummaryRow => ({
  qid: 'q-1',
  type: 'fitness',
  at: '2026-09-07T08:00:00.000Z',
  state: 'queued',
  status: '等待补传到当前电脑',
  retryMode: 'queue',
  pendingSend: true,
  target: 'current',
  contextAvailable: true,
  classId: 'c1',
  className: '五(1)班',
  batchId: 'b1',
  projects: ['run_50m_s'],
  studentCount: 2,
  navigationReady: true,
  batchReady: true,
  navigationNote: '',
  ...changes,
})
const answered = (changes: Partial<ReceiptRecordRow> = {}): ReceiptRecordRow => ({
  qid: 'q-1',
  type: 'fitness',
  at: '2026-09-07T09:00:00.000Z',
  state: 'committed',
  target: 'current',
  contextAvailable: true,
  status: '',
  retryMode: '',
  navigationReady: false,
  batchReady: false,
  navigationNote: '',
  ...changes,
})
const logged = { qid: 'q-1', type: 'fitness', at: '2026-09-07T08:00:00.000Z', cls: '五(1)班', n: 1, day: '' }

function collect(queue: QueueSummaryRow[], receipts: ReceiptRecordRow[] = [], log: object[] = []) {
  // The scope is 'here', so a log entry with that destination counts as current and one with
  // another as foreign. An entry's own fields are spread last and win.
  return collectRecords({
    draftScope: () => 'here',
    queueSummary: () => queue,
    receiptRecordSummary: () => receipts,
    weekLog: () => log.map((entry) => ({ ...logged, label: '50米跑', destination: 'here', ...entry })),
  })
}

test('one row for a record, whoever knows of it', () => {
  // An empty retryMode lets the receipt decide the state. The class name comes from the receipt
  // too, while studentCount stays from the outbox because receipts don't override it.
  const [row] = collect([queued({ retryMode: '' })], [answered({ className: '五年级1班' })])
  expect(row).toMatchObject({ state: 'committed', className: '五年级1班', studentCount: 2 })
  // While the outbox can still retry, its own state stands against a committed receipt.
  expect(collect([queued()], [answered()])[0]?.state).toBe('queued')
  // A receipt of another type under the same number is ignored.
  expect(collect([queued()], [answered({ type: 'final' })])[0]?.state).toBe('queued')
  // The entry without a number is dropped. The other is known to the log alone, so it reads as
  // 'needs'.
  expect(collect([], [], [{}, { qid: '' }])).toMatchObject([{ state: 'needs', className: '五(1)班' }])
  expect(collect([], [], [{ destination: 'there' }])[0]).toMatchObject({ target: 'other', className: '' })
  // A receipt whose context is not available blanks the details that the outbox row had.
  const hidden = answered({ state: 'needs', contextAvailable: false, status: '' })
  expect(collect([queued({ retryMode: '' })], [hidden])[0]).toMatchObject({
    state: 'needs',
    className: '',
    projects: [],
    navigationReady: false,
  })
  // The status claims receipt while the state is 'needs', so the text is replaced and both retry
  // and link are withdrawn.
  expect(collect([queued({ state: 'needs', status: '电脑已收到，等待业务入账' })])[0]).toMatchObject({
    status: '电脑回执与原记录无法核对，请在原电脑检查。',
    navigationReady: false,
    retryMode: '',
  })
})

test('finds records by all words, and those of another computer only by number and kind', () => {
  const rows = collect([
    queued(),
    queued({ qid: 'q-2', className: '五(2)班', state: 'needs', status: '电脑业务入账失败：李明重名' }),
    queued({ qid: 'q-3', target: 'other', className: '五(1)班' }),
    queued({ qid: 'q-4', state: 'received', at: '2026-09-08' }),
  ])
  const find = (search: string, filter: 'all' | 'attention' = 'all') =>
    selectRecords(rows, { filter, focused: '', among: null, search }).map(({ qid }) => qid)
  // All words must match, whatever the spaces. q-3 has the same class name but belongs to another
  // computer, so it stays out; q-4 is newer than q-1 and comes first.
  expect(find(' 五(1)班  50米跑 ')).toEqual(['q-4', 'q-1'])
  expect(find('李明')).toEqual(['q-2'])
  expect(find('Q-3')).toEqual(['q-3'])
  expect(find('体质健康')).toHaveLength(4)
  // Here the state outranks the date: q-2 needs the teacher and leads, while q-4 is the newest and
  // still comes last.
  expect(find('', 'attention')).toEqual(['q-2', 'q-1', 'q-3', 'q-4'])
})

test('leads to the page of a record with what is certain of it', () => {
  const href = (changes: Partial<RecordIndexRow>) => recordHref({ ...queued(), ...changes }, {})
  const classroom = { c: '五(1)班', cid: 'c1' }
  // Addresses are compared as strings, so the order of the parameters counts: class first, then
  // what the page adds.
  const address = (page: string, more: object) => `${page}?${new URLSearchParams({ ...classroom, ...more })}`
  expect(href({})).toBe(address('fitness.html', { b: 'b1', p: 'run_50m_s' }))
  // Two projects and a batch that is not ready leave neither `p` nor `b` in the address.
  expect(href({ projects: ['run_50m_s', 'pull_up'], batchReady: false })).toBe(address('fitness.html', {}))
  expect(href({ type: 'rollcall', peClassId: 'pe1' })).toBe(address('rollcall.html', { pcid: 'pe1' }))
  // Without peClassId a roll call has no address.
  expect(href({ type: 'rollcall' })).toBe('')
  expect(href({ type: 'points' })).toBe('')
  expect(href({ target: 'other' })).toBe('')
  expect(recordHref(queued({ type: 'final' }), { navigationToken: () => 'ab' })).toBe(
    address('final.html', { t: 'ab' }),
  )
})

test('says how complete the roster is', () => {
  const named = { student_uid: 'u1', name: '李明' }
  const status = (...students: object[]) => rosterStatus({ ok: true, students } as never)
  expect(rosterStatus(null)).toMatchObject({ text: '名单资料尚未获取完整', incomplete: true })
  expect(status(named)).toMatchObject({ text: '电脑名单 · 1 人', incomplete: false })
  // A name of blanks counts as missing: one named student out of two.
  expect(status(named, { name: ' ' })).toMatchObject({ text: '名单资料不完整', incomplete: true })
  expect(status()).toMatchObject({ text: '电脑尚无学生名单', incomplete: true })
  // Built from local time and then turned into ISO, so the expected 07:52 holds in whichever time
  // zone the test runs. Month 2 is March.
  const mirrorAt = new Date(2026, 2, 12, 7, 52).toISOString()
  expect(rosterStatus({ ok: true, students: [], mirrorAt }).time).toBe('电脑资料更新时间：2026/03/12 07:52')
})

/** The index on the connection page of a paired phone, on a screen that only remembers. */
async function openIndex(options: { qid?: string } = {}) {
  const world = hubPhone()
  await world.pair()
  const tab = world.phone.openTab({ address: 'https://localhost/pe/m/connection.html' })
  const { hub, watchTeacherContext: watchTeacher } = createHub(tab.env)
  await world.run(hub.verifyNativeAccount())
  await world.run(hub.getConfig(true))
  const screen = { shown: true, view: undefined as IndexView | undefined, warning: '' }
  let left: RecordListBookmark | undefined
  const index = createRecordIndex(
    { ...options, hub, watchTeacher, onLeave: (bookmark) => (left = bookmark) },
    {
      shown: () => screen.shown,
      show: (shown) => (screen.shown = shown),
      draw: (view) => (screen.view = view),
      // Clearing also forgets the view, so a later view() fails with the warning in its message
      // instead of returning stale rows.
      clear: (warning) => Object.assign(screen, { view: undefined, warning }),
      scrollTo() {},
    },
    tab.env,
  )
  const view = () => {
    if (!screen.view) throw new Error(`Nothing is drawn: ${screen.warning}`)
    return screen.view
  }
  return { ...world, tab, hub, index, screen, view, left: () => left }
}

const rollcall = {
  className: '五年级3班',
  classId: 'c503',
  peClassId: 'pe-c503',
  date: '2026-09-07',
  rosterUids: ['stu-50301'],
}

test('sends again what waits, follows a record to its page, and comes back to the same place', async () => {
  const { hub, index, view, phone, run, tab, left } = await openIndex()
  // Every request fails from here on, so the roll call stays in the outbox.
  phone.network.trouble = () => ({ request: 'failed' })
  const { qid = '' } = await run(hub.submit('rollcall', rollcall))
  index.open()
  expect(view()).toMatchObject({
    filter: 'attention',
    selected: [{ qid, state: 'queued', retryMode: 'queue' }],
  })
  // The failure does not reject: the index turns it into the message checked next.
  await run(index.retry())
  expect(view().message).toMatch(/^本次未完成：.+；手机原件仍保留。$/)

  phone.network.trouble = () => undefined
  await run(index.retry())
  expect(view()).toMatchObject({
    message: '已核对 1 条电脑回执，是否入账请看每条记录的状态。',
    work: undefined,
    rows: [{ state: 'committed' }],
  })
  // The filter settled on 'attention' at the first draw and would now hide the committed record.
  index.choose('all')
  index.search('五年级3班 点名')
  await run(index.follow(qid))
  expect(tab.addresses.at(-1)).toContain('/pe/m/rollcall.html?c=')
  // `ids` is filled because a search was active when the teacher left; without one it would be
  // null.
  expect(left()).toEqual({ qid, filter: 'all', limit: 20, focused: false, ids: [qid] })
  index.clearSearch()
  // The array is evaluated from left to right, so restore() has run before the view is read.
  expect([index.restore(left()), view().among, view().anchor]).toEqual([true, true, qid])
  expect(index.restore({ qid: 'q-gone', filter: 'all', limit: 20, focused: false, ids: null })).toBe(false)
})

test('outlasts a glance at another app, and shows another teacher nothing', async () => {
  const { hub, index, view, phone, run, tab, app, screen } = await openIndex()
  await run(hub.submit('rollcall', rollcall))
  index.open()
  tab.hide()
  index.update()
  // Updating while hidden neither ends the list nor takes away what was drawn.
  expect(view().rows).toHaveLength(1)
  tab.show()
  await phone.clock.advance(1000)
  index.choose('all')
  expect(view().filter).toBe('all')

  tab.hide()
  app.snapshot = {
    ...app.snapshot,
    account: { ...app.snapshot.account, accountId: 'a2' } as never,
    revision: 9,
  }
  tab.show()
  await phone.clock.advance(1000)
  // No method of the index was called since the switch: the teacher watch alone cleared the
  // screen.
  expect(screen).toMatchObject({
    view: undefined,
    warning: '教师账号、学校或电脑已切换，请重新打开连接页核对记录。',
  })
  // A stopped list stays stopped; open() shows the element but draws nothing.
  index.open()
  expect(screen.view).toBeUndefined()
})
