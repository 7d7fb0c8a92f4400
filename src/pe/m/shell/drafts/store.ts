import type { Env } from '../../../../kit/env/env.ts'
import { parseJson } from '../../../../kit/plain-data.ts'
import { DRAFT_PREFIX } from '../../hub/draft-prefix.ts'
import { errorFlags } from '../../hub/hub-error.ts'
import type { MHub } from '../../hub/mhub-api.ts'

/** A draft as it stood when it was read. */
export interface DraftSnapshot<Draft> {
  key: string
  /**
   * The stored text, or null without a draft. Whoever replaces or removes the draft later compares it with
   * what is stored then: another tab may have gone on with it.
   */
  raw: string | null
  /** Null also when the text cannot be read. The page that owns the draft checks its form. */
  value: Draft | null
}

/** What pages collect, kept on the phone until it is safe elsewhere. */
export interface FormDrafts {
  key(kind: string, id?: string, scope?: string): string
  /** Null for whatever is not there or cannot be read; fails only while the paired computer is not known yet. */
  read<Draft = unknown>(kind: string, id?: string, scope?: string): Draft | null
  readSnapshot<Draft = unknown>(kind: string, id?: string): DraftSnapshot<Draft>
  /** True once the draft is stored and was read back; fails otherwise, and the earlier draft is still there. */
  write(kind: string, id: string | undefined, value: object | null | undefined, scope?: string): true
  /** Whoever must be sure looks afterwards whether the key is gone. */
  clear(kind: string, id?: string, scope?: string): void
}

/** Where texts go that no page can read and that may still be somebody's work. */
const UNREADABLE_PREFIX = 'pe-m-form-draft-unreadable:'

/** Drafts of different teachers, schools and computers never meet: the hub's form scope is part of each key. */
export function createFormDrafts(
  { clock, local }: Pick<Env, 'clock' | 'local'>,
  hub: Pick<MHub, 'formScope'>,
): FormDrafts {
  /** Drafts that this page has seen to be readable, or has put aside: looking again would cost every save. */
  const checked = new Set<string>()

  function keyOf(kind: string, id?: string, scope = hub.formScope()): string {
    if (!scope) throw new Error('表单作用域无效')
    return `${DRAFT_PREFIX}${kind}:${scope}:${id || 'default'}`
  }

  function keepUnreadable(key: string): void {
    if (checked.has(key)) return
    const text = local.get(key)
    if (text && parseJson(text) === undefined) {
      const aside = `${UNREADABLE_PREFIX}${key.slice(DRAFT_PREFIX.length)}:${clock.now().toString(36)}`
      local.withRoom(() => local.set(aside, text))
    }
    checked.add(key)
  }

  return {
    key: keyOf,
    read<Draft>(kind: string, id?: string, scope?: string) {
      return unlessComputerUnknown(() => {
        const text = local.get(keyOf(kind, id, scope))
        return text ? ((parseJson(text) as Draft | undefined) ?? null) : null
      })
    },
    readSnapshot<Draft>(kind: string, id?: string) {
      const key = keyOf(kind, id)
      const raw = local.get(key)
      return { key, raw, value: (parseJson(raw ?? 'null') as Draft | undefined) ?? null }
    },
    write(kind, id, value, scope) {
      const key = keyOf(kind, id, scope)
      const text = JSON.stringify(value ?? {})
      keepUnreadable(key)
      local.withRoom(() => local.set(key, text))
      if (local.get(key) !== text) throw new Error('草稿保存后读取失败')
      return true
    },
    clear(kind, id, scope) {
      unlessComputerUnknown(() => {
        const key = keyOf(kind, id, scope)
        keepUnreadable(key)
        local.remove(key)
        return null
      })
    },
  }
}

/** Null for any failure but one: the draft is there, and the page must say so and try again later. */
function unlessComputerUnknown<T>(work: () => T | null): T | null {
  try {
    return work()
  } catch (error) {
    const { storageBindingPending, storageBindingUnavailable } = errorFlags(error)
    if (storageBindingPending || storageBindingUnavailable) throw error
    return null
  }
}
