import { expect, test } from 'vitest'
import { hubPhone } from '../../hub/testing/hub-phone.ts'
import { createSession as listen } from '../../pages/listen/session.ts'
import { KINDS } from '../../pages/note/kinds.ts'
import { createSession as note } from '../../pages/note/session.ts'
import { createSession as snap } from '../../pages/snap/session.ts'
import { createSending } from '../../pages/todo/sending.ts'
import { openAnyPage, openRecording, pairedPhone, type World } from '../testing/open-recording.ts'

const PHOTO = 'data:image/jpeg;base64,QUJD'
const FILE = new Blob([], { type: 'image/png' })
const DAY_MS = 86_400_000

/**
 * The address is that of the note page for the other kinds too: the session made from `deps`
 * decides which form is tested. Questions are answered with yes, and `makePhoto` gives PHOTO
 * whatever the file, so the empty FILE will do.
 */
async function openPage(
  world: World,
  open: typeof openAnyPage = openRecording,
  query = '?c=五年级3班&cid=c503',
) {
  const { tab, parts } = await open(world, `https://localhost/pe/m/note.html${query}`)
  parts.hub.mountChrome()
  return { tab, deps: { ...parts, ask: async () => true, makePhoto: async () => ({ photo: PHOTO }) } }
}
type Deps = Awaited<ReturnType<typeof openPage>>['deps']

/**
 * `fill` enters just enough for the form to count as begun, and `send` is the press. The keys are
 * also the record types by which the tests count what has arrived.
 */
const pages = {
  listen(deps: Deps) {
    const session = listen(deps)
    return { fill: () => session.addPhoto(FILE), send: session.send }
  },
  class_note(deps: Deps) {
    const session = note(deps)
    return { fill: async () => session.type('n-text', '跑道湿滑'), send: session.send }
  },
  snap(deps: Deps) {
    const session = snap(deps)
    return { fill: () => session.choosePhoto(FILE), send: session.send }
  },
}

const withTodos = {
  ...pages,
  todo(deps: Deps) {
    const { form, submit } = createSending(deps, () => undefined)
    const items = [{ title: '还器材', date: '', clock: '', note: '' }]
    return { fill: async () => form.keep({ items }), send: () => void submit() }
  },
}

const cases = Object.entries(pages).flatMap(([type, open]) =>
  ['in reach', 'out of reach'].map((where) => ({ type, open, where })),
)

test.each(cases)(
  'wherever the app dies $where, one $type arrives after the next press',
  async ({ type, open, where }) => {
    // Lets the app die after one write, then after two, and so on, with a new world for each
    // round. The loop ends with the first round that the tab survives: by then the app has died
    // once at each earlier write.
    for (let writes = 1, crashed = true; crashed; writes++) {
      const world = await pairedPhone()
      const { phone, run, computer } = world
      const { origin } = computer
      // With another origin the computer cannot be found where the phone looks for it, so the
      // record has to wait on the phone until the origin is put back after the second press.
      if (where === 'out of reach') computer.origin = 'http://elsewhere'
      const { tab, deps } = await openPage(world)
      const page = open(deps)
      await run(page.fill())
      // Set after the form is filled, so that the count is about the press and what follows from
      // it. The ten seconds of `work` give later writes time to be reached as well.
      phone.crashAfterWrites(writes)
      const work = async () => {
        page.send()
        await new Promise<void>((done) => tab.env.clock.after(10_000, done))
      }
      await run(tab.outcome(work()))
      crashed = !tab.alive
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)

      const again = open((await openPage(world)).deps)
      await phone.clock.advance(1000)
      // This press has to send the form where the app died before the first press was stored.
      // Where that press was stored, it must not make a second record.
      again.send()
      computer.origin = origin
      await phone.clock.advance(120_000)
      // `writes` stands on both sides so that a failure tells at which write the app died.
      expect([writes, computer.inbox.records().filter((record) => record.type === type).length]).toEqual([
        writes,
        1,
      ])
      // Keeps the test from passing without testing much: a surviving round at 4 or later means
      // that the app has died after 1, 2 and 3 writes.
      if (!crashed) expect(writes).toBeGreaterThan(3)
    }
  },
)

