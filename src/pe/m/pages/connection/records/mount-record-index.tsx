/*
 * Connects the record index to a page element: the index decides when to show, draw, clear or
 * scroll, and the functions given here do it with Preact and the DOM. Presses in the drawn list go
 * back to the same index.
 */
import { render } from 'preact'
import type { PageWorld } from '../../../../../kit/env/env.ts'
import { Notice } from '../../../../../kit/ui/notice.tsx'
import { createRecordIndex, type IndexOptions, type MountedIndex } from './record-index.ts'
import { recordHref } from './record-link.ts'
import { RecordList } from './record-list.tsx'

/** Draws the index into the element, which stays as hidden or shown as it is until somebody opens the index. */
export function mountRecordIndex(
  element: HTMLElement,
  options: IndexOptions,
  page: Pick<PageWorld, 'open'>,
): MountedIndex {
  const index = createRecordIndex(
    options,
    {
      shown: () => !element.hidden,
      show: (shown) => {
        element.hidden = !shown
      },
      // Uses `index` from within its own making, so `createRecordIndex` must not draw before it
      // has returned.
      draw: (view) =>
        render(
          <RecordList view={view} index={index} hrefOf={(row) => recordHref(row, options.hub)} />,
          element,
        ),
      clear: (warning) => render(warning ? <Notice tone="warn">{warning}</Notice> : null, element),
      scrollTo(place) {
        const card = place === 'anchor' && element.querySelector('[data-visited="true"], .m-lanes > li')
        if (card) card.scrollIntoView({ block: 'center' })
        else element.scrollIntoView({ block: 'start' })
      },
    },
    page,
  )
  // The caller gets only these four; the rest of the index is for the list itself.
  const { restore, update, open, pause } = index
  return { restore, update, open, pause }
}
