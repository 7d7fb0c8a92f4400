/*
 * Tests the readback at two levels. The first tests run createReadback against a simulated phone
 * and computer, and look at three traces: the views drawn, the row counts told to onRows, and the
 * number of score requests sent. The table at the end feeds made-up pages straight to the page
 * reader. With 450 students and 200 rows a page, a full read takes three requests, which the
 * expected counts rest on.
 */
import { expect, test } from 'vitest'
import { signedIn } from '../../../../kit/env/test-env.ts'
import { createTeacherContext } from '../../hub/account/teacher-context.ts'
import { readScores } from '../../hub/config/scores-reader.ts'
import type { ScoresPage } from '../../hub/mhub-api.ts'
import { hubPhone } from '../../hub/testing/hub-phone.ts'
import type { ScoreReadbackContext } from './merge.ts'
import { createReadback, type ReadbackView } from './mirror.ts'
import { readScores as readAllScores } from './read.ts'

const context: ScoreReadbackContext = {
  domain: 'fitness',
  classId: 'big',
  batchId: 'fit-school',
  project: 'run50',
  students: Array.from({ length: 450 }, (_, at) => ({ student_uid: `s${at}`, name: `学生${at}` })),
  owner: { accountId: 'a1', workspaceId: 's1' },
}

/** A page that mirrors a class of 450, all of whom the computer has a result of. */
async function openMirror() {
  const world = hubPhone()
  const { phone, run, computer } = world
  const template = computer.school.students[0]
  if (!template) throw new Error('The school is empty')
  for (const student of context.students) {
    computer.school.students.push({ ...template, ...student, id: student.student_uid, classId: 'big' })
  }
  // Gives each entry a qid of its own, so that a second call of enter is not taken for a repeat of
  // the first.
  let entries = 0
  const enter = (raw: number) => {
    const records = context.students.map((student) => ({ ...student, items: { run50: { raw } } }))
    const data = { batch_id: 'fit-school', classId: 'big', records }
    computer.inbox.take([{ qid: `q-${entries++}`, type: 'fitness', data }])
    computer.inbox.settle()
  }
  // The results are in the computer's books before the phone pairs, so the first refresh already
  // finds all 450.
  enter(8)
  const { tab, hub } = await world.pair()
  const views: ReadbackView[] = []
  const told: (number | undefined)[] = []
  const mirror = createReadback(
    tab.env,
    {
      hub: {
        getScores: (query) => readScores(hub, query),
        token: () => hub.pairs.token(),
        draftScope: hub.connection.destination,
        connection: hub.connection.now,
      },
      watchTeacher: createTeacherContext(hub),
      // Given as a function, so the mirror asks for it anew each time. With auto off no timer
      // reads either, and each request comes from a step of the test.
      context: () => context,
      // Null, which withdraws the rows told before, is recorded as undefined; an empty read would
      // be recorded as 0.
      onRows: (rows) => told.push(rows?.length),
      auto: false,
    },
    { draw: (view) => views.push(view), present: () => true },
  )
  const asked = () => phone.network.sent.filter(({ url }) => url.includes('/scores?')).length
  return { ...world, tab, hub, mirror, enter, run, told, asked, now: () => views.at(-1) }
}

test('450 scores of the computer, revised midway: one restart, then complete', async () => {
  const { phone, run, mirror, enter, asked, told, now } = await openMirror()
  // The books change while the second page is being asked for. The count passes 2 only once, so
  // the restarted read is not disturbed again.
  phone.network.trouble = ({ url }) => {
    if (url.includes('/scores?') && asked() === 2) enter(9)
    return undefined
  }
  await run(mirror.refresh())
  // Two requests until the change is noticed, then three for the whole class from the start.
  expect(asked()).toBe(5)
  expect(told.at(-1)).toBe(450)
  expect(now()).toMatchObject({ notes: [], list: { summary: { entered: 450, remaining: 0 } } })
  expect(now()?.list?.records.at(-1)).toMatchObject({
    name: '学生449',
    raw: '9 次',
    statusText: '电脑已保存',
  })
})

test('the computer is off: the old list stays and says that it is old', async () => {
  const { phone, run, mirror, told, now } = await openMirror()
  await run(mirror.refresh())
  phone.network.trouble = () => ({ request: 'failed' })
  await run(mirror.refresh())
  // The rows are withdrawn from the page although the panel still lists them: an old result may be
  // looked at, but not counted on.
  expect(told.at(-1)).toBe(undefined)
  expect(now()?.list?.records).toHaveLength(450)
  expect(now()?.notes).toEqual([
    '上方是上次读取的结果，可能已过期；请刷新核对。',
    '暂时读不到电脑成绩，请检查连接后重试；手机草稿和待传成绩仍保留。 上方是上次读取的结果，可能已过期。',
  ])
})

