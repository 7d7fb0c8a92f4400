import { isPhoto } from '../../../../../kit/photo/photo-text.ts'
import { fieldsOf, parseJson } from '../../../../../kit/plain-data.ts'

/** How the teacher is drawn on this phone. */
export interface Appearance {
  character: 'female' | 'male'
  /** The figure moves a little. */
  motion: boolean
  /** The teacher's own picture as a data address; empty without one. */
  avatar: string
}

const LONGEST_AVATAR = 400_000

/** The kept record, or what holds where nothing usable was kept. `still`: the system asks for less motion. */
export function readAppearance(text: string | null, still: boolean): Appearance {
  const { character, motion, avatar } = fieldsOf(parseJson(text))
  return {
    character: character === 'female' ? 'female' : 'male',
    motion: typeof motion === 'boolean' ? motion : !still,
    avatar: isAvatar(avatar) ? avatar : '',
  }
}

export function isAvatar(value: unknown): value is string {
  return isPhoto(value, LONGEST_AVATAR)
}
