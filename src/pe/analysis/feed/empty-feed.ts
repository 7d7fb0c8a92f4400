import { fieldsOf } from '../../../kit/plain-data.ts'
import { type AnalysisFeed, FEED_FORMAT, FEED_VERSION, type FeedKind, type FeedSource } from './feed.ts'

/** A feed with all its sections and nothing in them; what `source` gives overrides the kind and the time. */
export function emptyFeed(
  kind?: FeedKind | '',
  source?: Partial<FeedSource>,
  now = Date.now(),
): AnalysisFeed {
  return {
    format: FEED_FORMAT,
    version: FEED_VERSION,
    source: { kind: kind || 'queue', label: '', at: new Date(now).toISOString(), ...source },
    identity: { workspace: '', computerOrigin: '' },
    fitness: { batches: [] },
    final: { batches: [] },
    entrance: { settings: {}, records: [] },
    team: { teams: [], members: [], records: [], attendance: [], recordPayloads: [], attendPayloads: [] },
  }
}

/** Whether a feed holds fictional students, also after it has been through a file. */
export function isDemo(feed: { source?: unknown } | null | undefined): boolean {
  const source = fieldsOf(feed?.source)
  return source['kind'] === 'synthetic' || source['isDemo'] === true
}
