import { expect, test } from 'vitest'
import { markFor, readSpoken } from './names.ts'

test.each([
  ['李梓涵', '李梓涵', undefined],
  ['李梓涵没来', '李梓涵', '缺勤'],
  ['李梓涵没到', '李梓涵', '缺勤'],
  ['李梓涵没有来', '李梓涵', '缺勤'],
  ['缺勤李梓涵', '李梓涵', '缺勤'],
  ['李梓涵缺席', '李梓涵', '缺勤'],
  ['李梓涵旷课', '李梓涵', '缺勤'],
  ['李梓涵迟到', '李梓涵', '迟到'],
  ['李梓涵没迟到', '李梓涵', undefined],
  ['李梓涵没有缺席', '李梓涵', undefined],
  ['李梓涵没来请假', '李梓涵', '请假'],
  ['李梓涵见习', '李梓涵', '见习'],
])('%s', (text, name, state) => {
  const spoken = readSpoken(text)
  expect([spoken.name, markFor(spoken.word)?.state]).toEqual([name, state])
})
