/*
 * Drives the record outbox on a simulated phone against a simulated cloud. The tests cut a
 * submission short by a crash, a lost request, a lost reply or a failing save, then send again or
 * launch anew, and compare two things: what the cloud has booked and which submissions still wait
 * on the device. The recurring rule is that each score is booked once, with its last value, and
 * that nothing stays pending once that is confirmed. The last test covers stopwatch rounds, which
 * are checked on reading and marked by receipts.
 */
import { describe, expect, test } from 'vitest'
import { refusal } from '../testing/small-cloud.ts'
import { trainingPhone } from '../testing/test-training.ts'
import { describeRecordFailure } from './record-failure.ts'
import { stopwatchKey } from './stopwatch-rounds.ts'

const row = { athleteId: 'x1', score: 12.5, event: '100m' }
const BATCH = 'POST /records/batch'

describe('the outbox', () => {
  test('books a submission once, whichever write is the last before a crash', async () => {
    // Each pass takes a new phone and allows one write more before the crash. The loop ends with
    // the first pass in which the call gets through.
    for (let writes = 1, crashed = true; crashed; writes++) {
      const { launch, phone, cloud } = trainingPhone()
      const first = await launch()
      phone.crashAfterWrites(writes)
      crashed = !(await first.tab.outcome(first.recordsApi.create(row)))
      // Pins the number of crash points: passes 1 and 2 are cut off and pass 3 is not. Another
      // write in the submission path changes this number.
      if (!crashed) expect(writes).toBe(3)
      phone.crash()

      const { outbox } = await launch()
      // After the relaunch the retries must complete what was left, without booking the row a
      // second time if the cloud already had it.
      for (const intent of outbox.pendingRecordIntents()) await outbox.retryRecordIntent(intent)
      expect(cloud.records).toEqual([row])
      expect(outbox.pendingRecordIntents()).toEqual([])
    }
  })

  test('sends the same content under the same id after a lost reply, and after a save that failed behind the receipt', async () => {
    const { launch, phone, cloud } = trainingPhone()
    const page = await launch()
    phone.network.trouble = () => ({ reply: 'lost' })
    const failure = await phone.clock.until(page.recordsApi.create(row).catch((error) => error))
    expect(describeRecordFailure(failure)).toMatchObject({ kind: 'network', batchRolledBack: false })

    // Returning undefined lets the request and its reply pass, while the database fails from then
    // on. The cloud has therefore answered, but the phone cannot store that it did.
    phone.network.trouble = () => {
      page.trouble.database = true
      return undefined
    }
    await expect(page.recordsApi.create(row)).rejects.toThrow('待确认提交')
    phone.network.trouble = () => undefined
    page.trouble.database = false
    // The same content with its keys in another order and an undefined date must still be
    // recognised as the pending submission. Under a new id the cloud would book a second record.
    await page.recordsApi.create({ event: '100m', score: 12.5, athleteId: 'x1', date: undefined })
    expect(cloud.records).toEqual([row])
  })

  test('keeps the id when the save behind the receipt fails while the vault is closing', async () => {
    const { launch, phone, cloud } = trainingPhone()
    const page = await launch()
    const { vault } = page
    phone.network.trouble = () => {
      page.trouble.database = true
      // The listener unsubscribes before it closes the vault, so the closing starts only once, at
      // the first storage event after the failure was switched on.
      const stop = vault.subscribeTrainingStorage(() => {
        stop()
        vault.closeTrainingStorage().catch(() => undefined)
      })
      return undefined
    }
    await expect(page.recordsApi.create(row)).rejects.toThrow('待确认提交')
    await phone.clock.settle()
    phone.network.trouble = () => undefined
    page.trouble.database = false
    await page.recordsApi.create(row)
    expect(cloud.records).toEqual([row])
  })

  // The last column is how many submissions still wait. An uncertain outcome keeps the submission:
  // one row was sent, so a count of 2 does not add up, and a 500 does not settle whether it was
  // booked. The three clear refusals let it go, as discardRejected is set.
  test.each([
    ['an incomplete receipt', { count: 2 }, 'other', 1],
    ['a failure of the cloud', refusal(500), 'other', 1],
    ['a removed athlete', refusal(409, { removedIds: ['x1'] }), 'removed', 0],
    ['a foreign athlete', refusal(400, { message: '学生 x1 不属于本校' }), 'foreign', 0],
    ['a read-only assistant', refusal(403, { message: '只读助教' }), 'permission', 0],
  ])('%s', async (_, answer, kind, pending) => {
    const { launch, cloud } = trainingPhone()
    const { recordsApi, outbox } = await launch()
    cloud.routes[BATCH] = () => answer
    const failure = await recordsApi
      .batch([row], true, { current: () => true, discardRejected: true })
      .catch((e) => e)
    expect(describeRecordFailure(failure).kind).toBe(kind)
    expect(outbox.pendingRecordIntents()).toHaveLength(pending)
  })

  test('a correction keeps its row’s id across a reload, and its receipt ends the earlier batch', async () => {
    const { launch, phone, cloud } = trainingPhone()
    const first = await launch()
    const attempts = first.createScoreAttempts()
    const [sent] = attempts.prepare([row])
    phone.network.trouble = () => ({ request: 'failed' })
    await expect(first.recordsApi.batch(attempts.prepare([row]))).rejects.toMatchObject({ kind: 'network' })
    phone.network.trouble = () => undefined

    const next = await launch()
    const saved = JSON.parse(JSON.stringify(attempts.snapshot()))
    // The doubled snapshot lists the same attempt twice and must be refused as a whole.
    expect(() => next.createScoreAttempts([...saved, ...saved])).toThrow('待确认成绩格式无法核对')
    const restored = next.createScoreAttempts(saved)
    // A rejected correction must leave no trace: the next one still names 12.5 as its previous
    // content, not -1.
    restored.reject(restored.prepare([{ ...row, score: -1 }]))
    await next.recordsApi.batch(restored.prepare([{ ...row, score: 12.1 }]))
    // The record carries the id handed out before the reload. Its previousContent is the row of
    // the batch that was lost, with the missing date written as null.
    expect(cloud.records).toEqual([{ ...sent, score: 12.1, previousContent: { ...row, date: null } }])
    expect(next.outbox.pendingRecordIntents()).toEqual([])
  })

  // The extra brackets keep each list together as one argument, since the outer array of a case is
  // spread over the parameters.
  test.each([[['reply', 'request']], [['request', 'reply', 'request']]] as const)(
    'a score that is corrected after each of %j was lost is booked with its last value',
    async (lost) => {
      const { launch, phone, cloud } = trainingPhone()
      const { recordsApi, outbox, createScoreAttempts } = await launch()
      const attempts = createScoreAttempts()
      for (const [at, way] of lost.entries()) {
        // The scores are 13, 14 and so on, one for each loss. In the first case the reply to 13 is
        // lost and 14 never arrives, then 12.5 goes through and must be the only record.
        phone.network.trouble = () => ({ [way]: 'failed' })
        await expect(recordsApi.batch(attempts.prepare([{ ...row, score: 13 + at }]))).rejects.toThrow()
      }
      phone.network.trouble = () => undefined
      await recordsApi.batch(attempts.prepare([row]))
      expect(cloud.records).toMatchObject([row])
      expect(outbox.pendingRecordIntents()).toEqual([])
    },
  )

  describe('corrections in batches of several rows', () => {
    // All sends of one coach share the same attempts, so a later score for an athlete counts as a
    // correction of the earlier one.
    async function coach() {
      const { launch, phone, cloud } = trainingPhone()
      const { recordsApi, outbox, createScoreAttempts, tab } = await launch()
      const attempts = createScoreAttempts()
      // A failure is returned as a value, not thrown, so a test can go on after a lost send or
      // inspect the error.
      const send = (lost: 'request' | 'reply' | undefined, scores: Record<string, number>) => {
        phone.network.trouble = () => (lost ? { [lost]: 'failed' } : undefined)
        const rows = Object.entries(scores).map(([athleteId, score]) => ({ ...row, athleteId, score }))
        return recordsApi.batch(attempts.prepare(rows)).catch((error) => error)
      }
      // The default list is read anew at each call, so an index refers to what waits at that
      // moment, and -1 is the last entry. Passing a list keeps submissions from an earlier moment.
      // An index with no entry does nothing.
      const resend = async (at: number, listed = outbox.pendingRecordIntents()) => {
        phone.network.trouble = () => undefined
        const intent = listed.at(at)
        if (intent) await outbox.retryRecordIntent(intent)
      }
      const waiting = () => outbox.pendingRecordIntents().map(({ payload }) => payload['items'])
      return { send, resend, waiting, cloud, outbox, phone, tab, launch }
    }

    // The last column is what still waits after the newer batch is confirmed. If that batch held
    // both athletes, nothing is left of the older one; if it held only x1, the older one shrinks
    // to the row of x2.
    test.each([
      ['request', 'reply', { x1: 14, x2: 13 }, []],
      ['request', undefined, { x1: 14 }, [[{ athleteId: 'x2', score: 13 }]]],
      ['reply', undefined, { x1: 14 }, [[{ athleteId: 'x2', score: 13 }]]],
    ] as const)(
      'what is booked leaves the older batches: first %s lost, then %s of %j',
      async (first, then, scores, left) => {
        const { send, resend, waiting, cloud } = await coach()
        await send(first, { x1: 13, x2: 13 })
        await send(then, scores)
        // Only the first case loses its second send too, so the newer batch needs a resend before
        // its receipt can count.
        if (then) await resend(-1)
        expect(waiting()).toMatchObject(left)
        await resend(0)
        expect(cloud.records).toMatchObject([{ score: 14 }, { score: 13 }])
        expect(waiting()).toEqual([])
      },
    )

    test('the rest of a batch is booked once, whichever write is the last before a crash', async () => {
      for (let writes = 1, crashed = true; crashed; writes++) {
        const { send, resend, cloud, phone, tab, launch } = await coach()
        await send('request', { x1: 13, x2: 13 })
        await send('reply', { x1: 14 })
        phone.crashAfterWrites(writes)
        await tab.outcome(resend(1).then(() => resend(0)))
        crashed = !tab.alive
        phone.crash()

        const { outbox } = await launch()
        // This list is taken before the first retry, whose receipt may change the older batch. A
        // retry from it may therefore fail, and the second loop starts from a fresh list, where no
        // failure is accepted.
        for (const intent of outbox.pendingRecordIntents().reverse()) {
          await outbox.retryRecordIntent(intent).catch(() => undefined)
        }
        for (const intent of outbox.pendingRecordIntents()) await outbox.retryRecordIntent(intent)
        expect(cloud.records).toMatchObject([{ score: 14 }, { score: 13 }])
      }
    })

    test('a receipt leaves newer batches whole, and those with a row that has no id', async () => {
      const { send, resend, waiting, cloud, outbox, phone } = await coach()
      await send('reply', { x1: 13, x2: 13 })
      const [first] = outbox.pendingRecordIntents()
      // Puts a row without an id in front of the two rows that already wait, giving a batch that
      // cannot be matched row by row.
      const mixed = { ...first?.payload, items: [row, ...(waiting()[0] as object[])] }
      phone.network.trouble = () => ({ reply: 'failed' })
      await outbox.submitRecordIntent('/records/batch', mixed).catch(() => undefined)
      phone.clock.setWall('2026-09-01T08:00:00+08:00')
      await send('request', { x1: 14, x2: 13 })
      await resend(0)
      // Only the batch that was confirmed is gone. An empty object matches any row, so the first
      // entry checks the row without an id and that two more follow it.
      expect(waiting()).toMatchObject([
        [row, {}, {}],
        [{ score: 14 }, { score: 13 }],
      ])
      await resend(1)
      expect(waiting()).toMatchObject([[row, {}, {}]])
      await resend(0)
      // The mixed batch goes last and still holds 13 for x1, yet the booked 14 stays and only the
      // row without an id is added.
      expect(cloud.records).toMatchObject([{ score: 14 }, { score: 13 }, row])
    })

    test.each([
      { scores: [13, 14, 13], lost: ['reply', 'request', 'reply'] },
      { scores: [13, 15, 14, 13], lost: ['request', 'request', 'reply', 'reply'] },
      { scores: [13, 14, 13, 14], lost: ['reply', 'reply', 'reply'] },
      { scores: [13, 14, 15, 14, 15], lost: ['reply', 'request', 'request', 'request'] },
    ] as const)('of $scores, with $lost lost, the last one is booked', async ({ scores, lost }) => {
      const { send, resend, waiting, cloud, outbox } = await coach()
      // Past the end of lost the entry is undefined, so that send goes through.
      for (const [at, score] of scores.entries()) await send(lost[at], { x1: score })
      // When the last send was lost as well, everything that waits is sent again in listed order.
      // The list is fixed beforehand, so an entry may already be settled or changed when its turn
      // comes, and its failure is ignored.
      const listed = lost.length < scores.length ? [] : outbox.pendingRecordIntents()
      for (const at of listed.keys()) await resend(at, listed).catch(() => undefined)
      expect(cloud.records).toMatchObject([{ score: scores.at(-1) }])
      expect(waiting()).toEqual([])
    })

    test('a score is booked though the batch of its last correction can no longer be', async () => {
      const { send, cloud, outbox } = await coach()
      await send('reply', { x1: 13, x2: 13 })
      // This batch holds the last correction of x1, but its x2 of 13 is replaced by 15 in the next
      // send. It can no longer be booked as it stands, and x1 must still get from 13 to 16.
      await send('request', { x1: 14, x2: 13 })
      await send('reply', { x2: 15 })
      await send(undefined, { x1: 16, x2: 15 })
      expect(cloud.records).toMatchObject([{ score: 16 }, { score: 15 }])
      expect(outbox.pendingRecordIntents()).toEqual([])
    })

    test('a correction that another one has long replaced is not booked again', async () => {
      const { send, cloud } = await coach()
      await send('reply', { x1: 13, x2: 13 })
      await send('request', { x1: 14, x3: 14 })
      await send(undefined, { x1: 13 })
      await send('request', { x2: 14 })
      await send(undefined, { x1: 15, x2: 15 })
      // Exactly two records may exist. One for x3 would show that the lost batch with x1 at 14 had
      // been sent again, although x1 had long gone back to 13.
      expect(cloud.records).toMatchObject([{ score: 15 }, { score: 15 }])
    })

    test('of an earlier batch no further rows are sent again, and nothing after an uncertain outcome', async () => {
      const { send, cloud } = await coach()
      await send('reply', { x1: 13 })
      await send('request', { x1: 14, x2: 14 })
      const before = cloud.count(BATCH)
      const book = cloud.routes[BATCH]
      // The second call from here is answered with an empty object and books nothing; the others
      // reach the usual route.
      cloud.routes[BATCH] = (call) => (cloud.count(BATCH) === before + 2 ? {} : (book?.(call) ?? {}))
      expect(await send(undefined, { x1: 15 })).toMatchObject({
        message: expect.stringContaining('提交回执不完整'),
      })
      // Sending stops at the uncertain answer, so the new score of 15 is not sent after it.
      expect(cloud.count(BATCH)).toBe(before + 2)

      await send(undefined, { x1: 15 })
      // A single record shows that x2, which shared the lost batch with x1, was not sent along.
      expect(cloud.records).toMatchObject([{ score: 15 }])
    })
  })

  test('takes no 101st submission, and no other content under a known id', async () => {
    const { outbox, recordsApi } = await trainingPhone().launch()
    // Fills the outbox with 100 submissions, lap-id-100 to lap-id-199, so the next create is the
    // 101st.
    for (let count = 100; count < 200; count++) outbox.retainRecordIntent('/records', row, `lap-id-${count}`)
    await expect(recordsApi.create(row)).rejects.toThrow('请先到训练中心核对待确认记录')
    expect(() => outbox.retainRecordIntent('/records', { ...row, score: 1 }, 'lap-id-100')).toThrow(
      '原提交内容不一致',
    )
    // Retaining a known id with equal content is allowed even when the outbox is full, as it adds
    // nothing. Its retry then leaves 99.
    await outbox.retryRecordIntent(outbox.retainRecordIntent('/records', row, 'lap-id-100'))
    expect(outbox.pendingRecordIntents()).toHaveLength(99)
  })
})

