import { type ReadonlySignal, signal } from '@preact/signals'
import type { Messages } from './messages.ts'

/** Where the teacher brings in a computer's address. */
export interface PairPanelState {
  open: boolean
  /** The field for the address is there. */
  paste: boolean
  address: string
  feedback?: { text: string; tone: 'ok' | 'warn' }
  /** Grows each time the panel has to come into view. */
  calls: number
}

export interface PairPanel {
  readonly state: ReadonlySignal<PairPanelState>
  open(): void
  /** The same, and scrolls there. */
  show(): void
  /** Folds the field for the address out or in; `keeps`: the rest of the panel stays. */
  toggle(keeps: boolean): void
  /** Reads the computer's code. It never connects by itself. */
  scan(): void
  type(address: string): void
  close(): void
}

export type OpenScanner = (onResult: (address: string) => void, onCancel: () => void) => void

export function createPairPanel(openScanner: OpenScanner, messages: Messages): PairPanel {
  const state = signal<PairPanelState>({ open: false, paste: false, address: '', calls: 0 })
  const change = (changes: Partial<PairPanelState>) => {
    state.value = { ...state.value, ...changes }
  }
  const show = (changes: Partial<PairPanelState> = {}) =>
    change({ open: true, calls: state.value.calls + 1, ...changes })
  const withoutFeedback = () => {
    const { feedback: _, ...rest } = state.value
    state.value = rest
  }

  return {
    state,
    open: () => change({ open: true }),
    show: () => show(),
    toggle(keeps) {
      const { open, paste } = state.value
      if (open && paste) change({ open: keeps, paste: false })
      else show({ paste: true })
    },
    scan() {
      withoutFeedback()
      openScanner(
        (address) => {
          const text = '已识别电脑配对码，尚未发起连接。请核对地址，再点击“连接这台电脑”。'
          show({ paste: true, address, feedback: { text, tone: 'ok' } })
          messages.ok('已识别电脑配对码，请点击连接这台电脑。')
        },
        () => {
          const text = '已退出扫码，电脑连接未更改。可重新扫码、选图或粘贴地址。'
          show({ feedback: { text, tone: 'warn' } })
        },
      )
    },
    type: (address) => change({ address }),
    close() {
      withoutFeedback()
      change({ open: false, paste: false, address: '' })
    },
  }
}
