/*
 * Boils the listed members of a configuration down to a short text, by which two configurations
 * can be compared cheaply.
 */
import { fnv1a } from '../../../../../kit/bytes/fnv1a.ts'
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

/**
 * Remembered by object, so a configuration altered in place keeps its old version; news has to
 * come as a new object.
 */
const known = new WeakMap<HubConfig, string>()

/** A short text that changes with whatever the home page shows of the configuration. */
export function configVersion(config: HubConfig): string {
  const version = known.get(config) ?? versionOf(membersText(config, MEMBERS))
  known.set(config, version)
  return version
}

export function versionOf(text: string): string {
  return [fnv1a(text), fnv1a(text, 0x9e3779b9, 0x85ebca77)].map((value) => value.toString(16)).join('-')
}
