/*
 * Checks how feeds are read from files and from the outbox, and what a merge does with results
 * that disagree. The outbox tests run on a map in memory that stands in for the phone's storage,
 * so each case goes through the real reading and joining code. File cases go in as JSON text, as
 * an import would.
 */
import { expect, test } from 'vitest'
import { feedFromFile, MAX_FILE_BYTES } from './feed-file.ts'
import { mergeFeed } from './merge-feed.ts'
import { feedFromQueue } from './queue-feed.ts'

const file = (members: object) => JSON.stringify({ format: 'pe-m-analysis-feed', version: 1, ...members })

/**
 * Puts each item under its own key, numbered by position. `ownerScope` comes before the spread, so
 * an item can name another owner.
 */
function outbox(...items: object[]) {
  const texts = new Map(
    items.map((item, at) => [`pe-m-queue-item:q${at}`, JSON.stringify({ ownerScope: 'me', ...item })]),
  )
  return feedFromQueue(
    { get: (key) => texts.get(key) ?? null, keys: () => [...texts.keys()] },
    { ownerScope: 'me' },
  )
}

const fitness = (items: object) => ({
  type: 'fitness',
  data: { batch_id: 'b', records: [{ student_uid: 'u', items }] },
})

// Each text gets past the checks before its own: `[]` is an object but has no format, and
// `fitness: []` passes as an object but has no `batches` list.
test.each([
  ['文件过大', ' '.repeat(MAX_FILE_BYTES + 1)],
  ['不是有效的 JSON', '{'],
  ['格式不对', '[]'],
  ['版本不支持：2', file({ version: 2 })],
  ['fitness.batches 必须是数组', file({ fitness: [] })],
])('a file is refused: %s', (message, text) => expect(() => feedFromFile(text)).toThrow(message))

test('a file never passes for another source, and keeps its demo mark through a merge', () => {
  const { feed } = feedFromFile(
    file({ source: { kind: 'computer', isDemo: true, at: '2026-01-01' }, nativeQueue: {} }),
  )
  expect(feed.source).toMatchObject({ kind: 'file', originalAt: '2026-01-01' })
  expect(feed.nativeQueue).toBeUndefined()
  expect(mergeFeed(feed, outbox().feed).source.kind).toBe('synthetic')
})

// The items are stored against their order. Place 1 gives 9 and 3, then place 2 replaces only the
// run, which leaves 8 and 3. The entrance items have no `updated_at`, so `at` decides, and the
// older one that is read last does not bring the deleted record back.
test('the outbox is read in its sending order, and only the teacher’s own', () => {
  const { feed, summary } = outbox(
    { ...fitness({ run_50m_s: 8 }), queueOrder: 2 },
    { ...fitness({ run_50m_s: 9, pull_up: 3 }), queueOrder: 1 },
    { ...fitness({ pull_up: 9 }), ownerScope: 'other' },
    { type: 'rollcall' },
    { type: 'entrance', at: '2026-01-02', data: { record_id: 'r', deleted: true } },
    { type: 'entrance', at: '2026-01-01', data: { record_id: 'r' } },
  )
  expect(feed.fitness.batches[0]?.records).toMatchObject([{ items: { run_50m_s: 8, pull_up: 3 } }])
  expect(feed.entrance.records).toMatchObject([{ deleted: true }])
  expect(summary).toMatchObject({ skipped: 1, otherOwner: 1 })
})

// The run changes from 9 to 8 in both sections. The fitness total goes because it was worked out
// from the 9; the term-end run loses its score because the outbox brings none, while the untouched
// jump keeps its 70.
test('a merged result does not stand beside the score or total of the old one', () => {
  const record = {
    student_uid: 'u',
    items: { run_50m_s: { raw: 9, score: 60 } },
    total: { city: { score: 60 } },
  }
  const student = { student_uid: 'u', raws: { 跑: '9', 跳: '2' }, scores: { 跑: 60, 跳: 70 } }
  const stored = feedFromFile(
    file({
      fitness: { batches: [{ batch_id: 'b', records: [record] }] },
      final: { batches: [{ id: 'f', students: [student] }] },
    }),
  )
  const final = {
    type: 'final',
    data: { batchId: 'f', itemName: '跑', rows: [{ student_uid: 'u', raw: 8 }] },
  }
  const merged = mergeFeed(stored.feed, outbox(fitness({ run_50m_s: 8 }), final).feed)
  expect(merged.fitness.batches[0]?.records[0]?.total).toBeUndefined()
  expect(merged.final.batches[0]?.students[0]?.scores).toEqual({ 跳: 70 })
})
