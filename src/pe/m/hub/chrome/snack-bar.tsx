import { render } from 'preact'
import { SnackBar } from '../../../../kit/ui/layers/snack-bar.tsx'

interface SnackOptions {
  /** The button; 撤销 unless it says something else. */
  label?: string
  onClick?: () => void
  ms?: number
}

/** Says in a bar at the foot of the screen what was just done. There is only ever one. */
export function createSnack(page: Document | undefined) {
  const place = page?.createElement('div')
  return (text: string, { label, onClick, ms }: SnackOptions = {}): void => {
    if (!place) return
    const leave = () => render(null, place)
    const press = () => {
      leave()
      try {
        onClick?.()
      } catch {
        // Whoever shows a message goes on, whatever becomes of its button.
      }
    }
    leave()
    render(
      <SnackBar
        text={text}
        label={label || undefined}
        stay={ms || undefined}
        onPress={press}
        onLeave={leave}
      />,
      place,
    )
  }
}
