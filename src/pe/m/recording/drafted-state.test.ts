/*
 * Checks that a stored text which cannot be parsed, or parses but holds no list of marks, is put
 * aside and leaves room for the page's own draft.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../kit/env/test-env.ts'
import { createFormDrafts } from '../shell/drafts/store.ts'
import { openDraft } from './drafted-state.ts'

test.each(['{"marks":', '{"marks":"of another page"}'])('moves %s aside, once', (text) => {
  const { env } = testPhone().openTab()
  const drafts = createFormDrafts(env, { formScope: () => 'scope' })
  const place = { kind: 'rollcall', id: 'c1', scope: 'scope' }
  const open = () =>
    openDraft<string[]>(env, drafts, {
      ...place,
      fresh: [],
      read: (draft) => (Array.isArray(Object(draft).marks) ? Object(draft).marks : undefined),
      write: (marks) => ({ marks }),
    })
  env.local.set(drafts.key(place.kind, place.id, place.scope), text)
  // The first opening clears the key, so the second finds nothing there to move. The text itself
  // must survive under another key, as the last line checks.
  expect([open().movedAside, open().movedAside]).toEqual([true, false])
  expect(open().change(['s1'])).toBe(true)
  expect(open().now.value).toEqual(['s1'])
  expect(env.local.keys().filter((key) => env.local.get(key) === text)).toHaveLength(1)
})
