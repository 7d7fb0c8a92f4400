/** What a roll call can begin without, fetched as one. */
export { EarlierTroubles } from './earlier-troubles.tsx'
export { Guide } from './guide.tsx'
export { LeaveList } from './leave-list.tsx'
export { LeavePanel } from './leave-panel.tsx'
export { LegacyNotice } from './legacy-notice.tsx'
export { NameHits } from './name-hits.tsx'
export { Still } from './still.ts'
export { WeekList } from './week-list.tsx'
