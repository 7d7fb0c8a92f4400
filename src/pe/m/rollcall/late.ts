import { lateParts } from '../../../kit/ui/late-parts.tsx'

const late = lateParts(() => import('./late-parts.tsx'))

export const EarlierTroubles = late((parts) => parts.EarlierTroubles)
export const LeaveList = late((parts) => parts.LeaveList)
export const LeavePanel = late((parts) => parts.LeavePanel)
export const NameHits = late((parts) => parts.NameHits)
export const WeekList = late((parts) => parts.WeekList)
