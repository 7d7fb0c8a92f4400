/*
 * Simulated phones and computers go through crashes, full storage, lost replies, changes of
 * teacher and broken networks, and the computer's inbox is then compared with the phone's outbox.
 * A test pairs a world, disturbs it at a chosen moment, puts things right and lets the work drain,
 * either through `finish` or by advancing the phone's clock. Where the moment matters, a loop
 * shifts it and builds a new world for each pass, so that no pass inherits stored records from the
 * one before.
 */
import { describe, expect, test } from 'vitest'
import { defaultOwner, otherTeacher } from '../../../../stand-ins/owners.ts'
import { signedIn } from '../../../kit/env/test-env.ts'
import { openAnyPage, openRecording, pairedPhone } from '../recording/testing/open-recording.ts'
import type { Payload } from './records.ts'
import { hubPhone } from './testing/hub-phone.ts'
import { note } from './testing/note.ts'

/** The promise that the hub exists for: a record that was called saved arrives exactly once. */

const fitness = (student_uid: string, value: number): Payload => ({
  batch_id: 'fit-school',
  classId: 'c503',
  className: '五年级3班',
  records: [{ student_uid, name: '某某', items: { run50: { raw: value } } }],
})

type World = ReturnType<typeof hubPhone>

/** The phone is picked up again: a fresh page sends what is left and follows the receipts. */
async function finish({ open, run, phone }: World) {
  // A page of its own is opened because the test's earlier tab may have crashed; what it knows
  // comes from storage, and its account is verified before anything is flushed.
  const { hub } = open()
  await run(hub.account.verifyNativeAccount())
  // One round may deliver a record and only a later one learn that it was committed, so sending
  // and asking alternate over 80 seconds of phone time.
  for (let tick = 0; tick < 4; tick++) {
    await run(hub.flush.flushQueue())
    await run(hub.refresh.refreshKnown())
    await phone.clock.advance(20_000)
  }
  return hub
}

