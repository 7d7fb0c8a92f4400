/** Names one version of a view, so that the computer can tell which one an edit began with. No protection. */
export function viewId(photo: unknown, points: unknown): string {
  const text = JSON.stringify([photo, points])
  let first = 0x811c9dc5
  let second = 0x9e3779b9
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at)
    first = Math.imul(first ^ unit, 0x01000193)
    second = Math.imul(second ^ unit, 0x85ebca6b)
  }
  return ['qv1', ...[text.length, first >>> 0, second >>> 0].map((part) => part.toString(36))].join(':')
}
