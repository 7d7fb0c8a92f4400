import { type Fields, fieldsOf, listOf, textOf } from '../../../../../kit/plain-data.ts'
import { type FinalItem, normalizeItem } from '../../../../final/scoring/item.ts'
import type { HubConfig } from '../../../hub/records.ts'
import type { TestTask } from '../../../score-entry/test-task/rules.ts'

/** One project of an exam. */
export interface ExamItem {
  /** Name and unit as the computer wrote them: it finds the item by them. */
  name: string
  unit: string
  /** What previews are scored by. */
  rules: FinalItem
  given: Fields
}

/** A term-end exam of the computer. */
export interface Exam {
  id: string
  name: string
  date: string
  items: readonly [ExamItem, ...ExamItem[]]
  scheme: unknown
}

/** The exams that have something to record. A task offers its one exam with its own projects, or none. */
export function offeredExams(config: HubConfig, task?: TestTask): Exam[] {
  const exams = listOf(config['finalBatches']).flatMap((batch) => examOf(fieldsOf(batch), task))
  if (!task) return exams
  const fitting = exams.filter(
    ({ id, items }) => id === task.batchId && items.length === task.projects.length,
  )
  return fitting.length === 1 ? fitting : []
}

export const nameOf = ({ name }: Exam | ExamItem): string => name || '未命名'

export const isGraded = ({ rules }: ExamItem): boolean => rules.criterion === 'graded'

/** What is typed is the score itself. */
export const isDirect = ({ rules }: ExamItem): boolean => rules.criterion === ''

function examOf({ id, name, date, items, scheme }: Fields, task: TestTask | undefined): Exam[] {
  const isAsked = (item: ExamItem) =>
    !task || task.projects.some(({ key, unit }) => key === item.name && unit === item.unit)
  const [first, ...others] = listOf(items).map(fieldsOf).map(itemOf).filter(isAsked)
  return first
    ? [{ id: textOf(id), name: textOf(name), date: textOf(date), items: [first, ...others], scheme }]
    : []
}

function itemOf(given: Fields): ExamItem {
  return { name: textOf(given['name']), unit: textOf(given['unit']), rules: normalizeItem(given), given }
}
