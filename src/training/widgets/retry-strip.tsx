import './widgets.css'

interface RetryStripProps {
  tone?: 'bad' | 'warn'
  /** What went wrong; it ends with 点此重试. */
  children: string
  onPress: () => void
}

/** A failure that is itself the button to try again. */
export const RetryStrip = ({ tone = 'bad', children, onPress }: RetryStripProps) => (
  <div role="alert">
    <button type="button" class={`m-strip ${tone} training-retry`} onClick={() => onPress()}>
      <span>{children}</span>
    </button>
  </div>
)
