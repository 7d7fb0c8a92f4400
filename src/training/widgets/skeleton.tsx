import './widgets.css'

/** Holds the place of rows that are still being read. */
export const Skeleton = ({
  rows = 3,
  height = 72,
  card = true,
}: {
  rows?: number
  height?: number
  card?: boolean
}) => (
  <div class={card ? 'training-skeleton cards' : 'training-skeleton'} role="status" aria-label="正在读取">
    {Array.from({ length: rows }, (_, row) => (
      <div key={row} style={{ blockSize: `${height}px` }} />
    ))}
  </div>
)
