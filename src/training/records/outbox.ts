import { attempt } from '../../kit/attempt.ts'
import { digestBytes } from '../../kit/bytes/byte-digest.ts'
import type { Env } from '../../kit/env/env.ts'
import { fieldsOf } from '../../kit/plain-data.ts'
import { canonicalText } from '../../kit/text/canonical-text.ts'
import { failureText } from '../../kit/text/failure-text.ts'
import type { TrainingApiClient } from '../api/client.ts'
import { isOperationId, newOperationId } from '../api/operation-ids.ts'
import type { Identity } from '../identity/identity.ts'
import type { Current } from '../identity/people.ts'
import type { Changes } from '../vault/contents.ts'
import { vaultKey } from '../vault/keys.ts'
import type { TrainingVault } from '../vault/vault.ts'
import { isCompleteReceipt, isIntentPath, type Receipt, type RecordIntent, readIntent } from './intent.ts'
import { correctionsBefore, isOvertaken, olderWithout, undoneAnew } from './overlapping-batches.ts'
import { describeRecordFailure, isRejectedBeforeCommit } from './record-failure.ts'
import type { ScoreItem } from './score-attempts.ts'

/** Makes the outbox's own changes in the vault. A caller's can have more changed in the same write. */
export type Write = (changes: Changes) => void

export interface SubmitOptions {
  /** Nothing is sent once this is false. */
  current?: Current | undefined
  /** Whether a failure is final, so that an entry which this very call made need not wait for a retry. */
  discardNewIfRejected?: ((error: unknown) => boolean) | undefined
  /** Stores the submission. Nothing is sent when this fails. */
  store?: Write | undefined
  /** Takes it out once the cloud has it. */
  settle?: Write | undefined
  /** Takes it out after a final failure. It goes on waiting when this fails. */
  discard?: Write | undefined
}

/**
 * Scores and play time: stored and saved before they are sent, and sent again under the same operation id, so that they
 * count once. Only batches with the same scores change each other's ids and rows (`overlapping-batches.ts`).
 */
export interface RecordIntentOutbox {
  /** The same content again is the same submission, for as long as it waits and no newer one has its scores. */
  submitRecordIntent(path: string, payload: object, options?: SubmitOptions): Promise<Receipt>
  /** Stores a submission under the caller's own id. It is not saved yet: `retryRecordIntent` saves first. */
  retainRecordIntent(path: string, payload: object, operationId: string): RecordIntent
  /** Joins a running send of the same intent. `guard` stops the send by throwing; `settle` is as for a submission. */
  retryRecordIntent(intent: RecordIntent, guard?: () => void, settle?: Write): Promise<Receipt>
  /** The caller saves. */
  forgetRecordIntent(intent: RecordIntent): void
  /** Oldest first. */
  pendingRecordIntents(): RecordIntent[]
  /** Ends with the submissions that are under way, whatever comes of them. */
  settled(): Promise<unknown>
}

interface OutboxDeps {
  env: Env
  identity: Identity
  vault: TrainingVault
  client: TrainingApiClient
}

const MOST_PENDING = 100
const TOO_MANY = '请先到训练中心核对待确认记录，再提交新成绩'
const CLASSIFYING = ['isApiError', 'kind', 'status', 'code', 'data', 'body', 'retryable']

