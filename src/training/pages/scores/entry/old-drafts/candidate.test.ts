/*
 * Checks how old score drafts are converted, refused or offered for the current team, day and
 * item. A valid draft and its storage key serve as the base, and each case changes one thing about
 * them.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '../../../../../kit/time/cloud-days.ts'
import { findLegacyScoreCandidates, validateLegacyScoreCandidate } from './candidate.ts'
import { scoreInput } from './values.ts'

const at = Date.parse('2026-05-06T10:00:00+08:00')
const context = {
  userId: 'u',
  schoolId: 's',
  teamId: 't',
  date: '2026-05-06',
  eventKey: 'long_jump',
  memberIds: ['a', 'b'],
  now: at,
}
/**
 * The key nests JSON within JSON, and the desk name holds quotes, brackets and colons, so
 * splitting at colons alone would misread it.
 */
const keyOf = (object: string, userId = 'u') =>
  `pe-m-form-draft:team:${JSON.stringify([JSON.stringify([userId, 's']), 'desk]:"1'])}:${object}`
const OBJECT = `team:t:cloud:${encodeURIComponent('["u","s"]')}`
const score = { member_id: 'a', name: '张三', rawInput: '452cm', at }
const draft = (change: object = {}) =>
  JSON.stringify({ ids: ['b', 'a'], date: '2026-05-06', event: 'lj', pending: [score], ...change })

// 3′25″4 is 3 × 60 + 25.4 = 205.4. A second digit after ″ is refused, as are 60 seconds and a zero
// time. For lj a unit is required: 452 CM becomes 4.52, but a bare 4.52 throws.
test.each([
  ['1000m', '3′25″4', '205.4'],
  ['1000m', '3:25.4', '205.4'],
  ['1000m', '3′25″45', undefined],
  ['1000m', '3:60', undefined],
  ['100m', '0', undefined],
  ['lj', '452 CM', '4.52'],
  ['lj', '1.005米', '1.01'],
  ['lj', '4.52', undefined],
  ['sb', '21.5', '21.5'],
  ['sb', '2150cm', undefined],
])('%s: %s becomes %s', (event, raw, converted) => {
  if (converted) expect(scoreInput(raw, event)).toBe(converted)
  else expect(() => scoreInput(raw, event)).toThrow()
})

test.each([
  [{ unknown: 1 }, '未知字段'],
  [{ cloudRetry: {} }, '旧提交结果未确认'],
  [{ late: { a: 1 } }, '考勤标记'],
  [{ rawValue: '4' }, '编辑中'],
  [{ event: 'hj' }, '旧项目与当前录分项目不一致'],
  [{ ids: ['a', 'a'] }, '名单'],
  [{ eventDrafts: { lj: { pending: [] } } }, '旧项目草稿与当前待提交成绩不一致'],
  [{ pending: [score, score] }, '重复'],
  [{ pending: [{ ...score, at: at - DAY_MS }] }, '记录时间'],
])('a draft with %j is refused', (change, why) => {
  expect(() => validateLegacyScoreCandidate(keyOf(OBJECT), draft(change), context)).toThrow(why)
})

test("the team's drafts are offered or counted; those of others are passed over", () => {
  const keys = [
    keyOf(`${OBJECT}:roster:${encodeURIComponent('["a","b"]')}`),
    keyOf(`${OBJECT}:roster:${encodeURIComponent('["a"]')}`),
    keyOf(`${OBJECT}:t:task`),
    keyOf('team:t'),
    keyOf('team:t2'),
    keyOf(OBJECT, 'colleague'),
  ]
  const storage = { keys: () => keys, get: () => draft() }
  // Only the first key's roster matches both members. The next three belong to the team but are
  // counted as blocked; t2 and the colleague are not counted.
  expect(findLegacyScoreCandidates(storage, context)).toMatchObject({
    candidates: [{ key: keys[0], inputs: { a: '4.52' } }],
    blocked: 3,
  })
  // Ninety days on, the one good draft is blocked too, which makes four.
  expect(findLegacyScoreCandidates(storage, { ...context, now: at + 90 * DAY_MS }).blocked).toBe(4)
})