/** A phone without a computer, whose own roster has the class. */
function newPhone(className = '五年级3班'): World {
  // The roster lies under the same owner, `["a1","s1"]`, that the takeover test below uses for its
  // drafts. Its entry has a class name but no class id, which is why the pages on this phone are
  // opened without `cid`.
  const world = hubPhone()
  const roster = [{ uid: 'own-1', name: '林一', className }]
  world.phone.storage.set('pe-m-local-roster.v1:["a1","s1"]', JSON.stringify(roster))
  return world
}

test.each(Object.entries(withTodos))(
  'one %s typed before the first computer is booked there once, wherever the app dies',
  async (type, open) => {
    for (let writes = 1, crashed = true; crashed; writes++) {
      const world = newPhone()
      const { phone, run, computer } = world
      const before = await openPage(world, openAnyPage, '?c=五年级3班')
      const page = open(before.deps)
      await run(page.fill())
      page.send()
      await phone.clock.advance(1000)
      before.tab.close()
      await world.pair()

      const { origin } = computer
      const { tab, deps } = await openPage(world)
      computer.origin = 'http://elsewhere'
      // Set before the session is made, unlike in the test above: opening the form already moves
      // the unpaired draft, and the app may die during that move too.
      phone.crashAfterWrites(writes)
      const work = async () => {
        const paired = open(deps)
        // Two presses in a row: the first locks the form, and the second must not give the record
        // another number.
        paired.send()
        paired.send()
        await new Promise<void>((done) => tab.env.clock.after(10_000, done))
      }
      await run(tab.outcome(work()))
      crashed = !tab.alive
      phone.crashAfterWrites(Number.POSITIVE_INFINITY)
      computer.origin = origin
      // Comes back three times with a press at each visit, so that a send cut short can be
      // finished and a finished one is tempted to go out again.
      for (let visit = 0; visit < 3; visit++) {
        const again = open((await openPage(world)).deps)
        await phone.clock.advance(1000)
        again.send()
        await phone.clock.advance(60_000)
      }
      const booked = computer.inbox.records().filter((record) => record.type === type)
      expect([writes, booked.length]).toEqual([writes, 1])
      if (!crashed) expect(writes).toBeGreaterThan(4)
    }
  },
)

test('a form takes over nothing of another teacher, class or computer, and never in place of newer words', async () => {
  const world = await pairedPhone()
  const { storage } = world.phone
  const left = (owner: string, computer: string, cls: string) =>
    `pe-m-form-draft:class_note:${JSON.stringify([owner, computer])}:note:${cls}:summary`
  // The text has words and an empty `qid`: begun but not sent, and so worth taking over if the key
  // fits.
  const [mine, text] = ['["a1","s1"]', JSON.stringify({ values: { 'n-text': '跑道湿滑' }, qid: '' })]
  // Each key misses the right one in a single part: the owner, the computer in place of `local`,
  // or the class, which is once the class's id instead of its name.
  const others = [
    left('["a2","s1"]', 'local', '五年级3班'),
    left('["a1","s2"]', 'local', '五年级3班'),
    left(mine, 'http://192.168.1.7:8765:1f', '五年级3班'),
    left(mine, 'local', '五年级4班'),
    left(mine, 'local', 'c503'),
    left(mine, 'local', 'all'),
  ]
  for (const key of others) storage.set(key, text)
  const open = async () => note((await openPage(world)).deps)
  const words = ({ tab }: ReturnType<typeof note>) => tab.value.form.fields.value.values['n-text']
  const session = await open()
  expect(words(session)).toBe('')
  session.type('n-text', '分组练习')
  // Now the fitting draft is there, but the page already has words of its own. Once these are
  // emptied, the next opening may take it over, and its old place is cleared.
  storage.set(left(mine, 'local', '五年级3班'), text)
  expect(words(await open())).toBe('分组练习')
  session.type('n-text', '')
  expect(words(await open())).toBe('跑道湿滑')
  expect([others.every((key) => storage.has(key)), storage.has(left(mine, 'local', '五年级3班'))]).toEqual([
    true,
    false,
  ])
})

