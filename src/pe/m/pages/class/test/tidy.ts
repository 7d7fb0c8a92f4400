import type { Env } from '../../../../../kit/env/env.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import { openDraft } from '../../../recording/drafted-state.ts'
import { oneByOne } from '../../../recording/one-by-one.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { ReceiptChecks } from '../../../recording/sending/receipt-checks.ts'
import { createSending } from '../../../score-page/sending.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { unsentOf } from '../records/sending.ts'
import type { TestBook } from './book.ts'
import { type ClassTest, freshTest } from './class-test.ts'
import { isEmpty, readTest } from './draft.ts'

/** A test that is left alone for longer than this is over. */
const OVER_AFTER_MS = 7 * 86_400_000

interface Deps {
  env: Pick<Env, 'local' | 'clock'>
  drafts: FormDrafts
  life: Pick<PageLife, 'holds'>
  scope: string
  book: Pick<TestBook, 'kept'>
  handOver: HandOver
  checks: ReceiptChecks
  dayOf(at: number): string
  isDone(test: ClassTest): boolean
}

/**
 * Looks through the tests that are not on the screen: what never reached the outbox is handed over, and what the
 * computer has in its books goes. Some 40 KB a test would fill the phone within a school year.
 */
export async function tidyTests(deps: Deps): Promise<void> {
  const { env, drafts, life, scope, book } = deps
  for (const kind of ['class', 'class-session']) {
    for await (const id of oneByOne(env.clock, life, draftIds(env, drafts, { kind, scope }))) {
      if (kind !== 'class' || id !== book.kept.peek().id) await tidyOne(deps, kind, id)
    }
  }
}

async function tidyOne(
  { env, drafts, scope, handOver, checks, dayOf, isDone }: Deps,
  kind: string,
  id: string,
) {
  const now = env.clock.now()
  if (!drafts.read(kind, id, scope)) return
  const kept = openDraft<ClassTest>(env, drafts, {
    kind,
    id,
    scope,
    fresh: freshTest('', ''),
    read: readTest,
    write: ({ rows }, before) => ({ ...Object(before), pending: rows, revision: revisionOf(before) + 1 }),
  })
  await createSending({ handOver, checks }).send(() => unsentOf(kept))
  const test = kept.now.peek()
  const until = id.includes(':lesson:') ? dayOf(now) : dayOf(now - OVER_AFTER_MS)
  const isOver = kind === 'class-session' || test.date < until
  if (isOver && isEmpty({ ...test, rows: [] }) && isDone(test)) drafts.clear(kind, id, scope)
}

const revisionOf = (draft: unknown) => Number((Object(draft) as { revision?: unknown }).revision) || 0
