export type StandardErrorCode =
  | 'empty-items'
  | 'invalid-item'
  | 'duplicate-item'
  | 'invalid-table'
  | 'conflict-grade'
  | 'conflict-table'
  | 'non-monotonic-table'
  | 'weight-total'
  | 'invalid-scheme'
  | 'invalid-max-total'
  | 'invalid-bands'

/** Items or a scheme that nothing can be scored by. The message is a code word: show `standardErrorText` of it. */
export class StandardError extends Error {
  constructor(override readonly message: StandardErrorCode) {
    super(message)
  }
}
