import { AFTER_OPENING_MS } from '../../hub/later.ts'

/** All that comes with a tap: on the playground whoever serves the page may be out of reach. */
setTimeout(() => {
  const rest = [
    () => import('./run/heat-panel.tsx'),
    () => import('./history/sheet.tsx'),
    () => import('./records/withdrawing.ts'),
    () => import('./entry/smart-entry.ts'),
  ]
  for (const load of rest) load().catch(() => undefined)
}, AFTER_OPENING_MS)
