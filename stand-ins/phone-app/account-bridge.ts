import { randomBytes } from 'node:crypto'
import * as v from 'valibot'
import { type Account, scopeOf } from './account.ts'
import { createCloudAccounts, passwordRequest } from './cloud-accounts.ts'
import { Refusal } from './refusal.ts'
import { createStorageWitnesses, witnessCommit, witnessRead } from './storage-witnesses.ts'

const request = v.strictObject({
  id: v.pipe(v.number(), v.safeInteger(), v.minValue(1)),
  method: v.string(),
  params: v.optional(v.looseObject({})),
})

const trainingKeyWish = v.strictObject({
  accountId: v.string(),
  schoolId: v.string(),
  revision: v.string(),
  create: v.picklist(['yes', 'no']),
})

const TICKET_MS = 120_000

/**
 * Answers what pages post to `peAccount`. The result is the reply, or nothing for requests that get none;
 * a request that no version of the app would understand throws.
 */
export function createAccountBridge(parts: {
  account: Account
  addresses: () => string[]
  armVolumeKeys: (armed: boolean) => void
}): (posted: unknown) => object | undefined {
  const { account } = parts
  const password = createCloudAccounts(account)
  const witnesses = createStorageWitnesses()
  const trainingKeys = new Map<string, string>()

  const plainSnapshot = (): object => ({ snapshot: account.snapshot() })
  const countedSnapshot = (): object => ({
    snapshot: { ...account.snapshot(), revision: account.revision() },
  })
  const ownerScope = (): string => scopeOf(account.requireIdentity())

  const methods: Record<string, (params: unknown) => object | undefined> = {
    status: without(countedSnapshot),
    navigationStatus: without(countedSnapshot),
    trainingSession: without(countedSnapshot),
    devices: without(plainSnapshot),

    analysisScope: without(() => {
      if (account.state() === 'booting') throw new Refusal('ACCOUNT_UNAVAILABLE')
      const identity = account.identity()
      const teacher = identity?.role === 'teacher' ? identity : null
      const phase = teacher ? 'offline' : 'signedOut'
      return { snapshot: { phase, account: teacher, revision: account.revision() } }
    }),

    startLink: without(() => {
      account.requireCloud()
      account.startLink()
      return plainSnapshot()
    }),

    pollLink: without(() => {
      account.pollLink()
      return plainSnapshot()
    }),

    logout: without(() => {
      account.signOut()
      return { snapshot: { ...account.snapshot(), revokePending: true } }
    }),

    password: taking(passwordRequest, (params) => {
      const auth = password(params)
      return { snapshot: { ...account.snapshot(), auth } }
    }),

    // The account stands in the ticket's text, so that a cloud next door can tell whose it is.
    h5Ticket: without(() => {
      const { accountId, workspaceId } = account.requireIdentity()
      account.requireCloud()
      const ticket = [accountId, workspaceId, randomBytes(16).toString('hex')].join('.')
      return { ticket, expiresAt: Date.now() + TICKET_MS }
    }),

    trainingKey: taking(trainingKeyWish, ({ accountId, schoolId, revision, create }) => {
      const scope = scopeOf({ ...account.requireIdentity(), accountId, workspaceId: schoolId })
      if (scope !== ownerScope() || revision !== String(account.revision())) {
        throw new Refusal('ACCOUNT_REJECTED')
      }
      const trainingKey =
        trainingKeys.get(scope) ?? (create === 'yes' ? randomBytes(32).toString('hex') : undefined)
      if (!trainingKey) throw new Refusal('STORAGE_UNAVAILABLE')
      trainingKeys.set(scope, trainingKey)
      return { trainingKey }
    }),

    volumeKeyArm: taking(v.strictObject({ armed: v.picklist(['true', 'false']) }), ({ armed }) => {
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

  return (posted) => {
    const { id, method, params } = v.parse(request, posted)
    const run = methods[method]
    if (!run) throw new Error(`peAccount has no method ${method}`)
    try {
      const result = run(params)
      return result && { id, ok: true, ...result }
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      return { id, ok: false, errorCode: error.code }
    }
  }
}

function taking<S extends v.GenericSchema>(
  schema: S,
  run: (params: v.InferOutput<S>) => object | undefined,
): (params: unknown) => object | undefined {
  return (params) => run(v.parse(schema, params))
}

function without(run: () => object): (params: unknown) => object | undefined {
  return taking(v.undefined(), run)
}
