/** What a roll call can begin without, fetched as one. */

export { LegacyNotice } from './earlier/legacy-notice.tsx'
export { EarlierTroubles } from './earlier/troubles.tsx'
export { WeekList } from './earlier/week-list.tsx'
export { LeaveList } from './leave/list.tsx'
export { LeavePanel } from './leave/panel.tsx'
export { Guide } from './marking/guide.tsx'
export { NameHits } from './marking/name-hits.tsx'
export { Still } from './marking/still.ts'
