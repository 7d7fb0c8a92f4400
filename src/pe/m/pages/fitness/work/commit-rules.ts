import { type Batch, isDayBatch } from '../opening/batches.ts'
import { gradeNumber } from '../opening/grades.ts'
import type { FitnessTest } from '../opening/open-test.ts'
import { type Pupil, studentIdentityError } from '../opening/pupils.ts'
import type { Doubt } from './find-draft.ts'
import { type FitnessLap, hasInput, type Work } from './work.ts'

export interface CommitCase {
  test: FitnessTest
  batch: Batch
  doubt: Doubt | undefined
  eligible: readonly Pupil[]
  work: Work
  /** Whether an earlier result of the student has left the draft. */
  isSent(key: string): boolean
  /** The teacher has looked everything over: nothing may stay behind. */
  explicit: boolean
}

const DOUBTS: Readonly<Record<Doubt, string>> = {
  roster: '当前名单草稿身份不一致，原件已保留；请在电脑核对后再登记',
  task: '原任务草稿版本已变化，成绩保留在手机待电脑核对',
  grade: '旧草稿年级无法确认，请保留原件并重新录入',
  source: '旧草稿缺少可核对的成绩来源，已保留原件，不能提交',
  unit: '旧成绩单位无法确认，请保留原草稿并重新录入实际成绩',
}

/**
 * In an official test, a time whose clock went on after a pause is no result: its row stays in the draft by itself. A
 * batch of the day is none, also once the computer has it.
 */
export const staysBehind = ({ id }: Batch, { resumed }: Pick<FitnessLap, 'resumed'>): boolean =>
  resumed === true && !isDayBatch(id)

/** What a new heat leaves behind: no time of an earlier one may be taken for its runner's new time. */
export function rowsForNextHeat(batch: Batch, { laps, toRepeat }: Work): Pick<Work, 'laps' | 'toRepeat'> {
  const stays = (row: FitnessLap) => staysBehind(batch, row)
  return { laps: laps.filter((row) => !stays(row)), toRepeat: [...toRepeat, ...laps.filter(stays)] }
}

/** The rows that a submission takes along. */
export const sendableRows = (batch: Batch, laps: readonly FitnessLap[]): FitnessLap[] =>
  laps.filter((row) => row.assigned && !staysBehind(batch, row))

/** Why the assigned rows may not leave the draft; empty when they may. */
export function commitRefusal({ test, batch, doubt, eligible, work, isSent, explicit }: CommitCase): string {
  if (batch.unavailable) return '请先选择这次测试，原成绩已保留'
  if (test.identityText) return test.identityText
  if (test.pupils.length === 0) return '当前班级没有匹配学生，请先核对名册'
  if (doubt) return DOUBTS[doubt]

  const { laps, retestKey } = work
  const rows = sendableRows(batch, laps)
  const keys = new Set(rows.flatMap(({ ids }) => ids))
  const pupils = test.pupils.filter(({ key }) => keys.has(key))
  if (pupils.length < keys.size) return studentIdentityError(undefined)
  const isAgreed = (key: string) => rows.every(({ ids, retestOf }) => !ids.includes(key) || key === retestOf)
  const again = pupils.find(({ key }) => key !== retestKey && isSent(key) && !isAgreed(key))
  if (again) {
    // The mark of a retest goes with a reload, while the new time stays.
    return `学生本项目已有提交结果，请到电脑查看或更正，避免重复提交。若是补测，请先点${again.label}的「⋯」选补测`
  }
  if (explicit && laps.some(({ assigned }) => !assigned)) return '还有成绩没选学生，请先逐条选择学生'
  if (explicit && hasInput(work)) return '还有未计入的成绩，请先归属或清空输入'
  if (rows.length === 0) {
    const staysAll = laps.some(({ assigned }) => assigned)
    return staysAll ? '正式体测存在暂停后继续的成绩，请重测或回电脑端核对后再提交' : ''
  }

  if (test.task?.__contract && pupils.some((pupil) => !eligible.includes(pupil))) {
    return '成绩中有不适用当前项目的学生；原草稿已保留，请逐条核对后再提交'
  }
  if (test.grade && pupils.some(({ grade }) => (gradeNumber(grade) ?? test.grade) !== test.grade)) {
    return '当前学生年级与测试任务不一致，请先核对名册'
  }
  return ''
}
