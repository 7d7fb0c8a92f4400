import { expect, test } from 'vitest'
import type { School } from '../../../../../../stand-ins/computer/school/school.ts'
import { defaultOwner } from '../../../../../../stand-ins/owners.ts'
import { createHub } from '../../../hub/create-hub.ts'
import type { MessageType, Payload } from '../../../hub/records.ts'
import { hubPhone } from '../../../hub/testing/hub-phone.ts'
import { wayToRecord } from './link.ts'
import { collectRecords } from './rows.ts'
import { selectRecords } from './selection.ts'

interface Case {
  /**
   * Typed into the search as it stands; the search must then give this record and no other.
   */
  words: string
  /**
   * A function, because the meet results have to quote an `expected` value that only the school of
   * that run can give.
   */
  sound(school: School): Payload
  /** What makes nonsense of the sound message. */
  spoilt: Payload
  /** Where its card leads when the computer has refused it; nothing for what is no record of the teacher's. */
  way: string | undefined
}

const { accountId, workspaceId } = defaultOwner
const date = '2026-09-07'
const photo = 'data:image/jpeg;base64,AAAA'
const ofClass = { className: '五年级3班', classId: 'c503' }
/**
 * Adds the PE class to the same class; messages that spread `ofClass` alone get no `pcid` in their
 * address.
 */
const ofPeClass = { ...ofClass, peClassId: 'pe-c503' }
const student = { student_uid: 'stu-50301', name: '王浩宇' }
const training = { teamId: 'team-track', date, session_id: null, sid: 's-1' }
const meet = { meet_id: 'meet-school' }

/**
 * Written decoded, as `refused` returns it. The addresses are compared as text, so the order of
 * the parameters counts too.
 */
const CLASS = 'c=五年级3班&cid=c503'
const PE_CLASS = `${CLASS}&pcid=pe-c503`
/**
 * Team pages are found by team and date, so no class appears in the address.
 */
const TEAM = `team.html?mode=local&team=team-track&date=${date}`

/**
 * Typed as a full record of `MessageType`: a new type does not compile until it has a case.
 */
