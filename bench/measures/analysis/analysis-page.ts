/*
 * Times how long the analysis page takes to become usable, against an empty page opened in the
 * same tab. The probe is set up before the tab exists, and an init script plants the account and
 * the queued results, so that they are there on each later navigation. The rounds then open the
 * two pages in turn, and the medians become one figure.
 */
import type { Page } from 'playwright-core'
import { generate } from '../../../src/pe/analysis/demo/generate.ts'
import { type Figure, median, type PageMeasure } from '../../measure.ts'
import { watchPages } from '../../page-probe.ts'

const PAGE = 'pe/m/analysis.html'
const ROUNDS = 7

/** The analysis page as the app opens it: on a teacher's outbox, which holds one class's results. */
const analysisPage: PageMeasure = {
  async measure(bench): Promise<Figure[]> {
    if (!bench.pages.includes(PAGE)) return []
    const phone = await bench.phone()
    const probe = await watchPages(phone.context)
    const tab = await phone.tab()
    await signInWithOutbox(tab)
    const [empty, usable]: [number[], number[]] = [[], []]
    // Eight rounds run and the first is dropped, which leaves seven times for each median.
    for (let round = 0; round <= ROUNDS; round++) {
      await tab.goto(bench.address(bench.emptyPage, 'secure'))
      empty.push(await probe.usable(tab))
      await tab.goto(bench.address(PAGE, 'secure'))
      usable.push(await probe.usable(tab))
      // A page that never shows its numbers fails the measure here, instead of passing as a fast
      // one.
      await tab.locator('.an-numbers').waitFor()
    }
    await phone.context.close()
    // The first round warms the browser up.
    const [value, reference] = [median(usable.slice(1)), median(empty.slice(1))]
    return [
      { of: `${PAGE} on the outbox`, what: 'usable', value, unit: 'ms', reference, limit: { times: 3 } },
    ]
  },
}

export default analysisPage

async function signInWithOutbox(tab: Page): Promise<void> {
  const account = {
    accountId: 'teacher',
    workspaceId: 'school',
    role: 'teacher',
    expiresAt: Date.now() + 86_400_000,
  }
  const records = generate('fitness-class-60', { classSize: 45 })?.fitness.batches[0]?.records
  // The scope is a JSON text, here ["teacher","school"], built from the same account that the
  // snapshot reports.
  const ownerScope = JSON.stringify([account.accountId, account.workspaceId])
  const item = { qid: 'bench', type: 'fitness', ownerScope, data: { batch_id: 'bench', records } }
  await tab.addInitScript(
    (given) => {
      const snapshot = { phase: 'offline', account: given.account, revision: 1 }
      const peAccount = {
        onmessage: undefined as ((event: { data: string }) => void) | undefined,
        postMessage(text: string) {
          const data = JSON.stringify({ id: JSON.parse(text).id, ok: true, snapshot })
          // The answer comes in a later task and looks up the handler only then, so a page may set
          // `onmessage` after it has posted.
          setTimeout(() => peAccount.onmessage?.({ data }))
        },
      }
      Object.assign(globalThis, { peAccount })
      localStorage.setItem('pe-m-queue-item:bench', JSON.stringify(given.item))
    },
    { account, item },
  )
}
