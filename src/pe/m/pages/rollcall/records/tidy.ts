import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import { standingCall } from '../../../recording/lesson-call.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { lessonOfDraft } from '../../../recording/roll-call-drafts.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { ReceiptChecks } from '../../../recording/sending/receipt-checks.ts'
import type { Verdict } from '../../../recording/sending/receipts.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import type { LeaveClosing } from '../leave/closing.ts'
import type { LeaveLedger } from '../leave/ledger.ts'
import { restore } from './draft.ts'
import type { GiveCall } from './give.ts'
import type { SentRollCall } from './message.ts'
import type { Work } from './work.ts'

interface Deps {
  env: Pick<Env, 'local' | 'clock'>
  hub: Pick<MHub, 'localDate' | 'ownedKey' | 'receipt'>
  drafts: FormDrafts
  life: PageLife
  work: Pick<Work, 'draft'>
  handOver: HandOver
  give: GiveCall
  checks: ReceiptChecks
  ledger: LeaveLedger
  leaves: LeaveClosing
  verdict(call: SentRollCall): Verdict
}

const TIDY_MS = 1500

/** Sees to what earlier visits left open, once the page stands. */
export function tidySoon(deps: Deps): void {
  const { env, life, checks, leaves } = deps
  env.clock.after(TIDY_MS, () => {
    if (!life.holds()) return
    try {
      leaves.resume()
      checks.ask().catch(() => undefined)
      tidyCalls(deps)
    } catch {
      // All of it is still there when the page opens the next time.
    }
  })
}

/**
 * Looks through the roll calls whose pages may not open again: a lesson's does not on another day. What could not be
 * handed over there is handed over now. What the computer has in its books goes, of earlier days: today's page says so.
 */
function tidyCalls(deps: Deps): void {
  const { env, hub, drafts, work, handOver, give, ledger, leaves, verdict } = deps
  const { kind, id: onScreen, scope } = work.draft
  for (const id of draftIds(env, drafts, { kind, scope })) {
    const found = id === onScreen ? undefined : restore(drafts.read(kind, id, scope), [])
    if (!found || found.legacy) continue
    const { submission: call } = found.call
    const lesson = lessonOfDraft(id)
    const now = call ? verdict(call) : lesson && standingCall({ env, hub, handOver }, lesson)?.verdict
    if (call && now !== 'failed') {
      give(call, id)
        .then(() => ledger.record(call))
        .then(leaves.paint)
        .catch(() => undefined)
    }
    if (now === 'committed' && found.call.date < hub.localDate()) drafts.clear(kind, id, scope)
  }
}
