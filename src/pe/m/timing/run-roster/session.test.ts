/*
 * Drives a roster session through a small page kept in memory, without drawing anything. Taps and
 * choices go to the session, which reads and changes the page through the adapter; the tests then
 * compare the keys on the laps and the text of the status line. Tests change `page` directly to
 * play a page whose data moves between two actions, or while a sheet is open.
 */
import { describe, expect, test } from 'vitest'
import type { GroupChoice, RunRosterAdapter, RunRosterStudent } from './adapter.ts'
import { createRosterSession } from './session.ts'
import { answerTo, cellOf, readHeat, statusOf } from './view.ts'

const classOf = (count: number): RunRosterStudent[] =>
  Array.from({ length: count }, (_, at) => ({
    key: `s${at + 1}`,
    number: `${at + 1}`,
    name: `学生${at + 1}`,
  }))

/** A page with a heat whose runners have come in, and a teacher who answers its sheets. */
function openHeat(times: string[], members: Partial<RunRosterAdapter> = {}) {
  const page = {
    laps: times.map((text) => ({ text, key: '' })),
    students: classOf(4),
    /** Saving works. */
    saves: true,
    busy: '',
    /** What the teacher chooses, and what happens meanwhile. */
    answer: () => '',
  }
  // Stands for both assigning and taking back, which is assigning an empty key. While `saves` is
  // false the lap stays as it was and the session is told that the change failed.
  const bind = (at: number, key: string) => {
    const lap = page.laps[at]
    if (lap && page.saves) lap.key = key
    return page.saves
  }
  const adapter: RunRosterAdapter = {
    // The adapter reads from `page` at each call, so a test can replace the laps or students
    // halfway through.
    rows: () => page.laps,
    students: () => page.students,
    assign: bind,
    unassign: (at) => bind(at, ''),
    busy: () => page.busy,
    unit: '秒',
    ...members,
  }
  const session = createRosterSession({
    adapter,
    hub: () => ({ sheet: async () => page.answer() }),
    onPage: () => true,
    // Drawing has to call `show` as the real panel does: it notes the stamp that `choose` compares
    // with, and drops a picked time that no longer holds.
    draw: () => void session.show(),
  })
  // Without this first reading no stamp has been noted, and `choose` would refuse a lap until
  // something was drawn.
  session.show()
  const keys = () => page.laps.map(({ key }) => key).join()
  const status = () => statusOf(session.state, session.show(), adapter).text
  return { page, adapter, session, keys, status }
}

describe('tapping runners in the order in which they came in', () => {
  test('gives each the next time, and a second tap gives it back to the next one tapped', () => {
    const { session, keys, status } = openHeat(['8.05', '8.31', '8.9'])
    for (const key of ['s2', 's1', 's4']) session.tap(key)
    expect(keys()).toBe('s2,s1,s4')
    expect(status()).toBe('✓ 3 条成绩都已对上学生')
    session.tap('s3')
    expect(status()).toBe('成绩都对上学生了：先计次；点错的学生再点一下就能取消')
    // `s1` frees the second lap, so `s3`, who found all three taken before, now gets place 2 and
    // not a place at the end.
    session.tap('s1')
    expect(status()).toBe('下一个点的学生 → 第 2 名 · 8.31 秒')
    session.tap('s3')
    expect(keys()).toBe('s2,s3,s4')
  })

  test.each([
    ['no time yet', [], 's1', '先开始计时并在冲线时点「计次」，再按顺序点学生'],
    ['takes no part', ['8.05'], 's2', '学生2：请假，不能登记'],
    ['already sent', ['8.05'], 's3', '学生3 本项目电脑已接收；要改请到电脑核对'],
  ])('refuses: %s', (_, times, key, reason) => {
    const { page, session, keys, status } = openHeat(times)
    // Both marks are set in every case, but the first case taps `s1`, who has neither, and so gets
    // as far as the missing times.
    Object.assign(page.students[1] ?? {}, { off: '请假' })
    Object.assign(page.students[2] ?? {}, { sent: '电脑已接收' })
    session.tap(key)
    expect(status()).toBe(reason)
    expect(keys()).toBe(times.map(() => '').join())
  })

  test('says so when the page could not keep it, and while the page is busy', () => {
    const { page, session, keys, status } = openHeat(['8.05'])
    page.saves = false
    session.tap('s1')
    expect(status()).toBe('这条计次没有登记成功，请核对后重选')
    // Only a change that the page has accepted becomes a step to undo.
    expect(session.canUndo).toBe(false)
    page.busy = '正在提交，请稍等'
    page.saves = true
    session.tap('s1')
    expect([keys(), status()]).toEqual(['', '正在提交，请稍等'])
  })
})

