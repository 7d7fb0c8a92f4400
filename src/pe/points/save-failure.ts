/** The failure, marked with whether the row may be stored all the same: then the teacher checks, and never repeats. */
export function saveFailure(failure: unknown, pointsCommitted: boolean): object {
  const error = typeof failure === 'object' && failure !== null ? failure : new Error(String(failure))
  return Object.assign(error, { pointsCommitted })
}
