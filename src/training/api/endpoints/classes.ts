import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { apiPath } from '../paths.ts'

/** The one agreed spelling of a class name. Athletes carry their class as text. */
export interface SchoolClass {
  id: string
  name: string
  athleteCount?: number
}

export function createClassesApi(client: TrainingApiClient) {
  return {
    list: () => client.get<ApiEnvelope<SchoolClass[]>>('/classes'),
    create: (name: string) => client.post('/classes', { name }),
    rename: (id: string, name: string) => client.put(apiPath`/classes/${id}`, { name }),
    remove: (id: string) => client.delete(apiPath`/classes/${id}`),
  }
}