// The three tests in this block run once with locks and once without, so the promise may not
// depend on locks being there.
describe.each([
  ['with locks', true],
  ['without locks', false],
])('%s', (_, locks) => {
  test('a crash after any write of a submission, a flush and a refresh loses and doubles nothing', async () => {
    // Each pass moves the crash one storage write further on. The bound of 59 passes only keeps
    // the loop finite; the normal way out is a pass that does not crash.
    for (let writes = 1; writes < 60; writes++) {
      const world = hubPhone({ locks })
      const { open, run, phone, computer } = world
      await world.pair()
      const { tab, hub } = open()
      await run(hub.account.verifyNativeAccount())
      // Set only after pairing and verification, so that the crash falls into the work under test.
      phone.crashAfterWrites(writes)
      let called: string | undefined
      const work = async () => {
        const reply = await hub.submission.submit('class_note', note('跑道湿滑'))
        // From here on the note counts as called saved. After an earlier crash `called` stays
        // undefined, and the note may then be missing, but still not doubled.
        called = reply.qid
        await hub.submission.submit('fitness', fitness('stu-50301', 8.9), null, undefined, true)
        await hub.flush.flushQueue()
        await hub.refresh.refreshKnown()
      }
      await run(tab.outcome(work()))
      const crashed = !tab.alive
      // Lifts the limit, so that the recovery can write freely.
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)
      const after = await finish(world)
      const notes = computer.inbox.records().filter(({ type }) => type === 'class_note')
      // Two notes are wrong in every pass; none is wrong only if a number had been returned.
      // `writes` stands on both sides so that a failure shows which crash point caused it.
      expect([writes, notes.length <= 1, !called || notes[0]?.qid === called]).toEqual([writes, true, true])
      expect(computer.inbox.records().every(({ state }) => state === 'committed')).toBe(true)
      expect([writes, after.outbox.read()]).toEqual([writes, []])
      // The work finished before its crash point, so higher values would test nothing new.
      if (!crashed) return
    }
    // If even the last pass crashed, later writes went untested, and that must not count as
    // success.
    throw new Error('The work never came to its end')
  }, 120_000)

  test('two tabs with 50 records each: 100 records, none twice', async () => {
    const world = hubPhone({ locks })
    const { open, run, computer } = world
    await world.pair()
    const tabs = [open(), open()]
    for (const { hub } of tabs) await run(hub.account.verifyNativeAccount())
    // All 100 submissions start before any is awaited, so both tabs work on the same storage at
    // once. Texts from `0-0` to `1-49` tell the records apart.
    const all = tabs.flatMap(({ hub }, tab) =>
      Array.from({ length: 50 }, (_, n) =>
        hub.submission.submit('class_note', note(`${tab}-${n}`), null, undefined, true),
      ),
    )
    await run(Promise.all(all))
    const after = await finish(world)
    const texts = computer.inbox.records().map(({ data }) => data['text'])
    // The set is needed beside the count: one record lost and another doubled would still make 100
    // rows, but only 99 different texts.
    expect([texts.length, new Set(texts).size, after.outbox.read().length]).toEqual([100, 100, 0])
  }, 120_000)

  test('a full phone keeps every record, says so when it cannot, and drains again', async () => {
    const world = hubPhone({ locks })
    const { phone, run, computer, open } = world
    await world.pair()
    const { hub } = open()
    await run(hub.account.verifyNativeAccount())
    const saved: string[] = []
    // Fifty notes of 4000 characters come to 200,000, so this room runs out before the loop does.
    phone.quota = phone.used + 50_000
    // Without booking no record reaches `committed` while the phone fills up.
    computer.books = false
    let refusal = ''
    for (let n = 0; !refusal && n < 50; n++) {
      await run(hub.submission.submit('class_note', note('满'.repeat(4000)), null, undefined, true)).then(
        ({ qid }) => saved.push(qid ?? ''),
        (error: Error & { notEnqueued?: boolean }) => {
          // The first refusal ends the loop. It has to carry `notEnqueued`, which tells the page
          // that this record was not kept; its number never enters `saved`.
          refusal = String(error.notEnqueued)
        },
      )
    }
    expect([refusal, saved.length > 2]).toEqual(['true', true])
    // Pages' own notes have taken what was left.
    phone.quota = phone.used
    // Booking resumes while the quota equals what is used, so draining has to begin without any
    // spare room.
    computer.books = true
    await computer.inbox.settle()
    const after = await finish(world)
    expect(after.outbox.read()).toEqual([])
    // Equal lists prove both directions: each number reported as saved has arrived, and the
    // refused record has not.
    expect(
      computer.inbox
        .records()
        .map(({ qid }) => qid)
        .sort(),
    ).toEqual(saved.sort())
  })
})

test('a lost reply: the record goes again under its number and is booked once', async () => {
  const world = hubPhone()
  const { phone, run, computer } = world
  const { hub } = await world.pair()
  // The POST arrives but its answer is lost, so the phone cannot tell whether the record was
  // received and has to keep it.
  phone.network.trouble = ({ method }) => (method === 'POST' ? { reply: 'failed' } : undefined)
  const reply = await run(hub.submission.submit('class_note', note('丢了回信')))
  expect(reply).toMatchObject({ queued: true, state: 'local_pending' })
  phone.network.trouble = () => undefined
  await finish(world)
  // Two posts and one row: the computer recognised the number the second time.
  expect(computer.inbox.records()).toMatchObject([{ qid: reply.qid, posts: 2, state: 'committed' }])
})

