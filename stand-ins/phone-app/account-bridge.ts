/*
 * Checks each posted request, runs the method it names and wraps the result under the request's
 * id. The methods share one `account`, one cloud client and two stores filed by teacher and
 * school. Most account replies are snapshots taken after the action, so the page sees where it
 * led. A `Refusal` thrown on the way becomes a reply with an error code, while any other error
 * reaches the caller.
 */
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import * as v from 'valibot'
import { openKeptMap } from '../common/kept-map.ts'
import { type Account, scopeOf } from './account.ts'
import type { CloudClient } from './cloud/client.ts'
import { createLinkSignIn } from './cloud/link.ts'
import { createPasswordActions, passwordRequest } from './cloud/password.ts'
import { Refusal } from './refusal.ts'
import { createStorageWitnesses, witnessCommit, witnessRead } from './storage-witnesses.ts'

/**
 * Unknown fields are rejected here, but `params` may hold anything: the method's own schema checks
 * it later. An id of 0 fails.
 */
const request = v.strictObject({
  id: v.pipe(v.number(), v.safeInteger(), v.minValue(1)),
  method: v.string(),
  params: v.optional(v.looseObject({})),
})

/**
 * The revision arrives as text and is compared as text.
 */
const trainingKeyWish = v.strictObject({
  accountId: v.string(),
  schoolId: v.string(),
  revision: v.string(),
  create: v.picklist(['yes', 'no']),
})

type Result = object | undefined
/**
 * Undefined means that the page gets no reply, as with `haptic`.
 */
type Method = (params: unknown) => Result | Promise<Result>

/**
 * Answers what pages post to `peAccount`. The result is the reply, or nothing for requests that get none;
 * a request that no version of the app would understand throws.
 */
export function createAccountBridge(parts: {
  account: Account
  cloud: CloudClient
  addresses: () => string[]
  armVolumeKeys: (armed: boolean) => void
  /** Where the app's protected storage lies. Without it, it goes with the app. */
  dataDir?: string | undefined
}): (posted: unknown) => Promise<Result> {
  const { account, cloud } = parts
  const password = createPasswordActions(cloud, account)
  const link = createLinkSignIn(cloud, account)
  // Undefined without a folder, and then neither store is given a file.
  const kept = (name: string) => parts.dataDir && join(parts.dataDir, name)
  const witnesses = createStorageWitnesses(kept('pairings.jsonl'))
  const trainingKeys = openKeptMap<string>(kept('training-keys.jsonl'))

  const snapshotWith = (more: object): object => ({
    snapshot: { ...account.snapshot(), revokePending: cloud.revokePending(), ...more },
  })
  const plainSnapshot = (): object => snapshotWith({})
  // Carries the revision that a page has to hand back when it asks for a training key.
  const countedSnapshot = (): object => snapshotWith({ revision: account.revision() })
  const ownerScope = (): string => scopeOf(account.requireIdentity())

  const methods: Record<string, Method> = {
    status: without(countedSnapshot),
    navigationStatus: without(countedSnapshot),
    trainingSession: without(countedSnapshot),
    devices: without(plainSnapshot),

    analysisScope: without(() => {
      // `identity()` is null while the app starts, so without this check a start would look like a
      // sign-out.
      if (account.state() === 'booting') throw new Refusal('ACCOUNT_UNAVAILABLE')
      const identity = account.identity()
      // A parent is answered as if nobody were signed in.
      const teacher = identity?.role === 'teacher' ? identity : null
      const phase = teacher ? 'offline' : 'signedOut'
      return { snapshot: { phase, account: teacher, revision: account.revision() } }
    }),

    startLink: without(() => link.start().then(plainSnapshot)),
    pollLink: without(() => link.poll().then(plainSnapshot)),

    logout: without(() => {
      // Begun first: a phone that is offline must not find the cloud because nobody is signed in any more.
      const revoking = cloud.revoke(account.token())
      // Drops the token together with the identity, which is another reason to read the token
      // first. The account is signed out at once, and only the reply waits for the cloud.
      account.signOut()
      return revoking.then(plainSnapshot)
    }),

    password: taking(passwordRequest, async (params) => snapshotWith({ auth: await password(params) })),

    h5Ticket: without(() => {
      // Refuses before the cloud is asked when nobody is signed in, so a rejected session below
      // means one that has ended.
      account.requireIdentity()
      return cloud.postSigned<object>('/app-account/h5-ticket', {}).catch((error: Refusal) => {
        throw error.code === 'AUTH_REQUIRED' ? new Refusal('SESSION_EXPIRED') : error
      })
    }),

    trainingKey: taking(trainingKeyWish, ({ accountId, schoolId, revision, create }) => {
      // Puts the ids from the request over the signed-in identity, so that both scopes are built
      // the same way. The revision catches what the scope cannot: after a switch to another school
      // and back the scope is the same, but the revision has gone from 2 to 4, and a page from
      // before is refused.
      const scope = scopeOf({ ...account.requireIdentity(), accountId, workspaceId: schoolId })
      if (scope !== ownerScope() || revision !== String(account.revision())) {
        throw new Refusal('ACCOUNT_REJECTED')
      }
      // An existing key is returned even when `create` is yes, so asking twice never replaces it.
      const known = trainingKeys.get(scope)
      if (known) return { trainingKey: known }
      if (create === 'no') throw new Refusal('STORAGE_UNAVAILABLE')
      // 32 random bytes, written as 64 hex digits.
      const trainingKey = randomBytes(32).toString('hex')
      trainingKeys.set(scope, trainingKey)
      return { trainingKey }
    }),

    volumeKeyArm: taking(v.strictObject({ armed: v.picklist(['true', 'false']) }), ({ armed }) => {
      // The page sends the flag as text, and the text 'false' would count as true if passed on
      // unconverted.
      parts.armVolumeKeys(armed === 'true')
      return {}
    }),

    haptic: taking(
      v.strictObject({ kind: v.picklist(['start', 'pause', 'resume', 'lap', 'stop']) }),
      () => undefined,
    ),

    hubStorageBindingRead: taking(witnessRead, (by) => ({
      ...witnesses.read(ownerScope(), by),
      accountRevision: account.revision(),
    })),

    hubStorageBindingCommit: taking(witnessCommit, (change) => ({
      ...witnesses.commit(ownerScope(), change),
      accountRevision: account.revision(),
    })),

    getLocalNetworkAddresses: without(() => ({ addresses: parts.addresses() })),
  }

  return async (posted) => {
    // Outside the `try`, like the check for the method: such a request rejects and gets no reply.
    const { id, method, params } = v.parse(request, posted)
    const run = methods[method]
    if (!run) throw new Error(`peAccount has no method ${method}`)
    try {
      const result = await run(params)
      // The result's fields come last, so a result with an `ok` of its own decides over the `true`
      // before it.
      return result && { id, ok: true, ...result }
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      return { id, ok: false, errorCode: error.code }
    }
  }
}

/**
 * Parses when the request runs, not when the table is built. Parameters that do not fit throw
 * valibot's error, which is no `Refusal`, so the bridge passes it on.
 */
function taking<S extends v.GenericSchema>(
  schema: S,
  run: (params: v.InferOutput<S>) => ReturnType<Method>,
): Method {
  return (params) => run(v.parse(schema, params))
}

/**
 * Even an empty object as `params` is rejected: the field has to be absent.
 */
function without(run: () => ReturnType<Method>): Method {
  return taking(v.undefined(), run)
}
