import type { Env } from '../../../../../kit/env/env.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import type { HandOver } from '../../../recording/hand-over.ts'
import type { Verdict } from '../../../recording/receipts.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import type { LeaveLedger } from '../leave/ledger.ts'
import { restore } from './draft.ts'
import type { SentRollCall } from './message.ts'

interface Deps {
  env: Pick<Env, 'local'>
  drafts: FormDrafts
  handOver: HandOver
  ledger: LeaveLedger
  verdict(call: SentRollCall): Verdict
}

/**
 * Looks through the roll calls of earlier days, whose pages may never open again: a lesson's does not. What could not
 * be handed over then is handed over now, and what the computer has in its books goes.
 */
export function tidyCalls(
  { env, drafts, handOver, ledger, verdict }: Deps,
  { kind, id: onScreen, scope }: { kind: string; id: string; scope: string },
  today: string,
): void {
  for (const id of draftIds(env, drafts, { kind, scope })) {
    const call = id === onScreen ? null : restore(drafts.read(kind, id, scope), [])?.call.submission
    if (!call || call.payload.date >= today) continue
    if (verdict(call) === 'committed') drafts.clear(kind, id, scope)
    else if (!handOver.has(call)) {
      handOver
        .give('rollcall', call, { meta: call.meta })
        .then(() => ledger.record(call))
        .catch(() => undefined)
    }
  }
}
