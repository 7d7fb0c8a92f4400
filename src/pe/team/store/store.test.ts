/*
 * Runs the team core against a test environment and checks that marks stay right under concurrent
 * writes from two pages, that refused writes leave no trace, and that leave planning adds and
 * removes only its own attendance rows. Each outcome is read back from the database.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../kit/env/test-env.ts'
import { createTeamCore } from '../create-team-core.ts'

function twoPages() {
  const phone = testPhone()
  const page = () => createTeamCore({ ...phone.openTab({}).env, alert: () => undefined })
  return [page(), page()] as const
}

const result = { team_id: 't', member_id: 'm', event: '100m', raw_value: 14_000, date: '2026-03-02' }
const session = (day: number, status = '') => ({
  session_id: `s${day}`,
  team_id: 't',
  date: `2026-03-0${day}`,
  status,
})

test('after 500 random changes from two connections every stored mark is the recomputed one', async () => {
  const [one, other] = twoPages()
  let seed = 7
  const below = (limit: number) => {
    // A fixed seed repeats the draws: 7 becomes 337897, so a first below(100) would give 97. The
    // product stays below 2^53 and is exact.
    seed = (seed * 48_271) % 2_147_483_647
    return seed % limit
  }
  const change = async ({ STORE }: typeof one) => {
    const stored = await STORE._all()
    // The index may equal the length, which gives undefined and so an add; an empty store always
    // adds.
    const known = stored[below(stored.length + 1)]
    // Eight times and six days make ties and repeated days frequent.
    const values = { raw_value: 12_000 + below(8) * 100, date: `2026-03-0${1 + below(6)}` }
    const whose = { team_id: `t${below(2)}`, member_id: `m${below(3)}` }
    // With a known result, 55 in 100 add, 20 correct, 7 overwrite, 15 delete and 3 clear a team.
    const kind = below(100)
    if (!known || kind < 55)
      return STORE.addRecord({ ...result, ...values, ...whose, record_id: `r${below(1e6)}` })
    // The other page may have changed or deleted the result since it was read, so a conflict is a
    // valid outcome.
    if (kind < 75)
      return STORE.replaceRecord(known, values).catch(({ code }) => expect(code).toBe('record_conflict'))
    if (kind < 82) return STORE.putIn('records', { ...known, ...whose })
    return kind < 97 ? STORE.deleteIn('records', known.record_id) : STORE.clearRecords(whose.team_id)
  }
  for (let round = 0; round < 250; round++) {
    await Promise.all([change(one), change(other)])
    const stored = await one.STORE._all()
    const marks = one.recomputePB(stored)
    expect(stored.map(({ is_pb }) => is_pb)).toEqual(stored.map(({ record_id }) => marks[record_id]?.is_pb))
  }
}, 60_000)

test('what is refused leaves the database as it was', async () => {
  const [{ STORE }] = twoPages()
  await STORE.putManyIn('sessions', [session(2, 'cancelled'), session(3)])
  const { record } = await STORE.addRecord({ ...result, record_id: 'a' })
  expect(await STORE.addRecord({ ...result, record_id: 'a', raw_value: 1 })).toMatchObject({
    duplicate: true,
    record,
  })
  const row = { attend_id: 'x', member_id: 'm', session_id: 's3', status: 'late' }
  // Each call breaks one rule: invalid time, cancelled session, second result of the group,
  // outdated copy, changed member, and attendance that was never stored.
  const refusals = await Promise.all(
    [
      STORE.addRecord({ ...result, raw_value: 0 }),
      STORE.addRecord({ ...result, session_id: 's2' }, { validateSession: true }),
      STORE.addRecord({ ...result }, { firstForEntry: () => true }),
      STORE.replaceRecord({ ...record, raw_value: 1 }, { raw_value: 2 }),
      STORE.replaceRecord(record, { member_id: 'other' }),
      STORE.replaceAttendanceAndSession('s3', session(3), [row], [row], session(3, '已执行')),
    ].map((work) => work.catch(({ code, message }) => code ?? message)),
  )
  expect(refusals).toEqual([
    'record_time_invalid',
    'record_session_conflict',
    '这名队员已有本组成绩，请在原记录核对。',
    'record_conflict',
    'record_conflict',
    'rollcall_conflict',
  ])
  expect([await STORE._all(), await STORE.allOf('attendance')]).toEqual([[record], []])
})

test('the leave link spares the teacher’s rows, plans nothing twice, and takes its own rows back', async () => {
  const [core] = twoPages()
  const leave = {
    leave_id: 'l',
    name: '李明',
    class_name: '7年级3班',
    start_date: '2026-03-05',
    end_date: '2026-03-01',
  }
  const members = [{ member_id: 'm', team_id: 't', name: '李明', class_text: '初一(3)班' }]
  const sessions = [session(1), session(2), session(3, 'cancelled'), session(4), session(6)]
  // Has no session_id: it must block session 2 by its date alone.
  await core.STORE.putIn('attendance', {
    attend_id: 'own',
    member_id: 'm',
    date: '2026-03-02',
    status: 'late',
  })
  const link = async (status: string) => {
    const attendance = await core.STORE.allOf('attendance')
    return core.applyLeaveLink(
      core.planLeaveLink({ leaves: [{ ...leave, status }], members, sessions, attendance }),
      core.STORE,
    )
  }
  // Of five sessions, s1 and s4 get a row: s2 has the teacher's, s3 is cancelled and s6 lies
  // outside the leave, whose dates are given in reverse. The second run finds the rows already
  // there.
  expect([await link(''), await link('')]).toEqual([
    { writes: 2, removes: 0 },
    { writes: 0, removes: 0 },
  ])
  // The ended leave withdraws the row of s4, but not that of s1, which has been held by now.
  sessions[0] = session(1, '已执行')
  await link('已销假')
  expect((await core.STORE.allOf('attendance')).map(({ attend_id }) => attend_id)).toEqual([
    'll:l:m:s1',
    'own',
  ])
})
