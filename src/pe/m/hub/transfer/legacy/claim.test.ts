/*
 * Runs the takeover of old data on a simulated phone, from the preview to the written copies.
 * `oldPhone` fills the storage, `open` starts a tab on it, and `look` must come before `claim`,
 * because a claim confirms the preview last shown. The tests cover the normal course with changes
 * of account and role, a crash at successive writes, and the reasons that block an item.
 */
import { expect, test } from 'vitest'
import { signedIn } from '../../../../../kit/env/test-env.ts'
import { hubPhone } from '../../testing/hub-phone.ts'
import { createLegacyClaim } from './claim.ts'

const ROSTER = 'pe-m-local-roster.v1'
/**
 * The account's own copy lies under the same key with the account and workspace appended as a JSON
 * array.
 */
const OWN_ROSTER = `${ROSTER}:${JSON.stringify(['a1', 's1'])}`
const DRAFT = 'pe-m-form-draft:rollcall:local:rollcall:初一(3)班'

const students = ['陈小雨', '李木'].map((name, n) => ({
  uid: `L-${n}`,
  name,
  className: '初一(3)班',
  number: `0${n + 1}`,
}))
/**
 * The order differs from the roster's on purpose: a roll call has to name the same students, not
 * list them in the same order.
 */
const rosterUids = ['L-1', 'L-0']
/**
 * The class is written 初一3 here, 初一 3班 in the absence and 初一(3)班 in the roster; the record is
 * still accepted, so these spellings must count as one class.
 */
const rollcall = {
  type: 'rollcall',
  destination: 'local',
  at: '2026-03-02T01:00:00.000Z',
  data: {
    className: '初一3',
    date: '2026-03-02',
    mode: 'exceptions',
    rosterUids,
    absent: [{ student_uid: 'L-0', name: '陈小雨', class_text: '初一 3班' }],
  },
}
const draft = {
  ids: rosterUids,
  date: '2026-03-02',
  absent: { 'L-1': true },
  late: {},
  leave: {},
  leaveKind: {},
  leaveReturn: {},
}

/** A phone from before there were teacher accounts. */
function oldPhone(more: Record<string, unknown> = {}) {
  // The first record in the list already has an owner and must be left out. The second one keeps
  // its position in its id, which is why `LIST` ends in 1.
  const kept = {
    [ROSTER]: students,
    'pe-m-queue': [{ ...rollcall, ownerScope: 'x' }, rollcall],
    [DRAFT]: draft,
    ...more,
  }
  const local = Object.fromEntries(Object.entries(kept).map(([key, value]) => [key, JSON.stringify(value)]))
  const world = hubPhone({ local })
  const open = () => {
    const { tab, hub } = world.open()
    const { legacyPreview, claimLegacy } = createLegacyClaim(tab.env, hub)
    // Holds what the last `look` returned. Revision 0 matches no preview, since the first one has
    // revision 1.
    let shown = { revision: 0, accountId: '', workspaceId: '' }
    return {
      hub,
      tab,
      async look() {
        const preview = await world.run(legacyPreview())
        shown = preview
        return Object.fromEntries(preview.items.map(({ id, reason }) => [id, reason]))
      },
      claim: (id: string, { revision, accountId, workspaceId } = shown) =>
        world.run(claimLegacy(id, revision, accountId, workspaceId)),
    }
  }
  return { ...world, local, open }
}

const LIST = 'queue-array:1'

test('the right teacher takes over roster, record and draft, each once, and nobody else does', async () => {
  const { open, phone, local, app, run } = oldPhone()
  const page = open()
  expect(await page.look()).toEqual({
    roster: '',
    [`draft:${DRAFT}`]: '请先认领一致的本机名单',
    [LIST]: '请先认领对应的本机名单',
  })
  // An item with a reason is refused even though it was in the preview.
  await expect(page.claim(LIST)).rejects.toThrow('请先认领对应的本机名单')
  const switched = '账号或学校已切换'
  // Revision 1 is the preview just shown, so only the wrong workspace can cause the refusal.
  const elsewhere = { revision: 1, accountId: 'a1', workspaceId: 's2' }
  await expect(page.claim('roster', elsewhere)).rejects.toThrow(switched)
  app.snapshot = signedIn('a2', 's1', 2)
  await expect(page.claim('roster')).rejects.toThrow(switched)
  app.snapshot = signedIn('a1', 's1', 3)
  phone.storage.set('pe-app-active-role', 'parent')
  await expect(page.claim('roster')).rejects.toThrow('请先切换到教师身份')
  phone.storage.delete('pe-app-active-role')
  // The refused attempts above did not use up the preview, so the same one still works here. The
  // successful claim does, and the next attempt finds it outdated.
  expect(await page.claim('roster')).toEqual({ ok: true, kind: 'roster' })
  await expect(page.claim('roster')).rejects.toThrow('旧资料预览已过期')
  for (const id of [LIST, `draft:${DRAFT}`]) {
    // A new look is needed before each claim, and it also shows that the roster now in place has
    // lifted the earlier reasons.
    expect((await page.look())[id]).toBe('')
    await page.claim(id)
  }
  const done = '已认领到本账号，原件仍保留'
  expect(Object.values(await page.look())).toEqual([done, done, done])
  expect(page.hub.outbox.waiting()).toMatchObject([
    { data: rollcall.data, destination: 'local', legacySource: LIST },
  ])
  // In the copy's key the scope takes the place of the first `local`; the text stays the same to
  // the letter.
  const formScope = JSON.stringify([page.hub.scope.stored(), 'local'])
  expect(phone.storage.get(DRAFT.replace('local', formScope))).toBe(local[DRAFT])
  for (const [key, text] of Object.entries(local)) expect(phone.storage.get(key)).toBe(text)

  app.snapshot = signedIn('a2', 's1', 4)
  const other = open()
  await run(other.hub.account.verifyNativeAccount())
  expect((await other.look())['roster']).toBe('已由其他账号认领，原件仍保留')
  expect(other.hub.outbox.read()).toEqual([])
})

