import type { WatchTeacherContext } from '../../../hub/account/teacher-context.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { ListBookmark } from './list-bookmark.ts'
import type { IndexOptions, MountedIndex } from './record-index.ts'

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

export function createMyRecords({ hub, bookmark, mountIndex, ...options }: RecordsParts): MyRecords {
  // Whether the page works from the phone's own roster says nothing about whose the records are.
  const { formScope: _, ...listHub } = hub
  let index: MountedIndex | undefined
  let listedFor = ''
  let opened = false
  const stop = () => {
    index?.pause()
    index = undefined
  }
  const open = () => {
    if (!index) return
    opened = true
    index.open()
  }
  return {
    open,
    update(wanted) {
      // The teacher has paired another computer: its records are another list.
      if (listedFor !== hub.draftScope()) stop()
      listedFor = hub.draftScope()
      index ??= mountIndex({ ...options, hub: listHub, onLeave: bookmark.keep })
      index.update()
      if (wanted && !opened) open()
    },
    resume() {
      if (index?.restore(bookmark.take())) opened = true
    },
    stop,
  }
}
