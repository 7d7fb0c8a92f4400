/*
 * Launches the training application repeatedly on a simulated phone and times how long the
 * check-in page takes to show 60 cards. Before the rounds it adds the team to the cloud, leaves a
 * large draft in local storage and picks the team by hand. Each round then loads the empty page
 * for the reference and the check-in page for the figure. A script put into each document sets the
 * mark that the rounds wait for.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { vaultKey } from '../../src/training/vault/keys.ts'
import { schoolDb } from '../../stand-ins/cloud/ground/school-rows.ts'
import type { Cloud } from '../../stand-ins/cloud/index.ts'
import { addAthlete } from '../../stand-ins/cloud/training/athletes.ts'
import { teamMembers, teams } from '../../stand-ins/cloud/training/tables.ts'
import { defaultOwner } from '../../stand-ins/owners.ts'
import { startPhoneApp } from '../../stand-ins/phone-app/index.ts'
import { median, type PageMeasure } from '../measure.ts'
import { watchPages } from '../page-probe.ts'

const ROUNDS = 7
const ATHLETES = 60
const VAULT_BYTES = 2 * 1024 * 1024
const TEAM = '签到大队'
const APPLICATION = '/training/index.html'

/** From a cold launch until all cards are drawn, with a large team and a well-filled vault. */
const checkIn: PageMeasure = {
  async measure(bench) {
    // A site built without the training application yields no figures instead of a failure.
    if (!existsSync(join(bench.site, 'training'))) return []
    addTeam(bench.cloud)
    const app = await startPhoneApp({ site: bench.site, cloud: bench.cloud })
    const phone = await bench.phone('nothing')
    try {
      const probe = await watchPages(phone.context)
      // Runs at the start of each document, so every launch gets its own observer. It must be
      // added before the tab's first load.
      await phone.context.addInitScript(markCards, ATHLETES)
      const tab = await phone.tab()
      // Local storage belongs to an origin, so the draft is written from a page of the app's own
      // address, before the application itself is opened.
      await tab.goto(app.open(bench.emptyPage))
      await leaveDraft(tab)
      await tab.goto(app.open(`${APPLICATION}#/pages/training/index`))
      // Done once: the rounds open the check-in page directly and count on the choice having been
      // kept.
      await chooseTeam(tab)

      const rounds: { empty: number; cards: number }[] = []
      for (let round = 0; round < ROUNDS; round++) {
        // The cloud gives an account only a few tickets a minute, and counts them in its memory.
        bench.cloud.restart()
        // Leaving the application in between makes the next address a full load; from one of its
        // own routes it would be a mere change of hash.
        await tab.goto(app.open(bench.emptyPage))
        const empty = await probe.usable(tab)
        await tab.goto(app.open(`${APPLICATION}#/pages/attendance/index`))
        // Polls until the mark exists. Its startTime counts from the start of that document's
        // load, so it needs no subtraction.
        const drawn = await tab.waitForFunction(() => performance.getEntriesByName('cards')[0]?.startTime)
        rounds.push({ empty, cards: Number(await drawn.jsonValue()) })
      }
      return [
        {
          of: 'training/index.html',
          what: `check-in of ${ATHLETES} usable`,
          value: median(rounds.map(({ cards }) => cards)),
          unit: 'ms',
          reference: median(rounds.map(({ empty }) => empty)),
          limit: { times: 3 },
        },
      ]
    } finally {
      // Also reached when a round fails, so neither the phone nor the server outlives the measure.
      await phone.context.close()
      await app.close()
    }
  },
}

export default checkIn

function addTeam(cloud: Cloud): void {
  cloud.withWorld(({ db, now }) => {
    const school = schoolDb(db, defaultOwner.workspaceId)
    const team = school(teams).add({ name: TEAM, sport: 'track', description: '' })
    // Athlete and membership are separate rows; without the second, the athlete would not be tied
    // to this team.
    for (let at = 1; at <= ATHLETES; at++) {
      const athlete = addAthlete(school, now, { name: `队员${at}`, event: 'sprint', initialScore: 15 })
      school(teamMembers).add({ teamId: team.id, athleteId: athlete.id })
    }
  })
}

/** The vault takes a loose draft in when it opens. */
function leaveDraft(tab: Page): Promise<void> {
  // The key is built from account and school, so the draft belongs to the owner that the team was
  // added for.
  const owner = { userId: defaultOwner.accountId, schoolId: defaultOwner.workspaceId }
  const draft = { key: vaultKey('pe-training-draft', owner, 'ballast'), size: VAULT_BYTES }
  return tab.evaluate(
    ({ key, size }) => localStorage.setItem(key, JSON.stringify({ text: 'x'.repeat(size) })),
    draft,
  )
}

async function chooseTeam(tab: Page): Promise<void> {
  await tab.getByRole('button', { name: /^切换队伍/ }).tap()
  await tab.getByRole('dialog').getByRole('button', { name: TEAM }).tap()
  // The check-in button is tapped after the dialog has gone, so that it cannot cover it.
  await tab.getByRole('dialog').waitFor({ state: 'detached' })
  // Moving waits until the choice is on the disk.
  await tab.getByRole('button', { name: /^签到/ }).tap()
  // The first card proves that the page has opened with a team that has athletes.
  await tab.locator('.check-in-card').first().waitFor()
}

function markCards(count: number): void {
  // Looks again after each batch of changes. Once enough cards stand in the document it
  // disconnects first, so later changes cannot set a second mark, and marks after the next frame.
  const watch = new MutationObserver(() => {
    if (document.getElementsByClassName('check-in-card').length < count) return
    watch.disconnect()
    requestAnimationFrame(() => setTimeout(() => performance.mark('cards')))
  })
  // The document itself is observed because its body does not exist yet when this script runs.
  watch.observe(document, { childList: true, subtree: true })
}
