/*
 * Carries team data from one computer to another by way of a backup. Two computers are started
 * empty; the first gets a team, a member, a result and an attendance row through TeamCore, and
 * FitCore exports them as text. The second restores that text, and both stores are then read back
 * the same way and compared.
 */
import type { Page } from 'playwright-core'
import { expect, inject, onTestFinished, test } from 'vitest'
import type { TeamCore as Teams } from '../../src/pe/team/team-core.ts'
import { startComputer } from '../../stand-ins/computer/index.ts'
import type { Core } from '../../stand-ins/computer/school/fitness/workbooks.ts'
import { sharedBrowser } from '../support/browser.ts'

declare const FitCore: Core
declare const TeamCore: typeof Teams

/** A teacher's computer that holds nothing yet. */
async function newComputer(): Promise<Page> {
  const computer = await startComputer({ site: inject('site') })
  const context = await (await sharedBrowser()).newContext()
  // The pages go first, then the computer that serves them.
  onTestFinished(() => context.close().then(computer.close))
  const page = await context.newPage()
  await page.goto(computer.fitnessDeskAddress)
  return page
}

const openTeamPages = (page: Page) => page.addScriptTag({ url: '/pe/team-core.js' })

test('a backup brings the teams’ work to a new computer', async () => {
  const [old, fresh] = [await newComputer(), await newComputer()]
  const workOn = (page: Page) =>
    page.evaluate(async () => {
      const { STORE } = TeamCore
      return [STORE.index(), await STORE.allOf('records'), await STORE.allOf('attendance')]
    })
  await openTeamPages(old)
  await old.evaluate(async () => {
    const whose = { team_id: 't', member_id: 'm', date: '2026-03-02' }
    TeamCore.STORE.saveIndex({ teams: [{ team_id: 't' }], members: [{ member_id: 'm', team_id: 't' }] })
    await TeamCore.STORE.addRecord({ ...whose, record_id: 'r', event: '100m', raw_value: 14_000 })
    await TeamCore.STORE.putIn('attendance', { ...whose, attend_id: 'a', status: 'late' })
  })
  const backup = await old.evaluate(async () => JSON.stringify(await FitCore.STORE.exportAll()))

  const restored = await fresh.evaluate(
    (file) => FitCore.STORE.restoreAll(JSON.parse(file), 'replace'),
    backup,
  )
  expect(restored.skipped).toBe(0)
  // Loaded after the restore, so FitCore has to bring back the team data without TeamCore on the
  // page.
  await openTeamPages(fresh)
  const work = await workOn(fresh)
  // Names the rows first, because two empty stores would pass the comparison below as well.
  expect(work).toMatchObject([{ teams: [{ team_id: 't' }] }, [{ record_id: 'r' }], [{ attend_id: 'a' }]])
  expect(work).toEqual(await workOn(old))
})
