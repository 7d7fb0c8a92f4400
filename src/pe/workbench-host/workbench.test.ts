/*
 * Checks the workbench adapter against hand-built window objects instead of real frames. `framed`
 * nests plain objects through `parent` and puts the account on the outermost one, so the tests can
 * vary the depth, the origin and the host's answers.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../kit/env/test-env.ts'
import { createWorkbench } from './create-workbench.ts'
import type { HostObjects } from './host-window.ts'

const owner = { accountId: 'a1', workspaceId: 's1' }
const teacher = { phase: 'signedIn', account: owner }

/** The adapter of a page that lies so many frames inside the host. */
function framed(host: Partial<HostObjects> = {}, depth = 1, origin = 'here') {
  const peTeacherAccount = { status: async () => teacher }
  let frame: object = { peTeacherAccount, ...host, location: { origin } }
  // Builds from the outside in: the last object made is the page's own window.
  for (let at = 0; at < depth; at++) frame = { parent: frame, location: { origin: 'here' } }
  const { local } = testPhone({ local: { 'mingtai.classes.v1': '{}' } }).openTab().env
  return createWorkbench(frame as Window, local)
}

// The search looks at five windows, the page's own first, so a host four steps up is the last one
// found.
test.each([
  [4, 'here', true],
  [5, 'here', false],
  [1, 'elsewhere', false],
])('a host %i frames up, from %s, is found: %s', (depth, origin, found) => {
  expect(framed({}, depth, origin).available()).toBe(found)
})

test('what cannot be read is unknown, not none', async () => {
  const backups = [{ committedAt: 5 }, { committedAt: '2026-01-01T00:00:00Z' }, { committedAt: 'never' }]
  const workbench = framed({
    peHub: { state: async () => ({ ok: true, enabled: true }), inbox: async () => ({ ok: true, total: -1 }) },
    peNativeBackup: { listRestores: async () => ({ ok: true, value: backups }) },
  })
  // The stored classes are `{}`, not a list, hence null; no students were stored, hence 0; a total
  // of -1 is no count. The unreadable `never` adds to the count of 3 but not to the latest time.
  expect(await workbench.read()).toEqual({
    teacher: { ...teacher, schoolName: null },
    local: { classes: null, students: 0, pending: null },
    connection: { enabled: true },
    backup: { lastBackupAt: Date.UTC(2026, 0), count: 3 },
  })
  expect(await workbench.adminAllowed()).toBe(false)
  // Plain objects inherit `constructor`, so a bare lookup by name would find something here.
  await expect(workbench.openModule('constructor')).rejects.toThrow('入口暂不可用')
})

test('a teacher who changes during the read gets none of its figures', async () => {
  const next = { ...teacher, account: { ...owner, workspaceId: 's2' } }
  // Each status call takes the next state: the first reading sees `s1`, the second `s2`.
  const states = [teacher, next]
  const peTeacherAccount = { status: async () => states.shift(), open: async () => undefined }
  expect(await framed({ peTeacherAccount }).read()).toEqual({ teacher: next })
})