const TYPES: Record<MessageType, Case> = {
  rollcall: {
    words: '课堂点名',
    sound: () => ({ ...ofPeClass, date, submission_id: 's-1', rosterUids: [student.student_uid] }),
    spoilt: { date: '今天' },
    way: `rollcall.html?${PE_CLASS}`,
  },
  leave_close: {
    words: '销假',
    // `recordHref` does not handle this type, so the way comes from the message itself. Its
    // `peClassId` is what keeps it from leading to the quick page.
    sound: () => ({ ...ofPeClass, date, student_uid: student.student_uid, closed_at: `${date}T08:00:00Z` }),
    spoilt: { closed_at: '' },
    way: `rollcall.html?${PE_CLASS}`,
  },
  queueview: {
    words: '队列签到',
    sound: () => ({ ...ofPeClass, photo, points: [] }),
    spoilt: { photo: 'https://elsewhere.test/a.jpg' },
    way: `queue.html?${PE_CLASS}`,
  },
  classscore: {
    words: '随堂测试',
    sound: () => ({ ...ofPeClass, date, projectName: '跳绳', scores: [{ ...student, score: 8 }] }),
    spoilt: { scores: [] },
    way: `class.html?${PE_CLASS}`,
  },
  points: {
    words: '课堂积分',
    sound: () => ({ ...ofPeClass, date, sid: 'point-1', rows: [{ ...student, delta: 2 }] }),
    spoilt: { rows: [{ ...student, delta: '两分' }] },
    way: `points.html?${PE_CLASS}`,
  },
  class_tools: {
    words: '课堂助手',
    sound: () => ({
      version: 1,
      kind: 'pick',
      mode: 'number',
      ...ofClass,
      owner: { accountId, workspaceId },
      roster: [],
      excludedUids: [],
      result: { kind: 'pick', mode: 'number', picked: { number: 7 }, range: { first: 1, last: 45 } },
    }),
    spoilt: { result: { kind: 'task' } },
    way: `class-tools.html?${CLASS}`,
  },
  fitness: {
    words: '体质健康',
    // The single project ends up as `p=pull_up`. The batch `m-1` is not in the address, since
    // `recordHref` adds `b` only when the row has `batchReady`.
    sound: () => ({ ...ofClass, batch_id: 'm-1', records: [{ ...student, items: { pull_up: { raw: 5 } } }] }),
    spoilt: { records: [{ ...student, items: { pull_up: { raw: '五' } } }] },
    way: `fitness.html?${CLASS}&p=pull_up`,
  },
  entrance: {
    words: '体育中考',
    sound: () => ({ ...ofClass, ...student, record_id: 'hub-1', project_id: 'hz_rope', raw: 170 }),
    spoilt: { project_id: '' },
    way: `entrance.html?${CLASS}`,
  },
  final: {
    words: '期末成绩',
    sound: () => ({
      ...ofClass,
      batchId: 'final-skills',
      itemName: '跳绳',
      rows: [{ ...student, raw: '150' }],
    }),
    spoilt: { batchId: '' },
    way: `final.html?${CLASS}`,
  },
  final_config: {
    words: '期末项目',
    // Leads to the same page as `final`, but through the message's own class, because this type is
    // not among those that `recordHref` handles.
    sound: () => ({
      ...ofClass,
      sourceBatchId: 'phone-batch-1',
      batch: { name: '补测', date, items: [{ name: '跳绳', kind: 'raw', unit: '个' }] },
    }),
    spoilt: { sourceBatchId: '../1' },
    way: `final.html?${CLASS}`,
  },
  roster: {
    words: '手机名单',
    // The message has no class number, so the address carries the name alone.
    sound: () => ({ className: '六年级1班', decisions: {}, students: [{ name: '沈嘉禾' }] }),
    spoilt: { students: [{ name: '' }] },
    way: 'local-roster.html?c=六年级1班',
  },
  avatar: {
    words: '学生头像',
    sound: () => ({ ...ofClass, key: student.student_uid, dataUrl: photo }),
    spoilt: { dataUrl: 'data:image/svg+xml,<svg/>' },
    way: `roster.html?${CLASS}`,
  },
  class_note: {
    words: '班级记录',
    // `kind` stands before the class because `mendingHref` puts it first.
    sound: () => ({ version: 1, ...ofClass, date, kind: 'notice', name: '春游', body: '穿运动鞋' }),
    spoilt: { body: '' },
    way: `note.html?kind=notice&${CLASS}`,
  },
  listen: {
    words: '听课速记',
    sound: () => ({ school: '', teacher: '周老师', note: '', className: '五年级3班', photos: [photo], date }),
    spoilt: { photos: [''] },
    way: 'listen.html?c=五年级3班',
  },
  snap: {
    words: '随手拍',
    sound: () => ({ date, ...ofClass, ...student, note: '垫子破了', category: '场地器材', photo }),
    spoilt: { category: '其他' },
    way: `snap.html?${CLASS}`,
  },
  todo: {
    words: '随手待办',
    sound: () => ({ items: [{ title: '补球网' }] }),
    spoilt: { items: [{ title: '' }] },
    way: 'todo.html',
  },
  todo_complete: {
    words: '待办完成',
    // `version` has to be text: the spoilt case differs only in giving the number 1. The `#list`
    // is added for this type alone.
    sound: () => ({ id: 'todo-1', version: '1' }),
    spoilt: { version: 1 },
    way: 'todo.html#list',
  },
  team_attend: {
    words: '训练考勤',
    // Late members are named by `member_id`; an entry with just a name fails.
    sound: () => ({ ...training, late: [{ member_id: 'member-1' }] }),
    spoilt: { late: [{ name: '王浩宇' }] },
    way: TEAM,
  },
  team_record: {
    words: '训练成绩',
    sound: () => ({ ...training, event: '100m', rows: [{ member_id: 'member-1', rawInput: '13.2' }] }),
    spoilt: { rows: [{ member_id: 'member-1', rawInput: 13.2 }] },
    way: TEAM,
  },
  meet_score: {
    words: '赛事比分',
    // `expected` is taken from the computer's own task, so the result refers to the state that the
    // computer holds.
    sound: ({ meetTasks }) => ({
      league_id: 'league-football',
      fixture_id: 'group-1',
      expected: meetTasks.teamScores[0]?.expected,
      score_h: 2,
      score_a: 1,
      pen_h: null,
      pen_a: null,
    }),
    spoilt: { score_h: '2' },
    way: 'meet.html',
  },
  perf_result: {
    words: '赛事成绩',
    sound: ({ meetTasks }) => ({
      ...meet,
      entry_id: 'entry-1',
      event_key: '100m',
      expected: meetTasks.perfResults[0]?.expected,
      value: '14.1',
    }),
    spoilt: { value: {} },
    way: 'meet.html',
  },
  santiao_result: {
    words: '三跳成绩',
    sound: ({ meetTasks }) => ({
      ...meet,
      kind: 'entry',
      row_id: 'row-1',
      expected: meetTasks.santiaoResults[0]?.expected,
      values: { j1: 150 },
    }),
    spoilt: { values: { j4: 150 } },
    way: 'meet.html',
  },
  syncsnap: {
    words: '资料快照',
    // This type is expected to give no row at all, so there is neither a card nor a way, and the
    // search finds nothing.
    sound: () => ({ op: 'apply', deviceId: 'other', box: { alg: 'AES-256-GCM' }, entity: 'student' }),
    spoilt: { box: {} },
    way: undefined,
  },
}

