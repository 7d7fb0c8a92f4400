/** A student's name for display; empty for a missing one. */
export function displayName(name: unknown): string {
  return name ? String(name) : ''
}
