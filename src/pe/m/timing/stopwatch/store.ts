import type { Env, KeyStore } from '../../../../kit/env/env.ts'
import { readRecord, readResult, type StopwatchRecord, type StopwatchResult } from './record.ts'

export interface StopwatchStore {
  /**
   * The open timing of this session. When the app has lost the session, the teacher's own timing comes
   * back from the phone's storage.
   */
  read(owner: string): StopwatchRecord | undefined
  /** False when a later page could not find the timing as it is now. */
  write(record: StopwatchRecord): boolean
  /** False when a copy is still there. */
  clear(): boolean
  /** Keeps the result and drops the open timing, in this order; false when either fails. */
  finish(result: StopwatchResult): boolean
  lastResult(): StopwatchResult | undefined
  /**
   * Moves the open timing aside, its text untouched, and gives the key it is kept under. `allowed`: it is of
   * this kind, and there is a teacher to start afresh.
   */
  archive(kind: 'unowned' | 'detached', allowed: boolean): string
}

const ACTIVE_KEY = 'pe-m-stopwatch.v1'
const MIRROR_KEY = 'pe-m-stopwatch-mirror.v1'
const RESULT_KEY = 'pe-m-stopwatch-result.v1'

const archiveTexts = {
  unowned: {
    refused: '只有未归属的旧计时可封存',
    missing: '旧计时不存在',
    failed: '旧计时封存失败',
    left: '旧计时仍在，请重试',
  },
  detached: {
    refused: '只有本账号原电脑的计时可封存',
    missing: '原计时不存在',
    failed: '原计时封存失败',
    left: '原计时仍在，请重试',
  },
}

export function createStopwatchStore({
  session,
  local,
  clock,
  random,
}: Pick<Env, 'session' | 'local' | 'clock' | 'random'>): StopwatchStore {
  const store: StopwatchStore = {
    read(owner) {
      const text = session.get(ACTIVE_KEY)
      if (text !== null) return readRecord(text, clock.now())
      const mirror = local.get(MIRROR_KEY)
      const record = readRecord(mirror, clock.now())
      if (mirror === null || !owner || record?.owner !== owner) return undefined
      put(session, ACTIVE_KEY, mirror)
      return record
    },
    write(record) {
      const text = JSON.stringify(record)
      const kept = put(session, ACTIVE_KEY, text)
      const mirrored = put(local, MIRROR_KEY, text, local.withRoom)
      // The session's copy is read first, and now it is the older one.
      if (!kept && mirrored) session.remove(ACTIVE_KEY)
      return kept && mirrored
    },
    clear() {
      session.remove(ACTIVE_KEY)
      local.remove(MIRROR_KEY)
      return session.get(ACTIVE_KEY) === null && local.get(MIRROR_KEY) === null
    },
    finish(result) {
      const text = JSON.stringify(result)
      if (put(local, RESULT_KEY, text, local.withRoom)) session.remove(RESULT_KEY)
      // A full phone must not keep a timing from ending; an older result would pass for this one.
      else if (put(session, RESULT_KEY, text)) local.remove(RESULT_KEY)
      else return false
      return store.clear()
    },
    lastResult: () => readResult(session.get(RESULT_KEY) ?? local.get(RESULT_KEY)),
    archive(kind, allowed) {
      const texts = archiveTexts[kind]
      if (!allowed) throw new Error(texts.refused)
      const original = session.get(ACTIVE_KEY)
      if (original === null) throw new Error(texts.missing)
      const letters = Array.from({ length: 6 }, () => Math.floor(random.fraction() * 36).toString(36)).join(
        '',
      )
      const key = `${ACTIVE_KEY}-${kind}:${clock.now()}-${letters}`
      if (!put(local, key, original, local.withRoom)) throw new Error(texts.failed)
      store.clear()
      if (session.get(ACTIVE_KEY) !== null) throw new Error(texts.left)
      return key
    },
  }

  return store
}

function put(
  area: KeyStore,
  key: string,
  text: string,
  within = (write: () => void): void => write(),
): boolean {
  try {
    within(() => area.set(key, text))
    return area.get(key) === text
  } catch {
    return false
  }
}
