import { clamp } from '../../../../../kit/numbers.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { IDENTITY_CONFLICT, type StudentPhoto, studentPhoto } from '../../../recording/class/student-photo.ts'
import type { Pupil } from '../line-up-class.ts'
import type { LineUpPoint } from '../view.ts'

/** What helps the teacher to recognise the student of a point. */
export interface Face extends StudentPhoto {
  name: string
  number: string
}

/** How many are in sight at a time. */
export const THUMBNAILS = 4

export function faceOf(config: HubConfig, pupils: readonly Pupil[], { key, name }: LineUpPoint): Face {
  const [pupil, another] = pupils.filter((each) => each.key === key)
  const held =
    pupil && !another ? studentPhoto(config, key) : { photo: undefined, conflict: IDENTITY_CONFLICT }
  return { name: name || pupil?.name || '未命名学生', number: pupil?.number ?? '', ...held }
}

/** The first of the thumbnails in sight: the current one comes second, unless the row ends. */
export function firstThumbnail(position: number, count: number): number {
  return clamp(position - 1, 0, count - THUMBNAILS)
}
