/*
 * Runs corrections, reversals and single scores through the store's public calls against a fresh
 * test computer for each case. The steps within a test build on each other: each operation names
 * the revision that the last commit left. Some tests reach past the store through the wrapped
 * database, to set up an older binding form or to damage stored data. Refusals are checked by
 * their code, and where it matters also by what is left in the store.
 */
import { wrap } from 'idb'
import { expect, test } from 'vitest'
import { canonicalText } from '../../../kit/text/canonical-text.ts'
import { createBuiltinRulePackage } from '../rules/package.ts'
import { imported, testComputer } from '../store/testing/computer.ts'
import { syncScoreRuleVersion } from '../tables/lookup-tables.ts'
import { GENERATIONS, LATEST } from './generations.ts'
import { allowed, sender } from './testing/sender.ts'

const rulePackage = await createBuiltinRulePackage()
const PK = 'b1|G0|0'
/**
 * The numbers given to score are the operation's id, its base revision and the value; reverse
 * takes its own id, the base revision and the id to undo. So reverse(11, 1, 10) is operation 11,
 * based on revision 1, undoing operation 10.
 */
const { binding, score, remove, reverse } = sender(rulePackage.key, PK)
/**
 * Without the confirmation, addBinding takes only records whose baseline is 'exact-file', so the
 * imported ones must count as such.
 */
const REQUEST = { binding, rulePackage, confirmLegacyUnknown: false }

async function withBatch() {
  const computer = testComputer()
  const { store } = computer.openWindow()
  await store.saveBatch({ batch_id: 'b1' }, imported(2, 2))
  const database = wrap(await store.open())
  // Gives the outcome as one text, such as 'committed 1'; a refusal still rejects.
  const apply = async (sent: object) => {
    const { receipt } = await store.applyInboundCorrectionOnce(allowed(sent))
    return `${receipt.status} ${receipt.revision}`
  }
  return { ...computer, store, database, apply, record: () => database.get('records', PK) }
}

test('members are sorted as texts', () => {
  // As text '10' sorts before '2', although a JavaScript object lists whole-number keys by size.
  // Negative zero is written as 0, and nested members are sorted too.
  expect(canonicalText({ 2: [{ d: null, c: '甲' }], 10: -0 })).toBe('{"10":0,"2":[{"c":"甲","d":null}]}')
})

test.each(GENERATIONS)('a $mode binding takes a score and its reversal', async (generation) => {
  const { store, database, apply, record } = await withBatch()
  await store.bindInboundCorrectionTarget(REQUEST)
  const [row] = await database.getAll('sync_bindings')
  // The store makes new bindings in the latest form only, so the row is rewritten here to give the
  // older generation a binding to work on.
  const baselineState = generation.write(LATEST.read(row.baselineState))
  await database.put('sync_bindings', { ...row, bindingMode: generation.mode, baselineState })
  // Taken after binding, which may itself give the record a history.
  const before = await record()

  expect(await apply(score(10, 0, 10.2))).toBe('committed 1')
  expect((await record()).total.single.score).toBeGreaterThan(60)
  expect(await store.readCommittedScoreReceipt(allowed(score(10, 0, 10.2)))).toMatchObject({ revision: 1 })
  expect(await apply(reverse(11, 1, 10))).toBe('committed 2')
  expect(await record()).toEqual(before)
  expect(await database.getAll('sync_inbound')).toMatchObject(
    Array(2).fill({ auditVersion: generation.auditVersion }),
  )
  // A reversal cannot be reversed, even as the latest operation on the right base.
  await expect(apply(reverse(12, 2, 11))).rejects.toThrow('SYNC_REVERSAL_TARGET_INVALID')
  // The base is current, but the run is empty again and there is nothing to delete. The conflict
  // leaves the revision at 2, so the next score still builds on 2.
  expect(await apply(remove(13, 2))).toBe('conflict 2')
  expect(await apply(score(14, 2, 9.9))).toBe('committed 3')
  expect(await apply(reverse(15, 3, 14))).toBe('committed 4')
})

test('a refused correction leaves nothing', async () => {
  const { store, apply, contents } = await withBatch()
  await store.bindInboundCorrectionTarget(REQUEST)
  await apply(score(10, 0, 10.2))
  await apply(score(11, 1, 10))
  const before = await contents()
  const next = allowed(score(12, 2, 9))
  // In order: id 10 again with another value; undoing 10 although 11 came later; a run of 1 s,
  // which cannot be scored; a student without a binding; a text that is not the canonical one; an
  // authorization that answers with a promise instead of true; and an empty receipt.
  const refused: [string, object][] = [
    ['SYNC_OPERATION_COLLISION', allowed(score(10, 0, 9))],
    ['SYNC_REVERSAL_TARGET_INVALID', allowed(reverse(12, 2, 10))],
    ['SYNC_CORRECTION_STATE_INVALID', allowed(score(12, 2, 1))],
    ['SYNC_BINDING_NOT_FOUND', allowed(sender(rulePackage.key, PK, 1).score(12, 0, 9))],
    ['INVALID_SCORE_OPERATION', { ...next, canonical: JSON.stringify(score(12, 2, 9).operation) }],
    ['SYNC_AUTHORIZATION_REQUIRED', { ...next, authorizeBinding: async () => true }],
    ['FITNESS_SYNC_STORAGE_FAILED', { ...next, validateReceipt: () => ({}) }],
  ]
  for (const [code, input] of refused) {
    await expect(store.applyInboundCorrectionOnce(input)).rejects.toMatchObject({ code })
  }
  await expect(store.deleteBatch('b1')).rejects.toThrow('FITNESS_SYNC_PROTECTED')
  // Compared once after all refusals, and before setExempt, which changes the store itself.
  expect(await contents()).toEqual(before)

  await store.setExempt('b1', [
    { seq: 1, grade: 2, grade_text: '', class_text: '二(3)班', name: '学生0', note: '' },
  ])
  await expect(apply(score(12, 2, 9))).rejects.toThrow('SYNC_EXEMPT_REVIEW_REQUIRED')
  // An exempt student takes no new score but can still lose one. Id 12 and base 2 still work, so
  // the refused attempts used up neither.
  expect(await apply(remove(12, 2))).toBe('committed 3')
})

