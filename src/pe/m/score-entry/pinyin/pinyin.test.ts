/*
 * Checks name matching against the real pinyin table, the combining of readings on a tiny one, and
 * loading that fails first. No network is used: each matcher gets a fake fetch and keeps its own
 * table, so the failed load in the last test cannot disturb the others.
 */
import { readFile } from 'node:fs/promises'
import { beforeAll, describe, expect, it } from 'vitest'
import { pinyinKeys } from './keys.ts'
import { createPinyin } from './pinyin.ts'

const data = await readFile(new URL('./data/pinyin-data.json', import.meta.url), 'utf8')
const students = (...names: string[]) => names.map((name, at) => ({ name, refKey: `s${at}` }))

describe('matching a name', () => {
  // A new Response for each call, since a body can be read only once.
  const pinyin = createPinyin({ fetch: async () => new Response(data) })
  beforeAll(() => pinyin.load())

  // 王前 and 王强 share the initials wq, which are compared before near sounds, hence 70 and not 52.
  it.each([
    ['王强', '王强', 100, '全名'],
    ['汪强', '王强', 90, '同音'],
    ['小明', '王小明', 88, '包含'],
    ['wq', '王强', 70, '首字母'],
    ['王前', '王强', 70, '首字母'],
    ['wang', '王强', 62, '拼音前缀'],
    ['米强', '李强', 52, '近音'],
    ['Айгүл', 'Айгүл', 100, '全名'],
    ['王㐀', '王㐀', 100, '全名'],
  ])('%s means %s', (text, name, score, way) => {
    expect(pinyin.match(text, students(name))).toEqual([{ student: { name, refKey: 's0' }, score, way }])
  })

  // Айгүл yields an empty sound, which has to be skipped: "a" is one edit away from nothing.
  it.each([
    ['王', '王强'],
    [' ，、', '王强'],
    ['123', '王强'],
    ['a', 'Айгүл'],
    // 曌 is not in the table: only its characters can match.
    ['武照', '武曌'],
  ])('%j does not mean %s', (text, name) => {
    expect(pinyin.match(text, students(name))).toEqual([])
  })

  it('finds everybody in a run of names, each once, best first', () => {
    const rows = students('李华', '王小明', '汪晓明', '张三')
    const found = pinyin.match('王小明李华', rows).map(({ student, way }) => [student.name, way])
    expect(found[0]).toEqual(['王小明', '全名'])
    expect(found).toContainEqual(['汪晓明', '同音'])
    // Cuts start at the front and drop the remainder: five characters give one piece of three and
    // two of two.
    expect(pinyin.tokenize('王小明李华')).toEqual(['王小明李华', '王小明', '王小', '明李'])
    // Equal scores follow the order of the text, not of the roster.
    expect(pinyin.match('张三，李华', rows).map(({ student }) => student.name)).toEqual(['张三', '李华'])
  })
})

it('combines the readings of a name, eight at most', () => {
  const table = { 曾: ['zeng', 'ceng'], 乐: ['le', 'yue'] }
  expect(pinyinKeys(table, '曾乐').full).toEqual(['zengle', 'zengyue', 'cengle', 'cengyue'])
  // Four characters with two readings each would make 16.
  expect(pinyinKeys(table, '曾乐乐乐').full).toHaveLength(8)
})

it('compares characters until the table is there, and asks again after a failure', async () => {
  const replies = [new Response('', { status: 404 }), new Response(data)]
  let asked = 0
  const pinyin = createPinyin({ fetch: async () => replies[asked++] ?? Response.error() })
  const rows = students('王强')

  await expect(pinyin.load()).rejects.toThrow('拼音表未能载入')
  expect(pinyin.isReady()).toBe(false)
  expect([pinyin.match('汪强', rows).length, pinyin.match('王强', rows).length]).toEqual([0, 1])

  await Promise.all([pinyin.load(), pinyin.load()])
  // One failed request and one shared by both simultaneous loads.
  expect(asked).toBe(2)
  expect(pinyin.match('汪强', rows)).toHaveLength(1)
})
