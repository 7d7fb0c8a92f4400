import { expect, test, vi } from 'vitest'
import type { TestTask } from '../../../../../stand-ins/computer/school/exams.ts'
import { fieldsOf, mapsIn } from '../../../../kit/plain-data.ts'
import { pairedPhone, visitHome, type World } from '../../recording/testing/open-recording.ts'
import { elsewhereLine } from './attendance/context-line.ts'
import { defaultSessionId } from './attendance/sessions.ts'
import { entryTarget } from './opening/address.ts'
import { scoreOf } from './scores/values.ts'
import { openTeam, PAGE } from './testing/open-team.ts'

test.each(['team', 'home'])(
  'wherever the app dies, a list arrives once: the %s page opens next',
  async (next) => {
    // Each round starts in a fresh world and lets the app die one write later than the round
    // before. The test ends with the first round in which the submission outlives its allowance;
    // reaching 60 means that it never did.
    for (let writes = 1; writes < 60; writes++) {
      const world = await pairedPhone()
      const { phone, run, computer } = world
      const { tab, session, enter } = await openTeam(world)
      session.choices.chooseTab('record')
      enter(0, '14.8')
      // Set after the score is entered, so that the count begins with the submission.
      phone.crashAfterWrites(writes)
      await run(tab.outcome(session.sending.submitAll()))
      const crashed = !tab.alive
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)

      const lists = () => computer.inbox.records().filter(({ type }) => type === 'team_record')
      // Opening the home page must by itself deliver the list, before the team page is opened
      // again.
      if (next === 'home') {
        await visitHome(world)
        expect([writes, lists().length]).toEqual([writes, 1])
      }
      const again = await openTeam(world)
      await run(again.session.sending.submitAll())
      await phone.clock.advance(30_000)
      // Submitting again must neither lose the list nor double it, whether the first try got
      // through or not. The number of writes stands in the comparison so that a failure tells
      // where the app died.
      expect([writes, lists().length, again.rows()]).toEqual([writes, 1, []])
      if (!crashed) return
    }
    throw new Error('The work never came to its end')
  },
  120_000,
)

// `stays` holds the rows that the new sheet keeps. `left` is the notice about those that no longer
// fit, or undefined when all of them do.
test.each<[what: string, change: (task: TestTask) => void, stays: string[], left: RegExp | undefined]>([
  ['changes nothing else', () => undefined, ['13.1', '13.2'], undefined],
  ['has lost a member', (task) => task.participants.shift(), ['13.2'], /没有带入：\S+ 100米 13.1。/],
  ['has lost the event', (task) => task.projects.shift(), [], /没有带入：\S+ 100米 13.1、\S+ 100米 13.2。/],
  [
    'is for another day',
    (task) => Object.assign(task, { date: '2026-09-09', session_id: 'session-2026-09-09' }),
    [],
    /没有带入：\S+ 100米 13.1、\S+ 100米 13.2。/,
  ],
])('a revised task that %s', async (_, change, stays, left) => {
  const world = await pairedPhone()
  const first = await openTeam(world, '?task=task-team')
  first.enter(0, '13.1')
  first.enter(2, '13.2')
  const task = world.computer.school.testTasks.find(({ task_id }) => task_id === 'task-team')
  if (!task) throw new Error('There is no such task')
  // Raised in each case, so that even a task with no other change tells of its new version.
  task.revision++
  change(task)
  const { rows, aside, session } = await openTeam(world, '?task=task-team')
  const { notice } = session.sheet.value
  // Rows left behind are put aside under one key in the phone's storage, however many they are:
  // two lost rows still count as 1.
  expect([rows(), aside(), notice.includes('没有带入')]).toEqual([stays, left ? 1 : 0, left !== undefined])
  expect(notice).toMatch(left ?? /^任务版本已变化，.*请核对/)
})