test.each(['record', 'history'])(
  'nothing is reversed over a %s that was changed behind the store',
  async (changed) => {
    const { store, database, apply, record } = await withBatch()
    await store.bindInboundCorrectionTarget(REQUEST)
    await apply(score(10, 0, 10.2))
    await apply(score(11, 1, 10))
    // One case changes a total that the last operation wrote; the other removes a row, leaving
    // fewer entries than the binding's revision counts.
    if (changed === 'record')
      await database.put('records', { ...(await record()), total: { single: { score: 99 } } })
    else await database.delete('sync_inbound', (await database.getAllKeys('sync_inbound'))[0] ?? '')
    // The base is right and 11 is the latest operation, so only the change made behind the store
    // can be the cause.
    await expect(apply(reverse(12, 2, 11))).rejects.toThrow('SYNC_REVERSAL_TARGET_INVALID')
  },
)

test('a first score brings its binding, and a confirmed one counts only for what was seen', async () => {
  const { store, record } = await withBatch()
  const batch = canonicalText(store.index().batches[0])
  const initial = { ...REQUEST, expectedRecord: canonicalText(await record()), expectedBatch: batch }
  const first = (value: number) =>
    store.applyReceivedScoreOnce({ correction: allowed(score(10, 0, value)), initial })
  await expect(first(1)).rejects.toThrow('SYNC_CORRECTION_STATE_INVALID')
  // The binding came with the refused score, so neither may remain.
  expect(await store.readBoundRulePackageForRecord(PK)).toBeNull()
  // The second sending succeeds although the record no longer has the expected text: a repeat is
  // answered from the earlier decision.
  expect([await first(10), await first(10)]).toMatchObject([{ replayed: false }, { replayed: true }])
  expect(await store.readBoundRulePackageForRecord(PK)).toEqual(rulePackage)

  const bound = canonicalText(await store.readCorrectionBindingForRecord(PK))
  const confirm = (seen: string) =>
    store.applyConfirmedScoreOnce({
      correction: allowed(score(11, 1, 9)),
      expected: { record: seen, batch, binding: bound },
    })
  // This text dates from before the first score, so it no longer fits the record.
  await expect(confirm(initial.expectedRecord)).rejects.toThrow('SYNC_BINDING_TARGET_CHANGED')
  expect((await confirm(canonicalText(await record()))).receipt.revision).toBe(2)
})

test('a single score fills an empty run once, and a voided row is bound to nobody', async () => {
  const { store, record } = await withBatch()
  await store.voidBatchRecords('b1', (row) => row.student_uid === 'G1')
  const voided = (rules: string) => sender(rules, 'b1|G1|1', 1).binding
  // toThrow with a text looks for a part of the message, so the end of the code is enough.
  await expect(store.bindInboundScoreTarget(voided(syncScoreRuleVersion()))).rejects.toThrow('TARGET_INVALID')
  await expect(
    store.bindInboundCorrectionTarget({ ...REQUEST, binding: voided(rulePackage.key) }),
  ).rejects.toThrow('TARGET_INVALID')

  const single = sender(syncScoreRuleVersion(), PK)
  await store.bindInboundScoreTarget(single.binding)
  const send = (id: number, base: number, value: number) =>
    store.applyInboundScoreOnce(allowed(single.score(id, base, value)))
  // The refused value uses up neither id 10 nor revision 0; both serve again in the next call.
  await expect(send(10, 0, 4.9)).rejects.toThrow('INVALID_SCORE_OPERATION')
  // Operation 11 has the current base but finds the run filled, so it ends in a conflict and the
  // 10 stays.
  expect([await send(10, 0, 10), await send(10, 0, 10), await send(11, 1, 9)]).toMatchObject([
    { receipt: { status: 'committed', revision: 1 }, replayed: false },
    { receipt: { status: 'committed', revision: 1 }, replayed: true },
    { receipt: { status: 'conflict', revision: 1 } },
  ])
  expect(await record()).toMatchObject({
    items: { run_50m_s: { raw: 10 } },
    total: { single: { score: expect.any(Number) } },
  })
})
