/*
 * Checks how raw results become numbers, seconds, scores and grades. Most cases take their project
 * from the built-in tables, so the expected values hold only as long as those ladders stay as they
 * are. A result is first read as a number, then judged for plausibility or matched against the
 * rungs, and null stands for "no score" throughout, apart from a real 0.
 */
import { describe, expect, test } from 'vitest'
import { aProject, builtIn, builtInProject } from '../testing/standards.ts'
import { gradeBandOf, gradeLabelOf, gradeSummaryText } from './grade-bands.ts'
import { mean, numText } from './numbers.ts'
import { scoreProject } from './project-score.ts'
import { clockText, longRunSeconds, rawNumber, subMinuteProject, validRaw } from './raw-result.ts'

describe('reading a result', () => {
  test('takes whole numbers only, and never makes 0 of nothing', () => {
    expect(['　７．３ ', '.5', '1e2', '0x10', -0.5].map(numText)).toEqual([7.3, 0.5, 100, 16, -0.5])
    // The two parsed values have a `toString` that is no function, so converting them with
    // `String()` would throw; they must read as null like the rest.
    const unreadable = [
      '',
      ' ',
      null,
      '1,5',
      '5kg',
      'Infinity',
      Number.NaN,
      true,
      JSON.parse('{"toString":1}'),
      JSON.parse('[{"toString":1}]'),
    ]
    expect(unreadable.map(numText)).toEqual(unreadable.map(() => null))
    expect([mean([10, '9.5', null, 'x']), mean([])]).toEqual([9.75, null])
  })

  // The clock form needs minutes, so "218秒" fails, and it matches ASCII digits only, so a
  // full-width clock fails too. Seconds are not limited to 59: "3:75" is 3 × 60 + 75 = 255.
  test.each([
    ['秒', '3:38.5', 218.5],
    ['秒', '3 分 38 秒', 218],
    ['秒', '3′38″', 218],
    ['秒', '3:75', 255],
    ['秒', '218秒', null],
    ['秒', '３:３８', null],
    ['米', '3:38', null],
  ])('in %s, %s is %s', (unit, text, value) => {
    expect(rawNumber({ unit }, text)).toBe(value)
  })

  // Null rejects an entry, undefined hands it back to the caller. "3.5" pads its fraction to "50"
  // and gives 180 + 50 = 230, while "3.60" has no valid seconds. "47.3" is kept because it is
  // already plausible as seconds on that ladder; "1.05" is not, so it becomes 60 + 5.
  test.each([
    ['hz_m_1000m', '4', 240],
    ['hz_m_1000m', '10', 10],
    ['hz_m_1000m', '３．３８', 218],
    ['hz_m_1000m', '3.5', 230],
    ['hz_m_1000m', '4.', 240],
    ['hz_m_1000m', '60.5', 60.5],
    ['hz_m_1000m', 3.3800000000000003, 218],
    ['hz_m_1000m', '3.60', null],
    ['hz_m_1000m', '3.381', null],
    ['hz_m_1000m', 3.385, null],
    ['hz_m_1000m', -1, null],
    ['hz_m_1000m', '3:38', undefined],
    ['cs_m_1000m', '3.38', 218],
    ['yz_m_50m', '7.3', undefined],
    ['cs_m_basketball', '12', undefined],
    ['gz_p3_m_football', '47.3', 47.3],
    ['gz_p3_m_football', '47.75', 47.75],
    ['gz_p3_m_football', '1.05', 65],
    ['xa_p4_f_bb_half', '1.05', 65],
  ])('typed for %s, %j means %s seconds', (id, typed, seconds) => {
    expect(longRunSeconds(builtInProject(id), typed)).toBe(seconds)
  })

  // Bounds above 3600 s are dropped before the ladder is compared with one minute; otherwise the
  // open-ended rung would make the sprint a long run.
  test('a sprint with an open-ended last rung is still a sprint', () => {
    const sprintOrNot = ['yz_m_50m', 'yz_m_1000m', 'hz_rope'].map((id) =>
      subMinuteProject(builtInProject(id)),
    )
    expect(sprintOrNot).toEqual([true, false, false])
  })

  test('writes seconds as a clock', () => {
    // 119.999 leaves 59.999 s after one minute, which rounds to 60 and has to carry into "2:00"
    // instead of showing "1:60".
    expect([218.5, 65.5, 119.999, 0, -1].map(clockText)).toEqual(['3:38.5', '1:05.5', '2:00', '0:00', ''])
  })

  // The limits follow from the ladder: half the fastest bound for times (220 × 0.5 = 110), one and
  // a half times the highest bound otherwise (185 × 1.5 = 277.5), and the full score for a project
  // scored by hand.
  test.each([
    ['hz_m_1000m', [110, 3600], [109.9, 3601]],
    ['hz_rope', [0, 277.5], [-1, 278, 'x']],
    ['qz_health', [0, 4], [4.5, -1]],
  ])('%s accepts %j and refuses %j', (id, plausible, implausible) => {
    const accepted = [...plausible, ...implausible].filter((raw) => validRaw(builtInProject(id), raw))
    expect(accepted).toEqual(plausible)
  })
})

describe('scoring a project', () => {
  const examples: Record<string, Record<number, number | null>> = {
    hz_m_1000m: { 218: 10, 220: 10, 221: 9.5, 285: 1, 286: 0 },
    hz_rope: { 190: 10, 184: 9.5, 94: 0 },
    gz_p1_m_1000m: { 216: 100, 218: 99.38, 230: 92.5, 319: 0, 320: 0 },
    gz_p2_m_pullup: { 12: 100, 1: 20, 0: 0 },
    gz_p3_m_football: { 47.3: 100, 65: 4.86 },
    nt_endurance_m_1000: { 275: 0, 276: -0.5, 296: -2 },
    qz_health: { 3.5: 3.5, 4.5: null },
  }

  test.each(Object.entries(examples))('%s, whatever the order of its rungs', (id, scores) => {
    const project = builtInProject(id)
    for (const thresholds of [project.thresholds, [...project.thresholds].reverse()]) {
      // `Object.keys` turns the results into texts, so each one also passes through the text
      // reading.
      const scored = Object.keys(scores).map((raw) => [raw, scoreProject({ ...project, thresholds }, raw)])
      expect(Object.fromEntries(scored)).toEqual(scores)
    }
  })

  test('of two rungs with one bound the first counts; without a ladder or a result there is no score', () => {
    const twice = aProject('a', {
      thresholds: [
        [5, 7],
        [5, 9],
      ],
    })
    expect([scoreProject(twice, 6), scoreProject(twice, ''), scoreProject(aProject('a'), 6)]).toEqual([
      7,
      null,
      null,
    ])
  })
})

test('grades are the official ones or none', () => {
  const xian = builtIn('610100')
  expect([54, 53.9, 0, -1, null].map((total) => gradeLabelOf(xian, total))).toEqual([
    'A',
    'B',
    'D',
    null,
    null,
  ])
  // "E" and null belong to no official grade and are left out of the count, hence 3 of 5 students.
  const students = ['A', 'B', 'A', 'E', null].map((grade_label) => ({ grade_label }))
  expect(gradeSummaryText(xian, students)).toBe(
    '🏅 官方等级：A 2 人 · B 1 人 · C 0 人 · D 0 人（共 3 人，按本地区官方等级线统计）',
  )
  expect([gradeBandOf(builtIn('330100'), 30), gradeSummaryText(builtIn('330100'), students)]).toEqual([
    null,
    '',
  ])
})
