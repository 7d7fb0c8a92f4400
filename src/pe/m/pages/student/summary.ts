/*
 * Turns the raw student summary in the config into display texts: three tiles, a line on the
 * source and three sections of rows. summaryOf looks the student up by key and has attendanceOf
 * and fitnessOf each give a tile with its rows, while the points are put together in place. The
 * values are of unknown shape and pass through the plain-data readers, so missing fields end as a
 * dash, a zero or an empty list.
 */
import { entryOf, fieldsOf, isMap, isSet, listOf, textOf } from '../../../../kit/plain-data.ts'
import { levelOf } from '../../../points/levels.ts'
import type { HubConfig } from '../../hub/records.ts'

export interface Tile {
  label: string
  value: string
}

export interface Section {
  title: string
  rows: { left: string; right: string }[]
  /** Stands in place of the rows when there are none. */
  empty: string
}

/** The computer's summary of a student, in words. The phone adds nothing up but the attendance. */
export interface SummaryView {
  tiles: Tile[]
  /** Where the figures come from, or why there are none. */
  source: string
  sections: Section[]
}

const NONE = '—'
const SCHEMES = { city: '市区口径', national: '国家口径', single: '单口径' }
const PENDING = {
  phys: { word: '待核对', why: '（体测项目异常）' },
  'missing-total': { word: '待补测', why: '（该口径暂无总评）' },
}

export function summaryOf(config: HubConfig, key: string): SummaryView {
  const all = fieldsOf(config['studentSummary'])
  const summary = entryOf(all, key)
  // An empty map still counts as known: its points tile shows 0, while a student without a summary
  // gets the dash.
  const known = isMap(summary)
  const { att, points, recentPoints, fitness } = fieldsOf(summary)
  const [attendance, test] = [attendanceOf(att), fitnessOf(fitness)]
  const total = numberOf(points)
  // For the points rows, map makes a new list, so reverse puts the last entry first without
  // touching the config's own.
  return {
    tiles: [
      attendance.tile,
      { label: dotted('课堂积分', levelOf(total).name), value: known ? String(total) : NONE },
      test.tile,
    ],
    source: sourceOf(known, Object.keys(all).length > 0),
    sections: [
      {
        title: '最近积分',
        rows: listOf(recentPoints).map(pointsRow).reverse(),
        empty: known ? '还没有课堂积分记录' : '暂无这位学生的电脑摘要',
      },
      { title: '体测', rows: test.rows, empty: '还没有体测成绩' },
      { title: '考勤（近 60 天）', rows: attendance.rows, empty: '还没有考勤记录' },
    ],
  }
}

function sourceOf(known: boolean, anyKnown: boolean): string {
  if (known) return '出勤、课堂积分和体测来自电脑下发的学生摘要；原始记录请在电脑对应模块核对。'
  return anyKnown
    ? '电脑尚未下发这位学生的摘要，当前指标暂缺；请按学号和班级编号核对。'
    : '连上电脑后显示出勤、积分和体测'
}

function attendanceOf(att: unknown): { tile: Tile; rows: Section['rows'] } {
  const count = (kind: string) => numberOf(fieldsOf(att)[kind])
  const [ok, late, leave, absent] = [count('ok'), count('late'), count('leave'), count('absent')]
  // Leave counts in the total but not as attended: 3 on time, 1 late and 1 on leave give 4/5. A
  // total of zero gives the dash and no row.
  const total = ok + late + leave + absent
  return {
    tile: { label: '近 60 天出勤', value: total ? `${ok + late}/${total}` : NONE },
    rows: total ? [{ left: `出勤 ${ok} · 迟到 ${late}`, right: `请假 ${leave} · 缺勤 ${absent}` }] : [],
  }
}

function fitnessOf(fitness: unknown): { tile: Tile; rows: Section['rows'] } {
  const { scheme, pendingReason, grade, score, batch } = fieldsOf(fitness)
  const schemeWord = entryOf(SCHEMES, textOf(scheme))
  const pending = entryOf(PENDING, textOf(pendingReason))
  // A known pending reason hides grade and score. isSet lets a score of 0 through, which a plain
  // truth test would drop.
  const result = pending
    ? pending.word + pending.why
    : dotted(textOf(grade), isSet(score) ? `${textOf(score)} 分` : '')
  return {
    tile: { label: dotted('体测总评', schemeWord), value: pending?.word ?? (textOf(grade) || NONE) },
    rows: isMap(fitness) ? [{ left: dotted(textOf(batch) || '最近一次', schemeWord), right: result }] : [],
  }
}

function pointsRow(entry: unknown): Section['rows'][number] {
  const { at, name, delta } = fieldsOf(entry)
  const change = numberOf(delta)
  return {
    left: `${textOf(at)} ${textOf(name) || '积分'}`,
    right: change > 0 ? `+${change}` : String(change),
  }
}

/**
 * Text that is no number gives NaN, which falls back to 0.
 */
const numberOf = (value: unknown) => Number(textOf(value)) || 0

export const dotted = (...parts: (string | undefined)[]): string => parts.filter(Boolean).join(' · ')