test('a changed roster keeps the rows of those still listed, and names the others', async () => {
  const world = await pairedPhone()
  const { teams } = world.computer.school
  const first = await openTeam(world)
  first.session.choices.chooseTab('record')
  first.enter(0, '14.1')
  first.enter(2, '14.2')
  // The member taken out here has no row, so both results stay and nothing is put aside.
  teams.members.splice(6, 1)
  const shorter = await openTeam(world)
  expect([shorter.rows(), shorter.aside()]).toEqual([['14.1', '14.2'], 0])
  // Now the member with 14.1 goes, so that row is put aside and named while 14.2 stays.
  teams.members.shift()
  const without = await openTeam(world)
  expect([without.rows(), without.aside()]).toEqual([['14.2'], 1])
  expect(without.session.notice.value).toContain(`没有带入：${first.member(0).name} 100米 14.1`)
  // The loss is told once; opening the page again says nothing of it.
  expect((await openTeam(world)).session.sheet.value.notice).toBe('')
})

const MONDAY = '2026-09-07T08:00'

/** The last attendance that the computer was sent: its day, its session and who is absent. */
function lastCall({ computer }: World) {
  // An all-present message has no `absent` list, so the result is then just the day and the
  // session.
  const { date, session_id, absent } = fieldsOf(computer.inbox.records().at(-1)?.data)
  return [date, session_id, ...mapsIn(absent).map(({ member_id }) => member_id)]
}

test('a later attendance of the day goes on from what was sent, and the next day begins with none', async () => {
  const world = await pairedPhone({ now: MONDAY })
  const first = await openTeam(world)
  for (const at of [0, 1]) first.session.marking.toggleAttend(first.member(at))
  await world.run(first.session.sending.submitAll())

  const { session, member, said, questions } = await openTeam(world)
  // The first mark after a submission brings in the 2 already sent, so the next message holds 3
  // absentees and not just the new one.
  session.marking.toggleAttend(member(3))
  expect(said()).toBe('已带入刚才提交的 2 人，请核对')
  await world.run(session.sending.submitAll())
  const today = ['2026-09-07', 'session-2026-09-07']
  expect(lastCall(world)).toEqual([...today, 'member-1', 'member-3', 'member-7'])

  // Nothing is marked now, so the page asks first. The yes sends an all-present attendance in
  // place of the 3 exceptions.
  await world.run(session.sending.submitAll())
  expect([questions.at(-1), lastCall(world)]).toEqual([
    expect.stringContaining('替换刚才提交的异常 3 人'),
    today,
  ])

  session.marking.toggleAttend(member(3))
  await world.run(session.sending.submitAll())
  // The new day carries nothing over: only the member just marked is sent, and the session is
  // null.
  world.phone.clock.setWall('2026-09-08T08:00')
  session.marking.toggleAttend(member(0))
  await world.run(session.sending.submitAll())
  expect(lastCall(world)).toEqual(['2026-09-08', null, 'member-1'])
})

test('a page left open turns to the day and session that are on, but for what was chosen', async () => {
  const world = await pairedPhone({ now: MONDAY })
  const { tab, session } = await openTeam(world)
  const { clock } = world.phone
  const place = () => [session.work.value.date, session.work.value.sessionId]
  const early = ['2026-09-09', 'session-2026-09-09-early']
  const late = ['2026-09-09', 'session-2026-09-09']
  // Hides the tab, moves the clock and shows the tab again, then lets a second pass so that the
  // page can catch up.
  const comeBack = async (time: string) => {
    tab.hide()
    clock.setWall(time)
    tab.show()
    await clock.advance(1000)
    return place()
  }
  expect(await comeBack('2026-09-09T06:50')).toEqual(early)
  const sessionAt = (time: string) =>
    defaultSessionId(session.sheet.value.team, '2026-09-09', Date.parse(`2026-09-09T${time}`))
  // The early session ends at 07:45 and stays the default for 30 minutes more: 08:15 still gives
  // it, 08:16 gives none. At 17:50 it is the late one.
  expect(['07:45', '08:15', '08:16', '17:50'].map(sessionAt)).toEqual([early[1], early[1], '', late[1]])
  await world.run(session.sending.submitAll())
  expect(lastCall(world)).toEqual(early)

  // The tab is not hidden this time, so the move to the late session has to come about without a
  // return to the page.
  clock.setWall('2026-09-09T16:00')
  await world.run(session.sending.submitAll())
  expect(lastCall(world)).toEqual(late)

  session.choices.chooseSession(early[1] ?? '')
  expect(elsewhereLine(session)).toMatch('这里登记的是 07:00–07:45')
  // The choice made at 16:00 still holds at 16:30 but has lapsed by 17:01. Made anew at 17:01, it
  // holds at 18:00, though not into the next day.
  expect(await comeBack('2026-09-09T16:30')).toEqual(early)
  expect(await comeBack('2026-09-09T17:01')).toEqual(late)
  session.choices.chooseSession(early[1] ?? '')
  expect(session.message.value).toBeUndefined()
  expect(await comeBack('2026-09-09T18:00')).toEqual(early)
  expect(await comeBack('2026-09-10T08:00')).toEqual(['2026-09-10', ''])
  session.choices.chooseDate('2026-09-09')
  expect(elsewhereLine(session)).toMatch('这里登记的是 2026-09-09，不是今天')
  session.choices.chooseDate('2026-09-10')

  clock.setWall('2026-09-11T08:00')
  // The page still stands on the tenth when the clock reaches the eleventh. A session of the ninth
  // chosen now is not taken: the page turns to the new day with no session.
  session.choices.chooseSession(early[1] ?? '')
  expect(place()).toEqual(['2026-09-11', ''])
})

