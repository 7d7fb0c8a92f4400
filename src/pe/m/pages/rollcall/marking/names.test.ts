/*
 * Checks how a line is parted into a name and the state to mark. The first table runs readSpoken
 * and markFor alone; the second goes through findSpoken with a pinyin matcher, for lines with
 * other words around the name or Latin letters in its place.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { createPinyin } from '../../../score-entry/pinyin/pinyin.ts'
import { findSpoken, markFor, readSpoken } from './names.ts'

// An undefined state means present. Where 没来 and 请假 both occur, 请假 wins because it stands earlier
// in WORDS.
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

const table = await readFile(
  new URL('../../../score-entry/pinyin/data/pinyin-data.json', import.meta.url),
  'utf8',
)

test.each([
  ['王浩宇又迟到了', '王浩宇', '迟到'],
  ['李丽同学还没来呢', '李丽', '缺勤'],
  ['王浩宇又没迟到吧', '王浩宇', undefined],
  ['why迟到', '王浩宇', '迟到'],
])('%s names %s', async (text, name, state) => {
  // Serves the table from the file read above, in a new Response each time, as a body can be read
  // only once.
  const pinyin = createPinyin({ fetch: async () => new Response(table) })
  await pinyin.load()
  const rows = ['王浩宇', '李丽'].map((name) => ({ name, refKey: name }))
  const { hits, word } = findSpoken(text, (said) => pinyin.match(said, rows))
  expect([hits[0]?.student.name, markFor(word)?.state]).toEqual([name, state])
})
