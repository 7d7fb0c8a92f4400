import type { Locator, Page } from 'playwright-core'

export interface PickedFile {
  name: string
  mimeType: string
  buffer: Buffer
}

/** Where the head of the n-th student is in a picture of `photoOf`, in parts of its width and height. */
export const headAt = (n: number) => ({ x: ((n % 12) + 0.5) / 12, y: 0.2 + Math.floor(n / 12) * 0.2 })

/** A picture of a class in four rows, as a camera would hand it over. */
export async function photoOf(page: Page, width: number, height: number): Promise<PickedFile> {
  const heads = Array.from({ length: 45 }, (_, n) => headAt(n))
  const url = await page.evaluate(
    ({ size, heads }) => {
      const canvas = Object.assign(document.createElement('canvas'), size)
      const pen = canvas.getContext('2d') as CanvasRenderingContext2D
      pen.fillStyle = '#7fa66b'
      pen.fillRect(0, 0, size.width, size.height)
      pen.fillStyle = '#f1c9a5'
      for (const { x, y } of heads) {
        pen.beginPath()
        pen.arc(x * size.width, y * size.height, size.width / 30, 0, 7)
        pen.fill()
      }
      return canvas.toDataURL('image/jpeg', 0.6)
    },
    { size: { width, height }, heads },
  )
  return { name: 'photo.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(url.split(',')[1] ?? '', 'base64') }
}

/** Presses a button that opens the file chooser, and chooses; `meanwhile` happens while the chooser is open. */
export async function pick(
  button: Locator,
  file: PickedFile,
  meanwhile?: () => Promise<void>,
): Promise<void> {
  const [chooser] = await Promise.all([button.page().waitForEvent('filechooser'), button.tap()])
  await meanwhile?.()
  await chooser.setFiles(file)
}

export function sizeOf(page: Page, photo: unknown): Promise<number[]> {
  return page.evaluate(async (src) => {
    const picture = Object.assign(new Image(), { src })
    await picture.decode()
    return [picture.naturalWidth, picture.naturalHeight]
  }, String(photo))
}
