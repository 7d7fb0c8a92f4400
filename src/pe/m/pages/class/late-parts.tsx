/** What a test can begin without, fetched as one. */
import './fetch-rest.ts'

export { GivenUp, Refused } from './entry/refused.tsx'
export { LessonEnd } from './lesson-end/lesson-end.tsx'
export { StartSignalCard } from './run/start-signal-card.tsx'
export { SettingsForm } from './test/settings-form.tsx'
