import type { ScoreListRecord } from '../../../score-entry/list/score-list.tsx'
import { type ScoreStatus, statusLabels } from '../../../score-entry/list/status.ts'
import type { ScoreListSummary } from '../../../score-entry/list/summary.ts'
import type { Desk } from '../desk.ts'
import type { Pupil } from '../opening/pupils.ts'
import type { ItemWork } from '../work/item.ts'
import { swClock } from '../work/rows.ts'
import type { SentResult } from '../work/standing.ts'
import { fitnessComputerValue, originalFitnessRaw } from './computer-values.ts'

/** One student's line in the lists of an item. */
export interface StudentLine {
  pupil: Pupil
  /** What the phone has recorded, without its unit; empty when it has nothing, or the computer's value says more. */
  phoneValue: string
  computerValue: string
  state: ScoreStatus
  statusText: string
}

export function studentLines(desk: Desk, { sheet, standing }: ItemWork): StudentLine[] {
  return sheet.eligible.map((pupil) => {
    const row = standing.rowOf(pupil.key)
    const sent = row ? undefined : standing.sent.value.get(pupil.key)
    const computerValue = fitnessComputerValue(desk, sheet, pupil)
    const isBehind = sent?.recent && Number(originalFitnessRaw(desk, sheet, pupil)) !== sent.raw
    const isReadBack = sent?.verdict === 'committed' && computerValue !== '' && !isBehind
    const raw = row?.raw ?? (isReadBack ? undefined : sent?.raw)
    const phoneValue = raw === undefined ? '' : sheet.project.clock ? swClock(raw) : String(raw)
    const reached = sent && !pupil.issue ? stateOf(sent) : 'unknown'
    // During a retest, a result that still waits on the phone is about to be replaced instead of sent.
    const isReopened = ['local', 'queued'].includes(reached) && standing.completion(pupil.key) === ''
    const state = isReopened ? 'unknown' : reached
    const statusText = () => {
      if (computerValue && !phoneValue && state !== 'committed') return '电脑已有成绩，待核对'
      if (pupil.issue) return '名册待核对，未纳入'
      if (isReopened) return '已录，未提交'
      if (sent) return statusLabels[state]
      return row ? '已记下，未提交' : '待登记'
    }
    return { pupil, phoneValue, computerValue, state, statusText: statusText() }
  })
}

export const isEntered = ({ state, phoneValue, computerValue }: StudentLine): boolean =>
  state !== 'unknown' || phoneValue !== '' || computerValue !== ''

/** What is still on its way is counted only while there is some. */
export function linesSummary(lines: readonly StudentLine[]): ScoreListSummary {
  const count = (...states: ScoreStatus[]) => lines.filter(({ state }) => states.includes(state)).length
  const entered = lines.filter(isEntered).length
  return {
    entered,
    remaining: lines.length - entered,
    queued: count('local', 'queued', 'received') || undefined,
    unsettled: entered - count('committed') || undefined,
  }
}

/** The phone's own values, for the panel of the computer's scores. */
export function phoneRecords(lines: readonly StudentLine[], unit: string): ScoreListRecord[] {
  return lines
    .filter(({ phoneValue }) => phoneValue)
    .map(({ pupil, phoneValue, state, statusText }) => ({
      studentUid: pupil.student_uid || pupil.key,
      name: pupil.label,
      raw: phoneValue,
      unit,
      state,
      statusText,
    }))
}

/** The mark outlasts the receipt. */
function stateOf({ verdict, mark }: SentResult): ScoreStatus {
  if (verdict === 'committed' || verdict === 'failed') return verdict
  if (mark === 'received') return 'received'
  return verdict === 'unknown' ? 'queued' : verdict
}
