import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { StudentMark } from '../mhub-api.ts'

export const COMMITTED_KEY = 'pe-m-fitness-committed.v1'

export type Student = Required<StudentMark>
/** By batch; the one that changed last stands last, and is kept longest. */
export type Batches = Map<string, Student[]>

/** Whose fitness results the computer has booked: receipts hold no students. */
export function committedStudents({ local }: Pick<Env, 'local'>, hub: Pick<HubServices, 'scope'>): Batches {
  try {
    return new Map(JSON.parse(local.get(hub.scope.ownedKey(COMMITTED_KEY)) ?? '[]') as [string, Student[]][])
  } catch {
    return new Map()
  }
}
