/*
 * Times the step from a phone's stored fitness data to an analysis feed. `prepare` builds one
 * mirror in memory, with eight batches as local storage text and 20,000 rows as IndexedDB entries.
 * The run and the reference both read that same object again and again, so its shape decides both
 * times.
 */
import { buildAnalysisFeed } from '../../../src/pe/analysis/history/history-feed.ts'
import type { MirrorPayload } from '../../../src/pe/analysis/history/mirror.ts'
import { EXPECTED } from '../../../src/pe/fitness/items.ts'
import type { CodeMeasure } from '../../measure.ts'

/** Whitelisting as many fitness rows as a feed takes, against a JSON round trip of their mirror. */
const analysisHistory: CodeMeasure = {
  of: 'a feed of 20,000 rows',
  limit: { times: 2 },
  prepare() {
    const batches = Array.from({ length: 8 }, (_, round) => ({ batch_id: `batch-${round}`, term: 1 }))
    // Eight rows in succession belong to one student, one in each batch: rows 0 to 7 are student-0
    // in batch-0 to batch-7.
    const row = (place: number) => ({
      batch_id: `batch-${place % batches.length}`,
      student_uid: `student-${place >> 3}`,
      match: { name: '王雨桐', student_number: String(place) },
      class_text: '五年级3班',
      gender: 1 + (place % 2),
      grade: 5,
      items: Object.fromEntries(
        (EXPECTED[5] ?? []).map((key) => [key, { raw: place % 90, score: 80, grade: '良' }]),
      ),
      total: { national: { score: 80, grade: '良' } },
      flags: ['score:builtin', 'total:derived'],
    })
    const mirror: MirrorPayload = {
      localStorage: { 'mingtai.pe-fitness.v1': JSON.stringify({ batches }) },
      indexeddb: {
        'mingtai-pe-fitness': { records: Array.from({ length: 20_000 }, (_, key) => [key, row(key)]) },
      },
    }
    return { run: () => buildAnalysisFeed(mirror), reference: () => JSON.parse(JSON.stringify(mirror)) }
  },
}

export default analysisHistory
