import { expect, test } from 'vitest'
import { createAccount } from './account.ts'
import { createAccountBridge } from './account-bridge.ts'

function openBridge() {
  const account = createAccount('teacher')
  const answer = createAccountBridge({ account, addresses: () => [], armVolumeKeys() {} })
  return { account, ask: (method: string, params?: object) => answer({ id: 7, method, params }) }
}

test('keeps a pairing record for one teacher and refuses a commit against an outdated read', () => {
  const { account, ask } = openBridge()
  const tokenDigest = 'a'.repeat(64)
  const computerIdentity = {
    version: 1,
    algorithm: 'ECDSA-P256-SHA256-DER',
    deviceId: '0a1b2c3d-0000-4000-8000-000000000001',
    publicKeySpki: 'MFkw',
  }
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

  expect(ask('hubStorageBindingRead', { tokenDigest })).toMatchObject({ ok: true, binding: null })
  expect(ask('hubStorageBindingCommit', commit)).toMatchObject(selected)
  expect(ask('hubStorageBindingRead', { tokenDigest })).toMatchObject(selected)
  expect(ask('hubStorageBindingRead', { computerIdentity })).toMatchObject({
    binding: { revision: 1 },
    selectedTokenDigest: null,
  })
  expect(ask('hubStorageBindingCommit', commit)).toMatchObject({
    ok: false,
    errorCode: 'HUB_STORAGE_CHANGED',
  })

  account.set('otherSchool')
  expect(ask('hubStorageBindingRead', { tokenDigest })).toMatchObject({ binding: null, accountRevision: 3 })
})

test('signs in with a link code and with phone number, password and school', () => {
  const { account, ask } = openBridge()
  expect(ask('logout')).toMatchObject({
    snapshot: { phase: 'signedOut', account: null, revokePending: true },
  })
  expect(ask('h5Ticket')).toEqual({ id: 7, ok: false, errorCode: 'SIGNED_OUT' })
  expect(ask('startLink')).toMatchObject({ snapshot: { phase: 'linking', code: expect.any(String) } })
  for (const phase of ['linking', 'exchanging', 'persisting', 'signedIn']) {
    expect(ask('pollLink')).toMatchObject({ snapshot: { phase } })
  }

  const form = { role: 'teacher', phone: '13800000001' }
  const signIn = (password: string) => ask('password', { ...form, action: 'login', password })
  expect(signIn('wrong')).toMatchObject({ snapshot: { auth: { outcome: 'failed', code: 'LOGIN_INVALID' } } })
  expect(signIn('lanyue-2026')).toMatchObject({ snapshot: { auth: { schools: [{}, { schoolId: 's2' }] } } })
  const choice = { role: 'teacher', action: 'session', actionName: 'select', schoolId: 's2' }
  expect(ask('password', choice)).toMatchObject({ snapshot: { account: { workspaceId: 's2' } } })
  expect(account.state()).toBe('otherSchool')
})
