/** For work whose failure stops nothing, such as remembering a choice: its result, or nothing when it throws. */
export function attempt<T>(work: () => T): T | undefined {
  try {
    return work()
  } catch {
    return undefined
  }
}
