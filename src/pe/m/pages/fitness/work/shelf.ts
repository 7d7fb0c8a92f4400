import type { Env } from '../../../../../kit/env/env.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import { type DraftedState, openDraft } from '../../../recording/drafted-state.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { readWork, writeWork } from './draft.ts'
import { type Marks, openMarks } from './marks.ts'
import { freshWork, type Work } from './work.ts'

export type Draft = DraftedState<Work>

/** The fitness drafts and marks of this teacher and computer. The page opens each of them once. */
export interface Shelf {
  /** Of the drafts that were there when the page opened, and of those that it has opened since. */
  readonly ids: readonly string[]
  /** What a draft holds at this moment; nothing where there is none. */
  peek(id: string): Work | undefined
  draft(id: string): Draft
  /** Removes a draft whose work is safe elsewhere. False: it is still there. */
  remove(id: string): boolean
  /** Keeps the stored text, as it is, where no page reads or changes it. Throws when it could not. */
  copyAside(id: string): void
  marksKey(baseId: string, taskRevision: number | null): string
  marks(marksKey: string): Marks
}

const KIND = 'fitness'
const ASIDE = ':unit-review:'
const NOTHING = freshWork({ taskRevision: null, taskRuleFingerprint: null, ids: [], grade: null, day: '' })

export function openShelf(
  env: Pick<Env, 'local' | 'clock' | 'random'>,
  drafts: FormDrafts,
  scope: string,
): Shelf {
  const opened = new Map<string, Draft>()
  const marks = new Map<string, Marks>()
  const found = draftIds(env, drafts, { kind: KIND, scope }).filter((id) => !id.includes(ASIDE))
  const shelf: Shelf = {
    get ids() {
      return [...new Set([...found, ...opened.keys()])]
    },
    peek(id) {
      const work = opened.get(id)?.now.peek() ?? readWork(drafts.read(KIND, id, scope))
      return work === NOTHING ? undefined : work
    },
    draft(id) {
      const form = { kind: KIND, id, scope, read: readWork, write: writeWork, fresh: NOTHING }
      const draft = opened.get(id) ?? openDraft(env, drafts, form)
      opened.set(id, draft)
      return draft
    },
    remove: (id) => shelf.draft(id).finish(NOTHING),
    copyAside(id) {
      const key = drafts.key(KIND, id, scope)
      const text = env.local.get(key) ?? ''
      const aside = `${key}${ASIDE}${env.clock.now()}-${env.random.fraction().toString(36).slice(2, 8)}`
      env.local.withRoom(() => env.local.set(aside, text))
      if (env.local.get(aside) !== text) throw new Error('草稿保存后读取失败')
    },
    marksKey: (baseId, revision) =>
      `pe-m-fitness-receipts:${drafts.key('fitness-receipts', `${baseId}:${revision ?? ''}`, scope)}`,
    marks(key) {
      const found = marks.get(key) ?? openMarks(env.local, key)
      marks.set(key, found)
      return found
    },
  }
  return shelf
}
