/** Keeps the result of an older filter from replacing that of a newer one. */
export interface RequestScope {
  current(): number
  /** Makes all outstanding runs stale. */
  bump(): number
  /** Starts after the caller's present step. Null, also instead of a failure, once a newer run has begun. */
  run<T>(operation: () => T | Promise<T>): Promise<T | null>
}

export function createRequestScope(): RequestScope {
  let generation = 0
  return {
    current: () => generation,
    bump: () => ++generation,
    async run(operation) {
      const own = ++generation
      try {
        const value = await Promise.resolve().then(operation)
        return own === generation ? value : null
      } catch (error) {
        if (own === generation) throw error
        return null
      }
    },
  }
}
