import type { KeyStore } from '../../../../../kit/env/env.ts'
import { entryOf, type Fields, fieldsOf, textOf } from '../../../../../kit/plain-data.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { ITEM_PREFIX } from '../../../hub/outbox/storage/outbox-store.ts'
import type { MessageType } from '../../../hub/records.ts'
import { pageLink } from '../../../score-entry/page-link.ts'
import { isHere, type RecordIndexRow } from './rows.ts'
import { isFitnessItem } from './words.ts'

type Hub = Partial<Pick<MHub, 'navigationToken'>>

/** The page that makes the records of each type. */
const PAGES: Readonly<Record<MessageType, string | undefined>> = {
  fitness: 'fitness',
  final: 'final',
  final_config: 'final',
  entrance: 'entrance',
  classscore: 'class',
  rollcall: 'rollcall',
  leave_close: 'rollcall',
  queueview: 'queue',
  points: 'points',
  class_tools: 'class-tools',
  class_note: 'note',
  roster: 'local-roster',
  avatar: 'roster',
  listen: 'listen',
  snap: 'snap',
  todo: 'todo',
  todo_complete: 'todo',
  team_attend: 'team',
  team_record: 'team',
  meet_score: 'meet',
  perf_result: 'meet',
  santiao_result: 'meet',
  // The phone only carries it from one computer to another.
  syncsnap: undefined,
}

/** The hub holds the class of these records against the computer's roster. */
const CHECKED_TYPES = ['fitness', 'final', 'entrance', 'classscore', 'rollcall']
const PE_CLASS_TYPES = ['classscore', 'rollcall']
const QUICK_TYPES = ['rollcall', 'leave_close', 'points']

/** Where a record's card leads; empty when nowhere. */
export function wayToRecord(row: RecordIndexRow, hub: Hub, local: KeyStore): string {
  const isRefused = row.refused && row.state === 'needs' && isHere(row)
  return recordHref(row, hub) || (isRefused ? mendingHref(row, payloadOf(local, row.qid), hub) : '')
}

/** The address of the page where the record was made, set to its class; empty when it cannot be told for sure. */
export function recordHref(row: RecordIndexRow, hub: Hub): string {
  const { type, target, navigationReady, classId, className, peClassId } = row
  if (!CHECKED_TYPES.includes(type) || target !== 'current' || navigationReady !== true) return ''
  if (!classId || !className) return ''
  const query = new URLSearchParams({ c: className, cid: classId })
  if (PE_CLASS_TYPES.includes(type)) {
    if (!peClassId) return ''
    query.set('pcid', peClassId)
  }
  if (type === 'fitness') {
    const [project = '', ...others] = row.projects ?? []
    if (row.batchReady && row.batchId) query.set('b', row.batchId)
    if (others.length === 0 && isFitnessItem(project)) query.set('p', project)
  }
  const token = hub.navigationToken?.()
  if (token) query.set('t', token)
  return `${entryOf(PAGES, type)}.html?${query}`
}

/** The page on which any other refused record can be put right. It checks the class itself. */
function mendingHref({ type, classId, className }: RecordIndexRow, payload: Fields, hub: Hub): string {
  const said = (member: string) => textOf(payload[member])
  const place = { c: said('className'), cid: said('classId'), t: hub.navigationToken?.() }
  // A sentence of the quick commands names no PE class.
  if (QUICK_TYPES.includes(type) && !('peClassId' in payload)) return pageLink('quick', place)
  const page = entryOf(PAGES, type)
  // The hub has looked for that class and could not tell it.
  if (!page || (CHECKED_TYPES.includes(type) && classId)) return ''
  if (page === 'team')
    return pageLink(page, {
      mode: 'local',
      team: said('teamId'),
      date: said('date'),
      task: said('task_id'),
      t: place.t,
    })
  if (page === 'note') return pageLink(page, { kind: said('kind'), ...place })
  // A term-end result is struck without its class; the activity log knows it.
  if (type === 'final') return pageLink(page, { ...place, c: className })
  if (page === 'fitness') return pageLink(page, { b: said('batch_id'), p: said('project'), ...place })
  return pageLink(page, { ...place, pcid: said('peClassId') }) + (type === 'todo_complete' ? '#list' : '')
}

function payloadOf(local: KeyStore, qid: string): Fields {
  try {
    return fieldsOf(fieldsOf(JSON.parse(local.get(ITEM_PREFIX + qid) ?? '{}'))['data'])
  } catch {
    return {}
  }
}