test('another teacher in the middle of a send: nothing goes under the wrong name', async () => {
  const world = hubPhone()
  const { phone, computer, app } = world
  const { hub, tab } = await world.pair()
  // The POST is held for 1000 ms, so the change of teacher after 500 ms falls in the middle of it.
  phone.network.trouble = ({ method }) => (method === 'POST' ? { request: 1000 } : undefined)
  void hub.submission.submit('class_note', note('第一位老师的')).catch(() => undefined)
  await phone.clock.advance(500)
  expect(hub.outbox.read()).toHaveLength(1)
  tab.hide()
  // Phone and computer both change to the second teacher, so their agreement with each other must
  // not be enough to let the first teacher's note go.
  app.snapshot = signedIn('a2', 's1', 2)
  computer.owner = otherTeacher
  tab.show()
  await phone.clock.advance(1000)
  phone.network.trouble = () => undefined
  const other = await finish(world)
  // The note is neither sent nor visible in the second teacher's outbox. It is only held back, as
  // the return of the first teacher shows.
  expect([computer.inbox.records(), other.outbox.read()]).toEqual([[], []])
  app.snapshot = signedIn('a1', 's1', 3)
  computer.owner = defaultOwner
  await finish(world)
  expect(computer.inbox.records()).toHaveLength(1)
})

/** What leaves the phone while somebody else, or nobody, is signed in at its computer. */
function postsToOthers({ computer }: World): unknown[] {
  // The real `answer` still replies, so the computer behaves as before. The array is returned
  // empty and fills as calls come in, which is why tests look at it at the end.
  const { answer } = computer
  const astray: unknown[] = []
  computer.answer = (call) => {
    if (call.method === 'POST' && computer.owner !== defaultOwner) astray.push(call.data)
    return answer(call)
  }
  return astray
}

test.each(['sends', 'reads the roster'])(
  'put into the pocket while it %s, the phone gives a colleague nothing, and all leaves in the end',
  async (work) => {
    // Eight moments, from 50 to 750 ms, catch the exchange at different stages.
    for (let ms = 50; ms < 800; ms += 100) {
      const world = await pairedPhone()
      const { phone, computer } = world
      const astray = postsToOthers(world)
      const open = async () => {
        const page = await openRecording(world, 'https://localhost/pe/m/class.html?c=五年级3班&cid=c503')
        page.parts.hub.mountChrome()
        return page
      }
      const { tab, parts } = await open()
      const { hub } = parts
      await phone.clock.advance(20_000)
      phone.network.trouble = () => ({ reply: 150 })
      // In the roster case the note is saved local first, and the forced configuration request is
      // what the interruption should hit.
      void hub.submit('class_note', note('放进口袋'), null, undefined, work !== 'sends')
      if (work !== 'sends') void hub.getConfig(true).catch(() => undefined)
      await phone.clock.advance(ms)
      tab.hide()
      computer.owner = otherTeacher
      // The wall clock jumps by 40 minutes in one step instead of running there through `advance`.
      phone.clock.setWall(phone.clock.now() + 40 * 60_000)
      tab.show()
      void hub.submit('class_note', note('拿出来'))
      await phone.clock.advance(20_000)
      tab.close()

      const next = await open()
      void next.parts.hub.submit('class_note', note('重新打开'))
      await phone.clock.advance(20_000)
      expect([ms, astray]).toEqual([ms, []])
      computer.owner = defaultOwner
      // Nobody touches the page any more: the three notes, from before, after and the reopened
      // page, have to leave by themselves.
      await phone.clock.advance(60_000)
      expect([ms, computer.inbox.records().length, next.parts.hub.queueCount()]).toEqual([ms, 3, 0])
    }
  },
)

test('a glance at another app holds up no record that was about to leave', async () => {
  for (let ms = 50; ms < 600; ms += 50) {
    const world = await pairedPhone()
    const { phone, computer } = world
    const { tab, parts } = await openRecording(
      world,
      'https://localhost/pe/m/class.html?c=五年级3班&cid=c503',
    )
    await phone.clock.advance(20_000)
    phone.network.trouble = () => ({ reply: 100 })
    void parts.hub.submit('class_note', note('看一眼消息'))
    await phone.clock.advance(ms)
    tab.hide()
    await phone.clock.advance(3000)
    tab.show()
    // One second after the return the note must be there, so an interrupted send may not sit out a
    // long delay before it is tried again.
    await phone.clock.advance(1000)
    expect([ms, computer.inbox.records().length]).toEqual([ms, 1])
  }
})

