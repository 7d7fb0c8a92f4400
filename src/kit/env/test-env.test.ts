/*
 * Checks the simulated phone by using it as page code would: each case builds a phone, opens tabs,
 * acts through a tab's `env` and compares what was recorded. Time on the phone stands still until
 * `advance` or `until` moves it, so expectations just before and just after a step pin down the
 * moment at which something happens. Several cases end or freeze a tab midway and then look at
 * what still reaches it, or at what a later tab finds.
 */
import { describe, expect, it } from 'vitest'
import { signedIn, testApp, testPhone } from './test-env.ts'

describe('storage of several tabs', () => {
  it('tells the others of a change after the present task, never the writer', async () => {
    const phone = testPhone()
    const [writer, other] = [phone.openTab(), phone.openTab()]
    const heard: string[] = []
    writer.env.local.onChange(({ key }) => heard.push(`writer ${key}`))
    other.env.local.onChange(({ key, text }) => heard.push(`other ${key} ${text}`))

    writer.env.local.set('a', '1')
    // Setting the same text again adds no event: the list expected below has a single `other a 1`.
    writer.env.local.set('a', '1')
    writer.env.local.remove('a')
    expect(other.env.local.get('a')).toBeNull()
    // One microtask turn is too short for the events, though the other tab already reads the new
    // state; they come in a later task, which `settle` runs.
    await Promise.resolve()
    expect(heard).toEqual([])
    await phone.clock.settle()
    expect(heard).toEqual(['other a 1', 'other a null'])
  })

  it('can show a tab the writes of another late, but its own at once', async () => {
    const phone = testPhone({ local: { gone: '1' } })
    phone.storageLagMs = 10
    const [writer, other] = [phone.openTab().env.local, phone.openTab().env.local]
    writer.remove('gone')
    writer.set('new', '1')
    writer.set('both', 'first')
    other.set('both', 'second')
    // Before the lag is over, `other` still sees `gone` and not `new`, while each tab reads its
    // own text under `both`. After 10 ms the later write, `second`, holds for the two of them.
    expect([other.keys().sort(), other.get('both'), writer.get('both')]).toEqual([
      ['both', 'gone'],
      'second',
      'first',
    ])
    await phone.clock.advance(10)
    expect([other.keys().sort(), other.get('both'), writer.get('both')]).toEqual([
      ['both', 'new'],
      'second',
      'second',
    ])
  })

  it('refuses what exceeds the quota and keeps the earlier text, but lets texts shrink', () => {
    // The key counts too: 3 + 7 characters fill the quota of 10 exactly, so one more makes 11 and
    // is refused.
    const phone = testPhone({ quota: 10, local: { key: '1234567' } })
    const { local } = phone.openTab().env
    expect(() => local.set('key', '12345678')).toThrow(
      expect.objectContaining({ name: 'QuotaExceededError', message: '手机存储空间不足或不可用' }),
    )
    expect(local.get('key')).toBe('1234567')
    // `key` with `12` takes 5, still more than the new quota of 4, but less than the 10 taken
    // before, so it is accepted.
    phone.quota = 4
    local.set('key', '12')
    expect(local.get('key')).toBe('12')
  })

  it('has half the room for Chinese on an iPhone', () => {
    const sizes = [false, true].map((iPhone) => {
      // Key and text are measured separately. Plain: 10 + 8 + 6 = 24. On an iPhone `é` still
      // counts one byte, but `中2345` takes 10 and `键` takes 2, which gives 10 + 13 + 7 = 30.
      const phone = testPhone({ iPhone, local: { latin: 'é2345', key: '中2345', 键: '12345' } })
      return phone.used
    })
    expect(sizes).toEqual([24, 30])
  })

  it('makes room as often as it helps, but gives up little for a text that fits nowhere', () => {
    const phone = testPhone({ quota: 30, local: { a: '123456789', b: '123456789', c: '123456789' } })
    const { local } = phone.openTab().env
    const spare = ['a', 'b']
    local.onFull(() => {
      const key = spare.shift()
      if (key) local.remove(key)
      return key !== undefined
    })
    // Three entries of 10 fill the storage and `work` needs 4 + 16 = 20, so the handler has to be
    // asked twice, giving up `a` and then `b`.
    local.withRoom(() => local.set('work', 'x'.repeat(16)))
    expect(local.keys()).toEqual(['c', 'work'])
    expect(() => local.withRoom(() => local.set('work', 'x'.repeat(30)))).toThrow()
    let given = 0
    // This handler claims success each time without freeing anything, so the retries have to end
    // by themselves. The text needs 34 of 30 and could not fit even in empty storage.
    local.onFull(() => ++given > 0)
    expect(() => local.withRoom(() => local.set('work', 'x'.repeat(30)))).toThrow()
    expect(given).toBeLessThan(10)
  })
})

