/*
 * Publishes the record list's functions under one name, along with a mount that brings the list to
 * life inside a host's element. The index holds the state and decides when to draw; the screen
 * object built here turns its calls into Preact renders, visibility and scrolling on that element.
 * RecordList is given the same index, so what it calls there comes back as a new view.
 */
import { render } from 'preact'
import { browserEnv } from '../../../../../kit/env/browser-env.ts'
import { publish } from '../../../../../kit/publish.ts'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { recordHref, wayToRecord } from './link.ts'
import { RecordList } from './list.tsx'
import { createRecordIndex, type IndexOptions, type IndexWorld, type MountedIndex } from './record-index.ts'
import { rosterStatus } from './roster-status.ts'
import { collectRecords, countRecords, matchesFilter } from './rows.ts'
import { STATE_LABELS } from './words.ts'

/** "我的登记": what became of everything that the teacher recorded on this phone. */
export const PE_RECEIPT_WORKFLOW = publish('PE_RECEIPT_WORKFLOW', {
  labels: STATE_LABELS,
  collect: collectRecords,
  counts: countRecords,
  matches: matchesFilter,
  rosterStatus,
  recordHref,
  mount: (element: HTMLElement, options: IndexOptions) => mountRecordIndex(element, options, browserEnv()),
})

/** Draws the index into the element, which stays as hidden or shown as it is until somebody opens the index. */
function mountRecordIndex(element: HTMLElement, options: IndexOptions, world: IndexWorld): MountedIndex {
  const index = createRecordIndex(
    options,
    {
      shown: () => !element.hidden,
      show: (shown) => {
        element.hidden = !shown
      },
      // `index` is read when a draw happens, so nothing may draw before createRecordIndex has
      // returned.
      draw: (view) =>
        render(
          <RecordList
            view={view}
            index={index}
            hrefOf={(row) => wayToRecord(row, options.hub, world.local)}
          />,
          element,
        ),
      // Rendering null unmounts the list, which is how pause() empties the element.
      clear: (warning) => render(warning ? <Notice tone="warn">{warning}</Notice> : null, element),
      scrollTo(place) {
        const card = place === 'anchor' && element.querySelector('[data-visited="true"], .m-lanes > li')
        if (card) card.scrollIntoView({ block: 'center' })
        else element.scrollIntoView({ block: 'start' })
      },
    },
    world,
  )
  const { restore, update, open, pause } = index
  return { restore, update, open, pause }
}
