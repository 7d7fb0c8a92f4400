import type { MHub } from '../../../hub/mhub-api.ts'
import type { RecordIndexRow } from './rows.ts'
import { isFitnessItem } from './words.ts'

const PAGES: Readonly<Record<string, string>> = {
  fitness: 'fitness.html',
  final: 'final.html',
  entrance: 'entrance.html',
  classscore: 'class.html',
  rollcall: 'rollcall.html',
}

const PE_CLASS_TYPES = ['classscore', 'rollcall']

/** The address of the page where the record was made, set to its class; empty when it cannot be told for sure. */
export function recordHref(row: RecordIndexRow, hub: Partial<Pick<MHub, 'navigationToken'>>): string {
  const { type, target, navigationReady, classId, className, peClassId } = row
  const page = Object.hasOwn(PAGES, type) ? PAGES[type] : undefined
  if (!page || target !== 'current' || navigationReady !== true || !classId || !className) return ''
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
  return `${page}?${query}`
}