test('a training that runs over keeps its session, until another begins or nobody has tapped for half an hour', async () => {
  const world = await pairedPhone({ now: MONDAY })
  const { sessions } = world.computer.school.teams
  const [first] = sessions
  if (!first) throw new Error('There is no training')
  // Two sessions that follow on directly, so that both a gap and a seamless change are covered.
  sessions.push(
    { ...first, session_id: 'evening', time_start: '17:50', time_end: '18:30' },
    { ...first, session_id: 'night', time_start: '18:30', time_end: '19:00' },
  )
  world.phone.clock.setWall('2026-09-07T16:30')
  const { session, enter } = await openTeam(world)
  session.choices.chooseTab('record')
  // Enters a score and submits it at the given time, and returns the session that the computer was
  // sent.
  const jump = async (time: string) => {
    world.phone.clock.setWall(`2026-09-07T${time}`)
    enter(0, '14.1')
    await world.run(session.sending.submitAll())
    return fieldsOf(world.computer.inbox.records().at(-1)?.data)['session_id']
  }
  const afternoon = 'session-2026-09-07'
  expect([await jump('17:00'), await jump('17:25'), await jump('17:49')]).toEqual([
    afternoon,
    afternoon,
    afternoon,
  ])
  expect([await jump('17:50'), await jump('18:20')]).toEqual(['evening', 'evening'])
  // At 18:30, where one session ends as the next begins, the earlier one still counts; a minute
  // later the next has taken over.
  expect([await jump('18:30'), await jump('18:31')]).toEqual(['evening', 'night'])
  // 19:01 is 30 minutes after the last tap and keeps the night session. 19:32 is 31 minutes after
  // the one before it, so no session is sent.
  expect([await jump('19:01'), await jump('19:32')]).toEqual(['night', null])
})

// Each result gives the time at which the score was typed, the time at which it was sent and the
// session expected in the message.
test.each<[what: string, later: string[], results: [typed: string, sent: string, session: string | null][]]>([
  [
    'none',
    [],
    [
      ['08:05', '08:05', 'early'],
      ['12:00', '12:00', 'early'],
    ],
  ],
  [
    'one that is on',
    ['16:10–17:20'],
    [
      ['15:20', '15:20', 'early'],
      ['15:45', '15:45', 'late'],
    ],
  ],
  [
    'one that has come and gone',
    ['16:10–17:20'],
    [
      ['08:40', '17:30', 'early'],
      ['17:32', '17:32', 'late'],
      ['18:10', '18:10', 'late'],
    ],
  ],
  [
    'a choice of two',
    ['16:10–17:20', '16:10–17:00'],
    [
      ['08:40', '08:40', 'early'],
      ['15:45', '15:45', null],
    ],
  ],
])('who comes after a training goes on with it, until there is %s', async (_, later, results) => {
  const world = await pairedPhone({ now: '2026-09-07T07:30' })
  const { sessions } = world.computer.school.teams
  // Ids go by position: the first two sessions are in each case, and the added ones become `late`
  // and `too late`.
  const plans = ['05:00–06:00', '07:00–07:45', ...later].map((time, at) => {
    const [time_start = '', time_end = ''] = time.split('–')
    const session_id = ['night', 'early', 'late', 'too late'][at]
    return { ...sessions[0], session_id, time_start, time_end } as (typeof sessions)[number]
  })
  sessions.splice(0, sessions.length, ...plans)
  const { session, enter } = await openTeam(world)
  const itIs = (time: string) => world.phone.clock.setWall(`2026-09-07T${time}`)
  session.choices.chooseTab('record')
  // Leaving today and returning at 08:00 makes the page choose today's session afresh, 15 minutes
  // after the early one ended.
  session.choices.chooseDate('2026-09-06')
  itIs('08:00')
  session.choices.chooseDate('2026-09-07')
  for (const [typed, sent, expected] of results) {
    itIs(typed)
    enter(0, '14.1')
    // The clock can move between typing and sending. A score typed at 08:40 and sent at 17:30
    // still belongs to the early session.
    itIs(sent)
    await world.run(session.sending.submitAll())
    const { session_id } = fieldsOf(world.computer.inbox.records().at(-1)?.data)
    expect([typed, session_id]).toEqual([typed, expected])
  }
})

