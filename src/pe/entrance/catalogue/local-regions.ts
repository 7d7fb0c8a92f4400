import type { KeyStore } from '../../../kit/env/env.ts'
import { isMap, textOf } from '../../../kit/plain-data.ts'
import type { RegionEntry } from './regions.ts'

/** The same for every teacher on the device. */
const KEY = 'mingtai.pe-entrance-local-regions.v1'
const LONGEST_NAME = 20

export type RegionStore = Pick<KeyStore, 'get' | 'set'>

/** The cities that teachers registered because the directory lacks them. */
export interface LocalRegions {
  /** In the order of their codes. */
  all(): RegionEntry[]
  /** False when the code is not 9 and five digits, or the name is blank. */
  register(code: string | number, name: string, parentCode: string | number): boolean
}

/** Without a store, or with one that fails, regions last as long as the page. */
export function createLocalRegions(store: RegionStore | undefined): LocalRegions {
  let regions = storedIn(store)
  return {
    all: () => Object.values(regions),
    register(givenCode, givenName, parentCode) {
      const code = String(givenCode)
      const name = textOf(givenName).trim().slice(0, LONGEST_NAME)
      if (!/^9\d{5}$/.test(code) || !name) return false
      const entry: RegionEntry = { code, name, parent: String(parentCode), level: 'city', local: true }
      // Another tab may have registered a region since this one was opened.
      regions = { ...regions, ...storedIn(store), [code]: entry }
      try {
        store?.set(KEY, JSON.stringify(regions))
      } catch {
        // The region stays registered for this page.
      }
      return true
    },
  }
}

/** The same on every device, so that two teachers' entries for one city meet. No official code begins with 9. */
export function localRegionCode(provinceCode: string | number, name: string): string {
  const hash = `${provinceCode}|${name}`
    .split('')
    .reduce((h, unit) => (h * 31 + unit.charCodeAt(0)) % 1_000_000, 0)
  return `9${String(provinceCode).slice(0, 2)}${100 + (hash % 900)}`
}

function storedIn(store: RegionStore | undefined): Record<string, RegionEntry> {
  try {
    const stored: Record<string, RegionEntry> = JSON.parse(store?.get(KEY) ?? '{}')
    return Object.fromEntries(Object.entries(stored).filter(([, entry]) => isMap(entry)))
  } catch {
    return {}
  }
}