describe('a crash', () => {
  it('lets the n-th write land and nothing after it', async () => {
    const phone = testPhone({ fetch: () => Response.json({}) })
    const tab = phone.openTab()
    const bystander = phone.openTab()
    const { local, clock, page } = tab.env
    const later: string[] = []
    clock.after(10, () => later.push('timer'))
    bystander.env.clock.every(10, () => later.push('timer of the other tab'))
    void tab.env.fetch('/in-flight').then(() => later.push('reply'))

    phone.crashAfterWrites(2)
    const work = async () => {
      local.set('a', '1')
      try {
        // This second write lands and ends both tabs before `set` returns, so `set` throws. The
        // `catch` then tries to navigate from a dead tab, which must leave no trace in
        // `tab.addresses`.
        local.set('b', '2')
        later.push('went on')
      } catch {
        page.open('/elsewhere')
      }
      return 'stored'
    }
    // `work()` has run up to the crash before `outcome` is called, so the tab is already over and
    // the result is `undefined`, whatever the promise of the work does.
    expect(await tab.outcome(work())).toBeUndefined()
    expect(() => local.set('c', '3')).toThrow('gone')
    await phone.clock.advance(100)

    expect([later, tab.addresses, tab.alive, bystander.alive]).toEqual([[], [], false, false])
    const fresh = phone.openTab().env
    expect(fresh.local.keys()).toEqual(['a', 'b'])
    // A crash clears the countdown, so writes by a tab opened afterwards don't set off another
    // one.
    fresh.local.set('c', '3')
  })

  it('does not fail the test run when nobody waits for the work that it ended', async () => {
    const phone = testPhone()
    const { local } = phone.openTab().env
    phone.crashAfterWrites(1)
    // The write ends the tab and throws, so this promise rejects with no one listening; that must
    // not surface as an unhandled rejection.
    void (async () => local.set('a', '1'))()
    await phone.clock.settle()
    expect(phone.storage.get('a')).toBe('1')
  })
})

describe('locks', () => {
  it('admit one tab at a time, and are freed by a tab that ends', async () => {
    const phone = testPhone()
    const [first, second, third] = [phone.openTab(), phone.openTab(), phone.openTab()]
    const steps: string[] = []
    void first.env.locks?.hold('queue', {}, () => {
      steps.push('first')
      // The promise stays pending, so the lock is held until the tab closes.
      return new Promise(() => {})
    })
    void second.env.locks?.hold('queue', {}, async () => {
      steps.push('second')
      await new Promise<void>((resolve) => second.env.clock.after(50, resolve))
      steps.push('second done')
    })
    void third.env.locks?.hold('queue', {}, () => steps.push('third'))
    // With `ifAvailable` the callback runs without a lock instead of queueing, which is why `busy`
    // becomes true while the first tab holds it.
    const busy = await third.env.locks?.hold('queue', { ifAvailable: true }, (lock) => lock === undefined)
    await phone.clock.advance(10)
    expect([busy, steps]).toEqual([true, ['first']])

    first.close()
    // The second tab gets the lock at 10 ms and its wait of 50 ends at 60; this step stops at 59.
    await phone.clock.advance(49)
    expect(steps).toEqual(['first', 'second'])
    await phone.clock.advance(1)
    expect(steps).toEqual(['first', 'second', 'second done', 'third'])
  })

  it.each([
    ['http://192.168.1.20:8970/pe/m/index.html', false],
    ['http://localhost:8970/pe/m/index.html', true],
    ['https://localhost/pe/m/index.html', true],
  ])('and digests at %s: %s', (address, there) => {
    const { env } = testPhone().openTab({ address })
    expect([env.locks !== undefined, env.subtle !== undefined]).toEqual([there, there])
  })
})

describe('the clock', () => {
  it('runs timers in their order and lets promises and digests settle between them', async () => {
    const phone = testPhone({ now: 1_000 })
    const { clock, subtle } = phone.openTab().env
    const steps: string[] = []
    clock.after(30, () => steps.push(`30 at ${clock.now()}`))
    const stop = clock.every(10, async () => {
      const at = clock.monotonic()
      await subtle?.digest('SHA-256', new Uint8Array(1_000_000))
      steps.push(`${at} digested at ${clock.monotonic()}`)
      // `every` arms the next tick before it runs the callback, so stopping here withdraws the
      // tick already set for 30.
      if (at === 20) stop()
    })
    await phone.clock.advance(15)
    // The wall clock jumps at 15 ms, yet the timer for 30 stays 15 ms away and therefore reads
    // 500015.
    phone.clock.setWall(500_000)
    await phone.clock.advance(25)
    expect(steps).toEqual(['10 digested at 10', '20 digested at 20', '30 at 500015'])
  })

  it('moves on by as much as a piece of work needs, and says when it would wait for ever', async () => {
    const phone = testPhone({ now: 0 })
    const { clock } = phone.openTab().env
    const wait = (ms: number) => new Promise<number>((resolve) => clock.after(ms, () => resolve(clock.now())))
    expect(await phone.clock.until(wait(20).then(() => wait(30)))).toBe(50)
    // A timer far ahead must not fire while the import loads in real time: a gap of more than 100
    // ms makes the clock wait for loading modules first.
    clock.after(1_000, () => {})
    await phone.clock.until(import('./browser-env.ts'))
    expect(clock.now()).toBe(50)
    await expect(phone.clock.until(new Promise(() => {}))).rejects.toThrow('still waiting')
  })

  it('holds back the timers of a page in the back-forward cache', async () => {
    const phone = testPhone()
    const tab = phone.openTab()
    const steps: string[] = []
    tab.env.clock.every(10, () => steps.push('tick'))
    tab.env.page.on('pageshow', ({ restored }) => steps.push(restored ? 'restored' : 'shown'))
    tab.freeze()
    await phone.clock.advance(100)
    expect(steps).toEqual([])
    tab.thaw()
    await phone.clock.advance(10)
    // While frozen, the first tick is held and so doesn't arm the next one. Hence a single tick
    // comes out on thawing, not ten, and the following one is due 10 ms later.
    expect(steps).toEqual(['tick', 'restored', 'tick'])
  })
})

