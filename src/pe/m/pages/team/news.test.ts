/*
 * Changes sessions and members at the computer while the phone is away, and checks what the open
 * page makes of it on return. `quietDay` opens the page and hands out `meanwhile`, which hides the
 * tab, makes one change, shows the tab and reports the session and the start of the notice. The
 * changes are made to the computer's own objects and stay, so the steps of a test build on each
 * other.
 */
import { expect, test } from 'vitest'
import { pairedPhone } from '../../recording/testing/open-recording.ts'
import { openTeam } from './testing/open-team.ts'

const TODAY = '2026-09-08'

/** The open page on a day without a training, and what happens at the computer while the phone is away. */
async function quietDay() {
  const world = await pairedPhone({ now: '2026-09-07T08:00' })
  world.phone.clock.setWall(`${TODAY}T16:00`)
  const { teams } = world.computer.school
  const page = await openTeam(world)
  // A copy of an existing session with its own id and day. Once pushed it is the computer's own
  // object, so a later `Object.assign` on it changes the plan there.
  const plan = { ...teams.sessions[0], session_id: 'planned', date: TODAY } as (typeof teams.sessions)[number]
  return {
    ...page,
    world,
    teams,
    plan,
    async meanwhile(change: () => void) {
      page.tab.hide()
      change()
      page.tab.show()
      await world.phone.clock.advance(1000)
      const { sessionId } = page.session.work.value
      return [sessionId, page.session.notice.value.slice(0, 7)]
    },
  }
}

test('a training that is planned, moved or deleted at the computer is taken up in place', async () => {
  const { session, teams, plan, meanwhile, enter, rows, member, world, said } = await quietDay()
  const { editor, choices, sending } = session
  expect(await meanwhile(() => teams.sessions.push(plan))).toEqual(['planned', ''])
  // The submission is started but not yet carried through. The session changes in between, and the
  // inbox must stay empty.
  const asked = sending.submitAll()
  // As the page turns under the question.
  choices.chooseSession('')
  await world.run(asked)
  expect([said(), world.computer.inbox.records()]).toEqual([expect.stringContaining('还没有提交'), []])
  choices.chooseSession('planned')
  expect(await meanwhile(() => Object.assign(plan, { date: '2026-09-09' }))).toEqual(['', ''])

  choices.chooseTab('record')
  editor.selectMember(member(0))
  // While a member is selected the page does not take up the plan that has come back, and the
  // selection survives. The session is then chosen by hand.
  expect(await meanwhile(() => Object.assign(plan, { date: TODAY }))).toEqual(['', ''])
  expect(editor.list.value.selectedMemberId).toBe(member(0).member_id)
  choices.chooseSession('planned')

  enter(0, '14.1')
  expect(await meanwhile(() => Object.assign(plan, { status: '取消' }))).toEqual([
    'planned',
    '原训练课次已取',
  ])
  await world.run(sending.submitAll())
  expect([said(), rows(), world.computer.inbox.records()]).toEqual([
    expect.stringContaining('原课次已取消或删除'),
    ['14.1'],
    [],
  ])
  // The refused row was kept, so it can be sent as it is once the session takes place again.
  expect(await meanwhile(() => Object.assign(plan, { status: '' }))).toEqual(['planned', ''])
  await world.run(sending.submitAll())
  await world.computer.inbox.settle()
  expect(world.computer.inbox.records()).toMatchObject([
    { state: 'committed', data: { session_id: 'planned' } },
  ])
})

test('results of those who stay in the team stay, and those of others are named', async () => {
  const { session, teams, meanwhile, enter, rows, aside, member } = await quietDay()
  session.choices.chooseTab('record')
  enter(0, '14.1')
  enter(3, '14.2')
  // Read before the change, because index 0 names somebody else afterwards.
  const { name } = member(0)
  await meanwhile(() => teams.members.shift())
  expect([rows(), aside(), session.notice.value]).toEqual([
    ['14.2'],
    1,
    expect.stringContaining(`没有带入：${name} 100米 14.1`),
  ])
  // With the first member gone the others move up: whoever has 14.2 is now at index 2, so index 3
  // is a new athlete and a second row appears.
  enter(3, '14.3')
  expect(rows()).toEqual(['14.2', '14.3'])
})
