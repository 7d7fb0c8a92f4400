/*
 * Checks the feed builder through the published PE_M_HISTORY object, feeding it small mirrors made
 * by hand. The cases cover what is dropped, what is flagged and how each kind of loss is named,
 * then the sensitive-key gate and the workspace hash.
 */
import { expect, test } from 'vitest'
import { PE_M_HISTORY } from './pe-m-history.ts'

const { buildAnalysisFeed, assertNoSensitive, workspaceHashOf } = PE_M_HISTORY

/**
 * Values are stored as JSON text, because a slot that holds anything but text is read as damaged.
 */
const stored = (key: string, value: unknown) => ({ [`mingtai.${key}`]: JSON.stringify(value) })

/**
 * All rows fall into the one listed batch 'b', since rows of an unlisted batch would not show up
 * in the feed.
 */
const fitnessOf = (rows: object[]) =>
  buildAnalysisFeed({
    localStorage: stored('pe-fitness.v1', { batches: [{ batch_id: 'b' }] }),
    indexeddb: {
      'mingtai-pe-fitness': { records: rows.map((row, key) => [key, { batch_id: 'b', ...row }]) },
    },
  })

test('a fitness row loses what is private, and is flagged when it loses anything else', () => {
  // Five rows give four records, as the voided one goes. The exemption reason and student number
  // vanish without a flag, while the 'phys' anomaly and the flag 'odd' each count as a break. A
  // cleared anomaly and the range notes do not.
  const { feed, meta } = fitnessOf([
    { match: { name: '王', student_number: '7' }, exempt: '哮喘', flags: ['免测', 'score:builtin'] },
    { items: { pull_up: { raw: 99, anomaly: 'phys' } } },
    { flags: ['odd'] },
    { _voidedAt: '2026-01-01' },
    {
      items: { pull_up: { raw: 99, score: 100, anomaly: 'cleared' } },
      flags: ['range:skip', 'range-policy:20261005'],
    },
  ])
  const total = { national: {}, city: {}, single: {} }
  expect(feed.fitness.batches[0]?.records).toEqual([
    { name: '王', items: {}, total, flags: ['免测'] },
    { items: { pull_up: { raw: 99 } }, total, flags: ['异常'] },
    { items: {}, total, flags: ['异常'] },
    { items: { pull_up: { raw: 99, score: 100 } }, total, flags: [] },
  ])
  expect(feed.fitness.incompleteReason).toBe('data-invalid')
  // Two rows broke the contract, but only the first break is put into words.
  expect(meta.warnings).toHaveLength(1)
})

test('what is cut short, not mirrored or damaged says so', () => {
  // One row more than the limit. Truncation marks the section incomplete without giving a reason,
  // hence the empty text below.
  const cut = fitnessOf(Array(20_001).fill({}))
  expect(cut.meta.counts.fitnessRecords).toBe(20_000)
  expect(cut.feed.fitness).toMatchObject({ truncated: true, incomplete: true, incompleteReason: '' })
  // Three cases at once: a team is listed but no IndexedDB was captured, '{' does not parse as
  // JSON, and fitness has no index at all, which counts as complete.
  const { feed } = buildAnalysisFeed({
    localStorage: {
      ...stored('pe-team.v1', { teams: [{ team_id: 't' }] }),
      'mingtai.pe-entrance-exam.v1': '{',
    },
  })
  expect(feed).toMatchObject({
    team: { incompleteReason: 'idb-missing', teams: [{ team_id: 't' }] },
    entrance: { incompleteReason: 'storage-invalid' },
    fitness: { incomplete: false },
  })
})

test('a term-end student gets the uid of a unique number, which itself stays behind', () => {
  // Number 2 is on the roster twice and so yields no uid. 备注 is not an item of the batch, so its
  // value must not travel.
  const students = [{ id: '1', scores: { 跳绳: 80, 备注: '病' } }, { id: '2' }]
  const roster = ['1', '2', '2'].map((student_number) => ({
    student_number,
    student_uid: `u${student_number}`,
  }))
  const batches = [{ id: 'f', name: null, date: '', items: [{ name: '跳绳' }], students }]
  const { feed } = buildAnalysisFeed({
    localStorage: { ...stored('students.v1', roster), ...stored('pe-final-score.v1', { batches }) },
  })
  expect(feed.final.batches[0]?.students).toEqual([
    { student_uid: 'u1', raws: {}, scores: { 跳绳: 80 } },
    { raws: {}, scores: {} },
  ])
})

test('an entrance record without its snapshot keeps only an official total', () => {
  // The key 'gone' matches no snapshot, so the stored 38 gives way to the official "36", turned
  // into a number. The deleted record leaves a list of one.
  const records = [{ standard_snapshot_key: 'gone', total: 38, official_score: '36' }, { deleted: true }]
  const { feed } = buildAnalysisFeed({ localStorage: stored('pe-entrance-exam.v1', { records }) })
  expect(feed.entrance.records).toMatchObject([{ total: 36, std_projected: false }])
})

test('the gate names the path of a sensitive key, and the hash ignores order', () => {
  // The gate looks into nested lists and finds the key despite its capitals; the message spells it
  // as given.
  expect(() => assertNoSensitive({ a: [{ Guardian_Phone: 1 }] })).toThrow('$.a[0].Guardian_Phone')
  expect(assertNoSensitive({ guardianName: 1 })).toBe(true)
  // These are the standard 32-bit FNV-1a values for no input and for "a", so a change of algorithm
  // would show here.
  expect([workspaceHashOf([]), workspaceHashOf(['a'])]).toEqual(['811c9dc5', 'e40c292c'])
  // Empty ids are ignored too, so a student without a uid does not alter the workspace.
  expect(workspaceHashOf(['b', 'a'])).toBe(workspaceHashOf(['a', 'b', '']))
})
