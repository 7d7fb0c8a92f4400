import { normName } from '../sheets/name-key.ts'
import { REMARK_HEADERS } from '../sheets/remark-headers.ts'
import type { FinalFileProject } from './preview.ts'

export type IdentityField = 'name' | 'className' | 'studentNumber' | 'studentUid' | 'gender' | 'grade'

const FIELD_NAMES: readonly (readonly [IdentityField | 'ignored', labels: readonly string[]])[] = [
  ['name', ['姓名', '学生姓名', '名字', 'name']],
  ['className', ['班级', '班别', '班级名称', 'className']],
  ['studentNumber', ['学号', '学生学号', '学籍号', 'student_number']],
  ['studentUid', ['学生UID', 'student_uid']],
  ['gender', ['性别']],
  ['grade', ['年级']],
  ['ignored', ['编号', '总分', '总成绩', ...REMARK_HEADERS]],
]

/** What a header says about the student; nothing for the header of a project. */
export function fieldOf(header: unknown): IdentityField | 'ignored' | undefined {
  const label = normName(header)
  return FIELD_NAMES.find(([, labels]) => labels.includes(label))?.[0]
}

/** 实心球 of 实心球成绩(米); the empty text for a header that names no project. */
export function projectNameOf(header: string): string {
  return normName(header)
    .replace(/\([^()]*\)$/, '')
    .replace(/(原始成绩|原始|成绩|分数|得分|等第|等级|评价)$/, '')
}

export function projectKindOf(header: string): FinalFileProject['kind'] {
  return /(分数|得分)(\([^()]*\))?$|\((分数|得分)\)$/.test(normName(header)) ? 'score' : 'raw'
}
