/*
 * Runs the team page through the passing of time: overnight, over a day and on a fresh opening,
 * with marks or results still waiting. `ways` puts the computer's inbox and the cloud's tables
 * behind the same three functions, so one scenario can check both. The tests move the clock by
 * hand, so the order of steps matters: what belongs to the first day is read or entered before the
 * jump, and what the page makes of the new day is looked at after it.
 */
import { describe, expect, test } from 'vitest'
import { records } from '../../../../../stand-ins/cloud/training/tables.ts'
import { fieldsOf, mapsIn } from '../../../../kit/plain-data.ts'
import { cloudDay } from '../../../../kit/time/cloud-days.ts'
import { pairedPhone } from '../../recording/testing/open-recording.ts'
import { elsewhereLine } from './attendance/context-line.ts'
import { coach, openTeam } from './testing/open-team.ts'

const HOUR_MS = 3_600_000

/** Each with who is absent by day, and with the results as day and value. */
const ways = {
  async computer() {
    const world = await pairedPhone({ now: '2026-07-06T09:00' })
    // Emptied in place, so no session of the school decides where the page stands. The last group
    // pushes its own two into this same array before it opens the page.
    world.computer.school.teams.sessions.length = 0
    const sent = (type: string) => world.computer.inbox.records().filter((record) => record.type === type)
    return {
      world,
      open: () => openTeam(world),
      absent: () =>
        Object.fromEntries(
          sent('team_attend').map(({ data }) => {
            const { date, absent } = fieldsOf(data)
            return [date, mapsIn(absent).map(({ member_id }) => member_id)]
          }),
        ),
      results: () =>
        sent('team_record').map(({ data }) => {
          const { date, rows } = fieldsOf(data)
          // One record becomes its day followed by its values: a single row '14.2' sent for
          // 2026-07-06 gives ['2026-07-06', 14.2].
          return [date, ...mapsIn(rows).map(({ rawInput }) => Number(rawInput))]
        }),
    }
  },
  async cloud() {
    const { world, cloud, open, stored } = await coach()
    // Without this, `results` would also return rows that were in the table before the test.
    cloud.withWorld(({ db }) => db(records).removeWhere(() => true))
    return {
      world,
      open: () => open(),
      absent: () => {
        const rows = stored().filter(({ status }) => status === 'absent')
        // Two absent athletes on one day yield that day twice, each time with the full list, and
        // the equal keys fall together in `Object.fromEntries`.
        const on = (day: string) => rows.filter(({ date }) => date === day).map(({ athleteId }) => athleteId)
        return Object.fromEntries(rows.map(({ date }) => [date, on(date)]))
      },
      results: () =>
        cloud.withWorld(({ db }) => db(records).all()).map(({ date, score }) => [cloudDay(date), score]),
    }
  },
}

