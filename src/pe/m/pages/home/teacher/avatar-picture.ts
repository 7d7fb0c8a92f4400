import { isAvatar } from './appearance-record.ts'

const TYPES = ['image/jpeg', 'image/png', 'image/webp']
const LARGEST_BYTES = 5 * 1024 * 1024
const MOST_PIXELS = 40_000_000
const SIDE = 256

export type AvatarResult = { avatar: string; text: string } | { avatar?: undefined; text: string }

const FAILED: AvatarResult = { text: '照片处理失败，请换一张。' }

/** The middle of a photo as a small square, or why there is none. */
export async function avatarFrom(file: File): Promise<AvatarResult> {
  if (!TYPES.includes(file.type) || file.size === 0 || file.size > LARGEST_BYTES) {
    return { text: '请选择 5 MB 以内的 JPG、PNG 或 WebP 照片。' }
  }
  const address = URL.createObjectURL(file)
  try {
    const photo = await open(address)
    if (!photo) return { text: '照片无法读取，请换一张。' }
    const avatar = cut(photo)
    return isAvatar(avatar) ? { avatar, text: '照片已准备好，点击保存外观后生效。' } : FAILED
  } catch {
    return FAILED
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** An image element turns the photo the way the camera was held. */
function open(address: string): Promise<HTMLImageElement | undefined> {
  return new Promise((resolve) => {
    const photo = new Image()
    photo.onload = () => resolve(photo)
    photo.onerror = () => resolve(undefined)
    photo.src = address
  })
}

function cut(photo: HTMLImageElement): string {
  const { naturalWidth: width, naturalHeight: height } = photo
  const canvas = document.createElement('canvas')
  canvas.width = SIDE
  canvas.height = SIDE
  const context = canvas.getContext('2d')
  if (!context || width * height === 0 || width * height > MOST_PIXELS) return ''
  const side = Math.min(width, height)
  context.drawImage(photo, (width - side) / 2, (height - side) / 2, side, side, 0, 0, SIDE, SIDE)
  return canvas.toDataURL('image/jpeg', 0.78)
}