describe('the network', () => {
  it('delays, loses and breaks calls on either way', async () => {
    const booked: string[] = []
    const phone = testPhone({
      fetch(address) {
        booked.push(address)
        return Response.json({ ok: true })
      },
    })
    const { env } = phone.openTab()
    phone.network.trouble = ({ url }) =>
      ({
        '/slow': { request: 100, reply: 100 },
        '/never-arrives': { request: 'lost' as const },
        '/reply-breaks': { reply: 'failed' as const },
      })[url]
    const ends: string[] = []
    for (const address of ['/slow', '/never-arrives', '/reply-breaks', '/good']) {
      env.fetch(address).then(
        ({ status }) => ends.push(`${address} ${status}`),
        () => ends.push(`${address} failed`),
      )
    }
    await phone.clock.advance(199)
    expect(ends.sort()).toEqual(['/good 200', '/reply-breaks failed'])
    await phone.clock.advance(1)
    // `sort` above reordered `ends` in place, so the newcomer is last. `/reply-breaks` was booked
    // although its caller saw a failure, and `/slow` reached the server only after its 100 ms on
    // the way.
    expect([ends.at(-1), booked]).toEqual(['/slow 200', ['/reply-breaks', '/good', '/slow']])
  })

  it('lets a page give up on a call', async () => {
    const phone = testPhone({ fetch: () => Response.json({}) })
    phone.network.trouble = () => ({ reply: 'lost' })
    const { env } = phone.openTab()
    const giveUp = new AbortController()
    env.clock.after(5_000, () => giveUp.abort())
    // The expectation is attached before time moves, so the rejection finds a handler when it
    // comes.
    const call = expect(env.fetch('/x', { signal: giveUp.signal })).rejects.toThrow(
      expect.objectContaining({ name: 'AbortError' }),
    )
    await phone.clock.advance(5_000)
    await call
  })

  it('ends a call on the road of the app after its own waits', async () => {
    const phone = testPhone({ app: testApp(), http: () => ({ status: 200, data: {} }) })
    const http = phone.openTab().env.app()?.plugins.PeHttp
    const call = {
      url: 'http://192.168.1.20/',
      method: 'GET',
      headers: {},
      responseType: 'json',
      connectTimeout: 1_000,
      readTimeout: 2_000,
      disableRedirects: true,
    } as const
    expect(await http?.request(call)).toEqual({ status: 200, data: {} })
    phone.network.trouble = () => ({ reply: 'lost' })
    const lost = expect(http?.request(call)).rejects.toThrow('timeout')
    // Covers the connect and read waits together, 1,000 + 2,000 ms.
    await phone.clock.advance(3_000)
    await lost
  })
})

it('the app answers for its account and pushes its own events', async () => {
  const app = testApp()
  const phone = testPhone({ app })
  const tab = phone.openTab()
  const bridge = tab.env.bridge('peAccount')
  if (!bridge) throw new Error('no bridge')
  const heard: unknown[] = []
  bridge.onmessage = ({ data }) => heard.push(JSON.parse(String(data)))

  bridge.postMessage('{"id":7,"method":"status"}')
  await phone.clock.settle()
  app.snapshot = signedIn('a2', 's1', 2)
  app.replyMs = 500
  bridge.postMessage('{"id":8,"method":"analysisScope"}')
  // The app has no method of this name, so no reply comes; the expected list has no entry with id
  // 9.
  bridge.postMessage('{"id":9,"method":"h5Ticket"}')
  // A pushed event doesn't wait for `replyMs`, so it overtakes the reply to id 8, asked for
  // earlier.
  tab.push({ event: 'homeSessionInvalidated' })
  await phone.clock.advance(500)

  expect(heard).toMatchObject([
    { id: 7, ok: true, snapshot: { phase: 'signedIn', account: { accountId: 'a1', workspaceId: 's1' } } },
    { event: 'homeSessionInvalidated' },
    { id: 8, ok: true, snapshot: { phase: 'offline', account: { accountId: 'a2' }, revision: 2 } },
  ])
})
