import type { Size } from '../box.ts'
import { isPhoto } from './photo-text.ts'
import { fitted, type SizeLimit } from './size.ts'

/** How a photo is made small; `quality` runs from 0 to 1. */
export type PhotoRecipe = SizeLimit & { quality: number }

/** `unreadable`: the file is no picture. `empty`: it has no pixels. `encoding`: the phone could not redraw it. */
export type PhotoFault = 'unreadable' | 'empty' | 'encoding'

export type PhotoResult = { photo: string; fault?: undefined } | { photo?: undefined; fault: PhotoFault }

/** What pages are handed to make photos; `jpegFrom` is the real one. */
export type MakePhoto = (file: Blob, recipe: PhotoRecipe) => Promise<PhotoResult>

/** Which part of a picture is drawn, and how large. */
export interface Framing {
  from: Size & { left: number; top: number }
  to: Size
}

/** A picked file as a small JPEG data URL, or why there is none. It never fails. */
export const jpegFrom: MakePhoto = (file, recipe) =>
  framedJpeg(file, recipe.quality, (size) => ({
    from: { left: 0, top: 0, ...size },
    to: fitted(size, recipe),
  }))

/** As `jpegFrom`, for whoever cuts the picture. `frame` gives nothing for one that it refuses. */
export async function framedJpeg(
  file: Blob,
  quality: number,
  frame: (size: Size) => Framing | undefined,
): Promise<PhotoResult> {
  const address = URL.createObjectURL(file)
  try {
    const picture = await open(address)
    if (!picture) return { fault: 'unreadable' }
    const { naturalWidth: width, naturalHeight: height } = picture
    if (width * height === 0) return { fault: 'empty' }
    const framing = frame({ width, height })
    const photo = framing && draw(picture, framing, quality)
    return isPhoto(photo) ? { photo } : { fault: 'encoding' }
  } catch {
    return { fault: 'encoding' }
  } finally {
    URL.revokeObjectURL(address)
  }
}

/** An image element turns the photo the way the camera was held. */
function open(address: string): Promise<HTMLImageElement | undefined> {
  return new Promise((resolve) => {
    const picture = new Image()
    picture.onload = () => resolve(picture)
    picture.onerror = () => resolve(undefined)
    picture.src = address
  })
}

function draw(picture: HTMLImageElement, { from, to }: Framing, quality: number): string | undefined {
  const canvas = Object.assign(document.createElement('canvas'), to)
  const context = canvas.getContext('2d')
  if (!context) return undefined
  // A JPEG knows no transparency, and would show it black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, to.width, to.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, from.left, from.top, from.width, from.height, 0, 0, to.width, to.height)
  return canvas.toDataURL('image/jpeg', quality)
}
