/*
 * Reads and changes athletes through the training client, with extra care where a repeated or late
 * save could do harm. A create carries an operation id that outlives a failed call, and a checked
 * update sends the version it was based on and turns the cloud's refusals into a `stale` or
 * `removed` result. The two helpers at the end prepare input for updates: the version to send and
 * the class fields of a patch.
 */
import { fieldsOf, listOf } from '../../../kit/plain-data.ts'
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { errorInfo } from '../error-classifier.ts'
import type { OperationIdStore } from '../operation-ids.ts'
import { apiPath } from '../paths.ts'
import type { RemovedAthletes } from './removed-athletes.ts'

export type AthleteStatus = 'active' | 'injured' | 'leave' | 'archived'

export interface NewAthlete {
  name: string
  className: string
  /** The main event, such as `sprint`. */
  event: string
  initialScore: number
  status: AthleteStatus
}

/** An athlete as the cloud sends one. */
export interface AthleteDto extends Omit<NewAthlete, 'className'> {
  id: string
  className?: string | null
  classId?: string | null
  pb?: number | null
  eventPbs?: Record<string, number> | null
  petType?: string
  petLevel?: number
  petExp?: number
  combo?: number
  /** One sentence, which the parents see. */
  coachComment?: string | null
  facePhotoUrl?: string | null
  updatedAt?: number | null
  createdAt?: number | null
}

export type AthletePatch = Partial<Omit<AthleteDto, 'id' | 'updatedAt' | 'createdAt'>>

/**
 * Conflicts are results here, not errors. `current` is null when the newest version could not be
 * found.
 */
export type CheckedUpdate =
  { status: 'ok'; data: AthleteDto } | { status: 'stale'; current: AthleteDto | null } | { status: 'removed' }

const CREATE = 'athlete-create'
const CREATED_AND_REMOVED =
  '这位学员此前已提交成功但随后被删除，没有自动重建。如确需新增，请再点一次保存（将作为新学员创建）。'

export function createAthletesApi(
  client: TrainingApiClient,
  ids: OperationIdStore,
  removed: RemovedAthletes,
) {
  const list = () => client.get<ApiEnvelope<AthleteDto[]>>('/athletes')
  const update = (id: string, patch: AthletePatch & { baseUpdatedAt?: number | undefined }) =>
    client.put<ApiEnvelope<AthleteDto>>(apiPath`/athletes/${id}`, patch)

  /** Saving again after a lost reply creates no second athlete. */
  async function create(payload: NewAthlete) {
    // The same payload gets the same id until it is released, which is how the cloud can recognise
    // a repeat.
    const headers = { 'X-Operation-Id': ids.acquireOperationId(CREATE, payload) }
    try {
      const reply = await client.post<ApiEnvelope<AthleteDto> & { replayed?: boolean }>(
        '/athletes',
        payload,
        { headers },
      )
      // Released only once the cloud names the athlete. After a failure or a reply without an id,
      // the next save of this payload sends the same operation id again.
      if (reply.success && reply.data?.id) ids.releaseOperation(CREATE, payload)
      return reply
    } catch (error) {
      const { code, message } = errorInfo(error)
      // The refusal is recognised by its code or, failing that, by its text. Keeping the id would
      // tie each further save to the deleted athlete, so it is released, and the error tells the
      // teacher that saving again creates a new one.
      if (code !== 'ATHLETE_REMOVED' && !message.includes('已被删除')) throw error
      ids.releaseOperation(CREATE, payload)
      throw new Error(CREATED_AND_REMOVED)
    }
  }

  /** Changes the athlete only while the cloud has the version that the teacher saw. */
  async function updateChecked(
    id: string,
    patch: AthletePatch,
    baseUpdatedAt?: number,
  ): Promise<CheckedUpdate> {
    try {
      // The version comes after the patch, so it wins over one inside it. If it is undefined, it
      // vanishes when the body becomes JSON and the cloud gets no version.
      const { success, data } = await update(id, { ...patch, baseUpdatedAt })
      if (success && data?.id) return { status: 'ok', data }
      // Thrown inside the `try`, but its text matches neither conflict below, so it reaches the
      // caller.
      throw new Error('保存没有得到云端确认，请刷新后核对再试')
    } catch (error) {
      const { code, message, body } = errorInfo(error)
      if (code === 'ATHLETE_STALE' || message.includes('云端已有更新的改动')) {
        return { status: 'stale', current: await newestVersion(id, body) }
      }
      if (code === 'ATHLETE_REMOVED' || message.includes('该学员已被删除')) return { status: 'removed' }
      throw error
    }
  }

  // Prefers the version that came with the refusal, either under `data` or as the body itself, and
  // accepts it only if its id matches. Otherwise it reads the whole list. If that fails too or
  // lacks the athlete, the result is null, so looking for the version never hides the conflict
  // itself.
  async function newestVersion(id: string, refusal: unknown): Promise<AthleteDto | null> {
    const told = fieldsOf(refusal)['data'] ?? refusal
    if (fieldsOf(told)['id'] === id) return told as AthleteDto
    const reply = await list().catch(() => undefined)
    return listOf(reply?.data).find((athlete) => athlete.id === id) ?? null
  }

  return {
    list,
    create,
    update,
    updateChecked,
    batch: (items: readonly NewAthlete[]) =>
      client.post<ApiEnvelope<AthleteDto[]> & { count?: number }>('/athletes/batch', { items }),
    remove: (id: string) => client.delete(apiPath`/athletes/${id}`),
    profile: <Profile>(id: string) => client.get<ApiEnvelope<Profile>>(apiPath`/athletes/${id}/profile`),
    parentInvite: (id: string) =>
      client.post<ApiEnvelope<{ code: string }>>(apiPath`/athletes/${id}/parent-invite`),
    syncRemoved: removed.syncRemoved,
  }
}

/** The `baseUpdatedAt` for `updateChecked`. */
export function athleteVersionOf(athlete: Pick<AthleteDto, 'updatedAt' | 'createdAt'> | null | undefined) {
  // The creation time stands in only for a missing update time: `{ updatedAt: null, createdAt: 5
  // }` gives 5. With neither, or with 0, the result is undefined and no version is sent.
  const version = Number(athlete?.updatedAt ?? athlete?.createdAt)
  return Number.isFinite(version) && version > 0 ? version : undefined
}

/** The part of an update that sets the class: by its id where one is known, else by the typed name. */
export function classPatch(
  athlete: Pick<AthleteDto, 'className' | 'classId'>,
  typed: string,
  classes: readonly { id: string; name: string }[] = [],
): Pick<AthletePatch, 'className' | 'classId'> {
  const className = typed.trim()
  // An unchanged name repeats the known class id, or leaves the class out of the patch altogether.
  if (className === (athlete.className ?? '').trim())
    return athlete.classId ? { classId: athlete.classId } : {}
  const known = classes.find(({ name }) => name === className)
  // With a class `A` of id `c1`, typing ` A ` gives `{ classId: 'c1' }` and an unlisted `B` gives
  // `{ className: 'B' }`. A cleared field sends an empty name.
  return known ? { classId: known.id } : { className }
}
