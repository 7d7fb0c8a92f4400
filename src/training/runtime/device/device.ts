import { fromBase64 } from '../../../kit/bytes/encodings.ts'
import { startDownload } from '../../../kit/download.ts'
import { jpegFrom } from '../../../kit/photo/jpeg.ts'
import { chooseFile } from './choosers.ts'
import { copyText } from './clipboard.ts'

export interface PictureWish {
  /** With both, the system asks which. The album unless said otherwise. */
  sourceType?: readonly ('album' | 'camera')[]
  camera?: 'front' | 'back'
}

/** What the phone or computer can do beyond the `Env`. The choosers must be opened within a tap. */
export interface Device {
  /** Nothing when the teacher cancels. */
  choosePicture(wish?: PictureWish): Promise<File | undefined>
  chooseFile(accept: string): Promise<File | undefined>
  /** A JPEG of at most this width, `quality` from 0 to 100; nothing when the picture cannot be redrawn. */
  compressPicture(picture: Blob, recipe: { quality: number; width: number }): Promise<Blob | undefined>
  download(file: File): void
  canShare(file: File): boolean
  /** Fails with an `AbortError` when the teacher closes the sheet. */
  share(file: File): Promise<void>
  /** Fails when the system refuses. */
  copyText(text: string): Promise<void>
  /** How far the window is scrolled down. */
  scrollTop(): number
  scrollTo(top: number, behavior?: 'smooth'): void
  vibrate(): void
  /** The platform's one-time sign-in code. A browser has none. */
  signInCode(): Promise<string | undefined>
}

/** The download reads the file after the link was pressed; nobody tells when it has finished. */
const DOWNLOAD_MS = 60_000

export const browserDevice = (): Device => ({
  choosePicture({ sourceType = ['album'], camera } = {}) {
    const lens = camera === 'front' ? 'user' : 'environment'
    return chooseFile('image/*', sourceType.includes('album') ? undefined : lens)
  },
  chooseFile,
  async compressPicture(picture, { quality, width }) {
    const { photo } = await jpegFrom(picture, { quality: quality / 100, width })
    if (!photo) return undefined
    return new Blob([fromBase64(photo.slice(photo.indexOf(',') + 1))], { type: 'image/jpeg' })
  },
  download: (file) => startDownload(file, file.name, DOWNLOAD_MS),
  canShare: (file) => navigator.canShare?.({ files: [file] }) ?? false,
  share: (file) => navigator.share({ files: [file], title: file.name }),
  copyText,
  scrollTop: () => scrollY,
  scrollTo: (top, behavior) => scrollTo({ top, behavior: behavior ?? 'auto' }),
  vibrate: () => void navigator.vibrate?.(30),
  signInCode: async () => undefined,
})
