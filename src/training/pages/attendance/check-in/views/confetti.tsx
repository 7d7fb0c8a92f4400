/*
 * Draws sixteen decorative pieces, hidden from screen readers, while `on` is true, and nothing
 * otherwise.
 */
import type { ReadonlySignal } from '@preact/signals'

/**
 * 7 and 16 share no factor, so the lags differ: 0, 7, 14, 5 and so on.
 */
const PIECES = 16

export const Confetti = ({ on }: { on: ReadonlySignal<boolean> }) =>
  on.value ? (
    <div class="check-in-confetti" aria-hidden="true">
      {Array.from({ length: PIECES }, (_, piece) => (
        <i key={piece} style={{ '--lag': (piece * 7) % PIECES }} />
      ))}
    </div>
  ) : null
