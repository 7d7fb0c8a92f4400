/*
 * Stores each report as one JSON entry in local storage, under a key made of the version prefix,
 * the teacher's lease key and the report id. Listing and removing go through `read`, which checks
 * form and owner before anything is returned or deleted. Adding and removing call `check` just
 * before they change the storage, and look at the entry afterwards to see that the change took
 * effect.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../../kit/plain-data.ts'
import type { IdentityLease } from '../../../../analysis/lease.ts'
import type { SavedAnalysisReport } from './report.ts'

export const V2_PREFIX = 'mingtai.pe-m-analysis-reports.v2.'

export type ArchiveEnv = Pick<Env, 'local' | 'clock' | 'random'>

export type Archive = ReturnType<typeof openArchive>

/**
 * One teacher's reports, an entry each. A damaged entry is never repaired, skipped or removed: it fails the
 * call and stays, so that it can be backed up. `check` throws when the teacher is no longer this one.
 */
export function openArchive({ local, clock, random }: ArchiveEnv, lease: IdentityLease, check: () => void) {
  const { accountId, workspaceId } = lease
  const prefix = `${V2_PREFIX}${encodeURIComponent(lease.key)}.`
  const keyOf = (id: string) => prefix + encodeURIComponent(id)
  const stored = (id: string) => orFail('本机存储不可用，无法读取或保存报告', () => local.get(keyOf(id)))

  // Gives undefined only for a missing entry; one that cannot be parsed, has the wrong form or
  // names another owner throws.
  function read(id: string): SavedAnalysisReport | undefined {
    const text = stored(id)
    if (text === null) return undefined
    const report: unknown = orFail('本机报告存档已损坏，请先备份原数据再处理', () => JSON.parse(text))
    if (!isReport(report, id)) throw new Error('本机报告存档格式异常，请先备份原数据再处理')
    const owner = fieldsOf(report.owner)
    if (owner['accountId'] !== accountId || owner['workspaceId'] !== workspaceId) {
      throw new Error('本机报告归属不符，请先备份原数据再处理')
    }
    return report
  }

  // The id must lead back to the very same key. A key ending in `r%2D1` decodes to `r-1`, whose
  // own key ends in `r-1`, so reading by that id would look at a different entry.
  function idIn(key: string): string {
    const damaged = '本机报告存档索引异常'
    const id = orFail(damaged, () => decodeURIComponent(key.slice(prefix.length)))
    if (keyOf(id) !== key) throw new Error(damaged)
    return id
  }

  // Time and a random part, both in base 36; `slice(2)` drops the leading `0.`, so a fraction of
  // 0.5, written `0.i`, adds `i`. An id already in use is drawn again.
  function freeId(): string {
    const id = `r-${clock.now().toString(36)}-${random.fraction().toString(36).slice(2)}`
    return stored(id) === null ? id : freeId()
  }

  return {
    read,
    add(draft: Omit<SavedAnalysisReport, 'id' | 'at' | 'owner'>): SavedAnalysisReport {
      // ISO strings in UTC have the same layout, so `list` can order them as plain text.
      const at = new Date(clock.now()).toISOString()
      const report = { id: freeId(), ...draft, at, owner: { accountId, workspaceId } }
      const text = JSON.stringify(report)
      check()
      local.withRoom(() => local.set(keyOf(report.id), text))
      if (stored(report.id) !== text) throw new Error('本机存储写入未生效，请清理空间后重试')
      return report
    },
    /** Newest first. */
    list(): SavedAnalysisReport[] {
      const keys = orFail('本机存储不可用，无法读取或保存报告', () => local.keys())
      // Entries with the same `at` keep the reversed key order, as the sort is stable.
      return keys
        .filter((key) => key.startsWith(prefix))
        .flatMap((key) => {
          check()
          // An entry that disappeared after the keys were taken is left out; a damaged one fails
          // the whole listing.
          return read(idIn(key)) ?? []
        })
        .reverse()
        .sort((a, b) => Number(a.at < b.at) - Number(a.at > b.at))
    },
    remove(id: string): boolean {
      // Reading first means that a damaged or foreign entry throws here and is not deleted.
      if (!read(id)) return false
      check()
      local.remove(keyOf(id))
      if (stored(id) !== null) throw new Error('本机报告删除未生效，请稍后重试')
      return true
    },
  }
}

function isReport(value: unknown, wantedId: string): value is SavedAnalysisReport {
  const { id, kind, title, content, at } = fieldsOf(value)
  // Title and content may be empty, but `at` may not. `scope` and `meta` are not looked at.
  return id === wantedId && at !== '' && [kind, title, content, at].every((text) => typeof text === 'string')
}

/**
 * Replaces the message by one for the teacher and keeps the first error as `cause`.
 */
function orFail<T>(message: string, work: () => T): T {
  try {
    return work()
  } catch (cause) {
    throw new Error(message, { cause })
  }
}
