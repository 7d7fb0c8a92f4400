import type { WatchTeacherContext } from '../hub/hub-services.ts'
import type { MHub } from '../hub/mhub-api.ts'
import type { ListBookmark } from './list-bookmark.ts'
import type { IndexOptions, MountedIndex } from './records/record-index.ts'

/** The list of the teacher's records within the page. */
export interface MyRecords {
  /** The page was painted anew; `open`: it was opened for this list, which then unfolds once. */
  update(open: boolean): void
  open(): void
  /** Goes back to where the teacher left the list for a record's page. */
  resume(): void
  /** Shows nothing more; the next update begins a new list. */
  stop(): void
}

export interface RecordsParts {
  hub: MHub
  watchTeacher: WatchTeacherContext
  /** The one record to show, or nothing. */
  qid: string
  mountIndex(options: IndexOptions): MountedIndex
  bookmark: ListBookmark
}

export function createMyRecords({ bookmark, mountIndex, ...options }: RecordsParts): MyRecords {
  let index: MountedIndex | undefined
  let opened = false
  const open = () => {
    if (!index) return
    opened = true
    index.open()
  }
  return {
    open,
    update(wanted) {
      index ??= mountIndex({ ...options, onLeave: bookmark.keep })
      index.update()
      if (wanted && !opened) open()
    },
    resume() {
      if (index?.restore(bookmark.take())) opened = true
    },
    stop() {
      index?.pause()
      index = undefined
    },
  }
}
