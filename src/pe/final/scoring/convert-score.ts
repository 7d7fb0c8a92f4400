import { isBlank } from '../../../kit/plain-data.ts'
import { lookupLadder, type Rung } from './conversion-table.ts'
import { normGradeText } from './grade-words.ts'
import { type FinalItem, normalizeItem } from './item.ts'
import { isLowerBetter } from './units.ts'

/** A score, or what the teacher is told instead. */
export type Conversion = { ok: true; score: number } | { ok: false; issue: string }

/** One student's score for a parsed number or a grade word. The item may come as the computer sent it. */
export function convertScore(item: unknown, gender: unknown, raw: unknown): Conversion {
  return convertUnder(normalizeItem(item), gender, raw)
}

/** The same for whoever converts many results and has normalised the item once. */
export function convertUnder(item: FinalItem, gender: unknown, raw: unknown): Conversion {
  if (!item.table) return { ok: false, issue: '无对照表' }
  const sex = gender === '男' || gender === '女' ? gender : ''
  const ladder = item.table[sex] ?? item.table['']
  if (!ladder) return { ok: false, issue: sex ? '该性别无对照' : '缺性别' }
  if (isBlank(raw)) return { ok: false, issue: '无原始成绩' }
  if (item.criterion === 'graded') return convertGrade(ladder, raw)
  const step = lookupLadder(ladder, raw, isLowerBetter(item))
  return step ? { ok: true, score: step.score } : { ok: false, issue: '原始成绩无法解析' }
}

function convertGrade(ladder: readonly Rung[], raw: unknown): Conversion {
  const word = normGradeText(raw)
  const rung = ladder.find(([result]) => result === word)
  return rung ? { ok: true, score: rung[1] } : { ok: false, issue: `等第不在对照表（${raw}）` }
}