// The phone's own roster writes the class in another way than the computer's 五年级3班. The draft may
// follow to c503 while nothing else fits that name; with c513 of exactly that name on the
// computer, it must not.
test.each([
  ['goes on in the class that the computer calls otherwise', false, ['跑道湿滑', PHOTO]],
  ['stays away from it where the computer has both', true, ['', null]],
])('what was typed for 五（3）班 before the first computer %s', async (_, hasBoth, found) => {
  const world = newPhone('五（3）班')
  const before = await openPage(world, openAnyPage, '?c=五（3）班')
  note(before.deps).type('n-text', '跑道湿滑')
  await pages.snap(before.deps).fill()
  // A draft with photos may be written as late as `PHOTO_DRAFT_REST_MS`, 300 ms, after the change;
  // a second covers that before the tab closes.
  await world.phone.clock.advance(1000)
  before.tab.close()
  const { classes } = world.computer.school
  if (hasBoth) classes.push({ id: 'c513', name: '五（3）班', grade: 5 })
  await world.pair()
  const { deps } = await openPage(world)
  const { values } = note(deps).tab.value.form.fields.value
  expect([values['n-text'], snap(deps).form.fields.value.photo]).toEqual(found)
})

test('what was typed before there was a class is still there on the page without one, which says so until it is sent', async () => {
  const world = hubPhone()
  const before = await openPage(world, openAnyPage, '')
  const first = note(before.deps)
  first.type('n-text', '跑道湿滑')
  // On the page without a class this draft is the page's own, so there is nothing to point to.
  expect(first.tab.value.form.leftClassless.value).toBe(false)
  before.tab.close()
  await world.pair()
  const { tab, deps } = await openPage(world)
  const { form } = note(deps).tab.value
  expect([form.leftClassless.value, form.fields.value.values['n-text']]).toEqual([true, ''])
  // The hint is looked up when the form opens and when the page is shown again. Hiding the tab
  // here and showing it after the other page has sent is what makes it go.
  tab.hide()
  const classless = await openPage(world, openAnyPage, '')
  note(classless.deps).send()
  await world.phone.clock.advance(1000)
  expect(world.computer.inbox.records()).toMatchObject([{ data: { className: '', text: '跑道湿滑' } }])
  classless.tab.close()
  tab.show()
  await world.phone.clock.advance(1000)
  expect(form.leftClassless.value).toBe(false)
})

test('a note locks at the press, and an empty observation opens on today', async () => {
  const world = await pairedPhone()
  const { deps } = await openPage(world)
  const session = note(deps)
  session.type('n-text', '跑道湿滑')
  session.send()
  session.type('n-text', '跑道湿滑，还有')
  expect(session.tab.value.form.fields.value.values['n-text']).toBe('跑道湿滑')

  // A school and a date do not count as work, so the next opening keeps the school but replaces
  // the date of four days ago with today's.
  listen(deps).form.keep({ school: '实验小学', date: deps.hub.localDate(deps.env.clock.now() - 4 * DAY_MS) })
  expect(listen(deps).form.fields.value).toMatchObject({ school: '实验小学', date: deps.hub.localDate() })
})

// The last column holds the phase of the first note and whether the next form is locked, both read
// before the tab is shown again. A page that stayed open is still locked even when its note was
// booked at once.
test.each([
  ['at once', 'a new', true, ['committed', false]],
  ['overnight', 'a new', false, ['sent', true]],
  ['at once', 'the same', true, ['committed', true]],
  ['overnight', 'the same', false, ['sent', true]],
])(
  'a note that is booked %s leaves room for that of the next day on %s page, without a press',
  async (_, page, books, states) => {
    const world = await pairedPhone()
    const { phone, computer } = world
    // With `false` the computer leaves the record unbooked until `settle` is called, by which time
    // the phone's date is a day further.
    computer.books = books
    const { tab, deps } = await openPage(world)
    const today = note(deps)
    today.type('n-text', '跑道湿滑')
    today.send()
    await phone.clock.advance(15_000)
    if (page === 'the same') tab.hide()
    else tab.close()
    phone.clock.setWall(phone.clock.now() + DAY_MS)
    await computer.inbox.settle()

    const next = page === 'the same' ? today : note((await openPage(world)).deps)
    const { form } = next.tab.value
    expect([today.tab.value.form.phase.value, form.locked.value]).toEqual(states)
    tab.show()
    await phone.clock.advance(1000)
    const tomorrow = deps.hub.localDate(phone.clock.now())
    expect(form.fields.value.values).toEqual({ 'n-date': tomorrow, 'n-text': '' })
    next.type('n-text', '分组练习')
    // Nothing of the first note may linger: a draft that was changed behind the page's back would
    // show up here as trouble.
    expect([form.message.value, form.trouble.value]).toEqual([undefined, ''])
    next.send()
    await phone.clock.advance(10_000)
    expect(computer.inbox.records()).toHaveLength(2)
  },
)

