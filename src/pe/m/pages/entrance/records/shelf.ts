import { type ReadonlySignal, signal } from '@preact/signals'
import { fieldsOf } from '../../../../../kit/plain-data.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import type { Exam } from '../opening/exam.ts'
import { draftId } from '../work/draft.ts'
import { recordFits } from '../work/fit.ts'
import type { Sex } from '../work/pupils.ts'
import type { PhoneRecord } from '../work/record.ts'
import type { Attempt } from '../work/state.ts'

/**
 * The records that the computer has booked. They lie apart from the draft, which every key writes, in volumes of
 * which one at a time is written: a school year of them costs the next result nothing.
 */
export interface Shelf {
  /** Those that fit the class as it is now. */
  readonly attempts: ReadonlySignal<readonly Attempt[]>
  /** Both are false when the phone did not keep it; they may be asked again. */
  add(booked: readonly Attempt[]): boolean
  remove(recordId: string): boolean
}

/** A record without what is its own. The emptied members keep their places, so that it comes back as it was sent. */
type Form = { record: PhoneRecord; destination: string }

type Line = [
  form: number,
  recordId: string,
  uid: string,
  name: string,
  sex: Sex,
  raw: number,
  rawText: string,
  qid: string,
  place: number,
]

const KIND = 'entrance-booked'
const VOLUME_SIZE = 100

export function openShelf(drafts: FormDrafts, { exam, scope }: { exam: Exam; scope: string }): Shelf {
  // Under another table or another version of the task, the class begins anew.
  const name = [draftId(exam), exam.snapshotKey, exam.task?.revision, exam.task?.ruleFingerprint].join(':')
  const volumes: Attempt[][] = []
  const attempts = signal<readonly Attempt[]>([])
  const show = () => {
    attempts.value = volumes.flat().filter(({ record }) => recordFits(record, exam))
  }

  /** As another tab may have left it. What is known of it stays the same object. */
  const read = (at: number): Attempt[] | undefined => {
    const known = new Map(volumes[at]?.map((attempt) => [attempt.record.record_id, attempt]))
    const stored = unpack(drafts.read(KIND, `${name}:${at}`, scope))
    return stored?.map((attempt) => known.get(attempt.record.record_id) ?? attempt)
  }
  /** From the last known volume on: those before it grow no more. */
  const catchUp = () => {
    let at = Math.max(0, volumes.length - 1)
    for (let volume = read(at); volume; volume = read(at)) volumes[at++] = volume
    show()
  }
  const write = (at: number, volume: Attempt[]) => {
    try {
      drafts.write(KIND, `${name}:${at}`, pack(volume), scope)
    } catch {
      return false
    }
    volumes[at] = volume
    show()
    return true
  }

  catchUp()
  return {
    attempts,
    add(booked) {
      catchUp()
      const known = new Set(volumes.flat().map(({ record }) => record.record_id))
      const added = booked.filter(({ record }) => !known.has(record.record_id))
      if (added.length === 0) return true
      const last = volumes.at(-1)
      const at = last && last.length < VOLUME_SIZE ? volumes.length - 1 : volumes.length
      return write(at, [...(volumes[at] ?? []), ...added])
    },
    remove(recordId) {
      catchUp()
      const stays = ({ record }: Attempt) => record.record_id !== recordId
      const at = volumes.findIndex((volume) => !volume.every(stays))
      const volume = volumes[at]
      return !volume || write(at, (read(at) ?? volume).filter(stays))
    },
  }
}

function pack(volume: readonly Attempt[]): { v: 1; forms: Form[]; lines: Line[] } {
  const forms: string[] = []
  const lines = volume.map(({ record, destination, qid, place }): Line => {
    const emptied = { ...record, record_id: '', student_uid: '', name: '', gender: '', raw: 0, rawText: '' }
    const form = JSON.stringify({ record: emptied, destination })
    if (!forms.includes(form)) forms.push(form)
    const { record_id, student_uid, name, gender, raw, rawText } = record
    return [forms.indexOf(form), record_id, student_uid, name, gender, raw, rawText, qid, place]
  })
  return { v: 1, forms: forms.map((form) => JSON.parse(form)), lines }
}

function unpack(stored: unknown): Attempt[] | undefined {
  const { forms, lines } = fieldsOf(stored)
  if (!Array.isArray(forms) || !Array.isArray(lines)) return undefined
  return lines.flatMap(([at, record_id, student_uid, name, gender, raw, rawText, qid, place]: Line) => {
    const form: Form | undefined = forms[at]
    if (!form) return []
    const record = { ...form.record, record_id, student_uid, name, gender, raw, rawText }
    return [{ record, qid, destination: form.destination, place }]
  })
}
