import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { listOf, parseJson, textOf } from '../../../../../kit/plain-data.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import { onReturn } from '../../../recording/on-return.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { createContext, type HeldLesson, lessonOfIdentity } from '../../../shell/lessons/resolution.ts'
import { forgottenItem } from '../entry/forgotten.ts'
import type { BookPlace } from './book.ts'
import type { Pupil } from './class-test.ts'
import { hasTimes, readTest } from './draft.ts'

/** A heat of another lesson whose times are nobody's scores, or a typed result. Nothing else leads there any more. */
export interface LeftHeat {
  lesson: HeldLesson
  /** The name of its item. */
  project: string
}

/** Right after the first drawing: a school year has thousands of keys to look through. */
const LOOK_MS = 50

interface Deps {
  env: Pick<Env, 'local' | 'clock' | 'page'>
  drafts: FormDrafts
  life: PageLife
  place: { classId: string; peClassId: string }
  shelf: BookPlace
  pupils: readonly Pupil[]
}

/** Follows whether a heat of the class waits in another lesson. */
export function followLeftHeats(deps: Deps): ReadonlySignal<LeftHeat | undefined> {
  const { env, life } = deps
  const left = signal<LeftHeat | undefined>(undefined)
  const look = () => {
    left.value = findLeftHeat(deps)
  }
  env.clock.after(LOOK_MS, look)
  onReturn(env.page, life, look)
  return left
}

function findLeftHeat({ env, drafts, life, place, shelf, pupils }: Deps): LeftHeat | undefined {
  const { id: own, scope } = shelf
  const start = `${own.class}:`
  for (const id of draftIds(env, drafts, { kind: 'class', scope })) {
    const [ending = '', identity = ''] = /:lesson:([^:]+)$/.exec(id) ?? []
    if (!identity || ending === own.lesson || !id.startsWith(start)) continue
    const [stored, project] = [drafts.read('class', id, scope), id.slice(start.length, -ending.length)]
    if (!hasTimes(readTest(stored)) && !forgottenItem(project, stored, pupils)) continue
    const lesson = lessonOf(life.config, place, identity)
    if (lesson) return { lesson, project }
  }
  return undefined
}

/** The lesson that the id of a draft names, where it was one of this class. */
function lessonOf(
  config: PageLife['config'],
  { classId, peClassId }: Deps['place'],
  identity: string,
): HeldLesson | undefined {
  const named = listOf(parseJson(decodeURIComponent(identity))).map(textOf)
  const [rosterClass, peClass, date = '', lessonIdentity = ''] = named
  if (rosterClass !== classId || peClass !== peClassId) return undefined
  const lesson = lessonOfIdentity(lessonIdentity)
  const context = createContext(config, date, lesson, classId, peClassId)
  return context && { ok: true, context, lesson }
}
