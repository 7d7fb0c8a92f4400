import { textOf } from '../../kit/plain-data.ts'

/** A word of a table as the code that it stands for, or why it stands for none. */
export type WordReading<Code> =
  { ok: true; value: Code; error: '' } | { ok: false; value: null; error: string }

/** Empty: both sexes. */
export type GenderCode = '男' | '女' | ''

/** Empty: no unit. */
export type UnitCode = '' | 's' | 'minsec' | 'count' | 'm' | 'cm' | 'ml' | 'kg' | 'score' | 'graded'

type WordTable<Code> = readonly (readonly [Code, readonly string[]])[]

const GENDER_WORDS: WordTable<GenderCode> = [
  ['男', ['男', '男生', '男子', 'male', 'm']],
  ['女', ['女', '女生', '女子', 'female', 'f']],
  ['', ['', '不限', '男女', '男女通用', '通用', '全部']],
]

const UNIT_WORDS: WordTable<UnitCode> = [
  ['', ['', '—', '-']],
  ['s', ['s', 'sec', '秒']],
  ['minsec', ['minsec', '分.秒', '分秒', '分:秒', '分钟:秒']],
  ['count', ['count', '次', '个']],
  ['m', ['m', '米']],
  ['cm', ['cm', '厘米']],
  ['ml', ['ml', '毫升']],
  ['kg', ['kg', '公斤', '千克']],
  ['score', ['分', '得分', 'score']],
  ['graded', ['等第', '等级', 'graded']],
]

const SCORE_LEVEL = /^(\d+(?:\.\d+)?)\s*分$/

export function normalizeGender(value: unknown): WordReading<GenderCode> {
  return lookUp(GENDER_WORDS, cleaned(value), '未知性别：')
}

export function normalizeUnit(value: unknown): WordReading<UnitCode> {
  return lookUp(UNIT_WORDS, cleaned(value).replace(/[（）()]/g, ''), '未知单位：')
}

/** The score that a header such as "9.5分" stands for; nothing for any other header. */
export function scoreLevelOf(header: string): number | undefined {
  const score = SCORE_LEVEL.exec(header)?.[1]
  return score === undefined ? undefined : Number(score)
}

function cleaned(value: unknown): string {
  return textOf(value).trim().toLowerCase()
}

function lookUp<Code>(table: WordTable<Code>, word: string, complaint: string): WordReading<Code> {
  const found = table.find(([, words]) => words.includes(word))
  return found
    ? { ok: true, value: found[0], error: '' }
    : { ok: false, value: null, error: complaint + word }
}
