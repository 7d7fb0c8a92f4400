/**
 * A text without the parts that stand between two signs, the signs included. A hostile text takes no longer than any
 * other of its length, as it would with a pattern.
 */
export function withoutBracketed(text: string, opening: string, closing: string): string {
  const parts = text.split(closing)
  const rest = parts.pop() ?? ''
  const kept = parts.map((part) => {
    const at = part.indexOf(opening)
    return at < 0 ? part + closing : part.slice(0, at)
  })
  return kept.join('') + rest
}
