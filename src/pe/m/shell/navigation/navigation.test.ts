/*
 * Plays a journey between two pages on a simulated phone and checks where the way back leads. The
 * history is a plain array of entry states. `visit` has the first page arrive and leave its note,
 * lets time pass, then opens the second page on the same session, whose arrival uses up that note.
 * The tests then ask the trail whether it leads back, or step back through the moves. The back key
 * is tried by itself, on a page that is hidden and shown again.
 */
import { expect, test } from 'vitest'
import { testApp, testPhone } from '../../../../kit/env/test-env.ts'
import { followBackKey } from './back-key.ts'
import { createMoves } from './moves.ts'
import { createTrail, type HistoryWorld } from './trail.ts'

const FOLDER = 'http://192.168.1.20:8765/m/'

interface Visit {
  folder?: string
  from?: string
  to?: string
  seconds?: number
  referrer?: string
  /** What the browser says of the entry before; `unknown`: it does not say. */
  before?: string | null
}

/** A page opens another one and notes it; the other one then looks where it came from. */
async function visit({
  folder = FOLDER,
  from = 'roster.html?c=初一(3)班&t=SECRET',
  to,
  seconds = 1,
  ...changes
}: Visit = {}) {
  const source = new URL(from, folder).href
  // A default stands in for undefined only, so a browser that keeps silent has to be written as
  // `unknown`, while null passes through as "no entry before". The referrer loses its fragment, as
  // in real browsers.
  const { referrer = source.replace(/#.*/, ''), before = source } = changes
  const phone = testPhone()
  const states: unknown[] = [null]
  let stepsBack = 0
  const history: HistoryWorld = {
    state: () => states.at(-1),
    // Index -1 replaces the last state; an index equal to the length has nothing to delete, so the
    // state is appended.
    write: (state, where) => void states.splice(where === 'here' ? -1 : states.length, 1, state),
    length: () => states.length,
    before: () => (before === 'unknown' ? undefined : before),
    // Only counted: no move is reported to the listeners, so a step begun here ends by its timer
    // alone.
    goBack: () => void stepsBack++,
    onMove: () => () => {},
    referrer: () => referrer,
  }
  const first = phone.openTab({ address: source })
  const left = createTrail(first.env, history)
  // Must come before `forward`, which notes nothing while the entry has no state.
  left.arrive()
  left.forward('class.html?t=SECRET')
  // Taken now, because the second page's `arrive` removes the note from the session.
  const noted = JSON.stringify([...first.session, states])
  await phone.clock.advance(seconds * 1000)

  const address = new URL(to ?? 'class.html?t=SECRET', folder).href
  const tab = phone.openTab({ address, session: first.session })
  states.push(null)
  const trail = createTrail(tab.env, history)
  trail.arrive()
  const front = { closeTop: () => false, backLink: () => undefined }
  const moves = createMoves({ ...tab.env, history, trail, front })
  return { phone, tab, trail, moves, noted, stepsBack: () => stepsBack }
}

test('the way back is taken only to the page that led here', async () => {
  const iPhoneApp: Visit = { folder: 'app://localhost/pe/m/', referrer: '' }
  // The first seven web and app rows test the note and the last three what the browser reports.
  // Ten seconds is already too late, since the age must stay below 10,000 ms.
  const cases: [string, Visit, boolean][] = [
    ['opened by a link', {}, true],
    ['from a place within a page', { from: 'connection.html?qid=1#records' }, true],
    ['opened too late', { seconds: 10 }, false],
    ['another page was opened', { to: 'points.html' }, false],
    ['by somebody else', { referrer: `${FOLDER}todo.html` }, false],
    ['nobody says from where', { referrer: '' }, false],
    ['as always in the app of an iPhone', iPhoneApp, true],
    ['there another page was opened', { ...iPhoneApp, to: 'points.html' }, false],
    ['something else lies before', { before: `${FOLDER}todo.html` }, false],
    ['nothing lies before', { before: null }, false],
    ['the browser does not tell what lies before', { before: 'unknown' }, true],
  ]
  for (const [name, changes, leads] of cases) {
    const { trail } = await visit(changes)
    expect(trail.leadsBack(), name).toBe(leads)
  }
})

test('the pairing code gets neither into the history nor into what is noted', async () => {
  const { noted, tab } = await visit()
  expect(noted).toContain('class.html')
  expect(noted).not.toContain('SECRET')
  expect(tab.session.size).toBe(0)
})

test('one step back at a time, and a page that stayed open can still be left', async () => {
  const { moves, phone, stepsBack } = await visit()
  moves.back()
  moves.back()
  expect(stepsBack()).toBe(1)
  // The step gives up after 3000 ms, which frees the third call.
  await phone.clock.advance(3000)
  moves.back()
  expect(stepsBack()).toBe(2)
})

test('without a known way back the page is replaced, and never by a stranger', async () => {
  for (const [fallback, opened] of [
    ['index.html?tab=class', 'index.html?tab=class'],
    ['https://elsewhere.test/index.html', 'index.html'],
    ['javascript:alert(1)', 'index.html'],
    [undefined, 'index.html'],
  ] as const) {
    // After 60 seconds the note has expired, so `back` has to use the fallback. Another host or
    // protocol is turned down in favour of the home page.
    const { moves, tab } = await visit({ seconds: 60 })
    moves.back(fallback)
    expect(tab.addresses).toEqual([FOLDER + opened])
  }
})

test("a page hears Android's back key only while it is shown", async () => {
  const listeners = new Set<() => void>()
  const addListener = async (_event: string, listener: () => void) => {
    listeners.add(listener)
    return { remove: async () => void listeners.delete(listener) }
  }
  const phone = testPhone({ app: testApp({ plugins: { App: { addListener } } }) })
  const tab = phone.openTab()
  let pressed = 0
  followBackKey(tab.env, () => void pressed++)
  await phone.clock.advance(1)
  // Kept so that it can still be called after the page is hidden, like a key press that arrives
  // during removal.
  const [first] = listeners
  tab.freeze()
  first?.()
  // Removal waits for a promise, so the set is empty only after this pause.
  await phone.clock.advance(1)
  expect([pressed, listeners.size]).toEqual([0, 0])
  tab.thaw()
  await phone.clock.advance(1)
  for (const listener of listeners) listener()
  expect([pressed, listeners.size]).toEqual([1, 1])
})
