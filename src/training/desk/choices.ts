import { signal } from '@preact/signals'
import type { ViewKey } from './frame/views.ts'
import { FIRST_FILTER } from './ledger/filter.ts'
import type { OldDraftCount } from './sync/old-drafts.ts'

export interface DeskToast {
  text: string
  kind: 'success' | 'error' | 'info'
}

export type DeskChoices = ReturnType<typeof createChoices>

/** What the teacher has chosen and typed. It holds nothing of a school, so it outlives a new link. */
export function createChoices() {
  return {
    view: signal<ViewKey>('overview'),
    toast: signal<DeskToast | undefined>(undefined),
    ledgerFilter: signal(FIRST_FILTER),
    growthEvent: signal(''),
    newTeam: signal({ open: false, name: '', sport: 'track' }),
    oldDrafts: signal<OldDraftCount | undefined>(undefined),
  }
}
