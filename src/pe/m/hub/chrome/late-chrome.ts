/** What comes over or into a page once it stands, fetched as one. */
export { createSheet } from './bottom-sheet.tsx'
export { createQueueBar } from './queue-bar.tsx'
export { createSnack } from './snack-bar.tsx'
