import { useEffect, useState } from 'preact/hooks'

/**
 * The value as it was a frame ago, for what is long and hardly in sight: the tap is answered first, and the rest
 * follows right after. The first drawing may begin with another value.
 */
export function useFrameLater<T>(value: T, first = value): T {
  const [drawn, draw] = useState(() => first)
  useEffect(() => draw(() => value), [value])
  return drawn
}