describe.each(['computer', 'cloud'] as const)('over one night, by %s', (name) => {
  async function afternoon() {
    const way = await ways[name]()
    const { clock } = way.world.phone
    // Moved before the page is opened, so that its first sheet is already that of the afternoon:
    // by computer 09:00 and 7 hours give 16:00, and the 16 hours of `sleep` then lead to 08:00 the
    // next day.
    clock.setWall(clock.now() + 7 * HOUR_MS)
    const page = await way.open()
    const { session, member } = page
    return {
      ...way,
      ...page,
      // A function, because the day changes during a test. Whoever needs the first day must keep
      // it before `sleep`.
      today: () => session.today.value,
      ids: (...at: number[]) => at.map((one) => member(one).member_id),
      mark: (at: number) => session.marking.toggleAttend(member(at)),
      clear: (at: number) => way.world.run(session.marking.statusMenu(member(at))),
      submit: () => way.world.run(session.sending.submitAll()),
      async sleep() {
        page.tab.hide()
        clock.setWall(clock.now() + 16 * HOUR_MS)
        page.tab.show()
        await clock.advance(1000)
      },
    }
  }

  test('a mark that was a mistake after sending holds nothing', async () => {
    const { today, ids, mark, clear, submit, sleep, absent, session } = await afternoon()
    const first = today()
    mark(0)
    mark(1)
    await submit()
    mark(3)
    await clear(3)
    // If the cleared mark still counted as work, `isBusy` would hold the page overnight and the
    // mark for member 4 would land on the first day.
    expect(session.work.value.marks.size).toBe(0)
    await sleep()
    mark(4)
    await submit()
    expect(absent()).toEqual({ [first]: ids(0, 1), [today()]: ids(4) })
  })

  test('a result that waited is corrected for its own day, or as one of today in the cloud', async () => {
    const { today, enter, submit, sleep, results, session } = await afternoon()
    const first = today()
    session.choices.chooseTab('record')
    enter(0, '14.1')
    await sleep()
    // This empties the list before it is filled again. By computer `held` stays true over that
    // gap, so 14.2 still belongs to the first day. The cloud does not carry `held` over it, so the
    // row counts for today.
    session.editor.undoRecent()
    enter(0, '14.2')
    await submit()
    expect(results()).toEqual([[name === 'computer' ? first : today(), 14.2]])
  })

  test('results of another event that wait are named by what they refuse, and shown first the next day', async () => {
    const { world, open, enter, session, said } = await afternoon()
    // Opens the page anew each time, so the event comes from what was kept and not from the
    // session in memory.
    const shown = async () => (await open()).session.work.value.event
    session.choices.chooseTab('record')
    // By computer the result is thus for another day than today even before the night.
    if (name === 'computer') session.choices.chooseDate('2026-07-05')
    enter(0, '14.1')
    session.editor.chooseEvent('lj')
    session.choices.chooseTab('attend')
    expect(said()).toContain('（100米），请先提交')
    // On the same day a fresh opening returns to the event last shown. After the night the 100m
    // comes first, because its result still waits.
    expect(await shown()).toBe('lj')
    world.phone.clock.setWall(world.phone.clock.now() + 16 * HOUR_MS)

    const next = await open()
    expect(next.session.work.value.event).toBe('100m')
    next.race()
    const back = await open()
    expect([back.session.work.value.event, back.session.editor.stopwatchOpen.value]).toEqual(['100m', true])
    // `chooseEvent` refuses to leave an event that is being timed, so the race has to go before
    // the switch to 'lj'.
    back.watch.discard()
    back.session.editor.chooseEvent('lj')
    // The cloud's drafts go on with the day.
    if (name === 'cloud') expect(await shown()).toBe('lj')
    back.enter(0, '4.1')
    expect(await shown()).toBe('lj')
  })

  test('what was typed and never added is shown first the next day too', async () => {
    const { world, open, session } = await afternoon()
    session.choices.chooseTab('record')
    // Only the text in the editor is set. Nothing is added to `pending`, so this covers input that
    // never became a row.
    session.editor.type('14.1')
    session.editor.chooseEvent('lj')
    world.phone.clock.setWall(world.phone.clock.now() + 16 * HOUR_MS)
    const { work, editor } = (await open()).session
    expect([work.value.event, editor.list.value.rawValue]).toEqual(['100m', '14.1'])
  })

  test('leftover marks are cleared in the morning, before the roll of that day', async () => {
    const { today, ids, mark, clear, submit, sleep, absent, session, said } = await afternoon()
    const first = today()
    mark(0)
    await submit()
    mark(3)
    await sleep()
    // `today` follows the clock even while the waiting mark keeps the work on the first day.
    const second = today()
    expect(said()).toBeUndefined()
    await clear(3)
    // Clearing the last mark does not release the page by computer, where `held` lasts until the
    // day is chosen by hand. In the cloud the next action turns the page by itself.
    if (name === 'computer') {
      expect(elsewhereLine(session)).toContain(`${first}，不是今天`)
      session.choices.chooseDate(second)
    }
    mark(1)
    expect([elsewhereLine(session), session.work.value.attSession]).toEqual([
      '',
      name === 'cloud' ? 'morning' : '',
    ])
    await submit()
    await sleep()
    mark(2)
    await submit()
    expect(absent()).toEqual({ [first]: ids(0), [second]: ids(1), [today()]: ids(2) })
  })
})

test('marks of yesterday that wait in another team name their day as soon as it is chosen', async () => {
  const { world, open } = await ways.computer()
  const { session, member } = await open()
  const [first, other] = session.channel.teams.map(({ id }) => id)
  session.choices.chooseTeam(other ?? '')
  session.marking.toggleAttend(member(0))
  // Exactly one day on, so the marks made on 2026-07-06 are yesterday's while the time of day is
  // the same.
  world.phone.clock.setWall(world.phone.clock.now() + 24 * HOUR_MS)
  const next = await open()
  // A fresh opening starts with the first team, which has no marks waiting, so there is no other
  // day to name yet.
  expect([next.session.sheet.value.team.id, elsewhereLine(next.session)]).toEqual([first, ''])
  next.session.choices.chooseTeam(other ?? '')
  expect(elsewhereLine(next.session)).toBe('这里登记的是 2026-07-06，不是今天')
})

describe.each(['computer', 'cloud'] as const)('over one day, by %s', (name) => {
  test.each([false, true])(
    'marks that were forgotten in the morning are named, and make way once handed in (opened again: %s)',
    async (again) => {
      const { world, open } = await ways[name]()
      const { clock } = world.phone
      const day = {
        team_id: 'team-track',
        date: '2026-07-06',
        session_type: '',
        plan_focus: '',
        objectives: '',
      }
      // The ids equal the names of the cloud's half days, so one expectation on `sessionId ||
      // attSession` fits both ways.
      world.computer.school.teams.sessions.push(
        { ...day, session_id: 'morning', time_start: '08:50', time_end: '09:40', venue: '', status: '' },
        { ...day, session_id: 'afternoon', time_start: '16:10', time_end: '17:20', venue: '', status: '' },
      )
      let page = await open()
      page.session.marking.toggleAttend(page.member(0))
      page.tab.hide()
      clock.setWall(clock.now() + 7 * HOUR_MS)
      if (again) page = await open()
      else page.tab.show()
      await clock.advance(1000)

      // Read only now, since opening again has put another page into the variable.
      const { session, member, said } = page
      expect([said(), elsewhereLine(session)]).toEqual([undefined, expect.stringContaining('不是现在的课次')])
      await world.run(session.sending.submitAll())
      // The morning's marks are handed in and hold nothing any more, so this mark starts the
      // afternoon's list with member 1 alone.
      session.marking.toggleAttend(member(1))
      const { sessionId, attSession, marks } = session.work.value
      expect([sessionId || attSession, ...marks.keys()]).toEqual(['afternoon', member(1).member_id])
    },
  )
})
