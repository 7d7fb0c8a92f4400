import { isPhoto } from '../../../../kit/photo/photo-text.ts'
import { type Fields, listOf, textOf } from '../../../../kit/plain-data.ts'

/** Notes on a colleague's lesson, as they were typed. */
export interface Observation {
  school: string
  teacher: string
  date: string
  note: string
  photos: readonly string[]
}

export const hasContent = ({ note, photos }: Pick<Observation, 'note' | 'photos'>): boolean =>
  note.trim() !== '' || photos.length > 0

/** A draft without text or photo opens on today: a look on Monday must not date Friday's notes. */
export function readObservation(draft: Fields, today: string): Observation {
  const note = textOf(draft['note'])
  const photos = listOf(draft['photos']).filter((photo): photo is string => isPhoto(photo))
  const stored = textOf(draft['date'])
  // What was sent without a date is handed over again without one.
  const keepsDate = textOf(draft['qid']) || (stored && hasContent({ note, photos }))
  return {
    school: textOf(draft['school']),
    teacher: textOf(draft['teacher']),
    date: keepsDate ? stored : today,
    note,
    photos,
  }
}

export const observationMessage = (
  { school, teacher, date, note, photos }: Observation,
  className: string,
) => ({
  school: school.trim(),
  teacher: teacher.trim(),
  note: note.trim(),
  className,
  photos,
  date,
})
