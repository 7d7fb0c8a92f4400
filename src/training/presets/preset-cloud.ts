/*
 * Reads and pushes one preset over HTTP and reduces each reply to a small set of outcomes. Both
 * methods share `call`, which sends the request, digs out the `data` object and parses its
 * revision. The caller gets an outcome even when the network fails or the body is unusable, so it
 * needs no error handling. What comes from the cloud passes the whitelist before it counts as a
 * preset.
 */
import { fieldsOf, parseJson } from '../../kit/plain-data.ts'
import { type CloudReply, type CloudRequest, JSON_HEADERS } from '../api/transport.ts'
import { type Whitelist, wholeNumber } from './sync-state.ts'

export interface CloudSettings<Preset> {
  /** The full address. */
  endpoint: string
  /** Sent with every push. */
  kind: string
  whitelistPreset: Whitelist<Preset>
  request(request: CloudRequest): Promise<CloudReply>
}

export type CloudRead<Preset> =
  { outcome: 'found'; revision: number; value: Preset } | { outcome: 'missing' | 'refused' | 'failed' }

export type CloudPush =
  | { outcome: 'accepted'; revision: number }
  | { outcome: 'conflict'; revision: number | null }
  | { outcome: 'refused' | 'failed' }

/** Neither call ever rejects. */
export interface PresetCloud<Preset> {
  read(token: string): Promise<CloudRead<Preset>>
  push(token: string, baseRevision: number, value: Preset): Promise<CloudPush>
}

const WAIT_MS = 8000

/** It goes past the API client: a refused token must not sign the teacher out over a preset. */
export function createPresetCloud<Preset>(settings: CloudSettings<Preset>): PresetCloud<Preset> {
  const { endpoint: address, kind, whitelistPreset, request } = settings

  // The presence of `sent` makes it a PUT with JSON headers. Without it, JSON.stringify(undefined)
  // gives undefined, so the GET has no body. A rejected request becomes an undefined status, which
  // both methods turn into 'failed'.
  async function call(token: string, sent?: object) {
    const reply = await request({
      address,
      method: sent ? 'PUT' : 'GET',
      headers: { Authorization: `Bearer ${token}`, ...(sent && JSON_HEADERS) },
      body: JSON.stringify(sent),
      waitMs: WAIT_MS,
    }).catch(() => undefined)
    const data = fieldsOf(fieldsOf(parseJson(reply?.text ?? null))['data'])
    return { status: reply?.status, data, revision: wholeNumber(data['revision']) }
  }

  return {
    async read(token) {
      const { status, data, revision } = await call(token)
      const value = whitelistPreset(data['value'])
      // A 200 alone is not enough: without a positive revision or with a value that the whitelist
      // turns down, the read counts as failed.
      if (status === 200 && isRevision(revision) && value) return { outcome: 'found', revision, value }
      if (status === 404) return { outcome: 'missing' }
      return { outcome: status === 401 ? 'refused' : 'failed' }
    },
    async push(token, baseRevision, value) {
      const { status, data, revision } = await call(token, { baseRevision, kind, value })
      if (status === 200 && isRevision(revision)) return { outcome: 'accepted', revision }
      if (status === 409) {
        // The revision inside `current` is preferred: with 7 there and none beside it the result
        // is 7. If neither is a whole number, it is null.
        return {
          outcome: 'conflict',
          revision: wholeNumber(fieldsOf(data['current'])['revision']) ?? revision,
        }
      }
      return { outcome: status === 401 ? 'refused' : 'failed' }
    },
  }
}

/**
 * Zero is not accepted as the revision of a stored preset.
 */
function isRevision(revision: number | null): revision is number {
  return revision !== null && revision > 0
}