/** A paired phone whose computer decides on a record only when it is told to. */
async function openPhone() {
  const { phone, computer, pair, run } = hubPhone()
  // Switched off before anything is sent, so that `refuse` meets a record which is still
  // undecided.
  computer.books = false
  await pair()
  const { env } = phone.openTab({ address: 'https://localhost/pe/m/connection.html' })
  const { hub } = createHub(env)
  await run(hub.verifyNativeAccount())
  await run(hub.getConfig(true))
  return {
    computer,
    hub,
    /** Sends a record and has the computer refuse it; gives its number and where its card leads. */
    async refused(type: MessageType, data: Payload) {
      // The snapshot belongs to no class and goes without one; the other types carry the class
      // name beside the message.
      const meta = type === 'syncsnap' ? null : { cls: ofClass.className }
      const { qid = '' } = await run(hub.submit(type, data, meta))
      await computer.inbox.refuse(qid, '请核对')
      // The phone learns of the refusal only by asking again; without this the row would not yet
      // be in the state `needs`.
      await run(hub.refreshReceipts([qid]))
      // Without a row `way` stays undefined, which differs from the empty string of a card that
      // leads nowhere.
      const row = collectRecords(hub).find((one) => one.qid === qid)
      return { qid, way: row && decodeURIComponent(wayToRecord(row, hub, env.local)) }
    },
  }
}

test.each(Object.keys(TYPES) as MessageType[])(
  '%s is read strictly and booked, is found by its words, and leads back when it is refused',
  async (type) => {
    const { words, sound, spoilt, way } = TYPES[type]
    const { computer, hub, refused } = await openPhone()
    // A copy, so that nothing done to the message can reach the school's tasks or the constants
    // that the cases share.
    const data = structuredClone(sound(computer.school))

    const card = await refused(type, data)
    expect(card.way).toBe(way)
    const found = selectRecords(collectRecords(hub), {
      filter: 'needs',
      focused: '',
      among: null,
      search: words,
    })
    expect(found.map(({ qid }) => qid)).toEqual(way === undefined ? [] : [card.qid])

    // Put straight into the inbox, past the hub, so it is the computer's own reading that is
    // tested. The spoilt message is the sound one with only the members of `spoilt` replaced.
    computer.inbox.take([
      { qid: 'q-empty', type, data: {} },
      { qid: 'q-spoilt', type, data: { ...data, ...spoilt } },
      { qid: 'q-sound', type, data },
    ])
    await computer.inbox.settle()
    expect(computer.inbox.receipts(['q-empty', 'q-spoilt', 'q-sound'])).toMatchObject([
      { state: 'failed' },
      { state: 'failed' },
      { state: 'committed' },
    ])
  },
)

// The first two name no PE class and so lead to the quick page. The struck fitness result takes
// batch and project from the message, while the term-end one has no class in it and gets the name
// from the row. The last has a class that the computer does not know, so its card gives no
// address.
test.each<[string, MessageType, Payload, string]>([
  ['a quick command', 'rollcall', { ...ofClass, date, mode: 'individual' }, `quick.html?${CLASS}`],
  ['quick points', 'points', { ...ofClass, date, sid: 'sid-1', rows: [] }, `quick.html?${CLASS}`],
  [
    'a struck fitness result',
    'fitness',
    { batch_id: 'm-1', className: '五年级3班', project: 'pull_up', void_marks: [student] },
    'fitness.html?b=m-1&p=pull_up&c=五年级3班',
  ],
  ['a struck term-end result', 'final', { batchId: 'b', void_marks: [student] }, 'final.html?c=五年级3班'],
  ['a class that the computer no longer has', 'rollcall', { ...ofPeClass, date, classId: 'c999' }, ''],
])('%s leads back to where it can be mended, or nowhere', async (_, type, data, way) => {
  const { refused } = await openPhone()
  expect((await refused(type, data)).way).toBe(way)
})

test('a type that no page sends is refused', async () => {
  const { inbox } = (await openPhone()).computer
  // `homework` is not a `MessageType`, so it has to enter by the inbox, which takes any text as a
  // type.
  inbox.take([{ qid: 'q-1', type: 'homework', data: {} }])
  await inbox.settle()
  expect(inbox.receipts(['q-1'])).toMatchObject([{ state: 'failed' }])
})
