import { computed, type ReadonlySignal } from '@preact/signals'
import { fnv1a } from '../../../../../kit/bytes/fnv1a.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { isMap } from '../../../../../kit/plain-data.ts'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import { type DraftedState, openDraft } from '../../../recording/drafted-state.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { type Exam, projectOf } from '../opening/exam.ts'
import { DRAFT_KIND, draftHead, draftId, draftOf } from './draft.ts'
import { fitDraft } from './fit.ts'
import { freshWork, type Work } from './state.ts'

/** The work on one exam, always in its draft as well. */
export interface WorkBook extends Pick<DraftedState<Work>, 'now' | 'trouble' | 'change' | 'add'> {
  readonly project: ReadonlySignal<EntranceProject | undefined>
  /** What became of a stored draft that did not fit; empty when it did. */
  readonly misfit: string
  /** That draft could not be put aside: nothing is written over it. */
  readonly blocked: boolean
  /** Writes the work as it stands; false when the phone does not keep it. */
  keep(): boolean
}

export const NOT_KEPT = '手机草稿保存失败，请勿关闭或刷新页面'

export function openBook(
  env: Pick<Env, 'local' | 'clock'>,
  drafts: FormDrafts,
  { exam, scope }: { exam: Exam; scope: string },
): WorkBook {
  const id = draftId(exam)
  const head = draftHead(exam)
  const stored = drafts.read(DRAFT_KIND, id, scope)
  const fitted = isMap(stored) ? fitDraft(stored, exam) : undefined
  const draft = openDraft<Work>(env, drafts, {
    kind: DRAFT_KIND,
    id,
    scope,
    fresh: freshWork(exam.projects),
    read: () => fitted?.work,
    write: (work) => draftOf(head, work),
  })

  const putAside = () => {
    try {
      const retainedId = `${id}:retained:${fnv1a(JSON.stringify(stored)).toString(16)}`
      return (
        drafts.write('entrance-retained', retainedId, Object(stored), scope) && draft.change(draft.now.peek())
      )
    } catch {
      return false
    }
  }
  const misfit = fitted?.misfit ?? ''
  const blocked = misfit !== '' && !putAside()
  const change = (next: Work) => !blocked && draft.change(next)
  return {
    now: draft.now,
    trouble: draft.trouble,
    project: computed(() => projectOf(exam, draft.now.value.projectId)),
    misfit: blocked ? `${misfit.split('；')[0]}；旧草稿保留失败，已暂停新登记，请勿继续操作` : misfit,
    blocked,
    change,
    add: (next) => !blocked && draft.add(next),
    keep: () => change(draft.now.peek()),
  }
}
