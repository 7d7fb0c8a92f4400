import { fieldsOf, isMap, parseJson } from '../../../../kit/plain-data.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { HalfDay } from '../../../../kit/time/cloud-days.ts'
import { isOperationId } from '../../../api/operation-ids.ts'
import type { Training } from '../../../create-training.ts'
import { isSameOwner, type TrainingOwner } from '../../../identity/people.ts'
import { vaultKey } from '../../../vault/keys.ts'
import { AttendanceError, type FailureKind } from './errors.ts'
import { isHalfDay, type Payload } from './submission.ts'

/** A submission that the cloud has not confirmed. */
export interface AttendanceOp extends TrainingOwner {
  id: string
  date: string
  session: HalfDay
  payload: Payload
  createdAt: number
  /** Deliveries that failed. */
  attempts: number
  lastError?: FailureKind
}

/** One teacher's operations in the vault. It fails with an `AttendanceError`. */
export interface OpsFile {
  readonly owner: TrainingOwner
  readonly key: string
  /** Whether its owner is still the one who is signed in. */
  current(): boolean
  /** Oldest first. */
  read(): AttendanceOp[]
  /** Ends when the change is on the disk. When it fails, the list is as it was. */
  change(next: (ops: AttendanceOp[]) => AttendanceOp[]): Promise<void>
  remove(id: string): Promise<void>
}

/** That of the teacher who is signed in; none without one. */
export function openOpsFile({ identity, vault }: Pick<Training, 'identity' | 'vault'>): OpsFile | undefined {
  const owner = identity.linkedTeacher()
  if (!owner) return undefined
  const storage = vault.trainingStorage
  const key = vaultKey('pe-training-draft', owner, 'attendance-ops')
  const current = () => isSameOwner(owner, identity.linkedTeacher())
  const store = (ops: AttendanceOp[]) =>
    storage.setItems({ [key]: ops.length > 0 ? JSON.stringify({ v: 1, ops }) : null })

  function read(): AttendanceOp[] {
    try {
      return opsIn(storage.getItem(key))
    } catch (error) {
      throw storageFailure(error)
    }
  }

  async function change(next: (ops: AttendanceOp[]) => AttendanceOp[]): Promise<void> {
    if (!current()) throw new AttendanceError('scope_changed')
    const before = read()
    try {
      store(next(before))
      await vault.flushTrainingStorage()
    } catch (error) {
      // The vault's next save would keep what the teacher is now told was not kept.
      if (current() && vault.trainingStorageReady()) store(before)
      throw storageFailure(error)
    }
  }

  return {
    owner,
    key,
    current,
    read: () => read().sort((one, other) => one.createdAt - other.createdAt),
    change,
    remove: (id) => change((ops) => ops.filter((op) => op.id !== id)),
  }
}

function opsIn(text: string | null): AttendanceOp[] {
  if (text === null) return []
  const { ops } = fieldsOf(parseJson(text))
  if (Array.isArray(ops) && ops.every(isOp)) return ops
  throw new Error('本机待确认考勤无法读取，原资料已保留')
}

function isOp(value: unknown): value is AttendanceOp {
  const { id, payload } = fieldsOf(value)
  const { items, session } = fieldsOf(payload)
  return isOperationId(id) && isHalfDay(session) && Array.isArray(items) && items.every(isMap)
}

function storageFailure(error: unknown): AttendanceError {
  return new AttendanceError('storage_failed', { detail: failureText(error, '') })
}
