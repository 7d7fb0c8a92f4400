/*
 * Settles one grade for a whole sheet and says where it came from. The sheet's name is tried
 * first; failing that, the first rows vote through their class cells, and only without a winner
 * there through their grade cells. When nothing decides, grade and source are both null.
 */
import { strip } from '../sheets/cell-text.ts'
import { cellAt, type Row } from '../sheets/reader.ts'
import { gradeFromText, normalizeClass } from './classes.ts'
import type { BaseColumns } from './header-words.ts'

export interface GradeInference {
  grade: number | null
  source: 'sheet' | 'class' | 'header' | null
}

/**
 * The first form that matches wins, so order matters: 十一年级 must meet the 十[一二] form before the
 * last one, which would find 一年级 in it.
 */
const GRADES_IN_NAMES = [
  /[初高][一二三](?![一二三四五六七八九])/,
  /[初高]中[一二三]年级/,
  /(?:十[一二]|[七八九1-9]|1[012])年级/,
  /小[一二三四五六]/,
  /[一二三四五六]年级/,
]

const ROWS_THAT_VOTE = 50
const FEWEST_VOTES = 3
const WINNING_SHARE = 0.6

/** The grade of a whole sheet: by its name, else by most of its classes, else by its grade column. */
export function inferGrade(
  sheetName: string | null | undefined,
  rows: readonly Row[],
  colOf: BaseColumns,
  firstDataRow = 0,
): GradeInference {
  const name = strip(sheetName)
  const named = gradeFromText(GRADES_IN_NAMES.map((form) => form.exec(name)?.[0]).find(Boolean))
  if (named) return { grade: named, source: 'sheet' }

  const voters = rows.slice(firstDataRow, firstDataRow + ROWS_THAT_VOTE)
  const byClass = majority(voters.map((row) => normalizeClass(cellAt(row, colOf.cls))?.grade))
  if (byClass) return { grade: byClass, source: 'class' }
  const byColumn = majority(voters.map((row) => gradeFromText(cellAt(row, colOf.grade))))
  return { grade: byColumn, source: byColumn ? 'header' : null }
}

function majority(grades: readonly (number | null | undefined)[]): number | null {
  // Unreadable cells drop out before the share is taken: three 7s among five readable votes make
  // 0.6 and win, while two votes alone decide nothing.
  const votes = grades.filter(Boolean)
  if (votes.length < FEWEST_VOTES) return null
  const shareOf = (grade: unknown) => votes.filter((vote) => vote === grade).length / votes.length
  return votes.find((grade) => shareOf(grade) >= WINNING_SHARE) ?? null
}
