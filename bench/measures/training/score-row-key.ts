/*
 * Times one keystroke in a score field of a large team over a filled vault, and sets it beside the
 * same keystroke with five rows and nothing stored. Each of the two runs happens inside
 * `withTeamOf` with an app and a phone of its own, which are closed again even on failure. The
 * vault is prepared from the empty page before the score page opens. `typeKey` then runs inside
 * the page, where it both takes the time and checks which nodes the key has changed.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { startPhoneApp } from '../../../stand-ins/phone-app/index.ts'
import type { Bench } from '../../bench.ts'
import { median, type PageMeasure } from '../../measure.ts'
import { leaveForVault, withTeamOf } from '../../training-team.ts'

const ROUNDS = 15
const FRAME_MS = 16
const SCORES = '/training/index.html#/pages/scores/index'

/** A key in one of 60 score rows over a vault of 2 MiB, against the same with five rows and an empty vault. */
const scoreRowKey: PageMeasure = {
  async measure(bench) {
    if (!existsSync(join(bench.site, 'training'))) return []
    const reference = await withTeamOf(bench, 5, () => typicalKey(bench, 0))
    const value = await withTeamOf(bench, 60, () => typicalKey(bench, 2 * 2 ** 20))
    const limit = { value: FRAME_MS, times: 2 }
    return [{ of: 'a score row among 60', what: 'key', value, unit: 'ms', reference, limit }]
  },
}

export default scoreRowKey

async function typicalKey(bench: Bench, storedBytes: number): Promise<number> {
  const app = await startPhoneApp({ site: bench.site, cloud: bench.cloud })
  const phone = await bench.phone('nothing')
  try {
    const tab = await phone.tab()
    await tab.goto(app.open(bench.emptyPage))
    await leaveForVault(tab, storedBytes)
    await tab.goto(app.open(SCORES))
    const field = tab.getByLabel('队员2的成绩', { exact: true })
    // A first value goes in untimed. The timed texts run from 14.0 to 14.14, each unlike the one
    // before, so no round types what is already there.
    await field.fill('1')
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      await tab.getByText('已保存到本机').waitFor()
      times.push(await field.evaluate(typeKey, `14.${round}`))
    }
    return median(times)
  } finally {
    await phone.context.close()
    await app.close()
  }
}

/** From the input until the page is ready to be painted. Fails when any other row has changed. */
async function typeKey(field: HTMLInputElement, text: string): Promise<number> {
  const row = field.closest('.entry-row')
  const changed: Node[] = []
  const watch = new MutationObserver((changes) => changed.push(...changes.map(({ target }) => target)))
  watch.observe(row?.parentNode ?? field, {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  })
  const start = performance.now()
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
  // The handlers have run during the dispatch; this lets the microtasks they queued, such as a
  // batched redraw, run within the measured time.
  await undefined
  // Reading the box forces style and layout, so their cost counts too.
  field.getBoundingClientRect()
  const time = performance.now() - start
  // Mutation records arrive in a microtask, and `disconnect` would discard those still waiting.
  await undefined
  watch.disconnect()
  // A key that changed nothing fails as well. So does a change to the list around the rows,
  // because the row does not contain its own parent.
  if (changed.length === 0 || !changed.every((node) => row?.contains(node))) {
    throw new Error('A key must draw its own row, and no other')
  }
  return time
}
