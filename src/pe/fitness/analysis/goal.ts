import { fieldsOf } from '../../../kit/plain-data.ts'

type GoalStorage = Pick<Storage, 'getItem' | 'setItem'>

const KEY = 'mingtai.pe-quality.goal.v1'

/** The share of 优 and 良 that the teacher set out to reach, for a batch or for `__all__`. */
export function analysisGoalGet(storage?: GoalStorage | null, scope?: string | null) {
  const { target, setAt = null } = fieldsOf(read(storage ?? pageStorage(), keyOf(scope)))
  return typeof target === 'number' ? { target, setAt, scope: scope || null } : { target: null, setAt: null }
}

/** Keeps a goal, which is a ratio and no percentage. A refusal leaves the earlier goal. */
export function analysisGoalSet(
  wanted: number | string,
  storage?: GoalStorage | null,
  scope?: string | null,
  now = new Date(),
) {
  const target = Number(wanted)
  if (!(target > 0 && target <= 1)) return { ok: false, error: '目标需在 0–100% 之间' }
  const store = storage ?? pageStorage()
  if (!store) return { ok: false, error: '当前环境没有本地存储' }
  const goal = { target, setAt: now.toISOString() }
  try {
    store.setItem(keyOf(scope), JSON.stringify(goal))
    return { ok: true, ...goal, scope: scope || null }
  } catch {
    return { ok: false, error: '目标保存失败' }
  }
}

const keyOf = (scope: string | null | undefined) => (scope ? `${KEY}:${scope}` : KEY)

function read(storage: GoalStorage | undefined, key: string): unknown {
  try {
    return JSON.parse(storage?.getItem(key) ?? 'null')
  } catch {
    return null
  }
}

function pageStorage(): GoalStorage | undefined {
  try {
    return globalThis.localStorage
  } catch {
    return undefined
  }
}
