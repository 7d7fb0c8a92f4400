import * as v from 'valibot'
import { Refusal } from './refusal.ts'

export interface TakenFile {
  way: 'save' | 'share'
  fileName: string
  mimeType: string
  bytes: Buffer
}

/** The app's file plugin. It keeps what it is handed for as long as it runs. */
export interface Files {
  readonly taken: readonly TakenFile[]
  /** The teacher closes the system's panel for the next file. */
  cancelNext(): void
  save(file: unknown): { saved: true }
  share(file: unknown): { opened: true }
}

const handedFile = v.strictObject({
  base64: v.string(),
  fileName: v.pipe(v.string(), v.nonEmpty()),
  mimeType: v.pipe(v.string(), v.regex(/^[\w.+-]+\/[\w.+-]+$/)),
})

export function createFiles(): Files {
  const taken: TakenFile[] = []
  let cancelling = false

  function take(way: TakenFile['way'], file: unknown): void {
    const { base64, fileName, mimeType } = v.parse(handedFile, file)
    const cancelled = cancelling
    cancelling = false
    if (cancelled) throw new Refusal('CANCELLED')
    taken.push({ way, fileName, mimeType, bytes: Buffer.from(base64, 'base64') })
  }

  return {
    taken,
    cancelNext() {
      cancelling = true
    },
    save(file) {
      take('save', file)
      return { saved: true }
    },
    share(file) {
      take('share', file)
      return { opened: true }
    },
  }
}
