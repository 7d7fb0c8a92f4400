/*
 * Holds fitness and final results in one map whose keys join domain, batch, student and project,
 * so that a later result replaces the earlier one. `enter` picks the path by message type, and
 * both paths remove voided rows before they put new ones, so a result sent together with its own
 * void mark stays. `find` searches these rows together with those that `entranceRows` supplies. A
 * fitness score is worked out when its row is stored, a final one each time it is read.
 */
import { FitCore } from '../../../src/pe/fitness/fitness-core.ts'
import type { ItemKey } from '../../../src/pe/fitness/items.ts'
import type { FinalJudge } from './final-judge.ts'
import type { Message } from './messages.ts'

export interface ScoreRow {
  domain: 'fitness' | 'final' | 'entrance'
  batchId: string
  classId: string
  className: string
  project: string
  student_uid: string
  name: string
  raw: unknown
  unit: string
  /**
   * Text, empty where there is no score. Stored final rows keep it empty; `find` fills it in on a
   * copy.
   */
  score: string
}

type DataOf<Type extends Message['type']> = Extract<Message, { type: Type }>['data']

/** Names by which phones ask for a fitness item to be voided. */
const fitnessItems: Record<string, string> = {
  '50米跑': 'run_50m_s',
  一分钟跳绳: 'rope_skip_1min',
  一分钟仰卧起坐: 'situps_1min',
  立定跳远: 'standing_long_jump_cm',
  肺活量: 'vital_capacity_ml',
  引体向上: 'pull_up',
  坐位体前屈: 'sit_and_reach_cm',
  '800米跑': 'run_800m_ms',
  '1000米跑': 'run_1000m_ms',
  '50×8往返跑': 'shuttle_run_50x8_ms',
}

/** Fitness and term-end results, the latest of each student and project, beside those of the entrance book. */
export function createScoreBook(entranceRows: () => ScoreRow[], finals: FinalJudge) {
  const rows = new Map<string, ScoreRow>()

  const put = (key: string, row: Omit<ScoreRow, 'score'>, score = '') => rows.set(key, { ...row, score })

  // Deletes the rows of one batch that a mark names. A mark with a uid is compared by uid alone,
  // so a namesake is left in place; without one the name decides. Deleting during the loop is
  // allowed for a Map.
  const remove = (
    from: Pick<ScoreRow, 'domain' | 'batchId'> & { project?: string | undefined },
    marks: DataOf<'fitness'>['void_marks'],
  ) => {
    for (const [key, row] of rows) {
      const inRange =
        row.domain === from.domain &&
        row.batchId === from.batchId &&
        (!from.project || row.project === from.project)
      const marked = marks.some((mark) =>
        mark.student_uid ? mark.student_uid === row.student_uid : mark.name === row.name,
      )
      if (inRange && marked) rows.delete(key)
    }
  }

  const enterFitness = (data: DataOf<'fitness'>) => {
    const batchId = data.batch_id
    // For a project that the table lacks the lookup gives undefined, and the removal then covers
    // all items of the batch for the marked students.
    remove({ domain: 'fitness', batchId, project: fitnessItems[data.project] }, data.void_marks)
    for (const { student_uid, name, class_text, classId, gender, grade, items } of data.records) {
      for (const [project, { raw }] of Object.entries(items)) {
        // The record's own class goes before that of the message. The unit is read off the end of
        // the item key: `run_50m_s` gives s, `vital_capacity_ml` gives ml, and `pull_up` matches
        // nothing and becomes count.
        const row = {
          domain: 'fitness' as const,
          batchId,
          classId: classId || data.classId,
          className: class_text,
          project,
          student_uid,
          name,
          raw,
          unit: /_(ms|s|cm|ml)$/.exec(project)?.[1] ?? 'count',
        }
        put(`fitness ${batchId} ${student_uid} ${project}`, row, fitnessScore(gender, grade, project, raw))
      }
    }
  }

  const enterFinal = (data: DataOf<'final'>) => {
    const { batchId, itemName, classId, className, unit } = data
    remove({ domain: 'final', batchId }, data.void_marks)
    for (const row of data.rows) {
      const { name, raw } = row
      const student_uid = finals.uidOf(row, data)
      // A student without a uid is kept under the name, so two such namesakes in one batch and
      // item would share a row.
      put(`final ${batchId} ${student_uid || name} ${itemName}`, {
        domain: 'final',
        batchId,
        classId,
        className,
        project: itemName,
        student_uid,
        name,
        raw,
        unit,
      })
    }
  }

  return {
    enter({ type, data }: Message) {
      if (type === 'fitness') enterFitness(data)
      if (type === 'final') enterFinal(data)
    },
    /** The rows of a class; an empty batch or project takes them all. */
    find(wanted: { domain: string; classId: string; batchId: string; project: string }): ScoreRow[] {
      return [...rows.values(), ...entranceRows()]
        .filter(
          (row) =>
            row.domain === wanted.domain &&
            row.classId === wanted.classId &&
            (!wanted.batchId || row.batchId === wanted.batchId) &&
            (!wanted.project || row.project === wanted.project),
        )
        .map((row) => (row.domain === 'final' ? { ...row, score: finals.scoreOf(row) } : row))
    },
  }
}

/** By the national tables; empty where they have none for the student. */
function fitnessScore(sex: unknown, grade: unknown, item: string, raw: number): string {
  // Any other sex gets an empty set of tables, and a missing grade or item ends as an empty text.
  // A score of 0 still comes out as "0", since `??` replaces only null and undefined.
  const tables = sex === 1 || sex === 2 ? FitCore.getLookup()[sex] : {}
  return String(FitCore.scoreByTable(tables[Number(grade)]?.[item as ItemKey], raw)?.score ?? '')
}
