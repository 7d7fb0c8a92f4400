/*
 * Keeps a chain of values for each pair of submission and student, and judges changes against its
 * end. objection only reads; enter books without checking, so the caller has to ask first if it
 * cares.
 */
import type { Message } from './messages.ts'

/** In-class test scores with their corrections: a correction has to start from the value that stands. */
export function createClassTestBook() {
  /** Every value so far of a first submission's student, the valid one last. */
  const values = new Map<string, number[]>()
  const corrections = new Set<string>()

  const keyOf = (target: string, student: string) => `${target} ${student}`

  return {
    objection({ type, data }: Message): string | undefined {
      if (type !== 'classscore') return undefined
      if (data.cancel_correction && corrections.has(data.cancel_correction.qid)) {
        return '这次修改已经入账，不能放弃'
      }
      const change = data.correction ?? data.void_score
      if (!change) return undefined
      const known = values.get(keyOf(change.target_qid, change.student_uid))
      if (!known) return '电脑里没有这条原成绩'
      // A first score of 8 is revision 0. A correction to 9 must name 0 and 8; the next one must
      // name 1 and 9.
      const stands = known.length - 1 === change.base_revision && known.at(-1) === change.base_raw
      // Voiding only needs the original to be known; an outdated base is held against corrections
      // alone.
      return data.correction && !stands ? '原成绩已经变化，请核对后再改' : undefined
    },
    enter({ qid, type, data }: Message) {
      if (type !== 'classscore') return
      for (const { student_uid, score } of data.scores) {
        // Entering a submission again starts its chain afresh at revision 0.
        values.set(keyOf(data.submission_id || qid, student_uid), [score])
      }
      if (data.correction) {
        const { target_qid, student_uid, raw } = data.correction
        const key = keyOf(target_qid, student_uid)
        values.set(key, [...(values.get(key) ?? []), raw])
        corrections.add(qid)
      }
      if (data.void_score) values.delete(keyOf(data.void_score.target_qid, data.void_score.student_uid))
    },
  }
}
