import { bringLists } from './hub-entry.ts'
import { createRecordLists } from './record-lists.ts'

/** For pages that list records: `MHUB` can tell of them from the start. */
bringLists(createRecordLists)
