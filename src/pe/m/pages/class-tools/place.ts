import { listOf, textOf } from '../../../../kit/plain-data.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { type ClassToolsRosterRow, roster } from '../../../class-tools/participants.ts'
import type { HubConfig } from '../../hub/records.ts'
import { resolveScope } from '../../score-entry/class-scope/resolve.ts'
import { type LessonResolution, resolveLesson } from '../../shell/lessons/resolution.ts'

/** The class that the assistant works for, as it was when the page opened. */
export interface Place {
  className: string
  classId: string
  students: readonly ClassToolsRosterRow[]
  /** Why its roster was refused. */
  refusal: string
}

/** A class whose students disagree on its id is refused; it is never taken for an empty one. */
export function findPlace(
  config: HubConfig,
  { className, classId }: Pick<Place, 'className' | 'classId'>,
): Place {
  const rows = listOf(config.students).filter(
    (row) =>
      (className || classId) &&
      (!classId || textOf(row.classId) === classId) &&
      (!className || row.className === className),
  )
  const [id = classId, another] = new Set(rows.map((row) => textOf(row.classId)))
  const refused = (refusal: string) => ({ className, classId, students: [], refusal })
  if (another !== undefined) return refused('这个班的学生分属多个班级编号或缺少编号，名单无法唯一核对')
  try {
    return { className, classId: id, students: roster(rows), refusal: '' }
  } catch (error) {
    return refused(errorText(error, '名单无法唯一核对'))
  }
}

/** The lesson of the address in this configuration, and whether the class still has PE lessons there. */
export function findLesson(
  config: HubConfig,
  search: string,
  { className, classId }: Place,
  { peClassId, date }: { peClassId: string; date: string },
): { active: boolean; lesson: LessonResolution } {
  const scope = resolveScope(config, { peClassId, rosterClassId: classId, className })
  const active = scope.state === 'active'
  const lesson = resolveLesson(config, search, {
    classId,
    className,
    peClassId: active ? scope.peClassId : '',
    date,
  })
  return { active, lesson }
}
