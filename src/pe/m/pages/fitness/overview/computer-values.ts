import { textOf } from '../../../../../kit/plain-data.ts'
import type { ScoreReadbackContext } from '../../../score-entry/readback/merge.ts'
import type { ComputerScoreRow } from '../../../score-entry/readback/merge-text.ts'
import type { Desk } from '../desk.ts'
import type { Batch } from '../opening/batches.ts'
import type { FitnessTest } from '../opening/open-test.ts'
import type { FitnessProject } from '../opening/projects.ts'
import type { Pupil } from '../opening/pupils.ts'
import type { Sheet } from '../work/sheet.ts'

type Books = Pick<Desk, 'computer' | 'test'>
type Place = Pick<Sheet, 'batch' | 'project'>

const UNIT_WORDS = new Map(
  Object.entries({ s: '秒', count: '次', cm: '厘米', m: '米', kg: '千克', ml: '毫升', ms: '毫秒' }),
)

/** What the computer is asked for. A page that has `ended` asks for nothing. */
export function scoreContext(
  { config, roster }: FitnessTest,
  batch: Batch,
  { k, name, unit }: FitnessProject,
  ended: string,
): ScoreReadbackContext {
  return {
    domain: 'fitness',
    classId: roster.classId,
    batchId: batch.id,
    project: k,
    projectLabel: name,
    unit,
    students: ended ? [] : roster.students,
    owner: config.owner ?? null,
    local: config.__local === true || ended !== '',
  }
}

/** What the computer holds of the student in this class, batch and item. */
export function fitnessComputerRows(
  { computer, test: { roster } }: Books,
  { batch, project }: Place,
  { student_uid }: Pupil,
): ComputerScoreRow[] {
  return computer
    .of(student_uid)
    .filter(({ batchId, project: item }) => batchId === batch.id && item === project.k)
    .filter(({ classId }) => (classId ?? roster.classId) === roster.classId)
    .filter(({ className }) => !className || className === roster.className)
}

/** The student's results on the computer with their scores, in words; empty without any. */
export function fitnessComputerValue(books: Books, place: Place, pupil: Pupil): string {
  return fitnessComputerRows(books, place, pupil)
    .map((row) => [rawText(row), textOf(row.score) && `${textOf(row.score)}分`].filter(Boolean).join(' · '))
    .filter(Boolean)
    .join('、')
}

/** The value that a retest would replace; nothing unless the computer holds exactly one. */
export function originalFitnessRaw(books: Books, place: Place, pupil: Pupil): number | string | undefined {
  const [row, another] = fitnessComputerRows(books, place, pupil)
  const raw = another ? undefined : row?.raw
  if (typeof raw === 'number') return Number.isFinite(raw) ? raw : undefined
  return typeof raw === 'string' && raw !== '' && raw.length <= 100 ? raw : undefined
}

function rawText({ raw, unit = '' }: ComputerScoreRow): string {
  if (!textOf(raw)) return ''
  // A stopwatch's value has a fraction of a millisecond.
  const ms = Math.round(Number(raw))
  if (unit === 'ms' && ms >= 0) return `${Math.floor(ms / 60_000)}分${(ms % 60_000) / 1000}秒`
  return `${raw} ${UNIT_WORDS.get(unit) ?? unit}`.trim()
}
