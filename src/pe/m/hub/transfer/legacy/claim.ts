import { fnv1a } from '../../../../../kit/bytes/fnv1a.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { ownerIds } from '../../account/owner-scope.ts'
import { readLocalRoster } from '../../config/local-roster.ts'
import { HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { MHub } from '../../mhub-api.ts'
import type { LockGuard } from '../../outbox/storage/queue-locks.ts'
import { places } from './copies.ts'
import { findOriginals, type Original } from './originals.ts'

type World = Pick<Env, 'local' | 'clock'>
type Deps = Pick<HubServices, 'surroundings' | 'scope' | 'account' | 'locks' | 'room' | 'outbox'>

/** Who took an original over. `pending`: the copy was not yet seen to be there. */
interface Claim {
  scope: string
  fingerprint: string
  state: 'pending' | 'done'
}

/** What the teacher was last shown, and confirms item by item. */
interface Review {
  scope: string
  revision: number
  originals: ReadonlyMap<string, Original>
}

const OUTDATED = '旧资料预览已过期，请重新核对'

/**
 * Work that the phone kept before it had teacher accounts can be copied to the account that it belongs to, and
 * to no second one. The originals stay as they are.
 */
export function createLegacyClaim(env: World, hub: Deps): Pick<MHub, 'legacyPreview' | 'claimLegacy'> {
  let revision = 0
  let review: Review | undefined

  const requireTeacher = async () => {
    await hub.account.verifyNativeAccount(true)
    // A parent is shown an empty roster, and the copy would take the place of the teacher's.
    if (hub.scope.restrictedRole()) throw new HubError('请先切换到教师身份')
  }

  /** What an interrupted claim has left undone is done by the next one. */
  const claim = (original: Original, scope: string, guard: LockGuard) => {
    const { id, kind, text } = original
    const fingerprint = fingerprintOf(text)
    const earlier = readClaim(env, id)
    if (earlier && earlier.scope !== scope) throw new HubError('此资料已由其他账号认领')
    if (earlier && earlier.fingerprint !== fingerprint) throw new HubError('此资料的原件已变化，请人工核对')
    if (earlier?.state === 'done') throw new HubError('此资料已认领到本账号')
    const note = (state: Claim['state']) =>
      hub.room.write(() => env.local.set(claimKey(id), JSON.stringify({ scope, fingerprint, state })))

    const place = places[kind](env, hub, original, scope)
    if (!earlier || !place.taken) {
      const copy = place.prepare()
      if (!earlier) note('pending')
      copy.write(guard)
      if (env.local.get(copy.key) !== copy.text) throw new HubError('本机写入未确认，旧原件仍保留')
    }
    note('done')
  }

  return {
    async legacyPreview() {
      if (!hub.surroundings.insideApp()) throw new HubError('请在已登录的手机 APP 中核对旧资料')
      await requireTeacher()
      const scope = hub.scope.required()
      const roster = readLocalRoster(env, hub)
      const originals = findOriginals(env.local, roster).map((original) => {
        const earlier = readClaim(env, original.id)
        const unfinished = earlier && places[original.kind](env, hub, original, scope).taken
        return {
          ...original,
          reason: refusal(original, earlier, scope) ?? (unfinished ? '' : original.reason),
        }
      })
      revision += 1
      review = { scope, revision, originals: new Map(originals.map((original) => [original.id, original])) }
      return {
        ...(ownerIds(scope) ?? { accountId: '', workspaceId: '' }),
        revision,
        items: originals.map(({ key: _key, text: _text, value: _value, ...item }) => item),
      }
    },

    async claimLegacy(id, shownRevision, accountId, workspaceId) {
      const shown = review
      const original = shown?.revision === shownRevision ? shown.originals.get(id) : undefined
      if (!shown || !original) throw new HubError(OUTDATED)
      if (original.reason) throw new HubError(original.reason)
      await requireTeacher()
      await hub.locks.write(async (guard) => {
        await hub.account.settled()
        const scope = hub.scope.required()
        const owner = ownerIds(scope)
        if (scope !== shown.scope || owner?.accountId !== accountId || owner.workspaceId !== workspaceId) {
          throw new HubError('账号或学校已切换，请重新核对')
        }
        if (review !== shown) throw new HubError(OUTDATED)
        if (env.local.get(original.key) !== original.text) throw new HubError('旧资料已变化，请重新预览')
        claim(original, scope, guard)
        review = undefined
      }, true)
      hub.outbox.announce('queue', hub.outbox.waitingCount())
      return { ok: true, kind: original.kind }
    },
  }
}

/** Why an earlier claim keeps the teacher from this one. */
function refusal({ text }: Original, earlier: Claim | undefined, scope: string): string | undefined {
  if (!earlier) return undefined
  if (earlier.scope !== scope) return '已由其他账号认领，原件仍保留'
  if (earlier.state === 'done') return '已认领到本账号，原件仍保留'
  return earlier.fingerprint === fingerprintOf(text) ? undefined : '原件在上次认领后变化，请人工核对'
}

function claimKey(id: string): string {
  return `pe-m-legacy-claim:${encodeURIComponent(id)}`
}

function readClaim({ local }: Pick<Env, 'local'>, id: string): Claim | undefined {
  const text = local.get(claimKey(id))
  if (text === null) return undefined
  try {
    return JSON.parse(text) as Claim
  } catch {
    // Somebody has claimed it; nobody else may.
    return { scope: '', fingerprint: '', state: 'done' }
  }
}

function fingerprintOf(text: string): string {
  return `${text.length}:${fnv1a(text).toString(16)}`
}
