import { publish, published } from '../../../kit/publish.ts'
import { FEED_VERSION } from '../feed/feed.ts'
import type { EntranceEngines } from './entrance.ts'
import { buildAnalysisFeed, type HistoryOptions } from './history-feed.ts'
import type { MirrorPayload } from './mirror.ts'
import { buildRosterIndex, fnv1aBytes, normalizeClassText, workspaceHashOf } from './roster.ts'
import { assertNoSensitive, FORBIDDEN_KEYS } from './sensitive.ts'
import { FIELDS, LIMITS } from './whitelist.ts'

/** The contract by which a computer's stored data becomes a feed for the phone. */
export function createHistory(engines: EntranceEngines = {}) {
  return {
    STRICT_SCHEMA_VERSION: 1,
    VERSION: FEED_VERSION,
    LIMITS,
    FIELDS,
    FORBIDDEN_KEYS,
    normalizeClassText,
    fnv1aBytes,
    workspaceHashOf,
    buildRosterIndex,
    buildAnalysisFeed: (payload?: MirrorPayload | null, options?: HistoryOptions) =>
      buildAnalysisFeed(payload, options, engines),
    assertNoSensitive,
  }
}

/** With the entrance cores that the computer's page has loaded before it. */
export const PE_M_HISTORY = publish(
  'PE_M_HISTORY',
  createHistory({
    standards: published<NonNullable<EntranceEngines['standards']>>('PE_ENTRANCE_STANDARDS'),
    entranceCore: published('PE_ENTRANCE_CORE'),
  }),
)
