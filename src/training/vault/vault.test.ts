/*
 * Runs whole training pages against a simulated phone and judges the vault by what its storage,
 * the gate's view and the sealed record show. Pages launched from one phone share its storage, so
 * a text written in one page and read in a later one has been sealed, stored and unsealed.
 * `app.snapshot` sets the account that the next launch is linked to. Writes go through `keep`,
 * which waits for the save, because a text is in the database only after the flush.
 */
import { describe, expect, test } from 'vitest'
import { signedIn } from '../../kit/env/test-env.ts'
import { type TrainingPage, trainingPhone } from '../testing/test-training.ts'
import { MOST_BYTES } from './contents.ts'
import { vaultKey } from './keys.ts'
import { slotOf } from './slot.ts'

const owner = { userId: 'a1', schoolId: 's1' }
const draft = (name: string) => vaultKey('pe-training-draft', owner, name)
const CLOCK = vaultKey('pe-match-clock', owner, 'm1')

/**
 * Goes around the vault to the sealed record, so that a test can inspect or replace it.
 */
const slotIn = ({ env }: TrainingPage) => slotOf(env.databases, owner)
const read = ({ vault }: TrainingPage, key: string) => vault.trainingStorage.getItem(key)

/**
 * As this is not an async function, a refused `setItem` throws at once, while a failed save
 * rejects the promise. The tests expect `toThrow` on the call for the first and `rejects` for the
 * second.
 */
function keep({ vault }: TrainingPage, key: string, text: string): Promise<void> {
  vault.trainingStorage.setItem(key, text)
  return vault.flushTrainingStorage()
}

