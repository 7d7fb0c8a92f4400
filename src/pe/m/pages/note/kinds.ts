import { type Fields, fieldsOf, textOf } from '../../../../kit/plain-data.ts'

export interface NoteField {
  /** Its name in the message; on the page and in the draft `id` stands for it. */
  member: string
  id: string
  label: string
  control: 'date' | 'line' | 'box' | 'student' | 'method'
  limit?: number
  placeholder?: string
}

export interface NoteKind {
  key: string
  tab: string
  fields: readonly NoteField[]
  tip?: string
  /** Of each of these lists, one member must be filled in. */
  needs: readonly (readonly string[])[]
  missing: string
}

/** What stands in the fields, by their ids and as it was typed. */
export type NoteValues = Readonly<Record<string, string>>

export interface NoteClass {
  classId: string
  className: string
  students: readonly { uid: string; name: string; label: string }[]
}

export const METHODS = ['电话', '微信', '面谈', '家长会'] as const

const written =
  (control: 'line' | 'box') =>
  (member: string, label: string, limit: number, example?: string): NoteField => ({
    member,
    id: `n-${member}`,
    label,
    control,
    limit,
    ...(example && { placeholder: example }),
  })
const [line, box] = [written('line'), written('box')]
const date: NoteField = { member: 'date', id: 'n-date', label: '日期', control: 'date' }

export const KINDS: readonly [NoteKind, ...NoteKind[]] = [
  {
    key: 'summary',
    tab: '课堂小结',
    fields: [
      date,
      box('text', '这节课怎么样', 4000, '例如：队列练习整体较好，跳绳有 3 人还不连贯，下节课分组再练。'),
    ],
    needs: [['text']],
    missing: '写一句这节课的情况再保存',
  },
  {
    key: 'incident',
    tab: '伤病与安全',
    fields: [
      date,
      line('students', '涉及学生', 200, '可写多个名字'),
      box('fact', '发生了什么', 2000, '例如：跳远落地时扭伤右脚踝'),
      line('handling', '怎么处理的', 2000, '例如：冰敷，送医务室'),
      line('family', '家长沟通', 1000, '例如：已电话告知家长'),
    ],
    needs: [['fact']],
    missing: '写一下发生了什么再保存',
  },
  {
    key: 'contact',
    tab: '家校沟通',
    fields: [
      date,
      { member: 'studentUid', id: 'n-student', label: '哪位学生的家长', control: 'student' },
      { member: 'method', id: 'n-method', label: '方式', control: 'method' },
      box('topic', '沟通了什么', 500, '例如：扭伤后两周不参加跑跳'),
      line('result', '结果或要跟进的', 1000),
    ],
    needs: [['studentUid'], ['topic', 'result']],
    missing: '选好学生，并写沟通了什么',
  },
  {
    key: 'notice',
    tab: '通知草稿',
    fields: [line('name', '通知标题', 60, '例如：运动会报名通知'), box('body', '正文', 4000)],
    tip: '只保存为电脑「通知草稿」，不会自动发给家长。',
    needs: [['name'], ['body']],
    missing: '通知要有标题和正文',
  },
]

/** Whether anything was written, and not just chosen. */
export const hasText = ({ fields }: NoteKind, values: Fields): boolean =>
  fields.some(({ id, limit }) => limit && textOf(values[id]).trim())

/** The values of a draft. A student who has left is chosen no longer, unless the note has gone with them. */
export function readValues(
  kind: NoteKind,
  draft: Fields,
  { students }: NoteClass,
  today: string,
): NoteValues {
  const stored = fieldsOf(draft['values'])
  const isBegun = hasText(kind, stored)
  const read = ({ id, control }: NoteField): string => {
    const value = textOf(stored[id])
    if (textOf(draft['qid'])) return value
    if (control === 'date') return isBegun ? value : today
    if (control === 'method') return METHODS.find((method) => method === value) ?? METHODS[0]
    return control !== 'student' || students.some(({ uid }) => uid === value) ? value : ''
  }
  return Object.fromEntries(kind.fields.map((field) => [field.id, read(field)]))
}

export function isComplete(kind: NoteKind, values: NoteValues): boolean {
  const members = membersOf(kind, values)
  return kind.needs.every((anyOf) => anyOf.some((member) => members[member]))
}

export function noteMessage(kind: NoteKind, values: NoteValues, place: NoteClass, today: string): object {
  const { classId, className, students } = place
  const { date: day, ...members } = membersOf(kind, values)
  const studentName = students.find(({ uid }) => uid === members['studentUid'])?.name ?? ''
  return {
    version: 1,
    kind: kind.key,
    classId,
    className,
    date: day || today,
    ...members,
    ...(kind.key === 'contact' && { studentName }),
  }
}

function membersOf({ fields }: NoteKind, values: NoteValues): Record<string, string> {
  return Object.fromEntries(fields.map(({ member, id }) => [member, (values[id] ?? '').trim()]))
}
