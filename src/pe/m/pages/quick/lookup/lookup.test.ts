/*
 * Tests the lookup from outside, on a test phone but with the catalogue's own tables. The first
 * test types a text, chooses a project and reads the result; the second opens the lookup again to
 * see which city it begins with.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../../kit/env/test-env.ts'
import { createCatalogue } from '../../../../entrance/catalogue/catalogue.ts'
import { createLookup } from './lookup.ts'

/**
 * Handing in the same phone twice is what lets a stored city reach the second opening; without an
 * argument each call gets its own phone.
 */
const open = (phone = testPhone()) => createLookup(phone.openTab().env, createCatalogue())

// The first four forms all mean 3 × 60 + 40 = 220 seconds. 3.40 is read as 3.4 seconds and fails
// the range check instead.
test.each([
  [/1000米/, '3:40', { score: 10 }],
  [/1000米/, '3′40″', { score: 10 }],
  [/1000米/, ' 3分40秒 ', { score: 10 }],
  [/1000米/, '220', { score: 10 }],
  [/1000米/, '3.40', { problem: expect.stringContaining('请核对秒数') }],
  [/1000米/, '3:60', { problem: expect.stringContaining('格式待确认') }],
  [/1000米/, ' ', undefined],
  [/引体向上/, '12.5', { problem: '计次项目请输入整数' }],
  [/立定跳远/, '99999', { problem: expect.stringContaining('请核对单位') }],
])('in 杭州, %s with %j', (name, typed, expected) => {
  const lookup = open()
  const project = lookup.standard.value.projects.find((row) => name.test(row.name))
  if (!project) throw new Error('There is no such project')
  // This first scores the text for the project preset by the lookup; choosing the project then
  // scores the same text again, and that is the result compared.
  lookup.type(typed)
  lookup.chooseProject(project)
  expect(lookup.result.value).toEqual(expected)
})

test('the city is remembered; one that is not offered gives way to the first that is', () => {
  const phone = testPhone()
  open(phone).chooseRegion('330200')
  expect(open(phone).standard.value.region_name).toBe('宁波市')

  const beijing = open(testPhone({ local: { 'qk-region': '110000' } }))
  expect(beijing.regions.map(({ name }) => name)).not.toContain('北京')
  expect(beijing.standard.value.region_code).toBe(beijing.regions[0]?.code)
})
