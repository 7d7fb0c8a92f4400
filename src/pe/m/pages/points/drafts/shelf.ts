import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import {
  classDraftId,
  DRAFT_KIND,
  lessonDraftPrefix,
  NO_DRAFT,
  type PointsDraft,
  readDraft,
} from './format.ts'

/** The stored drafts of one class: its own and those of its lessons. Every page of the phone may change them. */
export interface Shelf {
  /** By id, as they were last read or written. */
  readonly drafts: ReadonlySignal<ReadonlyMap<string, PointsDraft>>
  /** Asks the storage. Fails for a draft that cannot be read; one that is not there is empty. */
  read(id: string): PointsDraft
  /** Finds and reads all drafts of the class; those that cannot be read are left alone. */
  readAll(): void
  /** Runs the work under the lock that all pages share. Never hand anything to the outbox in it: that takes the same lock. */
  locked<T>(work: (writer: Writer) => T): Promise<T>
  /** Reads, changes and writes under the lock. Nothing is written when `next` gives the draft back. */
  change(id: string, next: (draft: PointsDraft) => PointsDraft): Promise<PointsDraft>
}

export interface Writer {
  /** Fails unless the draft was read back. */
  write(id: string, draft: PointsDraft): PointsDraft
  remove(id: string): void
}

interface Deps {
  env: Pick<Env, 'local'>
  hub: Pick<MHub, 'withSubmissionDraftLock'>
  drafts: Pick<FormDrafts, 'key'>
  life: PageLife
  classKey: string
}

export const NOT_SAVED = '积分草稿保存失败，请勿关闭页面'

export function createShelf({ env, hub, drafts, life, classKey }: Deps): Shelf {
  const { local } = env
  const scope = life.binding.formScope
  const keyOf = (id: string) => drafts.key(DRAFT_KIND, id, scope)
  const ofClass = (id: string) => id === classDraftId(classKey) || id.startsWith(lessonDraftPrefix(classKey))
  /** With their texts: a draft is asked for at every tap, and parsed only when it has changed. */
  const known = signal<ReadonlyMap<string, { text: string; draft: PointsDraft }>>(new Map())

  const note = (id: string, text: string, draft: PointsDraft) => {
    if (ofClass(id)) known.value = new Map(known.peek()).set(id, { text, draft })
    return draft
  }
  const forget = (id: string) => {
    if (known.peek().has(id)) known.value = new Map([...known.peek()].filter(([other]) => other !== id))
    return NO_DRAFT
  }
  const read = (id: string) => {
    const text = local.get(keyOf(id))
    if (!text) return forget(id)
    const before = known.peek().get(id)
    return before?.text === text ? before.draft : note(id, text, readDraft(text))
  }
  const readQuietly = (id: string) => {
    try {
      if (ofClass(id)) read(id)
    } catch {
      forget(id)
    }
  }

  const writer: Writer = {
    write(id, next) {
      const draft = { ...next, revision: next.revision + 1 }
      const text = JSON.stringify(draft)
      try {
        local.withRoom(() => local.set(keyOf(id), text))
      } catch (cause) {
        throw new Error(NOT_SAVED, { cause })
      }
      if (local.get(keyOf(id)) !== text) throw new Error('积分草稿未能写入并读回，原件仍保留')
      return note(id, text, draft)
    },
    remove(id) {
      local.remove(keyOf(id))
      forget(id)
    },
  }
  const locked: Shelf['locked'] = (work) =>
    life.wait(
      hub.withSubmissionDraftLock(() => {
        // A page that is only covered writes on: the teacher may never come back from the other app.
        if (!life.holds() && life.ended.peek()) throw new PageEnded(life.ended.peek())
        return work(writer)
      }),
    )

  const classId = classDraftId(classKey)
  local.onChange(({ key }) => {
    if (key?.startsWith(keyOf(classId))) readQuietly(classId + key.slice(keyOf(classId).length))
  })

  return {
    drafts: computed(() => new Map([...known.value].map(([id, { draft }]) => [id, draft]))),
    read,
    readAll: () => draftIds(env, drafts, { kind: DRAFT_KIND, scope }).forEach(readQuietly),
    locked,
    change: (id, next) =>
      locked(({ write }) => {
        const draft = read(id)
        const changed = next(draft)
        return changed === draft ? draft : write(id, changed)
      }),
  }
}