test('an empty form left open overnight is of the new day, a date that was chosen today stays', async () => {
  const world = await pairedPhone()
  const { clock } = world.phone
  const { tab, deps } = await openPage(world)
  // Counts back from the clock as it stands at the call, so the same day has a higher number after
  // each night.
  const day = (ago = 0) => deps.hub.localDate(clock.now() - ago * DAY_MS)
  const comeBackAfter = async (ms: number) => {
    tab.hide()
    clock.setWall(clock.now() + ms)
    tab.show()
    await clock.advance(1000)
  }
  const [{ form }, lesson] = [listen(deps), note(deps)]
  const shown = () => [form.fields.value.date, lesson.tab.value.form.fields.value.values['n-date']]

  form.type({ school: '实验小学' })
  form.type({ date: day(2) })
  lesson.type('n-date', day(1))
  await comeBackAfter(60_000)
  expect(shown()).toEqual([day(2), day(1)])
  await comeBackAfter(DAY_MS)
  expect([...shown(), form.fields.value.school]).toEqual([day(), day(), '实验小学'])

  // These words are work and hold the date. After one more night the day that was `day()` above is
  // `day(1)`, and both forms must still stand on it.
  form.type({ note: '队列整齐' })
  lesson.type('n-text', '跑道湿滑')
  await comeBackAfter(DAY_MS)
  expect(shown()).toEqual([day(1), day(1)])
})

test('an observation whose draft has the number alone, as earlier versions left it, is not sent twice', async () => {
  const world = await pairedPhone()
  const { deps } = await openPage(world)
  const { qid } = await world.run(deps.hub.submit('listen', { note: '队列整齐' }))
  // Without time and binding the number counts as sent if the outbox knows it. The record was
  // submitted above, so the form opens locked and the press does nothing.
  deps.drafts.write('listen', 'listen:五年级3班', { note: '队列整齐', photos: [], qid })
  const session = listen(deps)
  session.send()
  await world.phone.clock.advance(10_000)
  expect(session.form.fields.value.note).toBe('队列整齐')
  expect(world.computer.inbox.records().map((record) => record.qid)).toEqual([qid])
})

test('a snap keeps photo and note when its student has left, and says that the link is gone', async () => {
  const { deps } = await openPage(await pairedPhone())
  // No student of the roster has this id, so the next opening drops the link but can still name
  // the student from the draft.
  snap(deps).form.keep({ photo: PHOTO, note: '起跳', student: { student_uid: 'gone', name: '周舟' } })
  const { form, message } = snap(deps)
  expect(form.fields.value).toMatchObject({ photo: PHOTO, note: '起跳', student: null })
  expect(message.value?.text).toContain('周舟')
})

test('a contact for a student who has left is refused, and comes back with its text and nobody chosen', async () => {
  const world = await pairedPhone()
  const session = note((await openPage(world)).deps)
  session.choose(KINDS.find(({ key }) => key === 'contact') ?? KINDS[0])
  session.type('n-student', 'gone')
  session.type('n-topic', '两周不跑跳')
  session.send()
  await world.phone.clock.advance(10_000)
  const { form } = session.tab.value
  expect(form.phase.value).toBe('failed')
  // A later visit has to tell of the refusal as well, from what the phone has kept. `editAgain`
  // then opens the form with the topic intact and the student emptied, so that the same refusal is
  // not sent again.
  const again = note((await openPage(world)).deps)
  again.choose(session.tab.value.kind)
  await world.phone.clock.advance(1000)
  expect(again.tab.value.form.message.value?.text).toMatch('电脑入账失败')
  await world.run(form.editAgain())
  expect(form.fields.value.values).toMatchObject({ 'n-student': '', 'n-topic': '两周不跑跳' })
})
