import type { HistoryWorld } from '../../../shell/navigation/trail.ts'
import type { RecordListBookmark } from './record-index.ts'

/** Where the teacher stood in the list of records, kept with this visit of the page. */
export interface ListBookmark {
  keep(place: RecordListBookmark): void
  /** Gives it back once. */
  take(): RecordListBookmark | undefined
}

export function createListBookmark(history: Pick<HistoryWorld, 'state' | 'write'>): ListBookmark {
  const entry = () => Object(history.state()) as { receiptList?: RecordListBookmark }
  const write = (receiptList: RecordListBookmark | undefined) => {
    try {
      history.write({ ...entry(), receiptList }, 'here')
    } catch {
      // Then the list starts at its top again.
    }
  }
  return {
    keep: write,
    take() {
      const place = entry().receiptList
      if (place) write(undefined)
      return place
    },
  }
}