test('a time can be chosen first, as long as nothing changes before the tap', () => {
  const { page, session, keys, status } = openHeat(['8.05', '8.31'])
  session.setBind('free')
  session.tap('s1')
  expect(status()).toBe('先选一条未用时间，再点学生')
  session.choose(1)
  expect(status()).toBe('当前选中 第 2 名 · 8.31 秒 → 点对应学生')
  session.tap('s1')
  expect(keys()).toBe(',s1')
  session.choose(1)
  expect(status()).toBe('这条时间已使用或已变化，请重选')
  session.choose(0)
  // The page gets a lap without a redraw, so the choice of lap 0 was made for a heat that has
  // changed since. The tap must refuse it, although lap 0 itself is still free.
  page.laps.push({ text: '8.90', key: '' })
  session.tap('s2')
  expect([keys(), status()]).toEqual([',s1,', '计次或名单已变化，请重新选时间'])
  // Giving a time back needs no choice, even while times are chosen freely.
  session.tap('s1')
  expect(keys()).toBe(',,')
})

test('the last two digits find a student, by the place in the list where there is no number', () => {
  const { page, adapter, session, keys } = openHeat(['8.05'])
  const numbers = ['115', '215', '07', '']
  page.students = classOf(4).map((student, at) => ({ ...student, number: numbers[at] ?? '' }))
  const type = (digits: string) => {
    // Each entry starts with the clear key, because digits stay in the state from one entry to the
    // next.
    for (const digit of ['清空', ...digits]) session.press(digit)
    return answerTo(session.state.digits, readHeat(adapter)).text
  }
  // The third digit of `048` is ignored, which leaves `04`: the student without a number is found
  // by the fourth place in the list.
  expect(['1', '15', '99', '07', '048'].map(type)).toEqual([
    '输学号后两位',
    '有 2 人学号后两位相同，请改用「点名字」',
    '没有这个学号',
    '学生3',
    '学生4',
  ])
  session.confirm()
  expect(keys()).toBe('s4')
  expect(type('04')).toBe('学生4（已是第 1 名，确认就取消）')
})

test('undo goes back step by step, but never over a change that the page has made', () => {
  const { page, session, keys, status } = openHeat(['8.05', '8.31'])
  // The third tap gives back the lap of `s1`, so the first undo has to bind it again and the next
  // two take away `s2` and then `s1`.
  for (const key of ['s1', 's2', 's1']) session.tap(key)
  expect(keys()).toBe(',s2')
  session.undo()
  expect(keys()).toBe('s1,s2')
  session.undo()
  session.undo()
  expect([keys(), session.canUndo]).toEqual([',', false])
  session.tap('s1')
  // The removed lap was free and `s1` still has the other one, yet the undo is refused, because
  // the heat is not the one that the step left behind.
  page.laps.pop()
  session.undo()
  expect([keys(), status()]).toEqual(['s1', '计次或名单已变化，不能撤销旧操作，请核对当前绑定'])
})

