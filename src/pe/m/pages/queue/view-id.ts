import { fnv1a } from '../../../../kit/bytes/fnv1a.ts'

/** One version of a view, as the computer has or gets it. */
export interface ViewVersion {
  photo: unknown
  points: unknown
}

/**
 * Names the version, so that the computer can tell which one an edit began with. No protection. It reads the whole
 * photo, which takes long: only what is sent needs it.
 */
export function viewId({ photo, points }: ViewVersion): string {
  const text = JSON.stringify([photo, points])
  const parts = [text.length, fnv1a(text), fnv1a(text, 0x9e3779b9, 0x85ebca6b)]
  return ['qv1', ...parts.map((part) => part.toString(36))].join(':')
}
