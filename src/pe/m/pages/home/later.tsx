/*
 * Wraps a piece so that its script is read on demand, with a waiting note until it is there.
 */
import { useEffect, useState } from 'preact/hooks'
import { Wait } from '../../../../kit/ui/notice.tsx'
import type { HomePiece } from './context.ts'

/** A piece whose script comes after the page itself. */
export interface LaterPiece {
  Piece: HomePiece
  load(): Promise<HomePiece>
}

export function later(read: () => Promise<HomePiece>): LaterPiece {
  let loaded: HomePiece | undefined
  let loading: Promise<HomePiece> | undefined
  const load = () => {
    // Callers share one promise, so preloading and drawing together read the script once.
    loading ??= read().then(
      (piece) => {
        loaded = piece
        return piece
      },
      (error: unknown) => {
        // Forgetting the failed attempt lets the next load try again.
        loading = undefined
        throw error
      },
    )
    return loading
  }
  return {
    load,
    Piece({ home }) {
      const [, show] = useState(loaded !== undefined)
      useEffect(() => {
        // A piece loaded beforehand is drawn at once, without the waiting note.
        if (!loaded) void load().then(() => show(true))
      }, [])
      const Loaded = loaded
      return Loaded ? <Loaded home={home} /> : <Wait>正在载入</Wait>
    },
  }
}
