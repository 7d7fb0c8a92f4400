/*
 * Drives `createAccountRouting` from a simulated phone whose app gives scripted answers, and
 * checks what the home page shows or which address it leaves for. `start` wires the phone, a tab
 * and a small hub together and starts the routing at once; nothing is answered until the test
 * advances the phone's clock. Screen calls and the withdrawal of the teacher land in one list,
 * `shown`, so their order can be compared too.
 */
import { expect, it, test } from 'vitest'
import { signedIn, testApp, testPhone } from '../../../../kit/env/test-env.ts'
import { createAccountRouting } from './account-routing.ts'

const teacher = signedIn('a1', 's1')
const HOME = 'https://localhost/pe/m/'

interface Start {
  platform?: 'android' | 'ios'
  /** One answer to each ask, in their order; the last one holds on. A text refuses. */
  answers?: (Record<string, unknown> | string)[]
  replyMs?: number
  session?: [string, string][]
  address?: string
}

/** A home page that starts inside the app; what it showed, and where it left for. */
function start({
  platform = 'android',
  answers = [{ snapshot: teacher }],
  replyMs = 0,
  ...tabOptions
}: Start = {}) {
  const asked: string[] = []
  // The method is noted when the app answers, not when the page asks: with a slow reply `asked`
  // stays empty until the delay is over.
  const answer = (method: string) => () => {
    asked.push(method)
    // The ask is counted before the lookup, so the first one reads index 0. With two answers, a
    // third ask gives min(3, 2) - 1 = 1, the last one again.
    return answers[Math.min(asked.length, answers.length) - 1]
  }
  const methods = { status: answer('status'), navigationStatus: answer('navigationStatus') }
  const phone = testPhone({
    app: testApp({ platform, methods, replyMs }),
    local: { 'pe-app-active-role': 'locked' },
  })
  const tab = phone.openTab(tabOptions)
  const shown: string[] = []
  // Read through closures at each call, so a test can change the generation after the question has
  // gone out.
  const hub = { generation: 1, pending: false }
  const routing = createAccountRouting({
    env: tab.env,
    hub: {
      setAccountScope: () => shown.push('no teacher'),
      accountGeneration: () => hub.generation,
      accountReturnPending: () => hub.pending,
    },
    firstStart: { hasToken: false, inApp: true },
    screen: {
      asking: () => shown.push('asking'),
      unavailable: () => shown.push('unavailable'),
      teacher: ({ accountId }) => shown.push(accountId),
    },
  })
  routing.start()
  return { phone, tab, shown, asked, hub, routing }
}

const snapshot = (changes: object) => ({ snapshot: { ...teacher, ...changes } })
/**
 * Replaces single fields of the teacher's account and keeps the others, so a row differs from the
 * plain teacher only in what it names.
 */
const account = (changes: object) => snapshot({ account: { ...teacher.account, ...changes } })
const choice = (value: string): [string, string][] => [['pe-m-first-start.v1', value]]

// An expected text with ".html" is an address to leave for; the others are entries of `shown`. On
// Android the first question is `navigationStatus`, and its refusal leads straight to `status`,
// which gets the second answer. On iOS `status` is asked first, so its refusal leaves no question
// open and ends in "unavailable".
test.each<[string, Start, string]>([
  ['a teacher', {}, 'a1'],
  ['a teacher without network', { answers: [snapshot({ phase: 'offline' })] }, 'a1'],
  ['a parent', { answers: [account({ role: 'parent' })] }, '/training/index.html#/packages/parent/index'],
  ['nobody', { answers: [snapshot({ phase: 'signedOut', account: null })] }, 'account.html'],
  ['a teacher whose time is over', { answers: [account({ expiresAt: 0 })] }, 'account.html'],
  ['somebody else', { answers: [account({ role: 'admin' })] }, 'account.html'],
  ['a teacher who begins on the phone', { session: choice('local') }, 'local-roster.html?from=roster'],
  ['a teacher who begins with a computer', { session: choice('computer') }, 'connection.html#scan'],
  [
    'a parent who chose like a teacher',
    { session: choice('local'), answers: [account({ role: 'parent' })] },
    '/training/index.html#/packages/parent/index',
  ],
  [
    'a failed check',
    { answers: [snapshot({ phase: 'booting', errorCode: 'ACCOUNT_CHECK_FAILED' })] },
    'unavailable',
  ],
  ['Android’s quick answer failing', { answers: ['ACCOUNT_UNAVAILABLE', { snapshot: teacher }] }, 'a1'],
  ['a refusal', { platform: 'ios', answers: ['ACCOUNT_UNAVAILABLE'] }, 'unavailable'],
])('%s', async (_, options, expected) => {
  const { phone, tab, shown } = start(options)
  await phone.clock.advance(100)
  // Both lists are joined, so exactly one thing may happen: a page that is shown and also left
  // would fail. Relative addresses resolve against the home page, while "/training/" starts at the
  // root of the host.
  expect([...shown, ...tab.addresses]).toEqual([
    expected.includes('.html') ? new URL(expected, HOME).href : expected,
  ])
  // The choice is gone even for the parent, who never follows it: it is removed before the role is
  // looked at.
  expect(tab.session.get('pe-m-first-start.v1')).toBeUndefined()
})