describe('a time can be changed', () => {
  // The list only records what it is asked to do and leaves the laps alone, so a change of the
  // heat comes from the test itself.
  const listOf = (done: string[]) => ({
    remove: (at: number) => void done.push(`remove ${at}`),
    swap: (at: number) => void done.push(`swap ${at}`),
    clear: (at: number) => void done.push(`clear ${at}`),
    insert: (text: string) => Number(text) > 0,
  })

  test('unless the heat has changed while the teacher was choosing', async () => {
    const done: string[] = []
    const { page, session, status } = openHeat(['8.05', '8.31'], { rowsList: listOf(done) })
    page.answer = () => 'swap'
    await session.openLap(0)
    // The answer arrives after a lap was added, so `remove` must not reach the list.
    page.answer = () => {
      page.laps.push({ text: '8.90', key: '' })
      return 'remove'
    }
    await session.openLap(1)
    expect(done).toEqual(['swap 0'])
    expect(status()).toBe('计次或名单已变化，请重新打开这条的操作')
  })

  test('and a missed one typed in', () => {
    const { session, status } = openHeat([], { rowsList: listOf([]) })
    session.setAdding(true)
    session.insert('abc')
    // A refused time leaves the entry open for another try; spaces around a good one are cut off.
    expect([session.adding, status()]).toEqual([true, '时间格式不对，没有补上'])
    session.insert(' 9.05 ')
    expect(session.adding).toBe(false)
  })
})

test('the heat is cleared after a question, and only as it was when asked', async () => {
  const { page, session, status } = openHeat(['8.05', '8.31'], {
    clearRound: {
      count: () => page.laps.length,
      run() {
        page.laps = []
        return true
      },
    },
  })
  // The refresh alone makes the answer too old: the laps are the same as when the question was
  // asked.
  page.answer = () => {
    session.refresh()
    return 'clear'
  }
  await session.clearRound()
  expect([page.laps.length, status()]).toEqual([2, '计次或名单已变化，请重新核对后清除'])
  page.answer = () => 'clear'
  await session.clearRound()
  expect([page.laps.length, status()]).toEqual([0, '已清除 2 条计时成绩'])
})

test('groups by number keep those with a time, and while there are times only the whole class can be chosen', () => {
  let choice: GroupChoice | undefined
  let isTiming = true
  const save = (next: GroupChoice) => {
    choice = next
    return true
  }
  const localGroup = { get: () => choice, save, isTiming: () => isTiming }
  const { page, adapter, session, keys, status } = openHeat([], { localGroup })
  page.students = classOf(14)
  Object.assign(page.students[0] ?? {}, { off: '请假' })
  session.regroup({ mode: 'grp', index: 2 })
  const heat = session.show()
  expect(heat.group).toEqual({ mode: 'grp', size: 6, index: 2, count: 3 })
  // 13 of the 14 take part, as `s1` is excused and fills no place. Groups of 6 are then `s2` to
  // `s7`, `s8` to `s13`, and `s14` alone.
  expect(heat.students.filter(({ off }) => !off).map(({ key }) => key)).toEqual(['s14'])

  page.laps = [{ text: '8.05', key: 's3' }]
  session.regroup({ index: 0 })
  expect([choice?.index, status()]).toEqual([2, '先提交或删掉本轮成绩，再换「全班 / 分组」'])
  // `s3` belongs to another group but has a time, and so must stay within reach to give it back.
  const outsider = readHeat(adapter).students.find(({ key }) => key === 's3')
  expect(outsider && cellOf(outsider, page.laps).label).toBe('学生3，第1名，再点一下取消')
  session.tap('s3')
  expect(keys()).toBe('')

  session.tap('s2')
  expect(status()).toBe('学生2：不在本组，不能登记')
  // The whole class may be chosen while a time is waiting, but not while the clock still runs.
  session.regroup({ mode: 'all', index: 0 })
  expect([choice?.mode, status()]).toEqual(['grp', '请先结束计时，再换「全班 / 分组」'])
  isTiming = false
  session.regroup({ mode: 'all', index: 0 })
  session.tap('s2')
  expect([choice?.mode, keys()]).toEqual(['all', 's2'])
})
