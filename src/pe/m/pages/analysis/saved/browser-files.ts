/*
 * Draws an SVG text into a PNG and starts downloads. The SVG goes through a temporary object URL
 * into an image, then onto a canvas that is encoded.
 */
import { startDownload } from '../../../../../kit/download.ts'
import type { ReportFiles } from './saved-reports.ts'

export const browserFiles: ReportFiles = {
  async picture(svg, width) {
    const address = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml;charset=utf-8' }))
    try {
      const canvas = paint(await loadImage(address), width)
      // `toBlob` gives null when encoding fails, and that null is passed on to the caller.
      return await new Promise((resolve) => canvas.toBlob(resolve, 'image/png'))
    } finally {
      // Runs after failures too; an object URL otherwise holds its blob as long as the page lives.
      URL.revokeObjectURL(address)
    }
  },
  download: (file, name) => startDownload(file, name, 0),
}

function loadImage(address: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error('图片渲染失败（旧系统 WebView 可能不支持）'))
    image.src = address
  })
}

function paint(image: HTMLImageElement, width: number): HTMLCanvasElement {
  const height = Math.round((image.height * width) / image.width)
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('图片渲染失败')
  // A canvas starts transparent, so it is painted white before the drawing.
  pen.fillStyle = '#ffffff'
  pen.fillRect(0, 0, width, height)
  pen.drawImage(image, 0, 0, width, height)
  return canvas
}