// Each phone starts with the role "locked", so a missing key means that the routing removed it.
it('unlocks the phone for a teacher, and for nobody else', async () => {
  const locked = async (options: Start) => {
    const { phone } = start(options)
    await phone.clock.advance(100)
    return phone.storage.has('pe-app-active-role')
  }
  expect(await locked({})).toBe(false)
  expect(await locked({ answers: [account({ role: 'parent' })] })).toBe(true)
})

it('keeps where the teacher wanted to go while signing in', async () => {
  const signedOut = [snapshot({ phase: 'signedOut', account: null })]
  const { phone, tab } = start({ answers: signedOut, address: `${HOME}index.html?tab=me` })
  // A second phone with a clock of its own, hence the two advances below. Its address has no
  // query, and "1" is kept instead.
  const plain = start({ answers: signedOut })
  await phone.clock.advance(100)
  await plain.phone.clock.advance(100)
  expect([tab, plain.tab].map(({ session }) => session.get('pe-m-return-home'))).toEqual(['?tab=me', '1'])
})

it('opens the page also for an answer that comes after the teacher was told to wait', async () => {
  const { phone, shown, asked } = start({ replyMs: 14_000 })
  await phone.clock.advance(13_000)
  // Patience ran out at 12 seconds, but the question stays open, so the answer at 14 seconds still
  // counts. The second ask, made at 9 seconds, is answered at 23 and changes nothing by then.
  expect([shown, asked]).toEqual([['unavailable'], []])
  await phone.clock.advance(20_000)
  expect(shown).toEqual(['unavailable', 'a1'])
})

it('asks once more when the first answer decides nothing, and again when the teacher wants to', async () => {
  const { phone, shown, asked, routing } = start({ answers: [snapshot({ phase: 'linking', account: null })] })
  // Just past the 12 seconds of patience. `linking` only means to wait, so `status` follows at 9
  // seconds, and its equally undecided answer leaves the timer to say "unavailable".
  await phone.clock.advance(12_100)
  expect([shown, asked]).toEqual([['unavailable'], ['navigationStatus', 'status']])
  routing.retry()
  await phone.clock.advance(100)
  expect([shown, asked.length]).toEqual([['unavailable', 'asking'], 3])
})

it('drops an answer that was asked for before the page was left', async () => {
  const { phone, tab, shown, hub } = start({ replyMs: 500 })
  // The question went out under generation 1, so its reply at 500 ms no longer matches. One second
  // in all stays clear of the second ask and of the end of patience, which would add entries of
  // their own.
  hub.generation = 2
  await phone.clock.advance(1000)
  expect([shown, tab.addresses]).toEqual([[], []])
})

it('starts over when the app withdraws the teacher', async () => {
  const { phone, tab, shown } = start()
  await phone.clock.advance(100)
  tab.push({ event: 'homeSessionInvalidated' })
  await phone.clock.advance(100)
  // The first answer had finished the routing; the event clears the teacher and reopens it,
  // otherwise the new question would not be asked.
  expect(shown).toEqual(['a1', 'no teacher', 'asking', 'a1'])
})
