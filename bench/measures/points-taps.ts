import type { PointsDraft } from '../../src/pe/m/pages/points/drafts/format.ts'
import type { Bench, Load } from '../bench.ts'
import { type PageMeasure, typical } from '../measure.ts'
import { watchPages } from '../page-probe.ts'

const PAGE = 'pe/m/points.html'
const SEARCH = `?${new URLSearchParams({ c: '五年级3班', cid: 'c503' })}`
const TAPS = 300
/** A teacher's pace: the tap before has reached the outbox. */
const PAUSE_MS = 700

/** A tap and a repaint of the points page, on a phone with a school year's receipts and a day's taps in the draft. */
const pointsTaps: PageMeasure = {
  async measure(bench) {
    if (!bench.pages.includes(PAGE)) return []
    const empty = await visit(bench, 'nothing', 1)
    const full = await visit(bench, 'school year', TAPS)
    const of = `points with ${TAPS} taps`
    const limit = { times: 2 }
    return [
      { of, what: 'tap', value: full.tap, unit: 'ms', reference: empty.emptyTap, limit },
      { of, what: 'repaint', value: full.repaint, unit: 'ms', reference: empty.repaint, limit },
    ]
  },
}

export default pointsTaps

async function visit(bench: Bench, holds: Load, taps: number) {
  const phone = await bench.phone(holds)
  const probe = await watchPages(phone.context)
  const tab = await phone.tab()
  await tab.goto(bench.address(bench.emptyPage))
  const emptyTap = await typical(tab, PAUSE_MS, () => probe.tap(tab, 'button'))

  await tab.goto(bench.address(PAGE) + SEARCH)
  await tab.locator('.m-stu').first().tap()
  await tab.locator('.points-score.plus').waitFor()
  await tab.goto(bench.address(bench.emptyPage))
  await tab.evaluate(multiplyTap, taps)
  await tab.goto(bench.address(PAGE) + SEARCH, { waitUntil: 'networkidle' })
  const repaint = await typical(tab, PAUSE_MS, () => tab.evaluate(repaintOnce))
  const tap = await typical(tab, PAUSE_MS, () => probe.tap(tab, '.m-stu'))
  await phone.context.close()
  return { emptyTap, tap, repaint }
}

/** Makes so many confirmed taps, spread over the class, of the one in the draft. */
function multiplyTap(count: number): void {
  const key = Object.keys(localStorage).find((name) => name.startsWith('pe-m-form-draft:points:')) ?? ''
  const draft: PointsDraft = JSON.parse(localStorage.getItem(key) ?? '')
  const [first] = draft.displayOps
  const displayOps = Array.from({ length: count }, (_, at) => ({
    ...first,
    op: {
      ...first?.op,
      pending_id: `${first?.op.pending_id}${at}`,
      student_uid: draft.ids[at % draft.ids.length],
    },
    qid: `${first?.qid}${at}`,
    confirmed: true,
  }))
  localStorage.setItem(
    key,
    JSON.stringify({ ...draft, displayOps, sentIds: displayOps.map(({ op }) => op.pending_id) }),
  )
}

/** From the hub's news of a receipt until the page is ready to be drawn. */
async function repaintOnce(): Promise<number> {
  const start = performance.now()
  dispatchEvent(new CustomEvent('pe-m-hub', { detail: { kind: 'receipt', n: 1 } }))
  await undefined
  void document.body.offsetHeight
  return performance.now() - start
}
