/*
 * Gives the page's later components through one shared dynamic import. Import them from here: a
 * static import of `late-parts.tsx` elsewhere would load them with the page.
 */
import { lateParts } from '../../../../kit/ui/late-parts.tsx'

const late = lateParts(() => import('./late-parts.tsx'))

export const EarlierTroubles = late((parts) => parts.EarlierTroubles)
export const Guide = late((parts) => parts.Guide)
export const LeaveList = late((parts) => parts.LeaveList)
export const LeavePanel = late((parts) => parts.LeavePanel)
export const LegacyNotice = late((parts) => parts.LegacyNotice)
export const NameHits = late((parts) => parts.NameHits)
export const Still = late((parts) => parts.Still)
export const WeekList = late((parts) => parts.WeekList)
