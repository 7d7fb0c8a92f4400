import { randomDigits } from '../../../api/operation-ids.ts'
import type { Training } from '../../../create-training.ts'
import { type Confirmed, deliver } from './delivery.ts'
import { AttendanceError, type FailureKind, isAttendanceError } from './errors.ts'
import { type AttendanceOp, type OpsFile, openOpsFile } from './ops-file.ts'
import {
  isSameSubmission,
  isSuperseded,
  overlaps,
  type Payload,
  payloadOf,
  type Submission,
} from './submission.ts'

export interface Submitted extends Confirmed {
  operationId: string
  settledEarlier: number
}

export interface RetryResult {
  confirmed: number
  remaining: number
  /** Not sent, because later submissions set the same marks. */
  dropped: number
  /** The last failure. */
  error?: AttendanceError
  /** The last one that was refused for good: it is in none of the counts, and no longer on the phone. */
  refusal?: AttendanceError
}

/** Corrections of marks: stored, sent under one id however often, gone with a receipt or a final refusal. */
export interface AttendanceQueue {
  /** The same marks again are the same submission, for as long as it waits. Fails with an `AttendanceError`. */
  submitAttendance(submission: Submission): Promise<Submitted>
  /** Fails only when the list cannot be read. */
  retryPendingAttendanceOps(): Promise<RetryResult>
  /** Oldest first; empty when it cannot be read. */
  listPendingAttendanceOps(): AttendanceOp[]
  discardAttendanceOp(id: string): Promise<void>
}

type Deps = Pick<Training, 'env' | 'identity' | 'vault' | 'attendanceApi'>

const MOST_PENDING = 100

/** After these the next submission would fare no better. */
const HALTING_KINDS: readonly FailureKind[] = ['offline', 'timeout', 'session_expired', 'scope_changed']

const queues = new WeakMap<Deps['vault'], AttendanceQueue>()

/** The one queue of this application: all pages wait in the same line. */
export function attendanceQueueOf(deps: Deps): AttendanceQueue {
  const queue = queues.get(deps.vault) ?? createQueue(deps)
  queues.set(deps.vault, queue)
  return queue
}

function createQueue(deps: Deps): AttendanceQueue {
  const { clock, random } = deps.env
  const lines = new Map<string, Promise<unknown>>()
  let issued = 0

  function ownFile(): OpsFile {
    const file = openOpsFile(deps)
    if (!file) throw new AttendanceError('no_session')
    return file
  }

  function inTurn<T>({ key }: OpsFile, work: () => Promise<T>): Promise<T> {
    const turn = (lines.get(key) ?? Promise.resolve()).then(work)
    const leave = () => lines.get(key) === end && lines.delete(key)
    const end: Promise<unknown> = turn.then(leave, leave)
    lines.set(key, end)
    return turn
  }

  async function add(file: OpsFile, date: string, payload: Payload): Promise<AttendanceOp> {
    if (file.read().length >= MOST_PENDING) {
      throw new AttendanceError('storage_failed', { detail: '待确认提交过多，请先点“重试”核对' })
    }
    const createdAt = clock.now()
    const id = `att-${createdAt.toString(36)}${(++issued).toString(36)}-${randomDigits(random).slice(0, 24)}`
    const op = { id, ...file.owner, date, session: payload.session, payload, createdAt, attempts: 0 }
    await file.change((ops) => [...ops, op])
    return op
  }

  /** Older submissions for the same marks go first: one that arrived late would undo the new one. */
  async function submit(file: OpsFile, date: string, payload: Payload): Promise<Submitted> {
    if (!file.current()) throw new AttendanceError('scope_changed')
    const older = file.read().filter((op) => overlaps(op.payload, payload))
    const same = older.length === 1 ? older.find((op) => isSameSubmission(op.payload, payload)) : undefined
    let settledEarlier = 0
    try {
      for (const op of same ? [] : older) {
        const outcome = await deliver(deps, file, op)
        if (!isAttendanceError(outcome)) settledEarlier++
        else if (outcome.retained) {
          throw new AttendanceError('previous_unconfirmed', { retained: true, operationId: op.id })
        }
      }
      const op = same ?? (await add(file, date, payload))
      const outcome = await deliver(deps, file, op)
      if (isAttendanceError(outcome)) throw outcome
      return { ...outcome, operationId: op.id, settledEarlier }
    } catch (error) {
      throw isAttendanceError(error) ? Object.assign(error, { settledEarlier }) : error
    }
  }

  async function retry(file: OpsFile): Promise<RetryResult> {
    const ops = file.read()
    const result: RetryResult = { confirmed: 0, remaining: 0, dropped: 0 }
    let halted = false
    for (const [at, op] of ops.entries()) {
      const later = ops.slice(at + 1).map(({ payload }) => payload)
      if (isSuperseded(op.payload, later)) {
        const failure = await file.remove(op.id).catch((error: AttendanceError) => error)
        if (failure) result.error = failure
        result[failure ? 'remaining' : 'dropped']++
      } else if (halted) {
        result.remaining++
      } else {
        count(result, await deliver(deps, file, op))
      }
      halted ||= result.error !== undefined && HALTING_KINDS.includes(result.error.kind)
    }
    return result
  }

  return {
    async submitAttendance(submission) {
      const payload = payloadOf(submission, clock.now())
      const file = ownFile()
      return inTurn(file, () => submit(file, submission.date, payload))
    },
    async retryPendingAttendanceOps() {
      const file = openOpsFile(deps)
      return file ? inTurn(file, () => retry(file)) : { confirmed: 0, remaining: 0, dropped: 0 }
    },
    listPendingAttendanceOps() {
      try {
        return ownFile().read()
      } catch {
        return []
      }
    },
    async discardAttendanceOp(id) {
      const file = ownFile()
      return inTurn(file, () => file.remove(id))
    },
  }
}

function count(result: RetryResult, outcome: Confirmed | AttendanceError): void {
  if (!isAttendanceError(outcome)) {
    result.confirmed++
    return
  }
  result.error = outcome
  if (outcome.retained) result.remaining++
  else result.refusal = outcome
}
