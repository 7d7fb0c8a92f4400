/*
 * Reads the catalogue of sports, groups and scored items, and adds, changes or deletes custom
 * items. Groups, items and many labels may be absent in the catalogue, so a reader checks at each
 * level.
 */
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { apiPath } from '../paths.ts'

export interface CustomItem {
  sport: string
  label: string
  unit: string
  inputType: 'time' | 'dist' | 'count' | 'rating'
  higherBetter: boolean
}

/** A scored item, built in or the school's own. */
export interface UniverseItem extends Pick<CustomItem, 'label' | 'unit'> {
  key: string
  sport?: string
  group?: string
  inputType?: CustomItem['inputType']
  higherBetter?: boolean
  custom?: boolean
  slot?: string
}

export interface SportsUniverse {
  sports: {
    key?: string
    label?: string
    groups?: { key?: string; label?: string; items?: UniverseItem[] }[]
  }[]
}

export function createSportsApi(client: TrainingApiClient) {
  return {
    universe: () => client.get<ApiEnvelope<SportsUniverse>>('/sports/universe'),
    addCustomItem: (item: CustomItem) => client.post('/sports/items', item),
    // The key comes from the catalogue, since `CustomItem` has none. The patch may hold just the
    // fields that change.
    updateCustomItem: (key: string, patch: Partial<CustomItem>) =>
      client.put(apiPath`/sports/items/${key}`, patch),
    deleteCustomItem: (key: string) => client.delete(apiPath`/sports/items/${key}`),
  }
}
