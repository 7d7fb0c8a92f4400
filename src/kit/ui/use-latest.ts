import { useRef } from 'preact/hooks'

/** A function that stays the same from drawing to drawing and calls the `run` that was handed in last. */
export function useLatest(run: () => void): () => void {
  const latest = useRef(run)
  latest.current = run
  return useRef(() => latest.current()).current
}