test('another teacher sees nothing of the first, also when the first one returns', async () => {
  const { app, phone, run, tab, mirror, told, now } = await openMirror()
  await run(mirror.refresh())
  tab.hide()
  // The account changes while the tab is hidden; coming back into view makes the mirror compare
  // teachers, and that ends it.
  app.snapshot = signedIn('a2', 's1', 2)
  tab.show()
  await phone.clock.settle()
  app.snapshot = signedIn('a1', 's1', 3)
  await run(mirror.refresh())
  // Neither the refresh nor the filter may revive an ended mirror, so the last view is still the
  // one without a list.
  mirror.setFilter('committed')
  expect(told.at(-1)).toBe(undefined)
  expect(now()).toEqual({
    ended: true,
    project: '',
    notes: ['教师账号、学校或电脑连接已切换，请重新打开页面读取成绩。'],
  })
})

test('a glance away, a rest in the cache, old news of the connection: it goes on, and reads no more than it must', async () => {
  const { phone, tab, hub, run, mirror, asked, now } = await openMirror()
  await run(mirror.refresh())
  for (const [leave, comeBack] of [
    [tab.hide, tab.show],
    [tab.freeze, tab.thaw],
  ] as const) {
    leave()
    await phone.clock.advance(60_000)
    // Counted from just before the return, so the three requests are those of the one read that
    // coming back sets off.
    const before = asked()
    comeBack()
    await phone.clock.advance(1000)
    expect([asked() - before, now()?.notes]).toEqual([3, []])
  }
  const before = asked()
  // Setting the mode that is already in force is news without a change, so it must not cause a
  // read.
  hub.connection.set(hub.connection.now().mode)
  // Only the receipt with 2 reads: 0 brings nothing new, and 1 comes within the 25 seconds of rest
  // after the read before it.
  for (const n of [0, 2, 1]) tab.env.page.emit('pe-m-hub', { kind: 'receipt', n })
  await phone.clock.advance(1000)
  expect(asked() - before).toBe(3)
})

test('another computer: what the first one held is gone', async () => {
  const { run, hub, mirror, now } = await openMirror()
  await run(mirror.refresh())
  // No event tells of the new token. The filter is already 'all', so this call serves only to make
  // the mirror compare its pairing.
  hub.pairs.token = () => 'another'
  mirror.setFilter('all')
  expect(now()).toMatchObject({ ended: true, project: '' })
})

const row = (at: number) => ({ student_uid: `s${at}` })
/**
 * Promises two rows but holds one, so by itself it makes a partial read; each case overrides only
 * what it is about.
 */
const page = (changes: object) =>
  ({ ok: true, owner: context.owner, revision: 'r1', total: 2, rows: [row(1)], ...changes }) as ScoresPage

// Two rows of a total of 2 are still partial when the reply says that it omitted some, and a
// changed total fails even under the same revision.
test.each<[string, object[], 'fails' | { rows: number; partial: boolean }]>([
  ['two pages', [{ nextCursor: 'b' }, {}], { rows: 2, partial: false }],
  ['rows left out', [{ rows: [row(1), row(2)], omitted: 2 }], { rows: 2, partial: true }],
  ['fewer rows than promised', [{}], { rows: 1, partial: true }],
  ['another total later', [{ nextCursor: 'b' }, { total: 3 }], 'fails'],
  ['the same page again', [{ nextCursor: 'b' }, { nextCursor: 'b' }], 'fails'],
  ['a cursor that is none', [{ nextCursor: 7 }], 'fails'],
  ['another owner', [{ owner: { accountId: 'a2', workspaceId: 's1' } }], 'fails'],
  ['too many rows', [{ rows: Array.from({ length: 201 }, (_, at) => row(at)) }], 'fails'],
])('a read of %s', async (_, pages, expected) => {
  const replies = pages.map(page)
  const getScores = async () => replies.shift() ?? page({})
  const read = readAllScores({ getScores }, context, async () => true)
  if (expected === 'fails') await expect(read).rejects.toThrow()
  else expect(await read).toMatchObject({ partial: expected.partial, rows: { length: expected.rows } })
})
