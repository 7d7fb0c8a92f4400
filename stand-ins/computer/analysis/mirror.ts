/*
 * Builds the mirror payload that the analysis history reads: localStorage entries as JSON strings,
 * and two IndexedDB databases as numbered rows. Booked scores come from the books, while classes,
 * students and teams come from the school. Earlier results are put in front of the booked ones.
 * Flat score rows are regrouped twice on the way, per student and batch for fitness and per exam
 * and student for the finals.
 */
import type { MirrorPayload } from '../../../src/pe/analysis/history/mirror.ts'
import { autoScoreBatch } from '../../../src/pe/fitness/batch/auto-score.ts'
import type { FitnessRecord } from '../../../src/pe/fitness/record.ts'
import type { Books } from '../books/books.ts'
import type { ScoreRow } from '../books/score-book.ts'
import type { School } from '../school/school.ts'
import { earlierEntrance, earlierFitness, earlierTraining } from './earlier-results.ts'

/** The books as a real computer stores them, student numbers, phones and leave reasons included. */
export function mirrorOf(books: Books, school: School, schoolName: string, now: Date): MirrorPayload {
  const booked = (domain: ScoreRow['domain']) =>
    school.classes.flatMap(({ id }) => books.scores.find({ domain, classId: id, batchId: '', project: '' }))
  // The newest first.
  const fitnessBatches = [...[...books.notes.fitnessBatches.values()].reverse(), ...school.fitnessBatches]
  // store() hands out the entrance book's own snapshots object, so without the clone a change to
  // std_snapshots on the way to the mirror would reach the book.
  const entrance = structuredClone(books.entrance.store())
  const earlierTests = earlierEntrance(school, entrance.std_snapshots, now)
  const training = earlierTraining(school, now)
  // In the Map of fitness batches a repeated batch_id keeps its first place but takes the last
  // value, so the school's own batch replaces a noted one.
  const stored = {
    'mingtai.students.v1': school.students,
    'mingtai.profile.v3': { school: schoolName },
    'mingtai.pe-fitness.v1': {
      batches: [...new Map(fitnessBatches.map((one) => [one.batch_id, one])).values()],
    },
    'mingtai.pe-final-score.v1': { batches: finalBatches(books, school, booked('final')) },
    'mingtai.pe-entrance-exam.v1': { ...entrance, records: [...earlierTests, ...entrance.records] },
    'mingtai.pe-team.v1': school.teams,
  }
  return {
    localStorage: Object.fromEntries(
      Object.entries(stored).map(([key, value]) => [key, JSON.stringify(value)]),
    ),
    indexeddb: {
      'mingtai-pe-fitness': {
        records: keyed(fitnessRecords(school, [...earlierFitness(school), ...booked('fitness')])),
      },
      'mingtai-pe-team': { records: keyed(training.records), attendance: keyed(training.attendance) },
    },
  }
}

/**
 * Gives one record per student and batch that has rows: rows for b1/run, b1/jump and b2/run make
 * two records, the first with two items. Rows of students outside the roster drop out.
 */
function fitnessRecords(
  school: School,
  rows: Pick<ScoreRow, 'batchId' | 'student_uid' | 'project' | 'raw'>[],
) {
  const records = school.students.flatMap(
    ({ student_uid, name, student_number, classId, className, gender, grade }) => {
      const own = rows.filter((row) => row.student_uid === student_uid)
      // When a batch holds two rows for one project the later wins, so a booked value replaces an
      // earlier result. Gender becomes 1 for 男, 2 for 女, 0 for blank and -1 for other text.
      return [...new Set(own.map(({ batchId }) => batchId))].map((batch_id) => ({
        batch_id,
        student_uid,
        match: { name, student_number },
        classId,
        class_text: className,
        gender: ['', '男', '女'].indexOf(gender),
        grade,
        items: Object.fromEntries(
          own.filter((row) => row.batchId === batch_id).map(({ project, raw }) => [project, { raw }]),
        ),
        total: {},
        flags: [],
      }))
    },
  )
  // The return value is not used, so scores reach the mirror only as changes made to these very
  // objects.
  autoScoreBatch(records as unknown as FitnessRecord[])
  return records
}

function finalBatches(books: Books, school: School, rows: ScoreRow[]) {
  return books.exams().map((exam) => ({
    ...exam,
    students: school.students.flatMap((student) => {
      const own = rows.filter((row) => row.batchId === exam.id && row.student_uid === student.student_uid)
      const raws = Object.fromEntries(own.map(({ project, raw }) => [project, raw]))
      // Blank scores are left out because Number('') is 0 and would count as a real zero; the raw
      // value still goes along.
      const scored = own.filter(({ score }) => score !== '')
      const scores = Object.fromEntries(scored.map(({ project, score }) => [project, Number(score)]))
      return own.length > 0 ? { ...student, id: student.student_number, raws, scores } : []
    }),
  }))
}

const keyed = (rows: readonly object[]) => rows.map((row, key): [number, object] => [key, row])
