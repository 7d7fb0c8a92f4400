/*
 * Checks that work begun for a deleted session reaches the computer once, under the session chosen
 * instead, even when the phone stops partway. The afternoon function prepares the state, and the
 * main test repeats it with the stop one write later each round, until a round passes without a
 * crash. What is compared are the session and member ids that arrived at the computer.
 */
import { expect, test } from 'vitest'
import { fieldsOf, mapsIn } from '../../../../kit/plain-data.ts'
import { pairedPhone, type World } from '../../recording/testing/open-recording.ts'
import { openTeam } from './testing/open-team.ts'

const [EARLY, LATE] = ['session-2026-09-09-early', 'session-2026-09-09']

/** What the computer was sent, as session and members. */
const sent = ({ computer }: World) =>
  computer.inbox.records().map(({ data }) => {
    const { session_id, absent, rows } = fieldsOf(data)
    // A result without a session has an empty id, so its text begins with a space, as in '
    // member-7'.
    return [session_id, ...mapsIn(absent ?? rows).map(({ member_id }) => member_id)].join(' ')
  })

/** An afternoon on which a session of the morning still has unsent work, and is deleted at the computer. */
async function afternoon(tab: 'attend' | 'record') {
  const world = await pairedPhone({ now: '2026-09-07T08:00' })
  world.phone.clock.setWall('2026-09-09T16:20')
  const { session, member, enter } = await openTeam(world)
  const { marking, choices } = session
  marking.toggleAttend(member(0))
  await world.run(session.sending.submitAll())
  choices.chooseTab(tab)
  choices.chooseSession(EARLY)
  if (tab === 'record') enter(3, '14.8')
  else {
    marking.toggleAttend(member(3))
    // On leave in the morning, absent in the afternoon.
    for (const _ of '12') marking.toggleAttend(member(0))
    marking.confirmLeave({ reason: '', return_date: '' })
  }
  const { sessions } = world.computer.school.teams
  sessions.splice(
    sessions.findIndex(({ session_id }) => session_id === EARLY),
    1,
  )
  return world
}

// Attendance goes out as the whole list again, with member-1 from the first call; results bring
// just the new row.
test.each([
  ['attend', LATE, [`${LATE} member-1`, `${LATE} member-1 member-7`]],
  ['record', LATE, [`${LATE} member-1`, `${LATE} member-7`]],
  ['record', '', [`${LATE} member-1`, ' member-7']],
] as const)(
  'unsent work (%s) of a deleted session goes to "%s", once',
  async (tab, target, booked) => {
    for (let writes = 1; writes < 60; writes++) {
      const world = await afternoon(tab)
      const { phone, run, computer } = world
      const home = computer.origin
      const first = await openTeam(world)
      expect(first.session.notice.value).toContain('改选课次')
      // With the computer out of reach, what is submitted here has to wait on the phone across the
      // stop.
      computer.origin = 'http://192.168.1.99:1'
      phone.crashAfterWrites(writes)
      await run(
        first.tab.outcome(
          (async () => {
            first.session.choices.chooseSession(target)
            // Two submissions at once must still book the work a single time.
            await Promise.all([first.session.sending.submitAll(), first.session.sending.submitAll()])
          })(),
        ),
      )
      const crashed = !first.tab.alive
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)

      computer.origin = home
      const { session } = await openTeam(world)
      const { work, choices, sending } = session
      // The stop may have come before the new choice was kept.
      if (work.value.sessionId === EARLY) choices.chooseSession(target)
      if (work.value.marks.size > 0 || tab === 'record') await run(sending.submitAll())
      await phone.clock.advance(60_000)
      // The round's number stands in both lists so that a failure shows where the stop was.
      expect([writes, ...sent(world)]).toEqual([writes, ...booked])
      if (!crashed) return
    }
    throw new Error('The work never came to its end')
  },
  120_000,
)

test('by way of no session, marks replace none either', async () => {
  const world = await afternoon('attend')
  const { session } = await openTeam(world)
  // After the detour over no session, the list must still include member-1, already sent for the
  // afternoon.
  session.choices.chooseSession('')
  session.choices.chooseSession(LATE)
  await world.run(session.sending.submitAll())
  expect(sent(world).at(-1)).toBe(`${LATE} member-1 member-7`)
})
