import { type ReadonlySignal, signal } from '@preact/signals'
import type { Desk } from '../desk.ts'
import type { Pupil } from '../opening/pupils.ts'
import { originalFitnessRaw } from '../overview/computer-values.ts'
import { commitRefusal, sendableRows } from './commit-rules.ts'
import { recordsOf, submissionOf } from './message.ts'
import { replaced, resultText, stillToRepeat } from './rows.ts'
import { NOT_KEPT, type Sheet } from './sheet.ts'
import type { Standing } from './standing.ts'
import type { FitnessLap, Outgoing, Work } from './work.ts'

/**
 * The one way in which results leave the page. In one change of the draft the assigned rows become a numbered
 * record, which is then handed over behind the page: no key, lap or tap ever waits for it.
 */
export interface Commits {
  readonly latest: ReadonlySignal<Outgoing | undefined>
  /** Why the assigned rows could not be committed after this change; empty when they could. */
  refusal(patch?: Partial<Work>, explicit?: boolean): string
  /**
   * Makes the change and commits with it. False: nothing has changed. A refused commit is said, and its rows stay in
   * the draft.
   */
  withChange(patch: Partial<Work>, notKept: string): boolean
  /** Commits what is assigned, unless it is a retest that has to be asked about. */
  quietly(): void
  /** Commits what is assigned, asking about a retest first. */
  submit(explicit?: boolean): Promise<void>
  /**
   * Turns the retest to another student. A new time of the one before is asked about first, as a submission would: it
   * could not be sent without the answer. False: it is still that one's turn.
   */
  passRetest(pupil: Pupil): Promise<boolean>
  /** The row as the student's retest, once the teacher has agreed that it replaces the earlier result. */
  confirmRetest(pupil: Pupil, row: FitnessLap): Promise<FitnessLap | undefined>
}

const NOT_NUMBERED = '手机未能保存提交保护标记，成绩仍在草稿中；请检查存储后重试'

export function commitsOf(desk: Desk, sheet: Sheet, standing: Standing): Commits {
  const { test, refuse } = desk
  const { project, batch, doubt, eligible } = sheet
  const latest = signal<Outgoing | undefined>(undefined)

  const unconfirmedRetest = ({ laps, retestKey }: Work) =>
    sendableRows(batch, laps).find(({ ids, retestOf }) => ids.includes(retestKey) && retestOf !== retestKey)

  function refusal(patch: Partial<Work> = {}, explicit = false): string {
    if (!sheet.marks.reload()) return '手机提交记录读取失败，原草稿保留；请检查存储后重试'
    const work = { ...sheet.work.peek(), ...patch }
    const isSent = (key: string) => standing.sent.peek().has(key)
    return commitRefusal({ test, batch, doubt, eligible, work, isSent, explicit })
  }

  function messageOf(rows: readonly FitnessLap[]): Outgoing {
    const records = recordsOf(test, rows)
    const earlier = [...standing.sent.peek()].filter(([key, { qid }]) => records.has(key) && qid)
    return {
      ...desk.number(),
      payload: submissionOf(test, batch, records.values()),
      meta: { cls: test.roster.className, n: records.size, label: `${project.name} ${records.size} 人` },
      marksKey: sheet.marksKey,
      results: Object.fromEntries(rows.flatMap(({ ids, raw }) => ids.map((key) => [key, raw]))),
      replaces: Object.fromEntries(earlier.map(([key, { qid }]) => [key, qid])),
    }
  }

  function commit(patch: Partial<Work>, notKept: string): boolean {
    const work = { ...sheet.work.peek(), ...patch }
    const waiting = unconfirmedRetest(work)
    const rows = sendableRows(batch, work.laps).filter((row) => row !== waiting)
    const refused = rows.length > 0 ? refusal(patch) : ''
    if (rows.length === 0 || refused) {
      const kept = sheet.change(patch, notKept)
      if (kept && refused) refuse(refused)
      return kept
    }

    const message = messageOf(rows)
    const ofThisRound = rows.some(({ roundId }) => roundId === work.timedRoundId)
    const committed: Partial<Work> = {
      laps: work.laps.filter((row) => !rows.includes(row)),
      toRepeat: stillToRepeat(work.toRepeat, message.results),
      outgoing: [...work.outgoing, message],
      retestKey: work.retestKey in message.results ? '' : work.retestKey,
      submittedRoundId: ofThisRound ? work.timedRoundId : work.submittedRoundId,
    }
    if (!sheet.change({ ...patch, ...committed }, notKept)) return false
    latest.value = message
    desk.committed()
    void desk.send(sheet.id)
    return true
  }

  async function agreedRetest(row: FitnessLap): Promise<Partial<Work> | undefined> {
    const pupil = sheet.pupil(sheet.work.peek().retestKey)
    const retest = pupil && (await commits.confirmRetest(pupil, row))
    return retest && { laps: replaced(sheet.rows.peek(), row, retest) }
  }

  const commits: Commits = {
    latest,
    refusal,
    withChange(patch, notKept) {
      if (!commit(patch, notKept)) return false
      // While a timing is open, a question would cover the lanes and take the keys away.
      if (unconfirmedRetest(sheet.work.peek()) && !desk.timing.peek()) void commits.submit()
      return true
    },
    quietly: () => void commit({}, NOT_NUMBERED),
    async submit(explicit = false) {
      const refused = refusal({}, explicit)
      if (refused) return void refuse(refused)
      const row = unconfirmedRetest(sheet.work.peek())
      if (!row) return commits.quietly()
      const agreed = await agreedRetest(row)
      if (agreed) commit(agreed, NOT_NUMBERED)
    },
    async passRetest({ key }) {
      const row = unconfirmedRetest(sheet.work.peek())
      const agreed = row ? await agreedRetest(row) : {}
      return agreed !== undefined && sheet.change({ ...agreed, retestKey: key }, NOT_KEPT)
    },
    async confirmRetest(pupil, row) {
      const expectedRaw = originalFitnessRaw(desk, sheet, pupil)
      const earlier =
        expectedRaw === undefined
          ? '若电脑已有不同成绩，将留待核对。'
          : `电脑原成绩 ${resultText(expectedRaw, project)}。`
      const question = `${pupil.label} · ${project.name}，本次补测 ${resultText(row.raw, project)}。${earlier}确认保存？`
      if (!(await desk.confirm(question, { label: '确认保存' }))) return undefined
      return { ...row, retestOf: pupil.key, ...(expectedRaw !== undefined && { expectedRaw }) }
    },
  }
  return commits
}
