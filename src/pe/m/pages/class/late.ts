/*
 * Wraps parts of the test page so that they all come from one shared import, made apart from the
 * page's own code.
 */
import { lateParts } from '../../../../kit/ui/late-parts.tsx'

const late = lateParts(() => import('./late-parts.tsx'))

export const GivenUp = late((parts) => parts.GivenUp)
export const LessonEnd = late((parts) => parts.LessonEnd)
export const Refused = late((parts) => parts.Refused)
export const SettingsForm = late((parts) => parts.SettingsForm)
export const StartSignalCard = late((parts) => parts.StartSignalCard)
