import { computed, effect, type ReadonlySignal, untracked } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { ClassAddress } from '../../../recording/class/roster.ts'
import { inPasses } from '../../../recording/in-passes.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { createReceiptChecks } from '../../../recording/sending/receipt-checks.ts'
import { type Fates, followFates } from './fates.ts'
import type { PointsPendingOp } from './format.ts'
import { createReversals, type Reversals } from './reversals.ts'
import { createSending, type Sending } from './sending.ts'
import type { Shelf } from './shelf.ts'
import { moveEarlierDraft, tidyDrafts } from './tidy.ts'
import type { Work } from './work.ts'

/** Everything that happens behind the page, for all drafts of its class: a lesson's page never opens again. */
export interface Delivery extends Pick<Sending, 'busy' | 'failure'>, Pick<Reversals, 'trouble'> {
  readonly fates: Fates
  /** After a failure: saves, sends and reverses whatever stayed behind. */
  retry(): Promise<void>
}

interface Deps {
  env: Pick<Env, 'local' | 'clock' | 'page' | 'random'>
  hub: MHub
  life: PageLife
  place: ClassAddress
  classKey: string
  /** No other class has this name, so a draft kept under it is this class's. */
  legacyDraftSafe: boolean
  shelf: Shelf
  work: Work
  handOver: HandOver
  fits: ReadonlySignal<(op: PointsPendingOp) => boolean>
  date: ReadonlySignal<string>
}

const UNDO_CHECK_MS = 8000

export function startDelivery(deps: Deps): Delivery {
  const { env, hub, life, place, classKey, legacyDraftSafe, shelf, work, handOver, fits, date } = deps
  const { clock } = env
  const fates = followFates({ env, hub, handOver, shelf, binding: life.binding })
  const checks = createReceiptChecks(env, { hub, life }, () =>
    [...shelf.drafts.peek().values()]
      .flatMap(({ displayOps, undoIntents }) => [...undoIntents, ...displayOps])
      .filter((message) => fates.of(message) === 'sent')
      .map(({ qid }) => qid),
  )
  const { sent } = checks
  const ask = () => checks.ask().catch(() => undefined)
  const sending = createSending({
    env,
    hub,
    life,
    place,
    shelf,
    work,
    handOver,
    sent,
    fits: (op) => fits.peek()(op),
  })
  const reversals = createReversals({ life, shelf, work, handOver, fates, sent })
  const tidy = inPasses(async () => {
    const shown = { id: work.id, date: date.peek() }
    // What could not be tidied is still there at the next news.
    if (life.holds())
      await tidyDrafts({ shelf, fates, classKey, shown, now: clock.now() }).catch(() => undefined)
  })

  const goOn = () => {
    sending.submitAll()
    reversals.processUndoIntents()
  }

  // Changes with the taps that wait, but not with their claims: a send that fails must not start the next one.
  const newestTaps = computed(() =>
    [...shelf.drafts.value.values()].map(({ last }) => last?.pending_id).join(),
  )
  const undos = computed(() =>
    [...shelf.drafts.value.values()].map(({ undoIntents }) => undoIntents.length).join(),
  )
  whenever([newestTaps, undos, fits, work.failure], sending.submitAll)
  whenever([undos, fates.news, work.failure], reversals.processUndoIntents)
  whenever([fates.news], tidy)
  clock.every(UNDO_CHECK_MS, () => {
    if (!life.holds() || !reversals.waiting()) return
    void ask().then(reversals.processUndoIntents)
  })

  // After the first drawing: finding the other drafts means walking all keys of a school year.
  clock.after(0, async () => {
    if (legacyDraftSafe) await moveEarlierDraft(shelf, place.className, classKey).catch(() => undefined)
    shelf.readAll()
    goOn()
    tidy()
    await ask()
  })

  return {
    fates,
    busy: sending.busy,
    failure: sending.failure,
    trouble: reversals.trouble,
    async retry() {
      if (work.unsaved.peek()) await work.save()
      goOn()
    },
  }
}

/** Runs now, and again when one of these changes. */
function whenever(sources: readonly ReadonlySignal<unknown>[], run: () => void): void {
  effect(() => {
    for (const source of sources) source.value
    untracked(run)
  })
}
