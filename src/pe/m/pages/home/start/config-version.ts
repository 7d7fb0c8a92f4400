import type { HubConfig } from '../../../hub/records.ts'
import { membersText } from '../../../shell/config-refresh/compare.ts'

const MEMBERS = [
  'schedule',
  'scheduleOverrides',
  'classProgress',
  'students',
  'classes',
  'peClasses',
  'removedPeClasses',
  'fitnessBatches',
  'finalBatches',
  'entrance',
  'todos',
]

const known = new WeakMap<HubConfig, string>()

/** A short text that changes with whatever the home page shows of the configuration. */
export function configVersion(config: HubConfig): string {
  const version = known.get(config) ?? versionOf(membersText(config, MEMBERS))
  known.set(config, version)
  return version
}

export function versionOf(text: string): string {
  return [hash(text, 0x811c9dc5, 0x01000193), hash(text, 0x9e3779b9, 0x85ebca77)]
    .map((value) => value.toString(16))
    .join('-')
}

function hash(text: string, start: number, factor: number): number {
  let value = start
  for (let at = 0; at < text.length; at++) value = Math.imul(value ^ text.charCodeAt(at), factor)
  return value >>> 0
}
