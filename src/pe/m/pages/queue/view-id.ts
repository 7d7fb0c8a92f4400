import { fnv1a } from '../../../../kit/bytes/fnv1a.ts'

/** Names one version of a view, so that the computer can tell which one an edit began with. No protection. */
export function viewId(photo: unknown, points: unknown): string {
  const text = JSON.stringify([photo, points])
  const parts = [text.length, fnv1a(text), fnv1a(text, 0x9e3779b9, 0x85ebca6b)]
  return ['qv1', ...parts.map((part) => part.toString(36))].join(':')
}
