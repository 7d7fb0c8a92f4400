/*
 * Checks the order of the position groups and which bests are shown for a sport and position.
 */
import { expect, test } from 'vitest'
import { byPosition, metricOf } from './members.ts'

const member = (position: string) => ({ athleteId: 'x', name: '甲', position })

test('keepers come first, those without a position last, the others as they occur', () => {
  const groups = byPosition(['', '前锋', '后卫', '门将', '前锋'].map(member))
  expect(groups.map(({ position }) => position)).toEqual(['门将', '前锋', '后卫', '未分配位置'])
})

// The position counts in football but not in basketball. 75.3 seconds read as 1分15.30秒.
test.each([
  ['basketball', '门将', '助跑摸高 285厘米'],
  ['football', '门将', '暂无门将专项数据'],
  ['football', '前锋', '20米绕杆射门 1分15.30秒'],
])('the bests of a %s player as %s', (sport, position, text) => {
  expect(metricOf(sport, member(position), { bb_rim_touch: 285, fb_dribble_shoot: 75.3 })).toBe(text)
})