export function createOutbox({ env, identity, vault, client }: OutboxDeps): RecordIntentOutbox {
  const storage = vault.trainingStorage
  const sending = new Map<string, Promise<Receipt>>()
  const underWay = new Set<Promise<Receipt>>()

  function prefix(): string {
    const teacher = identity.linkedTeacher()
    if (!teacher) throw new Error('请先关联教师账号并选择学校')
    return vaultKey('pe-training-pending', teacher)
  }

  const isOwn = ({ key }: RecordIntent) => key.startsWith(prefix())

  function stored(key: string): RecordIntent | undefined {
    const text = storage.getItem(key)
    return text === null ? undefined : readIntent(key, text)
  }

  function pendingRecordIntents(): RecordIntent[] {
    const own = prefix()
    const keys = storage.keys().filter((key) => key.startsWith(own))
    return keys.flatMap((key) => stored(key) ?? []).sort((one, other) => one.createdAt - other.createdAt)
  }

  function newIntent(
    key: string,
    operationId: string,
    path: string,
    payload: object,
    whenFull: string,
  ): RecordIntent {
    const others = pendingRecordIntents().filter((waiting) => waiting.key !== key)
    if (others.length >= MOST_PENDING) throw new Error(whenFull)
    // A receipt tells by it which batches are older, and the phone's clock can be set back.
    const createdAt = Math.max(env.clock.now(), 1 + (others.at(-1)?.createdAt ?? 0))
    return readIntent(key, JSON.stringify({ operationId, path, payload, createdAt }))
  }

  const newId = () => newOperationId(env.random)

  function newPlace(): Pick<RecordIntent, 'key' | 'operationId'> {
    const operationId = newId()
    return { operationId, key: prefix() + operationId }
  }

  async function post(intent: RecordIntent): Promise<Receipt> {
    const { path, payload, operationId } = intent
    const reply = await client.post<Receipt>(path, payload, { headers: { 'X-Operation-Id': operationId } })
    if (!isOwn(intent)) throw new Error('账号或学校已改变，原待确认项已保留')
    if (!isCompleteReceipt(intent, reply)) throw new Error('提交回执不完整，请保留原记录并重试核对')
    return reply
  }

  async function send(intent: RecordIntent, guard?: () => void, settle = storage.setItems): Promise<Receipt> {
    const { key } = intent
    attempt(() => storage.setItems(undoneAnew(intent, pendingRecordIntents(), newId)))
    await vault.flushTrainingStorage()
    guard?.()
    const text = isOwn(intent) ? storage.getItem(key) : null
    if (text === null) throw new Error('账号学校或待确认记录已改变，请返回原页面核对')
    // It may have another operation id by now than in the caller's list.
    const held = readIntent(key, text)
    const reply = await post(held)
    settle({ ...attempt(() => olderWithout(held, pendingRecordIntents(), newPlace)), [key]: null })
    try {
      await vault.flushTrainingStorage()
    } catch (error) {
      await closeEnded(vault)
      // Who hears of a failure sends again, and under a new id the cloud would count it twice.
      if (!vault.trainingStorageReady()) return reply
      storage.setItem(key, text)
      throw error
    }
    return reply
  }

  async function retryRecordIntent(
    intent: RecordIntent,
    guard?: () => void,
    settle?: Write,
  ): Promise<Receipt> {
    if (!isOwn(intent)) throw new Error('请切回原学校重试这笔记录')
    const running =
      sending.get(intent.key) ?? send(intent, guard, settle).finally(() => sending.delete(intent.key))
    sending.set(intent.key, running)
    return running
  }

  /** What it corrects may still wait here itself: then that goes out first. */
  async function sendWithEarlier(intent: RecordIntent, guard: () => void, settle?: Write): Promise<Receipt> {
    try {
      return await retryRecordIntent(intent, guard, settle)
    } catch (error) {
      if (describeRecordFailure(error).kind !== 'conflict') throw error
      const earlier = correctionsBefore(intent, pendingRecordIntents())
      if (earlier.length === 0) throw error
      for (const item of earlier) {
        guard()
        await sendAlone(intent, item)
      }
      return retryRecordIntent(intent, guard, settle)
    }
  }

  /** Its record's id keeps it from counting twice. One that the cloud refuses is passed over. */
  async function sendAlone(intent: RecordIntent, item: ScoreItem): Promise<void> {
    const payload = { ...intent.payload, items: [item] }
    try {
      await post({ ...intent, payload, operationId: newId() })
    } catch (error) {
      if (!isRejectedBeforeCommit(error)) throw error
    }
  }

  /** Whether it is gone. */
  async function remove(
    { key, operationId }: RecordIntent,
    write: Write = storage.setItems,
  ): Promise<boolean> {
    try {
      if (stored(key)?.operationId !== operationId) return false
      write({ [key]: null })
      await vault.flushTrainingStorage().catch(() => undefined)
      return true
    } catch {
      return false
    }
  }

  async function submitRecordIntent(
    path: string,
    payload: object,
    { current, discardNewIfRejected, store = storage.setItems, settle, discard }: SubmitOptions = {},
  ): Promise<Receipt> {
    const own = prefix()
    const sameTeacher = identity.watch()
    if (!env.subtle) throw new Error('当前浏览器不支持安全保存，请从澜跃 APP 打开')
    const key = own + (await digestBytes(new TextEncoder().encode(path + canonicalText(payload)), env.subtle))
    const unsent = new Error('队伍或账号已改变，本次提交没有发送')
    const guard = () => {
      if (current?.() === false) throw unsent
    }
    guard()
    if (!sameTeacher()) throw new Error('账号或学校已改变，请返回原学校核对')

    const known = stored(key)
    const overtaken = known && attempt(() => isOvertaken(known, pendingRecordIntents()))
    const intent = known && !overtaken ? known : newIntent(key, newId(), path, payload, TOO_MANY)
    store({ [key]: JSON.stringify(intent) })
    try {
      return await sendWithEarlier(intent, guard, settle)
    } catch (error) {
      const final = !known && sameTeacher() && (error === unsent || discardNewIfRejected?.(error))
      const gone = final && (await remove(intent, discard))
      throw retold(error, gone ? '' : '；请保留本页，在训练中心“待确认提交”核对')
    }
  }

  /** Its caller waits for the same promise, and so changes the vault before whoever waits for `settled` closes it. */
  function followed<Given extends unknown[]>(submit: (...given: Given) => Promise<Receipt>): typeof submit {
    return (...given) => {
      const work: Promise<Receipt> = submit(...given).finally(() => underWay.delete(work))
      underWay.add(work)
      return work
    }
  }

  return {
    submitRecordIntent: followed(submitRecordIntent),
    retryRecordIntent: followed(retryRecordIntent),
    settled: () => Promise.allSettled(underWay),
    pendingRecordIntents,
    retainRecordIntent(path, payload, operationId) {
      if (!isOperationId(operationId) || !isIntentPath(path)) throw new Error('提交编号无效')
      const key = prefix() + operationId
      const known = stored(key)
      if (known && (known.path !== path || canonicalText(known.payload) !== canonicalText(payload))) {
        throw new Error('原提交内容不一致，请先核对待确认记录')
      }
      const intent = known ?? newIntent(key, operationId, path, payload, '请先核对待确认记录，再提交新记录')
      storage.setItem(key, JSON.stringify(intent))
      return intent
    },
    forgetRecordIntent(intent) {
      if (!isOwn(intent)) throw new Error('请切回原学校核对这笔记录')
      storage.removeItem(intent.key)
    },
  }
}

/** A close that cannot save fails too, and gives the vault back. */
function closeEnded(vault: TrainingVault): Promise<void> {
  return new Promise((resolve) => {
    const stop = vault.subscribeTrainingStorage(look)
    function look(): void {
      if (vault.state.peek().closing) return
      stop()
      resolve()
    }
    look()
  })
}

/** The failure with more words; callers can still tell what kind it was. */
function retold(error: unknown, advice: string): Error {
  const marks = Object.entries(fieldsOf(error)).filter(([name]) => CLASSIFYING.includes(name))
  return Object.assign(new Error(failureText(error, '提交失败') + advice), Object.fromEntries(marks))
}
