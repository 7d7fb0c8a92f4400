import type { KeyStore } from '../../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../../kit/plain-data.ts'
import { readClassAddress } from '../../../recording/class/roster.ts'

/** The phone's own choice for one class, whoever is signed in. */
export interface RegionOverride {
  region: string
  /** 0 leaves the cohort to the computer. */
  cohort: number
}

export function readRegionOverride(local: Pick<KeyStore, 'get'>, address: URL): RegionOverride | undefined {
  try {
    const { region, cohort } = fieldsOf(JSON.parse(local.get(keyOf(address)) ?? 'null'))
    return typeof region === 'string' && region ? { region, cohort: Number(cohort) || 0 } : undefined
  } catch {
    return undefined
  }
}

export function writeRegionOverride(
  local: Pick<KeyStore, 'set'>,
  address: URL,
  choice: RegionOverride,
): void {
  try {
    local.set(keyOf(address), JSON.stringify(choice))
  } catch {
    // The page opens with the earlier choice, which its region line names.
  }
}

function keyOf(address: URL): string {
  const { classId, className } = readClassAddress(address)
  return `pe-m-entrance-region.v1:${classId || className}`
}
