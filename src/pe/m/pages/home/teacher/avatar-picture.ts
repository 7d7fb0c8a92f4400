/*
 * Turns a chosen file into a small square JPEG, or into a message for the teacher. Type and byte
 * size are checked before any decoding, the pixel count once the dimensions are known, and the
 * result must still pass `isAvatar`.
 */
import type { Size } from '../../../../../kit/box.ts'
import { type Framing, framedJpeg } from '../../../../../kit/photo/jpeg.ts'
import { isAvatar } from './appearance-record.ts'

const TYPES = ['image/jpeg', 'image/png', 'image/webp']
const LARGEST_BYTES = 5 * 1024 * 1024
const MOST_PIXELS = 40_000_000
const SIDE = 256
const QUALITY = 0.78

export type AvatarResult = { avatar: string; text: string } | { avatar?: undefined; text: string }

/** The middle of a photo as a small square, or why there is none. */
export async function avatarFrom(file: File): Promise<AvatarResult> {
  if (!TYPES.includes(file.type) || file.size === 0 || file.size > LARGEST_BYTES) {
    return { text: '请选择 5 MB 以内的 JPG、PNG 或 WebP 照片。' }
  }
  const { photo, fault } = await framedJpeg(file, QUALITY, middle)
  if (isAvatar(photo)) return { avatar: photo, text: '照片已准备好，点击保存外观后生效。' }
  return { text: fault === 'unreadable' ? '照片无法读取，请换一张。' : '照片处理失败，请换一张。' }
}

function middle({ width, height }: Size): Framing | undefined {
  if (width * height > MOST_PIXELS) return undefined
  // The shorter side decides: 4000 × 3000 gives a square of 3000 starting at left 500 and top 0,
  // which is then scaled to 256.
  const side = Math.min(width, height)
  return {
    from: { left: (width - side) / 2, top: (height - side) / 2, width: side, height: side },
    to: { width: SIDE, height: SIDE },
  }
}