test('an open page outlives a new code and a colleague at the computer: nothing goes astray, all leaves in the end', async () => {
  const world = hubPhone()
  const { phone, run, computer } = world
  await world.pair()
  // The code changes after pairing, so the page opened next starts with an outdated pairing and
  // its first record has to wait under `auth`.
  computer.device.renewToken()
  const { tab, parts } = await openAnyPage(world, 'https://localhost/pe/m/class.html')
  const { hub, life } = parts
  hub.mountChrome()
  const astray = postsToOthers(world)

  let saved = 0
  /** Saves a record under the binding that the page was opened with, and tells how things stand afterwards. */
  const record = async (localFirst = false) => {
    await phone.clock.advance(10_000)
    const at = new Date(phone.clock.now()).toISOString()
    // `life.binding` is read from the same page throughout, so records must still be accepted
    // after the phone has been paired anew.
    const options = { qid: `q-record-${++saved}`, at, binding: life.binding }
    await run(hub.submit('class_note', note('跑道湿滑'), null, options, localFirst))
    await phone.clock.advance(40_000)
    return [hub.connection().mode, hub.queueCount()]
  }
  expect(await record()).toEqual(['auth', 1])
  await world.pair()
  expect(await record()).toEqual(['connected', 0])

  // From here the queue grows by one for each obstacle: nobody signed in, a colleague, no network,
  // and the colleague again once the network is back. It falls from 4 to 0 when the owner returns.
  computer.owner = null
  expect(await record(true)).toEqual(['computer-account', 1])
  computer.owner = otherTeacher
  expect(await record()).toEqual(['auth', 2])
  phone.network.trouble = () => ({ request: 'failed' })
  expect(await record()).toEqual(['cached', 3])
  phone.network.trouble = () => undefined
  tab.setOnline(true)
  expect(await record()).toEqual(['auth', 4])
  computer.owner = defaultOwner
  expect(await record()).toEqual(['connected', 0])
  expect([astray, computer.inbox.records().length]).toEqual([[], saved])
})

test('corrected and voided without a computer: everything arrives in the order in which it was done', async () => {
  const world = hubPhone()
  const { phone, run, computer, open } = world
  await world.pair()
  const { hub } = open()
  await run(hub.account.verifyNativeAccount())
  phone.network.trouble = () => ({ request: 'failed' })
  const student = 'stu-50301'
  const test = {
    className: '五年级3班',
    classId: 'c503',
    peClassId: 'pe-c503',
    date: '2026-09-07',
    projectName: '跳绳',
    unit: '个',
  }
  const first = await run(
    hub.submission.submit('classscore', {
      ...test,
      scores: [{ student_uid: student, name: '某某', score: 120 }],
    }),
    100,
  )
  // The correction names a record that is itself still waiting, so it makes sense to the computer
  // only if it arrives second.
  const target = first.qid ?? ''
  const change = { target_qid: target, student_uid: student, base_revision: 0, base_raw: 120 }
  await run(
    hub.submission.submit('classscore', {
      ...test,
      submission_id: target,
      correction: { ...change, raw: 125 },
    }),
    100,
  )
  await run(hub.submission.submit('fitness', fitness(student, 9.1)))
  await run(hub.submission.submit('fitness', fitness(student, 8.8)))
  expect(hub.outbox.waitingCount()).toBe(4)
  phone.network.trouble = () => undefined
  await finish(world)
  const order = computer.inbox
    .records()
    .map(({ type, data }) => [type, 'correction' in data, data['records']])
  expect(order.filter(([type]) => type === 'classscore').map(([, correction]) => correction)).toEqual([
    false,
    true,
  ])
  // Order is checked within each type: 9.1 before 8.8 here, the score before its correction above.
  // Nothing is asserted about the order between the types.
  const runs = order.filter(([type]) => type === 'fitness').map(([, , records]) => JSON.stringify(records))
  expect([runs.length, runs[0]?.includes('9.1'), runs[1]?.includes('8.8')]).toEqual([2, true, true])
})
