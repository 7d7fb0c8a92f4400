/*
 * Turns a typed result into the next state of a class test, or into the sentence that tells the
 * teacher why it cannot be saved. record weighs the student's standing first, then adds a first
 * score, a correction or no operation at all. Keeping the returned test is left to the caller.
 */
import type { MHub } from '../../../hub/mhub-api.ts'
import type { OwnerIds } from '../../../hub/records.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { sameBinding } from '../../../recording/sending/same-binding.ts'
import { correctionOf, firstScore, rawOf, type ScoreContext } from '../records/operations.ts'
import type { RowStanding } from '../records/standing.ts'
import { type ClassScoreOperation, type ClassTest, type Pupil, rowOf, withRow } from '../test/class-test.ts'
import type { TestItem } from '../test/items.ts'

/** Makes results into scores and corrections. */
export interface Scoring {
  /** The test with the result as the student's score, or the reason why it cannot be. */
  record(test: ClassTest, item: TestItem, pupil: Pupil, raw: number): ClassTest | string
}

interface Deps {
  hub: Pick<MHub, 'verifiedOwner'>
  life: Pick<PageLife, 'config' | 'binding'>
  handOver: Pick<HandOver, 'number'>
  place: Pick<ScoreContext, 'className' | 'classId' | 'peClassId'>
  standing(uid: string): RowStanding | undefined
}

/**
 * An empty peClassId rules out corrections, since two empty ids would otherwise pass as the same
 * PE class.
 */
export function createScoring({ hub, life, handOver, place, standing }: Deps): Scoring {
  /** Only whoever recorded a score, with the same computer and PE class, may correct it. */
  const mayCorrect = ({ payload, binding }: ClassScoreOperation, owner: OwnerIds | undefined) =>
    owner !== undefined &&
    !life.config.__local &&
    place.peClassId !== '' &&
    payload.peClassId === place.peClassId &&
    payload.owner?.accountId === owner.accountId &&
    payload.owner.workspaceId === owner.workspaceId &&
    sameBinding(binding, life.binding)

  return {
    record(test, item, { uid, name }, raw) {
      // A student without a row starts with no operations; saved puts the new score over whatever
      // the row held.
      const row = rowOf(test, uid) ?? { student_uid: uid, name, score: raw, operations: [] }
      const { active = [], refused, voiding } = standing(uid) ?? {}
      // The first active operation is the original score and the rest are its corrections, with
      // the latest at the end.
      const [original, ...corrections] = active
      // The refusals return before handOver.number() is called, so a rejected entry draws no
      // number.
      if (voiding) return '这位学生的成绩已提交作废，请等电脑确认后再登记；当前输入已保留'
      if (refused) {
        return '这位学生这项成绩电脑没收下，请用下方“重新发送”或“放弃这次修改”；当前输入已保留'
      }
      const owner = ownerOf(hub)
      const context = { ...place, date: test.date, item, owner }
      const saved = (operations: readonly ClassScoreOperation[]) =>
        withRow(test, { ...row, score: raw, operations: [...row.operations, ...operations] })
      if (!original) return saved([firstScore(context, handOver.number(), row, raw)])
      // Compares with the latest value, not the original: after 8.1 was corrected to 8.3, typing
      // 8.3 adds no operation, while 8.1 becomes another correction.
      if (rawOf(active.at(-1) ?? original) === raw) return saved([])
      if (!mayCorrect(original, owner)) {
        return original.binding?.destination === 'local'
          ? '请点右上“历史”删除这条，再重新登记；当前输入已保留'
          : '请用原教师账号连接原电脑后修改；当前输入已保留'
      }
      return saved([correctionOf(context, handOver.number(), [original, ...corrections], raw)])
    },
  }
}

function ownerOf(hub: Pick<MHub, 'verifiedOwner'>): OwnerIds | undefined {
  // A throw becomes an undefined owner, with which mayCorrect turns down corrections, though a
  // first score does not ask for one.
  try {
    return hub.verifiedOwner()
  } catch {
    // A plain browser has none.
    return undefined
  }
}
