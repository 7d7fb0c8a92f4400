/** Whose turn it is where one result is entered after the other. Students go by their keys; an empty one is nobody. */
export interface Turn {
  current: string
  /** Whose turn it was before a result was corrected; null while none is. */
  interrupted: string | null
}

/** A student's place in the order of the class. */
export interface InLine {
  key: string
  /** Has no result yet, and can be told from everybody else. */
  free: boolean
}

/** The teacher picks a student. Whoever has a result is corrected, which takes nobody's turn away. */
export function turnTo({ current, interrupted }: Turn, { key, free }: InLine): Turn {
  return { current: key, interrupted: free ? null : (interrupted ?? current) }
}

/**
 * The current student has a result by now. A correction leads back to whoever was interrupted; otherwise, and where
 * they have a result too, comes the next one without, from the list's end on to its start.
 */
export function turnAfter({ current, interrupted }: Turn, line: readonly InLine[]): Turn {
  const from = interrupted ?? current
  const at = line.findIndex(({ key }) => key === from)
  const next = at < 0 ? undefined : [...line.slice(at), ...line.slice(0, at)].find(({ free }) => free)
  return { current: next?.key ?? '', interrupted: null }
}

/** The page is opened again, with nothing typed: when all have a result, the next one must not replace anybody's. */
export function turnFound(turn: Turn, line: readonly InLine[]): Turn {
  return line.some(({ free }) => free) ? turn : { current: '', interrupted: null }
}
