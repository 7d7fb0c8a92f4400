import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { apiPath } from '../paths.ts'

/** A school's settings, each a JSON text; one that was never set is empty. */
export function createSettingsApi(client: TrainingApiClient) {
  return {
    get: (key: string) => client.get<ApiEnvelope<string | null>>(apiPath`/settings/${key}`),
    set: (key: string, value: string) => client.post('/settings', { key, value }),
  }
}
