/** What a test can begin without, fetched as one. */
import './fetch-rest.ts'

export { LessonEnd } from './lesson-end.tsx'
export { GivenUp, Refused } from './refused.tsx'
export { SettingsForm } from './settings-form.tsx'
export { StartSignalCard } from './start-signal-card.tsx'
