/*
 * The whole question bank is checked as data: first the form and mix of each category, then
 * duplicates and giveaway patterns across the categories together.
 */
import { expect, test } from 'vitest'
import { isUsable } from './question.ts'
import { PE_QUIZ_QUESTIONS } from './question-bank.ts'

const all = Object.values(PE_QUIZ_QUESTIONS).flat()
const distinct = <T>(values: T[]) => [...new Set(values)].sort()

test.each(Object.entries(PE_QUIZ_QUESTIONS))(
  '%s has 100 well-formed questions of all kinds and levels',
  (_, questions) => {
    // Joining the keys demands exactly these five in this order, so a question with `explain`
    // fails. The `u` flag makes the length limits count code points.
    const malformed = questions.filter(
      (question) =>
        !isUsable(question) ||
        Object.keys(question).join() !== 'q,opts,a,level,kind' ||
        !/^.{9,69}$/u.test(question.q) ||
        question.opts.length !== 4 ||
        new Set(question.opts).size !== 4 ||
        question.opts.some((option) => !/^.{1,46}$/u.test(option)),
    )
    expect(malformed).toEqual([])
    expect(questions.length).toBeGreaterThanOrEqual(100)
    expect(questions.filter(({ kind }) => kind === 'rule').length).toBeGreaterThanOrEqual(25)
    expect(distinct(questions.map(({ kind }) => kind))).toEqual([
      'data',
      'history',
      'knowledge',
      'rule',
      'skill',
      'tactic',
    ])
    expect(distinct(questions.map(({ level }) => level))).toEqual([1, 2, 3, 4])
  },
)

test('no question comes twice, and neither place nor length gives an answer away', () => {
  const texts = all.map(({ q }) => q)
  expect(texts.filter((text, at) => texts.indexOf(text) < at)).toEqual([])
  // `toBeCloseTo` with one digit allows a difference below 0.05, so each place must hold between
  // 20% and 30% of the right answers.
  for (const place of [0, 1, 2, 3])
    expect(all.filter(({ a }) => a === place).length / all.length).toBeCloseTo(0.25, 1)
  // Only a right option strictly longer than the other three counts; a tie gives nothing away.
  const longest = all.filter(({ opts, a }) =>
    opts.every((option, at) => at === a || option.length < (opts[a] ?? '').length),
  )
  expect(longest.length / all.length).toBeLessThan(0.3)
})
