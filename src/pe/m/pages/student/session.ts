/*
 * Builds what a page needs to show the student named by the address's uid and to replace that
 * student's avatar. createSession reads the roster once, gathers the doubts about who the student
 * is, and gives back fixed texts together with three signals that a photo upload updates.
 * changePhoto runs send through preparing and submitting to the closing message, and turns a
 * failure into a status text. It does not ask mayChangePhoto itself, so a caller that respects the
 * doubts has to ask first.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { MakePhoto } from '../../../../kit/photo/jpeg.ts'
import { listOf, textOf } from '../../../../kit/plain-data.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import type { StudentRow } from '../../hub/records.ts'
import { type Likeness, likenessIn } from '../../recording/class/namesakes.ts'
import { readClassAddress, studentUid } from '../../recording/class/roster.ts'
import {
  AVATAR_RECIPE,
  sendAvatar,
  studentPhoto,
  UNREADABLE_PHOTO,
} from '../../recording/class/student-photo.ts'
import type { Message } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { HandOver } from '../../recording/sending/hand-over.ts'
import { dotted, type SummaryView, summaryOf } from './summary.ts'

export interface StudentSession {
  readonly name: string
  /** Class, number and gender. */
  readonly facts: string
  readonly summary: SummaryView
  readonly photo: ReadonlySignal<string | undefined>
  readonly status: ReadonlySignal<Message | undefined>
  readonly busy: ReadonlySignal<boolean>
  /** False, with the reason in the status, for a student who could be taken for another one. */
  mayChangePhoto(): boolean
  changePhoto(file: Blob): Promise<void>
}

interface Deps {
  life: PageLife
  address: URL
  handOver: HandOver
  makePhoto: MakePhoto
}

const NOTICES: Readonly<Record<Likeness, string>> = {
  number: '本班有同学号记录，请在电脑名册逐人核对，历史记录不会自动合并',
  name: '本班有同名学生，请按学号和班级编号核对，历史记录不会自动合并',
}
const CONFLICT = '头像或学生标识待核对，请到电脑名册处理'

/** Nothing when the roster has no such student. */
export function createSession({ life, address, handOver, makePhoto }: Deps): StudentSession | undefined {
  const key = address.searchParams.get('uid') ?? ''
  const students = listOf(life.config.students)
  const student = key ? students.find((row) => studentUid(row) === key) : undefined
  if (!student) return undefined

  // Rows with the student's own key are left out, so the student cannot count as a namesake of
  // themselves.
  const classmates = students.filter((row) => studentUid(row) !== key && classOf(row) === classOf(student))
  const likeness = likenessIn([student, ...classmates])(student)
  const held = studentPhoto(life.config, key)
  // An absent doubt is falsy and flatMap turns it into an empty list, so only texts remain. The
  // likeness comes before the photo conflict, and mayChangePhoto gives the first one as its
  // reason.
  const doubts = [likeness && NOTICES[likeness], held.conflict && CONFLICT].flatMap((text) => text || [])
  const name = textOf(student.name)
  const number = textOf(student.student_number)
  const asked = readClassAddress(address)
  const className = textOf(student.className) || asked.className
  const classId = textOf(student.classId) || asked.classId

  const photo = signal(held.photo)
  const status = signal<Message | undefined>(
    doubts[0] ? { tone: 'warn', text: doubts.join('；') } : undefined,
  )
  const busy = signal(false)

  // Returns the closing message instead of showing it, so that changePhoto sets the status for
  // success and for an unreadable photo alike. A rejected step goes on to the catch there.
  async function send(file: Blob): Promise<Message> {
    status.value = { text: '正在处理照片…' }
    const { photo: dataUrl } = await life.wait(makePhoto(file, AVATAR_RECIPE))
    if (!dataUrl) return { tone: 'bad', text: UNREADABLE_PHOTO }
    status.value = { text: '正在提交头像…' }
    // The shown photo changes only after this has resolved; a failed submission leaves the old one
    // in place.
    await sendAvatar(handOver, { key, name, dataUrl, className, classId })
    photo.value = dataUrl
    return { tone: 'ok', text: '头像已更换，电脑会同步更新' }
  }

  return {
    name,
    facts: dotted(className, number && `学号 ${number}`, textOf(student.gender)),
    summary: summaryOf(life.config, key),
    photo,
    status,
    busy,
    mayChangePhoto() {
      const [text] = doubts
      if (text) status.value = { tone: 'bad', text }
      return !text
    },
    async changePhoto(file) {
      busy.value = true
      try {
        status.value = await send(file)
      } catch (error) {
        status.value = { tone: 'bad', text: `头像没提交成功：${errorText(error, '请稍后重试')}` }
      } finally {
        busy.value = false
      }
    },
  }
}

/**
 * The id goes before the name. Rows with neither give an empty text and so count as one class.
 */
const classOf = ({ classId, className }: StudentRow) => textOf(classId) || textOf(className)
