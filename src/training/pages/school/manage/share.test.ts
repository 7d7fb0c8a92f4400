/*
 * Pins the route for each kind of share: colleagues get the code, parents only the school, a
 * missing code leads home, and a missing school gives no route.
 */
import { expect, test } from 'vitest'
import { shareOf } from './share.ts'

const school = { schoolId: 's1', name: '一中', role: 'owner' } as const

test.each([
  ['colleagues', shareOf(school, 'ABCDEF'), '/packages/school/index?invite=ABCDEF&sid=s1'],
  ['parents', shareOf(school, 'ABCDEF', 'parent-instructions'), '/packages/parent/index?school=s1'],
  ['anybody before a code is made', shareOf(school, ''), '/pages/home/index'],
  ['anybody without a school', shareOf(undefined, 'ABCDEF'), undefined],
])('the link for %s', (_, share, route) => {
  expect(share.route).toBe(route)
})
