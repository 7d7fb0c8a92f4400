/** What a roll call can begin without, fetched as one. */
export { EarlierTroubles } from './earlier-troubles.tsx'
export { LeaveList } from './leave-list.tsx'
export { LeavePanel } from './leave-panel.tsx'
export { NameHits } from './name-hits.tsx'
export { WeekList } from './week-list.tsx'
