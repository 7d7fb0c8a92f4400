import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../../kit/plain-data.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { createHandOver } from '../../../recording/sending/hand-over.ts'
import { createSending } from '../../../score-page/sending.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { DRAFT_KIND, unsentIn } from '../work/draft.ts'
import { unsentOf } from './sending.ts'

interface Deps {
  env: Pick<Env, 'local' | 'clock' | 'random'>
  hub: MHub
  drafts: FormDrafts
  life: PageLife
}

/** After the page is drawn, and before anybody can have saved a later attempt. */
const TIDY_MS = 500

/**
 * Hands over what stayed behind in the drafts of other classes, regions, cohorts and tasks: nobody may ever open
 * those again. `shown`: the id of the draft that the page looks after itself.
 */
export function tidyDrafts({ env, hub, drafts, life }: Deps, shown?: string): void {
  const scope = life.binding.formScope
  // The hub asks for the receipts; no list on this page waits for them.
  const sending = createSending({ handOver: createHandOver(env, { hub, life }), checks: { sent() {} } })
  const handOverFrom = (id: string) => {
    const stored = () => fieldsOf(drafts.read(DRAFT_KIND, id, scope))
    const forget = (qid: string) => {
      const draft = stored()
      drafts.write(
        DRAFT_KIND,
        id,
        { ...draft, unsent: unsentIn(draft).filter((one) => one.qid !== qid) },
        scope,
      )
    }
    void sending.send(() => unsentOf(unsentIn(stored()), forget))
  }
  const tidy = () => {
    for (const id of draftIds(env, drafts, { kind: DRAFT_KIND, scope })) if (id !== shown) handOverFrom(id)
  }
  env.clock.after(TIDY_MS, () => void life.wait(Promise.resolve()).then(tidy, () => undefined))
}
