import { isMap } from '../../../../kit/plain-data.ts'
import type { HubConfig } from '../records.ts'

const ROW_LISTS = [
  'students',
  'classes',
  'peClasses',
  'removedPeClasses',
  'classProgress',
  'fitnessBatches',
  'fitnessTasks',
  'finalBatches',
  'testTasks',
  'schedule',
  'scheduleOverrides',
  'pointsRules',
  'pointsBoard',
  'teams',
  'duties',
  'avatarConflicts',
] as const

/** A usable configuration, in whose lists every row is an object; nothing for any other value. */
export function readHubConfig(value: unknown): HubConfig | null {
  if (!isMap(value) || value['ok'] !== true) return null
  const config: HubConfig = { ...value, ok: true }
  for (const list of ROW_LISTS) {
    const rows = value[list]
    if (Array.isArray(rows)) Object.assign(config, { [list]: rows.filter(isMap) })
  }
  return config
}
