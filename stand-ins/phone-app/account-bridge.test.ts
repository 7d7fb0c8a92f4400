/*
 * Drives the account bridge the way a page does, with posted requests, against a test cloud. The
 * tests also reach behind the bridge: `account` switches who is signed in, and `cloud.control`
 * confirms links, fails requests and ends sessions. Each test opens its own bridge, so only a
 * shared `dataDir` carries anything from one bridge to the next.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { testCloud } from '../cloud/testing.ts'
import { trialAccess } from '../owners.ts'
import { createAccount } from './account.ts'
import { createAccountBridge } from './account-bridge.ts'
import { createCloudClient } from './cloud/client.ts'

/**
 * Starts with the default teacher signed in. Every request has the id 7, which is why whole
 * replies can be compared with each other.
 */
async function openBridge(dataDir?: string) {
  const cloud = await testCloud()
  const account = createAccount('teacher')
  const answer = createAccountBridge({
    account,
    cloud: createCloudClient(cloud, account),
    addresses: () => [],
    armVolumeKeys() {},
    dataDir,
  })
  return { cloud, account, ask: (method: string, params?: object) => answer({ id: 7, method, params }) }
}

test('keeps a pairing record for one teacher and refuses a commit against an outdated read', async () => {
  const { account, ask } = await openBridge()
  const tokenDigest = 'a'.repeat(64)
  const computerIdentity = {
    version: 1,
    algorithm: 'ECDSA-P256-SHA256-DER',
    deviceId: '0a1b2c3d-0000-4000-8000-000000000001',
    publicKeySpki: 'MFkw',
  }
  // Revision 0 stands for a read that found nothing, as the first read below does.
  const commit = {
    expectedRevision: 0,
    proposal: {
      version: 1,
      computerIdentity,
      logicalDestination: 'http://192.168.1.50:8123:5f3a',
      source: { kind: 'paired-live' },
    },
    selector: { expectedRevision: 0, tokenDigest, previousTokenDigest: null },
  }
  const selected = {
    ok: true,
    binding: { revision: 1 },
    selectionRevision: 1,
    selectedTokenDigest: tokenDigest,
  }

  expect(await ask('hubStorageBindingRead', { tokenDigest })).toMatchObject({ ok: true, binding: null })
  expect(await ask('hubStorageBindingCommit', commit)).toMatchObject(selected)
  expect(await ask('hubStorageBindingRead', { tokenDigest })).toMatchObject(selected)
  // Looked up by computer instead of token, the binding is found but no token counts as selected.
  expect(await ask('hubStorageBindingRead', { computerIdentity })).toMatchObject({
    binding: { revision: 1 },
    selectedTokenDigest: null,
  })
  // The same commit again still expects revision 0, while the binding now stands at 1.
  expect(await ask('hubStorageBindingCommit', commit)).toMatchObject({
    ok: false,
    errorCode: 'HUB_STORAGE_CHANGED',
  })

  // The pairing was filed under a1 at s1, so a1 at s2 sees none. The account's revision starts at
  // 1, becomes 2 when `createAccount` signs the teacher in, and 3 here.
  account.set('otherSchool')
  expect(await ask('hubStorageBindingRead', { tokenDigest })).toMatchObject({
    binding: null,
    accountRevision: 3,
  })
})

test('a new start of the app finds its protected storage again', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'phone-app-'))
  onTestFinished(() => rm(dataDir, { recursive: true }))
  // Opens a new bridge on each call, as a restart would, so a key can only be found again through
  // the folder.
  const trainingKey = async (create: 'yes' | 'no') => {
    const { account, ask } = await openBridge(dataDir)
    const { accountId, workspaceId: schoolId } = account.requireIdentity()
    return ask('trainingKey', { accountId, schoolId, revision: String(account.revision()), create })
  }
  // With `create` set to no, a missing key is refused and none is made, which leaves the next call
  // to create the first.
  expect(await trainingKey('no')).toMatchObject({ errorCode: 'STORAGE_UNAVAILABLE' })
  const first = await trainingKey('yes')
  expect(first).toMatchObject({ ok: true })
  expect(await trainingKey('no')).toEqual(first)
})

test('signs in with a link code once the cloud has it confirmed', async () => {
  const { cloud, account, ask } = await openBridge()
  await ask('logout')
  expect(await ask('h5Ticket')).toEqual({ id: 7, ok: false, errorCode: 'SIGNED_OUT' })
  await ask('startLink')
  expect(await ask('pollLink')).toMatchObject({ snapshot: { phase: 'linking' } })
  // The snapshot carries the code only while the phase is linking, so it has to be read before the
  // next poll.
  cloud.control.confirmLink(account.snapshot().code ?? '')
  // Each poll moves the sign-in one phase further.
  for (const phase of ['exchanging', 'persisting', 'signedIn']) {
    expect(await ask('pollLink')).toMatchObject({ snapshot: { phase } })
  }
  expect(await ask('h5Ticket')).toMatchObject({ ok: true, ticket: expect.any(String) })
})

test('signs in with phone number, password and school, and keeps ticket and token from the page', async () => {
  const { account, ask } = await openBridge()
  const form = { role: 'teacher', phone: trialAccess.teacherPhone }
  const signIn = (password: string) => ask('password', { ...form, action: 'login', password })
  // A wrong password is an outcome inside the snapshot, not a refused request.
  expect(await signIn('wrong')).toMatchObject({
    snapshot: { auth: { outcome: 'failed', code: 'LOGIN_INVALID' } },
  })
  const offer = await signIn(trialAccess.password)
  // Exactly two schools must be offered, the second being s2.
  expect(offer).toMatchObject({ snapshot: { auth: { schools: [{}, { schoolId: 's2' }] } } })
  // Set before the school is chosen, since the snapshot reports `none` for as long as nobody is
  // signed in.
  account.persistence = 'temporary'
  const entered = await ask('password', {
    role: 'teacher',
    action: 'session',
    actionName: 'select',
    schoolId: 's2',
  })
  expect(entered).toMatchObject({ snapshot: { account: { workspaceId: 's2' }, persistence: 'temporary' } })
  // Searches the whole text of both replies, so that a ticket or token nested at any depth, or
  // under a longer field name, would show.
  expect(JSON.stringify([offer, entered])).not.toMatch(/ticket|token/i)
})

test('owes the cloud a sign-out until it has taken it, and learns from it that a session has ended', async () => {
  // Signing in through `createAccount` gives no session token. The ticket comes first so that
  // there is a session to revoke.
  const { cloud, account, ask } = await openBridge()
  await ask('h5Ticket')
  // Meant for the revocation, the next request to the cloud.
  cloud.control.failNext(503)
  expect(await ask('logout')).toMatchObject({ snapshot: { phase: 'signedOut', revokePending: true } })
  // No second logout is sent: the app has to repeat the revocation by itself, and the poll waits
  // for that.
  await expect.poll(() => ask('status')).toMatchObject({ snapshot: { revokePending: false } })

  account.set('teacher')
  await ask('h5Ticket')
  cloud.control.expireSessions()
  expect(await ask('h5Ticket')).toMatchObject({ errorCode: 'SESSION_EXPIRED' })
  // An expired session leaves nobody signed in, but its phase differs from that of a logout.
  expect(await ask('status')).toMatchObject({ snapshot: { phase: 'expired', account: null } })
})
