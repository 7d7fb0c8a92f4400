import { isPhoto } from '../../../../kit/photo/photo-text.ts'
import { type Fields, isMap, textOf } from '../../../../kit/plain-data.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import { selectClass } from '../../recording/class/choices.ts'
import { likenessIn, studentNumber } from '../../recording/class/namesakes.ts'
import { unpairedNames } from '../../recording/forms/unpaired-draft.ts'

/** The draft of a photo that was taken while no class was chosen. */
export const CLASSLESS_ID = 'snap:unassigned:general'

export const CATEGORIES = ['课堂活动', '训练记录', '比赛记录', '场地器材'] as const

export interface Snap {
  /** Who was in the class when the draft was written. */
  ids: readonly string[]
  photo: string | null
  student: { student_uid: string; name: string } | null
  note: string
  category: string
}

export interface Candidate {
  uid: string
  name: string
  /** With the number, where a classmate has the same name. */
  label: string
}

export interface SnapClass {
  /** Empty while the page is unassigned. */
  className: string
  classId: string
  students: readonly Candidate[]
  draftId: string
  /** Where it may lie on a phone without a computer. */
  unpairedIds: readonly string[]
  /** Why the photo will belong to no class. */
  warning: string
}

export function classOf(
  config: HubConfig,
  query: URLSearchParams,
  hub: Pick<MHub, 'localRoster'>,
): SnapClass {
  const asked = { name: query.get('c') ?? '', id: query.get('cid') ?? '' }
  const { state, choice, students } = selectClass(config, asked)
  if (state !== 'valid') {
    const named = asked.id || asked.name
    const why = named ? '当前班级无法核对，请返回首页重新选择；' : '尚未选择班级；'
    const draftId = named ? `snap:unassigned:${named}` : CLASSLESS_ID
    return {
      className: '',
      classId: '',
      students: [],
      draftId,
      unpairedIds: named ? [] : [draftId],
      warning: `${why}仍可保存不关联学生的照片。`,
    }
  }
  const likeness = likenessIn(students)
  return {
    className: choice.name,
    classId: choice.id,
    students: students.map((student) => {
      const [name, number] = [textOf(student.name), studentNumber(student)]
      const label = likeness(student) && number ? `${name} ${number}号` : name
      return { uid: textOf(student.student_uid || student.id), name, label }
    }),
    draftId: choice.id ? `snap:id:${choice.id}` : `snap:${choice.name}`,
    unpairedIds: unpairedNames(hub, config, choice.name).map((name) => `snap:${name}`),
    warning: '',
  }
}

export function readSnap({ photo, student, note, category }: Fields, { students }: SnapClass): Snap {
  return {
    ids: students.map(({ uid, name }) => uid || name).sort(),
    photo: isPhoto(photo) ? photo : null,
    student: isMap(student)
      ? { student_uid: textOf(student['student_uid']), name: textOf(student['name']) }
      : null,
    note: textOf(note),
    category: CATEGORIES.find((known) => known === category) ?? CATEGORIES[0],
  }
}

/** The first six whose names hold the text. */
export function candidates(students: readonly Candidate[], typed: string): Candidate[] {
  const text = typed.trim().toLowerCase()
  return text ? students.filter(({ name }) => name.toLowerCase().includes(text)).slice(0, 6) : []
}

export const snapMessage = (
  { photo, student, note, category }: Snap,
  { className, classId }: SnapClass,
  date: string,
) => ({
  date,
  className,
  classId,
  student_uid: student?.student_uid ?? '',
  name: student?.name ?? '',
  note: `【${category}】${note.trim()}`,
  category,
  photo,
})
