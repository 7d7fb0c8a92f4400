import { onDemand } from '../../../../../kit/on-demand.ts'

/** The longer side of what is searched: enough for a code that fills a tenth of the picture. */
const LONGEST_SIDE = 960

const decoder = onDemand('二维码识别组件', () => import('qr/decode.js'))

let surface: HTMLCanvasElement | undefined

/** The text of a QR code in the picture, light on dark as well; nothing when none is found. */
export async function readQr(
  picture: CanvasImageSource,
  width: number,
  height: number,
): Promise<string | undefined> {
  const { decodeQR } = await decoder.get()
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height))
  surface ??= document.createElement('canvas')
  surface.width = Math.max(1, Math.round(width * scale))
  surface.height = Math.max(1, Math.round(height * scale))
  const context = surface.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('This page cannot draw')
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, surface.width, surface.height)
  const pixels = context.getImageData(0, 0, surface.width, surface.height)
  try {
    return decodeQR(pixels)
  } catch {
    return undefined
  }
}
