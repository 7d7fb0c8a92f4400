import { expect, test } from 'vitest'
import { openAnyPage, pairedPhone, visitHome, type World } from '../../recording/testing/open-recording.ts'
import { entryTarget } from './opening/address.ts'
import { placeOf } from './opening/place.ts'
import { scoreOf } from './scores/values.ts'
import { openComputerChannel } from './sending/computer-channel.ts'
import { createSession } from './session.ts'

const PAGE = 'https://localhost/pe/m/team.html'

async function openTeam(world: World, search = '?mode=local') {
  const { tab, parts } = await openAnyPage(world, PAGE + search)
  const config = await world.run(parts.hub.getConfig(true))
  const life = { ...parts.life, config }
  const channel = await world.run(openComputerChannel({ ...parts, life }))
  const place = placeOf(new URL(PAGE + search), channel.teams, config)
  const stopwatch = { isOpen: () => false, lastResult: () => null }
  const session = typeof place !== 'string' && createSession({ ...parts, channel, stopwatch }, place)
  if (!session) throw new Error(String(place))
  parts.hub.mountChrome()
  const enter = (at: number, text: string) => {
    const member = session.sheet.value.team.members[at]
    if (member) session.editor.selectMember(member)
    session.editor.type(text)
    session.editor.useScore()
  }
  const rows = () => session.editor.list.value.pending.map(({ rawInput }) => rawInput)
  const aside = () => tab.env.local.keys().filter((key) => key.includes(':team-aside:')).length
  return { tab, session, enter, rows, aside }
}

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
