/*
 * Checks that fitness batches reach the page oldest first, whichever way a feed was loaded. Each
 * case loads a small feed through createSources with stubbed dependencies, then passes the
 * selection to show, as the page does.
 */
import { expect, test } from 'vitest'
import { emptyFeed } from '../../../../analysis/feed/empty-feed.ts'
import type { AnalysisFeed, FeedKind } from '../../../../analysis/feed/feed.ts'
import { show } from '../shown.ts'
import { createSources } from './sources.ts'

const TERM = { school_year: '2026-2027', term: 1 }

/** Two batches of one term: nothing in them says which is the earlier one. */
function feedOf(kind: FeedKind, first: string, second: string): AnalysisFeed {
  const feed = emptyFeed(kind)
  // Both batches share the same records, so only their position in the list can decide which one
  // counts as later.
  const records = [{ student_uid: 'u', name: '王明', grade: 5, gender: 1, items: { run_50m_s: 9 } }]
  feed.fitness.batches = [first, second].map((round) => ({ batch_id: round, ...TERM, round, records }))
  return feed
}

function sourcesOver(snapshot: AnalysisFeed) {
  const read = async () => ({ feed: snapshot, label: '电脑：台式机', scope: 'fitness' as const })
  return createSources({
    identity: { run: () => Promise.reject(new Error('nobody is asked')) },
    computer: { read, cancel: () => undefined } as never,
    visible: () => true,
    onChosen: () => undefined,
  })
}

const asFile = (feed: AnalysisFeed) => new File([JSON.stringify(feed)], '数据包.json')

// The computer's feeds list '期末' first and must be turned round; the synthetic one lists '期初'
// first and must stay as it is. All three then have to give the same result.
test.each<[string, (sources: ReturnType<typeof sourcesOver>) => Promise<void>]>([
  ['a computer', (sources) => sources.readComputer('r', '')],
  ["a computer's file", (sources) => sources.importFile(asFile(feedOf('computer', '期末', '期初')))],
  ['any other file', (sources) => sources.importFile(asFile(feedOf('synthetic', '期初', '期末')))],
])('the later of two batches is shown first, and the comparison runs forward: %s', async (_, choose) => {
  const sources = sourcesOver(feedOf('computer', '期末', '期初'))
  await choose(sources)
  const selection = sources.selection.value
  // A failed load does not reject: it leaves its words in failure, which are thrown here so that
  // the test reports the cause.
  if (!selection) throw new Error(sources.failure.value)
  expect(show(selection, 'fitness', {}).findings?.title).toContain('期末')
  const [comparison] = show(selection, 'fitness', { against: '期初' }).findings?.sections ?? []
  expect(comparison?.note).toMatch(/期初.* → .*期末/)
})
