/*
 * Builds the list of students behind a final batch, each with a short note and a story that is
 * computed only when it is called. An entry's index is its row in the analysed batch, and the
 * story asks the rules for that same row. Titles and notes also carry a mark worked out over the
 * whole batch. Units and empty results are put into words here as well.
 */
import { textOf } from '../../../../../kit/plain-data.ts'
import type { FeedFinalStudent } from '../../../../analysis/feed/feed.ts'
import type { FinalBatchAnalysis } from '../../../../analysis/rules/final/analysis.ts'
import type { FinalPersonRow, FinalPersonView } from '../../../../analysis/rules/final/person.ts'
import { PE_M_ANALYSIS } from '../../../../analysis/rules/pe-m-analysis.ts'
import { unitLabel } from '../../../../final/scoring/units.ts'
import {
  type Cell,
  entries,
  joined,
  nameOf,
  type Person,
  pending,
  type Story,
  shown,
  table,
} from '../findings.ts'
import { rowMarks } from '../namesakes.ts'

/** A source gives a unit as a code or as a word. */
export const unitWord = (unit: string): string => unitLabel(unit) || unit

const titleOf = (student: FeedFinalStudent) => joined(nameOf(student), student.className)

/** Namesakes are told apart by their rows in the batch, which has `all` students. */
export function finalPeople(analysis: FinalBatchAnalysis, all: readonly FeedFinalStudent[]): Person[] {
  const marks = rowMarks(all, titleOf)
  return analysis.rawStudents.map((student, at) => {
    const mark = marks.get(student)
    return {
      name: nameOf(student),
      note: joined(student.className, student.gender, mark),
      identified: Boolean(student.student_uid),
      // The row is found by position and not by id, so a student without an id, or one listed
      // twice, still opens the right row.
      story: () => storyOf(joined(titleOf(student), mark), PE_M_ANALYSIS.finalPersonAtRow(analysis, at)),
    }
  })
}

function storyOf(title: string, view: FinalPersonView | null): Story {
  // Without a view for the row, only the title remains, and the page shows no invented numbers.
  if (!view) return { title, keyNumbers: [], sections: [] }
  const { total, level, rank, ofN, percentile, rows, advice } = view
  return {
    title,
    keyNumbers: [
      { label: '总评', value: shown(total), basis: total === null ? '待补录' : level },
      { label: '名次', value: shown(rank), basis: `${ofN} 人有总评` },
      { label: '百分位', value: shown(percentile), basis: '在当前范围内' },
    ],
    sections: [
      { title: '各项成绩', blocks: [table(['项目', '原始', '得分'], rows.map(itemRow))] },
      ...(advice.length > 0
        ? [{ title: '建议', blocks: [entries(advice.map((line) => ({ title: line, text: '' })))] }]
        : []),
    ],
  }
}

/**
 * A score of 0 is a result and is shown as 0; only null counts as open. A raw value without a
 * score waits for judging (待判分), while neither one waits for entry (待补录).
 */
function itemRow({ name, unit, raw, score }: FinalPersonRow): Cell[] {
  const result = raw === null ? '—' : `${textOf(raw)} ${unitWord(unit)}`
  return [textOf(name), result, score === null ? pending(raw === null ? '待补录' : '待判分') : shown(score)]
}