test('a crash after any write of a claim: the next one finishes it, and nothing is there twice', async () => {
  // The crash comes one write later in each round. The first round that ends without a crash has
  // passed every write, and the test is done.
  for (let writes = 1; writes < 20; writes++) {
    const { open, phone, run } = oldPhone()
    const page = open()
    await page.look()
    phone.crashAfterWrites(writes)
    await run(
      page.tab.outcome(
        page
          .claim('roster')
          .then(page.look)
          .then(() => page.claim(LIST)),
      ),
    )
    const crashed = !page.tab.alive
    phone.crashAfterWrites(Number.POSITIVE_INFINITY)
    const later = open()
    // An empty reason means that the item is still open or was left half done; a finished one
    // shows a reason and is skipped.
    for (const id of ['roster', LIST]) if ((await later.look())[id] === '') await later.claim(id)
    const copies = JSON.parse(phone.storage.get(later.hub.scope.ownedKey(ROSTER)) ?? '[]')
    // A roster added twice would have four rows instead of two, and a record copied twice would
    // make the count 2.
    expect([writes, copies, later.hub.outbox.read().length]).toEqual([writes, students, 1])
    if (!crashed) return
  }
  throw new Error('The claims never came to their end')
})

/**
 * The roster is already in the account's area here, so that the record is judged by its own
 * content and not refused for want of a roster.
 */
const withRecord = (data: object, type = 'rollcall') => ({
  [OWN_ROSTER]: students,
  'pe-m-queue-item:q-1': { ...rollcall, type, data: { ...rollcall.data, ...data } },
})

// Each row replaces or adds storage keys of the old phone. In the row with one number twice, 初一3
// and ' 01' must be read as the same class and number as the first student's.
test.each<[string, Record<string, unknown>, string, string]>([
  [
    'a roster with unknown members',
    { [ROSTER]: [{ ...students[0], note: 'x' }] },
    'roster',
    '旧名单格式或身份冲突无法核验',
  ],
  [
    'one number twice',
    { [ROSTER]: [students[0], { ...students[1], className: '初一3', number: ' 01' }] },
    'roster',
    '旧名单格式或身份冲突无法核验',
  ],
  ['an unreadable list', { 'pe-m-queue': {} }, 'queue-array', '旧队列格式无法核验'],
  [
    'a record for a computer',
    { 'pe-m-queue-item:q-1': { ...rollcall, destination: 'http://10.0.0.1:1' } },
    'queue-item:q-1',
    '来源或原目的地无法核验',
  ],
  [
    'a record of another kind',
    { 'pe-m-queue-item:q-1': { ...rollcall, type: 'fitness' } },
    'queue-item:q-1',
    '此类登记尚无安全认领规则',
  ],
  [
    'a roster that is there already',
    { [OWN_ROSTER]: students },
    'roster',
    '当前账号名单有同名、同号或标识冲突，请先人工核对',
  ],
  [
    'a roll call of half the class',
    withRecord({ rosterUids: ['L-0'] }),
    'queue-item:q-1',
    '旧点名缺少可核验的完整名单快照',
  ],
  [
    'a roll call with a wrong name',
    withRecord({ late: [{ student_uid: 'L-0', name: '李木' }] }),
    'queue-item:q-1',
    '点名学生标识无法核验',
  ],
  [
    'a class test without a score',
    withRecord({ scores: [{ student_uid: 'L-0', name: '陈小雨' }] }, 'classscore'),
    'queue-item:q-1',
    '课堂测试学生或成绩无法核验',
  ],
  [
    'a draft with a stranger',
    { [OWN_ROSTER]: students, [DRAFT]: { ...draft, late: { 'L-9': true } } },
    `draft:${DRAFT}`,
    '点名草稿学生标识无法核验',
  ],
])('%s cannot be taken over', async (_, kept, id, reason) => {
  expect((await oldPhone(kept).open().look())[id]).toBe(reason)
})
