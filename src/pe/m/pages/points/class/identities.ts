import { groupBy } from '../../../../../kit/group-by.ts'
import { isPhoto } from '../../../../../kit/photo/photo-text.ts'
import { entryOf, fieldsOf, listOf, scalarText, textOf } from '../../../../../kit/plain-data.ts'
import type { HubConfig, StudentRow } from '../../../hub/records.ts'
import { studentUid } from '../../../recording/class/roster.ts'

/** A student, and how surely the teacher can tell them from all others of the class. */
export interface PointsIdentity {
  uid: string
  name: string
  number: string
  uidValid: boolean
  identityConflict: boolean
  sameName: boolean
  /** Empty unless there is exactly one picture, and it is nobody else's. */
  photo: string
  uniqueNumber: boolean
}

export function buildIdentities(students: readonly StudentRow[], config: HubConfig): PointsIdentity[] {
  const avatars = fieldsOf(config['avatars'])
  const conflicts = listOf(config['avatarConflicts']).map(fieldsOf)
  const rows = students.map((student) => {
    const keys = avatarKeys(student)
    const pictures = keys.map((key) => entryOf(avatars, key)).filter((value) => typeof value === 'string')
    const uid = studentUid(student)
    const [name, number] = [textOf(student.name), textOf(student.student_number).trim()]
    return { uid, name, number, keys, pictures: [...new Set(pictures)] }
  })
  const isOwnName = usedOnce(rows.map(({ name }) => name.trim()))
  const isOwnNumber = usedOnce(rows.map(({ number }) => numberKey(number)))
  const isOwnUid = usedOnce(rows.map(({ uid }) => bareUid(uid)))
  const isOwnKey = usedOnce(rows.flatMap(({ keys }) => keys))
  const isOwnPicture = usedOnce(rows.flatMap(({ pictures }) => pictures))

  return rows.map(({ uid, name, number, keys, pictures }) => {
    const conflict = conflicts.find(({ key }) => keys.includes(textOf(key)))
    const [picture = '', another] = pictures
    const own = another === undefined && !conflict && keys.every(isOwnKey) && isOwnPicture(picture)
    return {
      uid,
      name,
      number,
      uidValid: bareUid(uid) !== '' && isOwnUid(bareUid(uid)),
      identityConflict: conflict?.['reason'] === 'identity',
      sameName: !isOwnName(name.trim()),
      photo: own && isPhoto(picture) ? picture : '',
      uniqueNumber: number !== '' && isOwnNumber(numberKey(number)),
    }
  })
}

/** Why this student gets no points from the phone; empty for one who does. `photoReady`: the teacher sees the photo. */
export function blockedHint(identity: PointsIdentity, photoReady: boolean): string {
  const { uidValid, sameName, identityConflict, uniqueNumber } = identity
  if (!uidValid || (sameName && identityConflict)) return '标识待核对：请到电脑端名册核对学生标识'
  return sameName && !uniqueNumber && !photoReady ? '待辨识：请到电脑端名册补唯一学号或照片' : ''
}

/** All keys under which the computer may keep the student's picture. */
function avatarKeys({ student_uid, source_id, id }: StudentRow): string[] {
  const inRoster = (key: string) => key && `roster:${key}`
  const [uid, rowId] = [scalarText(student_uid), scalarText(id)]
  const keys = [
    uid,
    scalarText(source_id),
    rowId,
    inRoster(rowId),
    uid.trim(),
    rowId.trim(),
    inRoster(rowId.trim()),
  ]
  return [...new Set(keys)].filter(Boolean)
}

/** 007 and 7 are one number. */
function numberKey(number: string): string {
  return /^\d+$/.test(number) ? number.replace(/^0+(?=\d)/, '') : number.toLowerCase()
}

function bareUid(uid: string): string {
  return uid.trim().replace(/^roster:/, '')
}

function usedOnce(values: readonly string[]): (value: string) => boolean {
  const uses = groupBy(values, (value) => value)
  return (value) => uses.get(value)?.length === 1
}
