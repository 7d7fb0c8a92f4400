import { type ReadonlySignal, signal } from '@preact/signals'
import { volumeKeys } from '../../timing/device/page-volume-keys.ts'
import type { KeyNews, VolumeKeys } from '../../timing/device/volume-keys.ts'

/** What a run card wants of the volume keys. */
export interface KeyUse extends Pick<KeyNews, 'hints' | 'onNotice'> {
  /** The page's own conditions; the stopwatch's are asked besides. */
  ready(): boolean
}

const hint = signal('')
const tip = signal('')
let keys: VolumeKeys | undefined
let user: KeyUse | undefined

/** The app is asked for the keys in one place, however many run cards come and go on a page. */
export const cardKeys: {
  /** The line under the stopwatch, once the app has answered. */
  readonly hint: ReadonlySignal<string>
  readonly tip: ReadonlySignal<string>
  /** Lends the keys to the card on the screen; without one they go back to the system. */
  lendTo(card: KeyUse | undefined): void
  sync(): void
} = {
  hint,
  tip,
  lendTo(card) {
    user = card
    keys ??= volumeKeys(() => user?.ready() === true, {
      hints: card?.hints,
      onHint: (text) => {
        hint.value = text
      },
      onTip: (text) => {
        tip.value = text
      },
      onNotice: (text) => user?.onNotice?.(text),
    })
    keys.sync()
  },
  sync: () => keys?.sync(),
}
