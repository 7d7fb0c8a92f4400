const SEQUENCE_LENGTH = 36 * 36

let sequence = 0

/** A new id. Those of one millisecond differ by their place in a sequence, those of two windows by chance. */
export function uid(prefix = 'pt'): string {
  sequence = (sequence + 1) % SEQUENCE_LENGTH
  return prefix + Date.now().toString(36) + sequence.toString(36).padStart(2, '0') + randomLetters()
}

/** Up to six random letters and digits. */
export function randomLetters(): string {
  return Math.random().toString(36).slice(2, 8)
}
