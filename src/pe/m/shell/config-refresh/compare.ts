import { offlineCopy } from '../../hub/config/offline-copy.ts'
import type { HubConfig } from '../../hub/records.ts'

/**
 * A configuration cut down to what two of them are compared by. The phone's own copy holds less of each student
 * than the computer sends: whole rows would differ although nothing has changed.
 */
export function comparableConfig(config: HubConfig): HubConfig {
  return offlineCopy(config) ?? config
}

/** These members of the configuration as one text: equal texts, equal members. */
export function membersText(config: HubConfig, members: readonly string[]): string {
  const comparable = comparableConfig(config)
  return JSON.stringify(members.map((member) => comparable[member] ?? null))
}
