/*
 * Checks class keys, the fit of items to grade and sex, and the life of tasks in a task book from
 * creation to counting. The book runs on a map in memory, a clock that moves by itself and a
 * constant random source, so runs are repeatable. The counting cases rest on the roster, in which
 * three of four students belong to the class of SPRINT.
 */
import { expect, test } from 'vitest'
import { genderFit } from './items.ts'
import { type DetailRecord, normClassText } from './progress.ts'
import { ingestFilter } from './task.ts'
import { type BatchStore, createTaskBook, KEY } from './task-book.ts'

/**
 * Two namesakes share a class, so only an id can tell them apart. 李 明 has a space in the name and
 * the class under another member, yet must still be found.
 */
const ROSTER = [
  { student_uid: 'a', name: '张伟', className: '五(3)' },
  { student_uid: 'b', name: '张伟', className: '五(3)' },
  { student_uid: 'c', name: '李 明', class_name: '五年级3班' },
  { student_uid: 'd', name: '王芳', className: '五(4)' },
]
const SPRINT = { grade: '5', items: ['run_50m_s'], class_text: ' 五年级3班 ' }
const ran = { run_50m_s: { raw: 8.1 } }

function computer(store?: BatchStore) {
  const kept = new Map([['mingtai.students.v1', JSON.stringify(ROSTER)]])
  // Months count from 0, so 2 is March, in line with the batch id that loadBatch answers to
  // further down.
  let now = new Date(2026, 2, 5, 9).getTime()
  const local = {
    get: (key: string) => kept.get(key) ?? null,
    set: (key: string, text: string) => void kept.set(key, text),
  }
  // Every reading of the clock is one millisecond later than the last, so no two readings are
  // equal although the random source stays at 0.
  const book = createTaskBook({
    local,
    clock: { now: () => now++ },
    random: { fraction: () => 0 },
    // Without an argument this gives undefined, so those tests count only from records or a number
    // they pass in.
    store: () => store,
  })
  return { book, local }
}

// Different spellings of a class must meet in one key, as 五(3) and 五年级3班 do in 53. In the last
// case 十一 stays as it is.
test.each([
  ['五(3)', '53'],
  ['五年级3班', '53'],
  ['五（ 3 ）班', '53'],
  ['十一(2)', '十一2'],
])('%s has the class key %s', (text, key) => expect(normClassText(text)).toBe(key))

test.each([
  ['situps_1min', 5, '男', 'ok'],
  ['situps_1min', 7, '男', 'mismatch'],
  ['situps_1min', 7, '', 'missing'],
  ['pull_up', 7, 'male', 'ok'],
  ['pull_up', 7, 2, 'mismatch'],
])('%s in grade %s for %s is %s', (item, grade, sex, status) => {
  expect(genderFit(item, grade, sex)).toMatchObject({ status, applies: status === 'ok' })
})

test('a task is refused with a reason, and nothing is written', () => {
  const { book, local } = computer()
  expect(() => book.create({ ...SPRINT, grade: 15 })).toThrow('年级必须是')
  expect(() => book.create({ ...SPRINT, items: [] })).toThrow('至少需要一个')
  expect(() => book.create({ ...SPRINT, items: ['height_cm'] })).toThrow('项目「height_cm」')
  expect(local.get(KEY)).toBeNull()
  // From here on writing fails, and create must throw instead of returning a task that was never
  // stored.
  local.set = () => {
    throw new Error('full')
  }
  expect(() => book.create(SPRINT)).toThrow('任务未保存')
})

test('only open tasks reach the phone, and only they hold back other items', () => {
  const { book } = computer()
  const [open, done, cancelled] = [book.create(SPRINT), book.create(SPRINT), book.create(SPRINT)]
  expect(book.remove(cancelled.task_id)).toBe(true)
  const items = { run_50m_s: 1, rope_skip_1min: 2 }
  // The done task does not contain rope skipping either, but it no longer rejects anything; the
  // open one does.
  expect(ingestFilter(book.setStatus(done.task_id, 'done'), items).rejectedKeys).toEqual([])
  expect(ingestFilter(open, items)).toEqual({ accepted: { run_50m_s: 1 }, rejectedKeys: ['rope_skip_1min'] })
  // The newest task comes first, and a removed one stays in the list as cancelled.
  expect(book.list().map(({ status }) => status)).toEqual(['cancelled', 'done', 'open'])
  expect(book.toConfigPayload()).toMatchObject([{ title: '五年级3班 现场测试', grade: 5, group_size: 6 }])
  expect(book.toConfigPayload()[0]).not.toHaveProperty('stats')
})

test.each<[string, DetailRecord, number]>([
  [
    'for one of two namesakes by his id',
    { student_uid: 'a', name: '张伟', class_text: '五3', items: ran },
    1,
  ],
  ['by name and class without an id', { match: { name: '李明', class_text: '五3' }, items: ran }, 1],
  ['not for another item', { student_uid: 'a', items: { rope_skip_1min: { raw: 99 } } }, 0],
  ['not for another class', { student_uid: 'd', name: '王芳', class_text: '五4', items: ran }, 0],
])('a record counts %s', async (_, record, ingested) => {
  // The total is 3 because students a, b and c are in the class and d is not.
  const { book } = computer()
  expect(await book.progressOf(book.create(SPRINT), { records: [record] })).toEqual({ ingested, total: 3 })
})

test('a task that is made while the batch is read survives the count', async () => {
  const { book } = computer({
    async loadBatch(id) {
      // A new task is stored while markIngested waits for the batch. If it then saved a list read
      // before the wait, this task would be lost and the length below would be 1.
      book.create(SPRINT)
      return id === 'm-2026-03-05' ? [{ student_uid: 'c', items: ran }] : []
    },
  })
  expect((await book.markIngested(book.create(SPRINT).task_id))?.stats.ingested_students).toBe(1)
  expect(book.list()).toHaveLength(2)
})

test('without records the count stops at the size of the class, and at 0 without a class', async () => {
  const { book } = computer()
  const counted = async (id: string) =>
    (await book.markIngested(id, { fallbackCount: 2 }))?.stats.ingested_students
  const { task_id } = book.create(SPRINT)
  // Each call adds the fallback of 2 to the earlier count: 0 + 2 = 2, then 2 + 2 = 4, which is cut
  // to the 3 students of the class.
  expect([await counted(task_id), await counted(task_id)]).toEqual([2, 3])
  expect(await counted(book.create({ ...SPRINT, class_text: '' }).task_id)).toBe(0)
})