test('what was said on opening goes with the work that it was about', async () => {
  const world = await pairedPhone()
  const first = await openTeam(world)
  first.session.choices.chooseTab('record')
  first.enter(0, '14.1')
  // Changes the roster without touching the member who has the row, so the opening has something
  // to tell and the row can still be sent.
  world.computer.school.teams.members.splice(6, 1)
  const { session } = await openTeam(world)
  expect(session.notice.value).toContain('队员名单有变化')
  await world.run(session.sending.submitAll())
  expect(session.notice.value).toBe('')
})

test('another team begins with the stopwatch folded and its own hint', async () => {
  const { session } = await openTeam(await pairedPhone())
  const { editor, choices, channel } = session
  // Both are set by hand to values that a newly chosen team must not inherit.
  editor.stopwatchOpen.value = true
  editor.reviewed.value = '100m'
  choices.chooseTeam(channel.teams[1]?.id ?? '')
  expect([session.sheet.value.team, editor.stopwatchOpen.value, editor.reviewed.value]).toEqual([
    channel.teams[1],
    false,
    '',
  ])
})

test('a second tab never writes over the first one’s rows', async () => {
  const world = await pairedPhone()
  // Both tabs open before either writes, so the second still holds the older state when the first
  // saves its row.
  const [one, other] = [await openTeam(world), await openTeam(world)]
  one.session.choices.chooseTab('record')
  one.enter(0, '14.1')
  await world.phone.clock.advance(1000)
  other.session.marking.toggleAttend(other.member(0))
  expect(other.said()).toBe('训练队草稿已在另一页面更新，请刷新后继续')
  await world.run(other.session.sending.submitAll())
  // The refused tab sent nothing, and a new opening finds the first tab's row untouched.
  expect([(await openTeam(world)).rows(), world.computer.inbox.records()]).toEqual([['14.1'], []])
})

test('a date that cannot be kept is shown, and the teacher is told', async () => {
  const { tab, session, said } = await openTeam(await pairedPhone())
  // Makes each write to the phone's storage fail from here on, after the page has opened normally.
  vi.spyOn(tab.env.local, 'set').mockImplementation(() => {
    throw new Error('The phone is full')
  })
  session.choices.chooseDate('2026-01-05')
  expect([session.work.value.date, said()]).toEqual(['2026-01-05', '训练队草稿保存失败，请勿关闭页面'])
})

// An address that names a team gets a target only with a cloud session, and `mode=local` gets none
// even with one.
test.each([
  ['', false, '/training/index.html#/pages/attendance/index'],
  ['?team=a&date=2026-03-02', true, '/training/index.html#/pages/attendance/index'],
  ['?team=a&date=2026-03-02', false, ''],
  ['?team=a&mode=local', true, ''],
])('in the app, "%s" with a cloud session (%s) leads to "%s"', (search, inCloud, target) => {
  expect(entryTarget(new URL(PAGE + search), { restricted: false, hasCloudSession: () => inCloud })).toBe(
    target,
  )
})

test('a time that the computer would misread is no result', () => {
  // 1′23″5 is 60 + 23 + 0.5 = 83.5 seconds. Two digits after the seconds, or 75 seconds, give
  // undefined.
  expect(['1′23″5', '1′23″55', '3:75'].map((text) => scoreOf(text, '400m'))).toEqual([
    83.5,
    undefined,
    undefined,
  ])
})
