/*
 * Checks where a press on an entry leads and how the search finds entries. Each case starts from a
 * class with an active PE class in the app and overrides the facts that matter, then goes through
 * `sceneOf` and `openingOf` as a real press does.
 */
import { describe, expect, it } from 'vitest'
import type { ClassScope } from '../../../score-entry/class-scope/resolve.ts'
import { matchesScene, openingOf, type SceneFacts, sceneEntries, sceneOf } from './entries.ts'

const peScope: ClassScope = { state: 'active', peClassId: 'p7', rosterClassId: '7', name: '一班' }
const withClass: SceneFacts = {
  selected: { id: '7', name: '一班' },
  peScope,
  local: false,
  inApp: true,
  token: '',
}
/**
 * The number of the PE class is still there, so a refusal can come only from the state.
 */
const noPeClass: Partial<SceneFacts> = { peScope: { ...peScope, state: 'removed' } }
/**
 * On the phone's own roster `go-rollcall` opens without a `pcid`, while `go-points` is still
 * refused.
 */
const phoneOnly: Partial<SceneFacts> = { local: true, peScope: { ...peScope, state: 'unknown' } }
/**
 * The encoded name 一班, then its id.
 */
const C = 'c=%E4%B8%80%E7%8F%AD&cid=7'

describe('a press on an entry', () => {
  it.each<[string, Partial<SceneFacts>, string]>([
    ['go-rollcall', {}, `rollcall.html?${C}&pcid=p7`],
    ['go-rollcall', { token: 'k' }, `rollcall.html?${C}&pcid=p7&t=k`],
    ['go-rollcall', noPeClass, 'refusal'],
    ['go-rollcall', { selected: undefined }, 'refusal'],
    ['go-rollcall', phoneOnly, `rollcall.html?${C}`],
    ['go-points', phoneOnly, 'refusal'],
    ['go-class', { ...phoneOnly, selected: undefined }, 'local-roster.html'],
    ['go-fitness', { ...noPeClass, selected: undefined }, 'fitness.html?c='],
    ['go-team', {}, 'tab'],
    ['go-team', { inApp: false }, `team.html?${C}`],
    ['go-fitness-analysis', {}, 'analysis'],
  ])('%s %j leads to %s', (id, facts, expected) => {
    const entry = sceneOf(id)
    if (!entry) throw new Error(id)
    // The override is shallow: a case that changes `peScope` has to bring the whole of it.
    const opening = openingOf(entry, { ...withClass, ...facts })
    // Pages are compared by address, other openings by their kind alone.
    expect(opening.to === 'page' ? opening.address : opening.to).toBe(expected)
  })
})

it('finds an entry by every word of a search', () => {
  const found = (query: string) =>
    sceneEntries.filter((entry) => matchesScene(entry, query)).map(({ id }) => id)
  // Extra blanks do not count. `go-fitness` has 体测 as well, but not 查询.
  expect(found(' 体测  查询 ')).toEqual(['go-fitness-analysis'])
  // Both words exist, but in different entries.
  expect(found('体测 三跳')).toEqual([])
})
