import type { SharedStore } from '../../../../../kit/env/env.ts'
import { isMap } from '../../../../../kit/plain-data.ts'
import type { QuickPending } from '../../../../quick-command/command.ts'
import type { QuickUndoPlan } from '../../../../quick-command/undo-plan.ts'
import type { QuickWrite } from '../../../../quick-command/writes.ts'
import type { ResubmitOptions, SubmitMeta } from '../../../hub/records.ts'
import type { BoxScope } from './scope.ts'
import { openStoredList, type StoredList } from './stored-list.ts'

export const MOST_PARKED = 50
export const MOST_LOGGED = 100
export const UNDO_UNDER_WAY = '撤销待电脑核对'

/** A sentence that waits for the teacher to say which student is meant. */
export interface ParkedSentence extends QuickPending {
  at: string
  /** Its students are unfolded. */
  open?: boolean
}

export type RecordWrite = Exclude<QuickWrite, { channel: 'timer' }>

/** The record that cancels an earlier one, with the number under which it is handed over. */
export type Cancellation = Extract<QuickUndoPlan, { payload: object }> & ResubmitOptions

/**
 * One record of a confirmed sentence. `unsent`, `cancellation` and `removing` stand in it only while that step
 * is under way, so that the next opening can finish what a killed page began.
 */
export interface QuickLogEntry {
  id: string
  at: string
  text: string
  cmdType: string
  channel: RecordWrite['channel']
  sid: string
  payload: RecordWrite['payload']
  undone: boolean
  /** The outbox kept the record on the phone. */
  queued: boolean
  qid: string
  undoPending?: boolean
  undoSid?: string
  undoStatus?: string
  unsent?: Unsent | undefined
  cancellation?: Cancellation | undefined
  removing?: true | undefined
}

/** What it takes, beside its entry, to hand a record over. */
export interface Unsent extends Pick<ResubmitOptions, 'binding'> {
  meta: SubmitMeta
  parkedId?: string | undefined
}

export function openParked(local: SharedStore, scope: BoxScope): StoredList<ParkedSentence> {
  return openStoredList(
    local,
    scope,
    'pe-m-quickcmd-pending.v1',
    ({ cmd, candidates }) => isMap(cmd) && Array.isArray(candidates),
  )
}

export function openLog(local: SharedStore, scope: BoxScope): StoredList<QuickLogEntry> {
  return openStoredList(local, scope, 'pe-m-quickcmd-log.v1', ({ text }) => typeof text === 'string')
}

export function canUndo({ undone, undoPending }: QuickLogEntry): boolean {
  return !undone && !undoPending
}
