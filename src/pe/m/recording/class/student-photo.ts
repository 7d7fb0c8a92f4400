import type { PhotoRecipe } from '../../../../kit/photo/jpeg.ts'
import { isPhoto } from '../../../../kit/photo/photo-text.ts'
import { entryOf, fieldsOf, listOf, textOf } from '../../../../kit/plain-data.ts'
import type { HubConfig } from '../../hub/records.ts'
import type { HandOver } from '../sending/hand-over.ts'

/** Small enough for a whole school's photos to travel with the configuration. */
export const AVATAR_RECIPE: PhotoRecipe = { longerSide: 280, quality: 0.62 }

export const UNREADABLE_PHOTO = '这张照片读不出来，请换一张'
export const IDENTITY_CONFLICT = '学生标识待核对，请到电脑核对名册'
const PHOTO_CONFLICT = '头像待核对，请到电脑重新选图'

/** What the computer holds of a student's photo. With a conflict there is none to show. */
export interface StudentPhoto {
  photo: string | undefined
  /** What has to be settled on the computer, in the teacher's words; empty when nothing. */
  conflict: string
}

export interface AvatarPayload {
  key: string
  name: string
  dataUrl: string
  className: string
  classId: string
}

/** `key` is the student's `studentUid`. */
export function studentPhoto(config: HubConfig, key: string): StudentPhoto {
  const conflict = listOf(config['avatarConflicts'])
    .map(fieldsOf)
    .find((entry) => textOf(entry['key']) === key)
  if (conflict) {
    return {
      photo: undefined,
      conflict: conflict['reason'] === 'identity' ? IDENTITY_CONFLICT : PHOTO_CONFLICT,
    }
  }
  const photo = entryOf(fieldsOf(config['avatars']), key)
  return { photo: isPhoto(photo) ? photo : undefined, conflict: '' }
}

/** Resolves when the photo is safe on the phone or at the computer; fails with the words for the teacher. */
export async function sendAvatar(handOver: HandOver, avatar: AvatarPayload): Promise<void> {
  const { key, name, dataUrl, className, classId } = avatar
  const payload = { key, name, dataUrl, className, classId }
  const { state } = await handOver.give('avatar', { ...handOver.number(), payload })
  if (state === 'failed') throw new Error('电脑没有收下这张头像，请到电脑核对')
}
