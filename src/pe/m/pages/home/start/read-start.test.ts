/*
 * Plays two short absences during the start of the page and expects `readStart` to deliver a
 * configuration all the same.
 */
import { expect, test } from 'vitest'
import { createHub } from '../../../hub/create-hub.ts'
import type { AccountIdentity } from '../../../hub/records.ts'
import { pairedPhone } from '../../../recording/testing/open-recording.ts'
import { readStart } from './read-start.ts'

test('glances at another app while the page begins only delay it', async () => {
  const { phone, run, app } = await pairedPhone()
  // Longer than the 50 ms that pass before each hiding, so the tab goes away while an answer is
  // still due.
  app.replyMs = 100
  const tab = phone.openTab({ address: 'https://localhost/pe/m/index.html' })
  const { hub, watchTeacherContext: watchTeacher } = createHub(tab.env)
  const account = app.snapshot.account as AccountIdentity
  const start = readStart({ env: tab.env, hub, watchTeacher }, { shell: 0, retries: 0 }, account)
  // Turns a failure into its message, so the final check shows the reason instead of a bare
  // rejection.
  const ended = start.then(
    ({ config }) => config.ok,
    (error: Error) => error.message,
  )
  for (let glance = 0; glance < 2; glance++) {
    await phone.clock.advance(50)
    tab.hide()
    await phone.clock.advance(2000)
    tab.show()
  }
  expect(await run(ended)).toBe(true)
})
