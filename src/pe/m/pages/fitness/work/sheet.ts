import { computed, type ReadonlySignal } from '@preact/signals'
import { CHANGED_ELSEWHERE } from '../../../recording/drafted-state.ts'
import type { Desk } from '../desk.ts'
import type { Batch } from '../opening/batches.ts'
import { eligibleStudents } from '../opening/eligibility.ts'
import type { FitnessProject } from '../opening/projects.ts'
import type { Pupil } from '../opening/pupils.ts'
import { baseDraftId, type FoundDraft, findDraft } from './find-draft.ts'
import type { Marks } from './marks.ts'
import { recordsOf } from './message.ts'
import { type FitnessLap, freshWork, type Work, type WorkStamp } from './work.ts'

/** The class's results in one batch and item, as far as they are still in the draft. */
export interface Sheet extends FoundDraft {
  readonly project: FitnessProject
  readonly batch: Batch
  /** Those who do the item, in the roster's order. */
  readonly eligible: readonly Pupil[]
  readonly work: ReadonlySignal<Work>
  readonly rows: ReadonlySignal<readonly FitnessLap[]>
  readonly marksKey: string
  readonly marks: Marks
  /** Why the phone did not keep the last change; empty when it did. */
  readonly trouble: ReadonlySignal<string>
  pupil(key: string): Pupil | undefined
  /** Why no result can be taken at all; empty when one can. */
  closed(): string
  /** False: nothing has changed, and the teacher was told why: `overtaken` when another tab has changed the draft. */
  change(patch: Partial<Work>, notKept: string, overtaken?: string): boolean
  /** For what nobody can repeat: it is shown even when it was not kept, and is kept with the next change. */
  add(patch: Partial<Work>, notKept: string): boolean
  /** Whether all that is on the screen is in the draft, if need be after one more try. */
  keep(): boolean
  /** Puts a doubtful draft out of the way, whole. The sheet has to be opened anew after it. */
  setAside(): boolean
}

/** For a change that has no words of its own. */
export const NOT_KEPT = '体测草稿保存失败，请勿关闭页面'

const CHANGED_IN_ANOTHER_TAB = '手机草稿已在另一页面更新，请刷新核对'
const DOUBTFUL = '旧草稿来源待核对，已保留，不能混入新成绩'

export function openSheet(desk: Desk, batch: Batch, project: FitnessProject): Sheet {
  const { hub, life, test, shelf, refuse } = desk
  const contract = test.task?.__contract
  const stamp: WorkStamp = {
    taskRevision: contract?.revision ?? null,
    taskRuleFingerprint: contract?.ruleFingerprint ?? null,
    ids: test.pupils.map(({ key }) => key).sort(),
    grade: test.grade,
    day: hub.localDate(),
  }
  const baseId = baseDraftId(test, batch.id, project.k)
  const found = findDraft({ shelf, test, project, baseId, stamp })
  const draft = shelf.draft(found.id)
  const marksKey = shelf.marksKey(baseId, stamp.taskRevision)
  const marks = shelf.marks(marksKey)
  marks.reload()

  const isHidden = found.doubt === 'roster' || found.doubt === 'task' || found.doubt === 'grade'
  const work = isHidden ? computed(() => freshWork(stamp)) : draft.now
  const byKey = new Map(test.pupils.map((pupil) => [pupil.key, pupil]))

  const write = (how: 'change' | 'add') => (patch: Partial<Work>, notKept: string, overtaken?: string) => {
    if (!life.holds()) return false
    if (found.doubt) return refuse(DOUBTFUL)
    const pending = patch.laps && { pending: Object.fromEntries(recordsOf(test, patch.laps)) }
    const next = { ...work.peek(), ...stamp, day: hub.localDate(), ...patch, ...pending }
    if (draft[how](next)) return true
    if (draft.trouble.peek() !== CHANGED_ELSEWHERE) return refuse(notKept)
    return refuse(overtaken ?? CHANGED_IN_ANOTHER_TAB)
  }

  return {
    ...found,
    project,
    batch,
    eligible: eligibleStudents(test, project),
    work,
    rows: computed(() => work.value.laps),
    marksKey,
    marks,
    trouble: draft.trouble,
    pupil: (key) => byKey.get(key),
    closed() {
      if (batch.unavailable) return '请先选择这次测试'
      return test.identityText || (found.doubt ? DOUBTFUL : '')
    },
    change: write('change'),
    add: write('add'),
    keep: () => life.holds() && (!draft.trouble.peek() || !!found.doubt || draft.change(work.peek())),
    setAside() {
      if (!shelf.peek(found.id)) return refuse('找不到原草稿，请刷新后重试')
      try {
        shelf.copyAside(found.id)
        // What has its number is on its way already.
        if (draft.change({ ...freshWork(stamp), outgoing: draft.now.peek().outgoing })) return true
      } catch {
        // The draft has not been touched.
      }
      return refuse('旧草稿未能安全封存，原数据仍保留；请检查手机存储后重试')
    },
  }
}