describe('the vault', () => {
  test('keeps a teacher’s work unreadable, for that teacher alone', async () => {
    const { launch, app, phone } = trainingPhone()
    const first = await launch()
    await keep(first, draft('score'), '李明')
    expect(await slotIn(first).read()).toMatch(/^LYT1:[0-9a-f]+$/)
    expect(JSON.stringify([...phone.storage])).not.toMatch(/token-|李明/)

    app.snapshot = signedIn('a2', 's1', 2)
    const other = await launch()
    expect(other.vault.trainingStorage.keys()).toEqual([])
    // The other teacher's vault is ready; it is the key, made for another owner, that is refused.
    expect(() => read(other, draft('score'))).toThrow('账号或学校不匹配')

    app.snapshot = signedIn('a1', 's1', 3)
    // The first teacher's record has outlasted the other's visit.
    expect(read(await launch(), draft('score'))).toBe('李明')
  })

  test('folds 50 writes into at most two, and is full at its last byte', async () => {
    const { launch, phone } = trainingPhone()
    const page = await launch()
    const before = phone.writes
    for (let count = 1; count <= 50; count++) {
      page.vault.trainingStorage.setItem(draft('a'), `"名${count}`)
      // Gives the save started by the first write a chance to proceed between writes. What misses
      // its seal goes together into the next round, hence two writes at most.
      await Promise.resolve()
    }
    await page.vault.flushTrainingStorage()
    expect(phone.writes - before).toBeLessThanOrEqual(2)

    // The limit counts the UTF-8 bytes of the whole map as JSON. The text `"名50` has 4 characters
    // but takes 9 bytes there: two enclosing quotes, 2 for the escaped quote, 3 for 名 and 2 for
    // the digits. Each `x` then adds exactly one.
    const room = MOST_BYTES - Buffer.byteLength(JSON.stringify({ [draft('a')]: '"名50', [draft('b')]: '' }))
    expect(() => keep(page, draft('b'), 'x'.repeat(room + 1))).toThrow('本机待处理资料已满')
    await keep(page, draft('b'), 'x'.repeat(room))

    const reopened = await launch()
    expect(read(reopened, draft('b'))).toHaveLength(room)
    // A replacement is measured without the text it replaces: a full map still takes another of
    // equal length, but not one byte more.
    expect(() => keep(reopened, draft('b'), 'y'.repeat(room + 1))).toThrow('本机待处理资料已满')
    await keep(reopened, draft('b'), 'y'.repeat(room))
  })

  test('tells the second of two tabs, which overwrites nothing', async () => {
    const { launch } = trainingPhone()
    // Both pages open before either writes, so they expect the same state in the database. The
    // first save changes it, and the swap of the second finds something else and refuses.
    const [first, second] = [await launch(), await launch()]
    await keep(first, draft('a'), 'first')
    await expect(keep(second, draft('a'), 'second')).rejects.toThrow('其他页面已修改本机记录')
    expect(second.gate.view.value).toMatchObject({ kind: 'strip', status: 'error' })
    expect(read(await launch(), draft('a'))).toBe('first')
  })

  test.each([
    ['teacher', 'a2'],
    ['parent', 'p1'],
  ] as const)(
    'stays open while another page of the teacher starts, until that is linked to a %s',
    async (role, accountId) => {
      const { launch, open, app } = trainingPhone()
      const first = await launch()
      const second = open()
      // This page has not been linked yet; clearing its session must not take the vault from the
      // first.
      second.session.clearAppSession()
      await keep(first, draft('a'), 'kept')
      expect(read(await launch(), draft('a'))).toBe('kept')
      second.session.clearAppSession()
      expect(read(first, draft('a'))).toBe('kept')

      app.snapshot = signedIn(accountId, 's1', 2)
      if (app.snapshot.account) app.snapshot.account.role = role
      await launch()
      // The first page did nothing itself: linking another page to a new account is enough to shut
      // its vault.
      expect(() => read(first, draft('a'))).toThrow('账号')
    },
  )

  test('refuses a record with one changed digit, and leaves it stored', async () => {
    const { launch } = trainingPhone()
    const first = await launch()
    await keep(first, draft('a'), 'kept')
    const sound = (await slotIn(first).read()) ?? ''
    // Index 40 lies behind the 5 characters of `LYT1:`, so the record keeps its outward form. A 0
    // becomes 1 and any other digit 0, which makes the change certain.
    const damaged = `${sound.slice(0, 40)}${sound[40] === '0' ? '1' : '0'}${sound.slice(41)}`
    await slotIn(first).swap(sound, async () => damaged)

    const next = await launch()
    expect(next.gate.view.value).toEqual({
      kind: 'error',
      error: '本机加密记录无法读取，原资料已保留，请重试或联系恢复',
    })
    // The failed opening has neither replaced nor removed the record.
    expect(await slotIn(next).read()).toBe(damaged)
  })

  test('finds its key again in a browser, and makes no new one for a record whose key is lost', async () => {
    const { open, phone } = trainingPhone({ browser: true })
    // The exchange stores the teacher, and settling lets the opening that follows from it finish
    // before the page is used.
    const link = async () => {
      const page = open()
      await page.session.persistTeacherExchange({
        role: 'teacher',
        sessionToken: 't',
        schoolId: 's1',
        user: { id: 'a1' },
      })
      await phone.clock.settle()
      return page
    }
    await keep(await link(), draft('a'), 'kept')
    const second = await link()
    expect(read(second, draft('a'))).toBe('kept')

    // Only the keys go, the record stays. The key source is then told that a record exists, and
    // has to fail: a new key could not unseal it.
    second.env.databases?.deleteDatabase('lanyue-training-keys-v1')
    const third = await link()
    expect(third.gate.view.value).toEqual({
      kind: 'error',
      error: '本机加密密钥缺失或无法保存，原记录已保留',
    })
    expect(await slotIn(third).read()).not.toBeNull()
  })

  test('ends running match clocks when it closes, but not when the close is given up', async () => {
    const { launch, phone } = trainingPhone()
    const page = await launch()
    await keep(page, CLOCK, '{"startedAt":1}')
    const giveUp = new AbortController()
    const closing = page.vault.closeTrainingStorage({ signal: giveUp.signal })
    // The vault freezes as soon as the close begins, before anything is awaited, so the read
    // already fails here.
    expect(() => read(page, CLOCK)).toThrow('本机加密存储尚未就绪')
    giveUp.abort()
    await expect(closing).rejects.toThrow('已取消离开当前训练页')
    // Freezing had put an end time on the clock; giving up restores the earlier text.
    expect(read(page, CLOCK)).toBe('{"startedAt":1}')

    // Time moves on, so that an end time left from the abandoned close would differ from the one
    // expected below.
    await phone.clock.advance(5000)
    expect(await page.host.prepareTrainingExit()).toBe(true)
    expect(JSON.parse(read(await launch(), CLOCK) ?? '')).toEqual({
      startedAt: 1,
      endedAt: phone.clock.now(),
    })
  })

  test('moves in an old copy and loose records, whichever write is the last before a crash', async () => {
    // The old copy is sealed on a separate phone and then planted in local storage under the
    // slot's name, where opening looks for one.
    const earlier = await trainingPhone().launch()
    await keep(earlier, draft('copy'), '{"in":"copy"}')
    // A stopwatch key carries teacher, school and team as JSON; the team is null here. Its text is
    // parsed and written out again on the way in, which is why the spaces in the value are gone at
    // the end.
    const round = 'pe-stopwatch-v1:["a1","s1",null]'
    const local = {
      [slotIn(earlier).name]: (await slotIn(earlier).read()) ?? '',
      [draft('loose')]: '{"in":"loose"}',
      [round]: '{ "in": "round" }',
    }
    // Crashes after 1 write, then after 2, and so on, each time on a new phone, until the move
    // completes before the limit is reached.
    for (let writes = 1, crashed = true; crashed; writes++) {
      const { open, launch, phone } = trainingPhone({ local })
      const first = open()
      phone.crashAfterWrites(writes)
      void first.host.linkFromHost(true)
      await phone.clock.settle()
      crashed = !first.tab.alive
      // Proves that the loop has tried more than a few points of interruption.
      if (!crashed) expect(writes).toBeGreaterThan(10)
      // A page that got through is ended too, so the next launch in each round starts from storage
      // alone.
      phone.crash()

      const next = await launch()
      const texts = [draft('copy'), draft('loose'), round].map((key) => read(next, key))
      expect(texts).toEqual(['{"in":"copy"}', '{"in":"loose"}', '{"in":"round"}'])
      // Once the second launch is done, no original may remain outside the vault.
      expect(Object.keys(local).filter((key) => phone.storage.has(key))).toEqual([])
    }
  })
})
