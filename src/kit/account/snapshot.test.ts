/*
 * Runs the two readers of account snapshots over tables of cases. The first test lays each case's
 * changes over one sound signed-in snapshot and expects either an equal snapshot or null. The
 * second feeds whole replies and expects the snapshot or an error code.
 */
import { expect, test } from 'vitest'
import { signedIn } from '../env/test-env.ts'
import { readSnapshotReply, safeSnapshot } from './snapshot.ts'

const sound = signedIn('a1', 's1')
const account = (changes: object) => ({ account: { ...sound.account, ...changes } })
const linking = (code: string) => ({ phase: 'linking', code, expiresAt: 5 })

test.each<[string, object, boolean]>([
  ['a link code', linking('AB23YZ'), true],
  ['any code while nothing is being linked', { code: 'io' }, true],
  ['a link code with an O', linking('AB23YO'), false],
  ['a tenth member', { token: 'x' }, false],
  ['no error code at all', { errorCode: undefined }, false],
  ['no account at all', { account: undefined }, false],
  ['a phase that every object has', { phase: 'constructor' }, false],
  ['a fifth member of the account', account({ name: '陈岚' }), false],
  ['a dot in an id', account({ accountId: 'a.1' }), false],
  ['another role', account({ role: 'admin' }), false],
])('a snapshot with %s', (_case, changes, passes) => {
  const snapshot = { ...sound, ...changes }
  // `toEqual` takes a member that is undefined for a missing one, which matters because
  // `safeSnapshot` names `code`, `auth` and the other optional members even when they were never
  // told.
  expect(safeSnapshot(snapshot)).toEqual(passes ? snapshot : null)
})

test.each([
  [{ ok: true, snapshot: sound }, { snapshot: sound }],
  [{ ok: true, snapshot: sound, more: 1 }, { error: 'INVALID_RESPONSE' }],
  [{ ok: false, errorCode: 'REVOKE_PENDING' }, { error: 'REVOKE_PENDING' }],
  [{ ok: false, errorCode: 'SIGNED_OUT' }, { error: 'INVALID_RESPONSE' }],
])('reads reply %#', (reply, result) => {
  // The `id` counts too: with `ok` and one more member the reply has exactly the three it may
  // have, so `more` makes four and fails.
  expect(readSnapshotReply({ id: 1, ...reply })).toEqual(result)
})
