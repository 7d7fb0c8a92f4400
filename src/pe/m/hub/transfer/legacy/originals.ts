/*
 * Searches the storage for a roster, records and drafts that belong to no account yet, and turns
 * each into an item for the preview. Every item carries its raw text and parsed value beside what
 * the teacher sees, so that a claim can tell whether the original has changed. The reasons depend
 * on the account's current roster, so they hold only for the moment of the search.
 */
import type { KeyStore } from '../../../../../kit/env/env.ts'
import { asMap, parseJson } from '../../../../../kit/plain-data.ts'
import { LOCAL_ROSTER_KEY } from '../../config/local-roster.ts'
import { DRAFT_PREFIX } from '../../draft-prefix.ts'
import type { LegacyPreview } from '../../mhub-api.ts'
import { ITEM_PREFIX } from '../../outbox/storage/outbox-store.ts'
import type { LocalRosterEntry } from '../../records.ts'
import { isSoundRoster, repeatsStudent } from './roster.ts'
import { draftReason, readDraftKey, recordReason } from './work.ts'

const LIST_KEY = 'pe-m-queue'

export type LegacyItem = LegacyPreview['items'][number]

/** Something that the phone kept before it had teacher accounts, as it lies in the storage. */
export interface Original extends LegacyItem {
  /**
   * For a record from the old list, `key` and `text` are those of the whole list, so a change to
   * one record makes the others count as changed too.
   */
  key: string
  text: string
  value: unknown
}

/** Everything from before accounts existed, the roster first; `reason` says why one cannot be taken over. */
export function findOriginals(
  local: Pick<KeyStore, 'get' | 'keys'>,
  roster: readonly LocalRosterEntry[],
): Original[] {
  const textOf = (key: string) => local.get(key) ?? ''
  // Sorting gives the same order whatever order the storage lists its keys in.
  const work = local
    .keys()
    .sort()
    .flatMap((key) => {
      if (key === LIST_KEY) return fromList(key, textOf(key), roster)
      if (key.startsWith(ITEM_PREFIX)) return fromRecord(key, textOf(key), roster)
      // A draft copied to an account has a JSON array in place of `local`, so it is not found
      // again as an original.
      return key.startsWith(DRAFT_PREFIX) && key.includes(':local:')
        ? [fromDraft(key, textOf(key), roster)]
        : []
    })
  const rosterText = local.get(LOCAL_ROSTER_KEY)
  return rosterText === null ? work : [fromRoster(rosterText, roster), ...work]
}

function fromRoster(text: string, current: readonly LocalRosterEntry[]): Original {
  const value = parseJson(text)
  const rows: unknown[] = Array.isArray(value) ? value : []
  const member = (row: unknown, name: string) => String(asMap(row)?.[name] ?? '')
  const classes = new Set(rows.map((row) => member(row, 'className')).filter(Boolean))
  // A sound roster without repeats yields `false`, which becomes the empty reason below. The
  // current rows are checked along with the old ones, because both end up in one list.
  const conflict = isSoundRoster(value)
    ? repeatsStudent([...current, ...value]) && '当前账号名单有同名、同号或标识冲突，请先人工核对'
    : '旧名单格式或身份冲突无法核验'
  return {
    id: 'roster',
    kind: 'roster',
    title: '旧本机名单',
    count: rows.length,
    className: [...classes].join('、'),
    reason: conflict || '',
    sample: rows.slice(0, 3).map((row) => masked(member(row, 'name'))),
    key: LOCAL_ROSTER_KEY,
    text,
    value,
  }
}

function fromList(key: string, text: string, roster: readonly LocalRosterEntry[]): Original[] {
  const records = parseJson(text)
  if (!Array.isArray(records)) {
    const unreadable = { title: '旧整列登记', count: 0, className: '', reason: '旧队列格式无法核验' }
    return [{ id: 'queue-array', kind: 'queue', ...unreadable, sample: [], key, text, value: records }]
  }
  // `at` counts the owned records too, although they are left out. With an owned record first, the
  // second one is `queue-array:1`, and it keeps that id as long as the list is unchanged.
  return records.flatMap((value, at) =>
    asMap(value)?.['ownerScope'] ? [] : [recordOf(`queue-array:${at}`, key, text, value, roster)],
  )
}

function fromRecord(key: string, text: string, roster: readonly LocalRosterEntry[]): Original[] {
  const value = parseJson(text)
  // A record with an owner already belongs to an account and is not old work.
  if (asMap(value)?.['ownerScope']) return []
  return [recordOf(`queue-item:${key.slice(ITEM_PREFIX.length)}`, key, text, value, roster)]
}

function recordOf(
  id: string,
  key: string,
  text: string,
  value: unknown,
  roster: readonly LocalRosterEntry[],
): Original {
  return {
    id,
    kind: 'queue',
    title: '旧本机课堂登记',
    count: 1,
    className: String(asMap(asMap(value)?.['data'])?.['className'] ?? ''),
    reason: recordReason(value, roster),
    sample: [],
    key,
    text,
    value,
  }
}

function fromDraft(key: string, text: string, roster: readonly LocalRosterEntry[]): Original {
  const value = parseJson(text)
  // A draft with a `pending` list counts its entries; without one it counts as a single piece of
  // work.
  const pending = asMap(value)?.['pending']
  return {
    id: `draft:${key}`,
    kind: 'draft',
    title: '旧本机课堂草稿',
    count: Array.isArray(pending) ? pending.length : 1,
    className: readDraftKey(key)?.className ?? '',
    reason: draftReason(key, value, roster),
    sample: [],
    key,
    text,
    value,
  }
}

/** The first character of a name, so that the teacher recognises a class and nobody else its students. */
function masked(name: string): string {
  // Destructuring goes by whole characters, so a rare one outside the basic plane is not cut in
  // half. 陈小雨 becomes 陈**, while a name of one character becomes ** because its first character
  // would be all of it.
  const [first, second] = name
  return first && second ? `${first}**` : '**'
}
