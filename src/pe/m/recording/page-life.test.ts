/*
 * Checks how an opened page behaves when its tab is hidden and shown again, both after and during
 * opening. Each test builds its own paired phone and tab, then advances the phone's clock by hand
 * before looking at the outcome.
 */
import { expect, test } from 'vitest'
import { signedIn } from '../../../kit/env/test-env.ts'
import { createHub } from '../hub/create-hub.ts'
import { hubPhone } from '../hub/testing/hub-phone.ts'
import { openPage, PAIR_CHANGED } from './page-life.ts'

/**
 * `opening` is returned unawaited inside the object, so a test can hide the tab while the page
 * still opens.
 */
async function open() {
  const world = hubPhone()
  const { session } = (await world.pair()).tab
  const tab = world.phone.openTab({ address: 'https://localhost/pe/m/rollcall.html', session })
  const { hub, watchTeacherContext } = createHub(tab.env)
  return { ...world, tab, hub, opening: openPage({ hub, watchTeacher: watchTeacherContext }) }
}

test('a result waits while the teacher looks at another app, and reaches nobody else', async () => {
  const { app, phone, run, tab, opening } = await open()
  const life = await run(opening)
  const slow = (ms: number) => new Promise<string>((done) => tab.env.clock.after(ms, () => done('done')))
  const heard: unknown[] = []
  // Failures land in `heard` too, so an unchanged length means the wait has neither resolved nor
  // rejected.
  const listen = (work: Promise<unknown>) =>
    work.then(
      (result) => heard.push(result),
      (error) => heard.push(error),
    )

  void listen(life.wait(slow(100)))
  tab.hide()
  await phone.clock.advance(60_000)
  // Being covered does not end the page: `holds()` returns false on 'checking' before it could set
  // `ended`.
  expect([heard, life.holds(), life.ended.value]).toEqual([[], false, ''])
  tab.show()
  await phone.clock.advance(1000)
  expect([heard, life.holds()]).toEqual([['done'], true])

  void listen(life.wait(slow(100)))
  tab.hide()
  app.snapshot = signedIn('a2', 's1', 2)
  tab.show()
  await phone.clock.advance(60_000)
  // The 1 is the first wait's 'done'; the second adds neither result nor error.
  expect([heard.length, life.holds(), life.ended.value]).toEqual([1, false, PAIR_CHANGED])
})

test('a look at another app while the page opens does not end in an error', async () => {
  const { app, phone, run, tab, opening } = await open()
  app.replyMs = 300
  tab.hide()
  await phone.clock.advance(2000)
  tab.show()
  const life = await run(opening)
  expect([life.holds(), life.config.students?.length]).toEqual([true, 135])
})
