/*
 * Pins down when a figure is over its limit: breaking either bound is enough.
 */
import { expect, it } from 'vitest'
import { exceeds, type Figure } from './measure.ts'

// 20 over 10 is exactly 2 and still passes, because the comparison is strict.
it.each<[string, Omit<Figure, 'of' | 'what' | 'unit'>, boolean]>([
  ['no limit', { value: 99, reference: 1 }, false],
  ['within twice its reference', { value: 20, reference: 10, limit: { times: 2 } }, false],
  ['beyond twice its reference', { value: 21, reference: 10, limit: { times: 2 } }, true],
  ['within its ratio, beyond its value', { value: 6, reference: 5, limit: { value: 5, times: 2 } }, true],
])('a figure with %s', (_, figure, over) => {
  expect(exceeds({ of: 'page', what: 'usable', unit: 'ms', ...figure })).toBe(over)
})
