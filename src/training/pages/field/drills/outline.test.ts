/*
 * Checks the copied text for 甲, 乙, 甲: both 甲 stand under their category, 乙 under the fallback
 * heading, and 3 × 5 gives 15 minutes.
 */
import { expect, test } from 'vitest'
import { outlineText } from './outline.ts'

test('an outline is copied by category, in the order of first appearance', () => {
  const drill = (key: string) => ({ key, name: key, points: '要点', minutes: 5, intensity: 1, group: '两人' })
  const items = ['甲', '乙', '甲'].map(drill)
  expect(
    outlineText({ sport: 'football', items }, [{ category: '热身', drills: [drill('甲')] }]).split('\n'),
  ).toEqual([
    '【足球训练提纲 · 共3项 · 约15分钟】',
    '',
    '▎热身',
    '· 甲（5分钟）：要点｜组织：两人',
    '· 甲（5分钟）：要点｜组织：两人',
    '',
    '▎训练内容',
    '· 乙（5分钟）：要点｜组织：两人',
  ])
})
