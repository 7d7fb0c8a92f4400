/*
 * Bundles the record list's labels, its plain functions and a way to mount it, and publishes them
 * as one object.
 */
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish } from '../../../../kit/publish.ts'
import { mountRecordIndex } from './records/mount-record-index.tsx'
import type { IndexOptions } from './records/record-index.ts'
import { recordHref } from './records/record-link.ts'
import { collectRecords, countRecords, matchesFilter } from './records/record-rows.ts'
import { STATE_LABELS } from './records/record-words.ts'
import { rosterStatus } from './records/roster-status.ts'

/** "我的登记": what became of everything that the teacher recorded on this phone. */
export const PE_RECEIPT_WORKFLOW = publish('PE_RECEIPT_WORKFLOW', {
  labels: STATE_LABELS,
  collect: collectRecords,
  counts: countRecords,
  matches: matchesFilter,
  rosterStatus,
  recordHref,
  // `browserEnv()` runs at each mount rather than while the module loads, so the caller has to
  // give only the element and the options.
  mount: (element: HTMLElement, options: IndexOptions) =>
    mountRecordIndex(element, options, browserEnv().page),
})
