/*
 * Tests the helpers that take scores in: matching a phone's row to a student, comparing batches
 * with the roster, choosing two batches to compare, wording error codes and confirming a write.
 * The people shared between the cases have the same name and class and differ by uid alone.
 * Storage is played by small hand-made objects, so a failing or forgetful store needs no browser.
 */
import { expect, test } from 'vitest'
import { defaultComparePair } from './compare-pair.ts'
import { matchIngestRow, type Person } from './match-row.ts'
import { rosterDivergence } from './roster-divergence.ts'
import { standardErrorText } from './standard-error-text.ts'
import { verifiedWrite } from './verified-write.ts'

/**
 * The class is spelt 五(1)班 here but 五1班 in the matched row below, so a hit by name also depends on
 * normClass giving both the same key.
 */
const zhang = (student_uid = '', className = '五(1)班') => ({ student_uid, name: '张三', className })
const [old, u1, u2] = [zhang(), zhang('u1'), zhang('u2')]

// The `listed` column is the roster's row for the uid. It turns a mismatch into a new row when u1
// is the one namesake, but not when `old` is there too, since `old` might be u2.
test.each<[what: string, batch: Person[], uid: string, listed: Person | null, match: object]>([
  [
    'the uid decides, also after a new name',
    [u1, { ...u2, name: '张叁' }],
    'u2',
    null,
    { hit: { ...u2, name: '张叁' } },
  ],
  ['a namesake never gets it', [u1], 'u2', null, { mismatch: [u1] }],
  ['the roster vouches for a second namesake', [u1], 'u2', u2, { hit: null }],
  ['but not beside one without a uid', [u1, old], 'u2', u2, { mismatch: [u1] }],
  ['an old batch has no uids', [old], 'u2', u2, { hit: old }],
  ['the roster knows another class', [old], 'u2', zhang('u2', '五2班'), { identityMismatch: true }],
  ['a row without uid prefers the one who has one', [old, u1], '', null, { hit: u1 }],
  ['and cannot choose between two', [u1, u2], '', null, { ambiguous: [u1, u2] }],
  ['a namesake of another class is somebody else', [zhang('u1', '五2班')], '', null, { hit: null }],
])('%s', (_, batch, student_uid, listed, match) => {
  expect(matchIngestRow(batch, { student_uid, name: ' 张三' }, '五1班', listed)).toEqual(match)
})

test('batches and roster are compared without changing either', () => {
  const from = (...batches: string[]) => batches.map((b) => ({ s: 'final-score', b }))
  const roster = [
    { ...u1, sourceRefs: from('gone') },
    { ...zhang('u2', '501班'), sourceRefs: from('gone', 'b1') },
    { student_uid: 'u3', name: '李四', sourceRefs: from('gone'), edited: true },
    { student_uid: 'u4', name: '王五', sourceRefs: [...from('gone'), { s: 'fitness' }] },
  ]
  const named = { name: '张三', className: '五(1)班' }
  // u1 is an orphan because its one source is gone. u2 still has b1, u3 was edited and u4 has
  // another source. `old` has no uid to look up, so u9 alone is missing.
  expect(rosterDivergence([{ id: 'b1', students: [u2, old, zhang('u9')] }], roster)).toEqual({
    missingInRoster: [{ batchId: 'b1', batchName: '', uid: 'u9', ...named }],
    orphanRoster: [{ uid: 'u1', ...named, batchIds: ['gone'] }],
    uidClashes: [{ ...named, uids: ['u1', 'u2'] }],
  })
})

test('code words become texts for the teacher', () => {
  expect(standardErrorText('invalid-item：跳绳')).toContain('项目「跳绳」的名称')
  expect(standardErrorText('duplicate-item')).toContain('有项目名重复')
  // An inherited property name must get the general text, which is why the texts are looked up in
  // a Map.
  expect(standardErrorText('constructor')).toBe('标准导入失败：请检查模板列和数值。')
})

test('a comparison starts with the last two batches that have students', () => {
  const [a, b, c] = [{ id: 'a', students: [u1] }, { id: 'b' }, { id: 'c', students: [u1] }]
  // With b empty, a and c are the last two filled batches. With fewer than two filled, empty ones
  // count again, and an entry without an id never does.
  expect([[a, b, c], [a, b], [a, {}], []].map(defaultComparePair)).toEqual([
    { aId: 'a', bId: 'c' },
    { aId: 'a', bId: 'b' },
    { aId: 'a', bId: '' },
    { aId: '', bId: '' },
  ])
})

test('a write counts only when it is read back', () => {
  const full = new Error('full')
  const fail = () => {
    throw full
  }
  const unread = { ok: false, error: new Error('写入后读回不一致（存储可能已满或被占用）') }
  expect(verifiedWrite({ setItem() {}, getItem: () => '7' }, 'key', 7)).toEqual({ ok: true })
  expect(verifiedWrite({ setItem() {}, getItem: () => '6' }, 'key', 7)).toEqual(unread)
  // A read that throws counts as a failed read-back, whereas a write that throws passes on its own
  // error.
  expect(verifiedWrite({ setItem() {}, getItem: fail }, 'key', 7)).toEqual(unread)
  expect(verifiedWrite({ setItem: fail, getItem: () => '7' }, 'key', 7)).toEqual({ ok: false, error: full })
})