test('a stopwatch round is read only when all of it agrees, and a receipt marks its lap once', async () => {
  const { stopwatches } = await trainingPhone().launch()
  const key = stopwatchKey('a1', 's1', 't1')
  // The score must agree with the lap's time: 105 ms is 0.105 s, which is 0.11 in hundredths, so
  // the 0.12 below makes the round unreadable.
  const submission = { athleteId: 'x1', event: '100m', date: 5, score: 0.11 }
  const lap = { id: 'lap-1', ms: 105, date: 5, athleteId: 'x1', saveState: 'saving' as const, submission }
  const round = { ...stopwatches.freshStopwatch('100m'), rosterIds: ['x1'], laps: [lap] }
  // Each change breaks one agreement: a lap id used twice, an athlete outside the roster, a saving
  // lap without its submission, a score that does not fit the time, and a prepared team t2 under
  // the key of t1.
  const broken = [
    { laps: [lap, lap] },
    { rosterIds: ['x2'] },
    { laps: [{ ...lap, submission: undefined }] },
    { laps: [{ ...lap, submission: { ...submission, score: 0.12 } }] },
    {
      prepared: {
        teamId: 't2',
        teamName: '',
        eventLabel: '',
        roster: [{ id: 'x1', name: '李明', className: '' }],
      },
    },
  ]
  for (const change of broken) {
    stopwatches.writeStopwatch(key, { ...round, ...change })
    expect(() => stopwatches.preparedStopwatches('a1', 's1')).toThrow('本机计时记录无法读取')
  }
  // Replaces the last broken round, which would otherwise still be stored under this key.
  stopwatches.writeStopwatch(key, round)
  const reconcile = () => stopwatches.reconcileStopwatchRounds([{ operationId: 'lap-1', recordId: 7 }])
  // The result is the number of laps newly marked, so the same receipt gives 1 and then 0.
  expect([reconcile(), reconcile()]).toEqual([1, 0])
  expect(stopwatches.readStopwatch(key)?.laps).toEqual([
    { ...lap, saveState: 'saved', saved: true, recordId: 7 },
  ])
})
