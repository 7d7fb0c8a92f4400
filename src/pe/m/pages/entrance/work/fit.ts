import type { Fields } from '../../../../../kit/plain-data.ts'
import { appliesTo, type EntranceProject } from '../../../../entrance/standard.ts'
import { type Exam, projectOf } from '../opening/exam.ts'
import { draftHead, workOf } from './draft.ts'
import { mayTake, type Pupil, type Sex } from './pupils.ts'
import type { PhoneRecord } from './record.ts'
import { freshWork, typedKey, type Work, withSex } from './state.ts'

/** What the page goes on with, and why that is not the whole draft; `misfit` is empty when it is. */
export interface Fitted {
  work: Work
  misfit: string
}

/** Where a typed result stands in the field. */
export interface TypedPlace {
  sex: Sex
  project: EntranceProject
  pupil: Pupil
}

const REST_KEPT = '仍能对上的成绩和计次照常保留，原草稿已另存'

/**
 * Under other rules nothing of a draft is used; in another class, all that is still somebody's. Whatever is on its way
 * to the computer goes on in both cases.
 */
export function fitDraft(draft: Fields, exam: Exam): Fitted {
  const stored = workOf(draft)
  const head = draftHead(exam)
  const differs = (...members: (keyof typeof head)[]) =>
    members.some((member) => JSON.stringify(draft[member]) !== JSON.stringify(head[member]))
  const anew = { ...freshWork(exam.projects), unsent: stored.unsent, withdrawals: stored.withdrawals }

  if (exam.task && differs('taskRevision', 'taskRuleFingerprint')) {
    return { work: anew, misfit: '电脑任务版本或规则已变化，原草稿已保留待核对' }
  }
  if (differs('v', 'standardFingerprint', 'standard_snapshot_key')) {
    return { work: anew, misfit: '检测到旧标准登记草稿，当前标准已变化，已保留但未套用' }
  }
  const work = whatFits(stored, exam)
  if (differs('rosterIds')) return { work, misfit: `检测到旧名单登记草稿，名单已变化；${REST_KEPT}` }
  const isWhole = draft['gender'] === work.sex && JSON.stringify(work) === JSON.stringify(stored)
  return { work, misfit: isWhole ? '' : `检测到登记草稿与当前学生或项目不一致；${REST_KEPT}` }
}

export function recordFits(record: PhoneRecord, exam: Exam): boolean {
  const pupil = exam.pupils.ownerOf(record)
  const project = projectOf(exam, record.project_id)
  return (
    !!pupil &&
    !!project &&
    (pupil.sex ?? record.gender) === record.gender &&
    appliesTo(project, record.gender)
  )
}

function whatFits(work: Work, exam: Exam): Work {
  const pupil = exam.pupils.byKey(work.selected)
  return {
    ...withSex(work, work.sex, exam.projects),
    rows: work.rows.filter(({ record }) => recordFits(record, exam)),
    typed: Object.fromEntries(Object.entries(work.typed).filter(([key]) => typedFor(key, exam))),
    selected: pupil && (pupil.sex ?? work.sex) === work.sex ? work.selected : '',
    round: fittingRound(work.round, exam),
  }
}

/** Whose a typed result is, and in which project; nothing where the class has nobody who could get it. */
export function typedFor(key: string, { pupils, projects }: Exam): TypedPlace | undefined {
  for (const sex of ['男', '女'] as const) {
    for (const project of projects) {
      const start = typedKey({ sex, projectId: project.project_id, selected: '' })
      const pupil = key.startsWith(start) ? pupils.byKey(key.slice(start.length)) : undefined
      if (pupil && (pupil.sex ?? sex) === sex && appliesTo(project, sex)) return { sex, project, pupil }
    }
  }
  return undefined
}

/** A time stays a time when its runner has left. */
function fittingRound(round: Work['round'], exam: Exam): Work['round'] {
  const project = round && projectOf(exam, round.projectId)
  if (!round || !project) return undefined
  const laps = round.laps.map((lap) => {
    const runner = exam.pupils.byKey(lap.key)
    return runner && mayTake(runner, project) ? lap : { ...lap, key: '' }
  })
  return { ...round, laps }
}
