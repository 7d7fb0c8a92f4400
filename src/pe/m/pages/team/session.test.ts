import { expect, test, vi } from 'vitest'
import { pairedPhone, visitHome } from '../../recording/testing/open-recording.ts'
import { entryTarget } from './opening/address.ts'
import { scoreOf } from './scores/values.ts'
import { openTeam, PAGE } from './testing/open-team.ts'

test.each(['team', 'home'])(
  'wherever the app dies, a list arrives once: the %s page opens next',
  async (next) => {
    for (let writes = 1; writes < 60; writes++) {
      const world = await pairedPhone()
      const { phone, run, computer } = world
      const { tab, session, enter } = await openTeam(world)
      session.choices.chooseTab('record')
      enter(0, '14.8')
      phone.crashAfterWrites(writes)
      await run(tab.outcome(session.sending.submitAll()))
      const crashed = !tab.alive
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)

      const lists = () => computer.inbox.records().filter(({ type }) => type === 'team_record')
      if (next === 'home') {
        await visitHome(world)
        expect([writes, lists().length]).toEqual([writes, 1])
      }
      const again = await openTeam(world)
      await run(again.session.sending.submitAll())
      await phone.clock.advance(30_000)
      expect([writes, lists().length, again.rows()]).toEqual([writes, 1, []])
      if (!crashed) return
    }
    throw new Error('The work never came to its end')
  },
  120_000,
)

test('a changed roster keeps the rows of those still listed; a changed task puts its draft aside', async () => {
  const world = await pairedPhone()
  const { teams, testTasks } = world.computer.school
  const first = await openTeam(world, '?task=task-team')
  first.enter(0, '13.1')
  for (const task of testTasks) task.revision++
  const revised = await openTeam(world, '?task=task-team')
  revised.enter(0, '13.2')
  expect([revised.rows(), revised.aside(), revised.session.sheet.value.notice]).toEqual([
    ['13.2'],
    1,
    '任务版本已变化，旧草稿保留待电脑核对',
  ])

  const { session, enter } = await openTeam(world)
  session.choices.chooseTab('record')
  enter(0, '14.1')
  enter(2, '14.2')
  teams.members.splice(6, 1)
  const shorter = await openTeam(world)
  expect([shorter.rows(), shorter.aside()]).toEqual([['14.1', '14.2'], 1])
  teams.members.shift()
  const without = await openTeam(world)
  expect([without.rows(), without.aside()]).toEqual([['14.2'], 2])
  expect((await openTeam(world)).session.sheet.value.notice).toBe('')
})

test('what was said on opening goes with the work that it was about', async () => {
  const world = await pairedPhone()
  const first = await openTeam(world)
  first.session.choices.chooseTab('record')
  first.enter(0, '14.1')
  world.computer.school.teams.members.splice(6, 1)
  const { session } = await openTeam(world)
  expect(session.notice.value).toContain('队员名单有变化')
  await world.run(session.sending.submitAll())
  expect(session.notice.value).toBe('')
})

test('another team begins with the stopwatch folded and its own hint', async () => {
  const { session } = await openTeam(await pairedPhone())
  const { editor, choices, channel } = session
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
  const [one, other] = [await openTeam(world), await openTeam(world)]
  one.session.choices.chooseTab('record')
  one.enter(0, '14.1')
  await world.phone.clock.advance(1000)
  other.session.marking.toggleAttend(other.member(0))
  expect(other.said()).toBe('训练队草稿已在另一页面更新，请刷新后继续')
  await world.run(other.session.sending.submitAll())
  expect([(await openTeam(world)).rows(), world.computer.inbox.records()]).toEqual([['14.1'], []])
})

test('a date that cannot be kept is shown, and the teacher is told', async () => {
  const { tab, session, said } = await openTeam(await pairedPhone())
  vi.spyOn(tab.env.local, 'set').mockImplementation(() => {
    throw new Error('The phone is full')
  })
  session.choices.chooseDate('2026-01-05')
  expect([session.work.value.date, said()]).toEqual(['2026-01-05', '训练队草稿保存失败，请勿关闭页面'])
})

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
  expect(['1′23″5', '1′23″55', '3:75'].map((text) => scoreOf(text, '400m'))).toEqual([
    83.5,
    undefined,
    undefined,
  ])
})
