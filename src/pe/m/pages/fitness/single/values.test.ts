/*
 * Checks the reading of typed results, project by project, with one table of texts and their
 * stored values and one of texts that must be refused.
 */
import { expect, test } from 'vitest'
import { PROJECTS } from '../opening/projects.ts'
import { manualRawValue } from './values.ts'

test.each<[string, Record<string, number>, string[]]>([
  [
    'run_800m_ms',
    { 4: 240_000, 10: 10_000, 218: 218_000, 3.38: 218_000, 3.5: 230_000, '3:5': 185_000, '4.': 240_000 },
    ['3.78', '3:60', '3.385', '0', '0:00', ''],
  ],
  ['run_1000m_ms', { '3′38″': 218_000, '3分38.5秒': 218_500, 75.5: 75_500, 215000: 215_000 }, ['-4']],
  ['run_50m_s', { 8.05: 8.05 }, ['8.123', '1e1', '0x10', '0', '0.00']],
  ['sit_and_reach_cm', { '-5.5': -5.5, 0: 0 }, ['5.55', '-']],
  ['standing_long_jump_cm', { 185.5: 185.5 }, ['-5.5', '185.55']],
  ['pull_up', { 0: 0, 12: 12 }, ['12.5']],
])('typed results of %s', (key, read, refused) => {
  // A key that matches no project yields an empty list, so the comparison with the expected values
  // fails instead of passing unnoticed.
  const values = (texts: string[]) =>
    PROJECTS.filter(({ k }) => k === key).flatMap((project) =>
      texts.map((text) => manualRawValue(text, project)),
    )
  // Integer-like keys are listed first in an object, but keys and values share the same order, so
  // the pairs still match.
  expect(values(Object.keys(read))).toEqual(Object.values(read))
  expect(values(refused)).toEqual(refused.map(() => undefined))
})
