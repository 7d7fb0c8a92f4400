/*
 * Runs the configuration reader on a simulated phone and computer, and checks what a page gets
 * when the computer is away, refuses the phone, has somebody else or nobody signed in, or is asked
 * several times at once. A test breaks the network or the computer's answers only after pairing,
 * so that there are copies to fall back on.
 */
import { expect, test } from 'vitest'
import { otherTeacher } from '../../../../../stand-ins/owners.ts'
import { hubPhone } from '../testing/hub-phone.ts'

test('without the computer a page works from its last copy, and without a pairing from the own roster', async () => {
  const { pair, run, phone, open, computer } = hubPhone()
  const unpaired = open().hub
  await run(unpaired.account.verifyNativeAccount())
  const roster = [{ uid: 'own-1', name: '林一' }]
  phone.storage.set('pe-m-local-roster.v1:["a1","s1"]', JSON.stringify(roster))
  expect(await run(unpaired.config.getConfig())).toMatchObject({
    __local: true,
    students: [{ student_uid: 'own-1', className: '未分班' }],
  })
  expect(unpaired.connection.now().label).toBe('只在手机登记')

  // Put in before pairing, so that the missing number below shows that the offline copy was
  // trimmed.
  Object.assign(computer.school.students[0] ?? {}, { guardianPhone: '13800000000', grade: null })
  await pair()
  const later = open().hub
  await run(later.account.verifyNativeAccount())
  phone.network.trouble = () => ({ request: 'failed' })
  const copy = await run(later.config.getConfig())
  expect(copy.students).toHaveLength(computer.school.students.length)
  expect(Object.keys(copy.students?.[0] ?? {})).not.toContain('guardianPhone')
  expect(copy).not.toHaveProperty('avatars')
  expect(later.connection.now().mode).toBe('cached')
  // A forced read takes no copy, so the failure that gave `cached` a moment ago now reaches the
  // caller.
  await expect(run(later.config.getConfig(true))).rejects.toMatchObject({ unreachable: true })
})

test('a computer that refuses the phone takes its copies with it, until it is good again', async () => {
  const { pair, run, open, computer } = hubPhone()
  await pair()
  const { hub } = open()
  await run(hub.account.verifyNativeAccount())
  // `cached` only looks at the copy and does not mark the page as having had a roster; if it did,
  // the refused read below would throw instead of giving the local roster.
  expect(hub.config.cached()).not.toBeNull()
  const { answer } = computer
  computer.answer = async (call) => (call.url.includes('/hello?') ? answer(call) : { status: 401, data: {} })
  expect(await run(hub.config.getConfig())).toMatchObject({ __local: true })
  expect([hub.connection.now().mode, hub.config.cached()]).toEqual(['auth', null])
  computer.answer = answer
  // The block is looked at before either copy, so `cached` gives something again only because this
  // read also lifts the block.
  await run(hub.config.getConfig())
  expect([hub.connection.now().mode, hub.config.cached()?.ok]).toEqual(['connected', true])
})

test.each([
  ['nobody', null, 'computer-account', { computerAccountRequired: true }],
  ['a colleague', otherTeacher, 'auth', { ownerMismatch: true }],
])(
  'a computer at which %s is signed in leaves the phone its roster, near it and away',
  async (_, owner, mode, flags) => {
    const { pair, run, phone, open, computer } = hubPhone()
    await pair()
    computer.owner = owner
    const roster = async () => {
      const { hub } = open()
      await run(hub.account.verifyNativeAccount())
      const { students } = await run(hub.config.getConfig())
      return [students?.length, hub.config.localOnly, hub.connection.now().mode]
    }
    const all = computer.school.students.length
    expect(await roster()).toEqual([all, false, mode])
    // Away from a forced read the copy hides the cause; with `true` the error comes out and its
    // flags tell the two cases apart.
    const { hub } = open()
    await run(hub.account.verifyNativeAccount())
    await expect(run(hub.config.getConfig(true))).rejects.toMatchObject(flags)
    phone.network.trouble = () => ({ request: 'failed' })
    // Neither case has dropped the copy, so it still serves without a network, and the mode is now
    // that of an unreachable computer.
    expect(await roster()).toEqual([all, false, 'cached'])
  },
)

test('whoever asks while the computer is being asked gets the same answer', async () => {
  const { pair, run, open, phone } = hubPhone()
  await pair()
  const { hub } = open()
  await run(hub.account.verifyNativeAccount())
  phone.network.trouble = ({ url }) => (url.includes('/config?') ? { reply: 3000 } : undefined)
  const before = phone.network.sent.length
  // The second call is forced and joins the first read all the same, since `force` counts only
  // after a failure.
  const all = [hub.config.getConfig(), hub.config.getConfig(true), hub.transport.ensureNetworkPairVerified()]
  const [first, second] = await run(Promise.all(all))
  expect(first).toBe(second)
  const reads = phone.network.sent.slice(before).filter(({ url }) => url.includes('/config?'))
  // One request for three questions: checking the pair has not sent a read of its own either.
  expect(reads).toHaveLength(1)
})
