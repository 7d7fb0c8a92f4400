import type { HubConfig } from '../../hub/records.ts'
import { type LessonResolution, resolveLesson } from '../../shell/lessons/resolution.ts'
import { type ClassRoster, findRoster, readClassAddress } from './roster.ts'

/** What is needed of the answer whether a class has PE lessons. */
interface PeClass {
  state: string
  peClassId: string
}

export type ClassOpening<Scope extends PeClass> =
  /** The class of the address could be another one. */
  | { state: 'doubtful' }
  /** The computer does not list the class among its PE classes. */
  | { state: 'no-pe-class'; roster: ClassRoster; scope: Scope }
  | {
      state: 'open'
      roster: ClassRoster
      /** Empty where the phone works with its own roster. */
      peClassId: string
      lesson: LessonResolution
    }

/**
 * Decides, in this order, for which class, PE class and lesson a page works. `peClassOf` is `resolve` of
 * `PEClassScope`.
 */
export function openClass<Scope extends PeClass>(
  config: HubConfig,
  address: URL,
  today: string,
  peClassOf: (
    config: HubConfig,
    reference: { peClassId: string; rosterClassId: string; className: string },
  ) => Scope,
): ClassOpening<Scope> {
  const asked = readClassAddress(address)
  const roster = findRoster(config, asked)
  if (!roster) return { state: 'doubtful' }
  const { classId, className } = roster
  let peClassId = ''
  if (!config.__local) {
    const scope = peClassOf(config, { peClassId: asked.peClassId, rosterClassId: classId, className })
    if (scope.state !== 'active') return { state: 'no-pe-class', roster, scope }
    peClassId = scope.peClassId
  }
  const lesson = resolveLesson(config, address.search, { classId, className, peClassId, date: today })
  return { state: 'open', roster, peClassId, lesson }
}
