import { browserEnv } from '../../../kit/env/browser-env.ts'
import { publish } from '../../../kit/publish.ts'
import { emptyFeed } from './empty-feed.ts'
import { feedFromFile, MAX_FILE_BYTES, validateFeed } from './feed-file.ts'
import { mergeFeed } from './merge-feed.ts'
import { type OutboxStorage, QUEUE_ITEM_PREFIX, QUEUE_KEY } from './outbox-items.ts'
import { feedFromQueue, type QueueBinding } from './queue-feed.ts'
import { entranceGroups, feedIdentity } from './summaries.ts'

const pageStorage: OutboxStorage = {
  get: (key) => browserEnv().local.get(key),
  keys: () => browserEnv().local.keys(),
}

/** The analysis feed: its format, the import of a file, the outbox as a feed, and two feeds as one. */
export const PE_M_FEED = publish('PE_M_FEED', {
  QUEUE_KEY,
  QUEUE_ITEM_PREFIX,
  MAX_FILE_BYTES,
  emptyFeed,
  feedFromQueue: (binding?: QueueBinding | null) => feedFromQueue(pageStorage, binding),
  feedFromFile,
  feedIdentity,
  entranceGroups,
  mergeFeed,
  validateFeed,
})
