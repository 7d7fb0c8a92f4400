import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { MakePhoto } from '../../../../kit/photo/jpeg.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import type { ClassSelection } from '../../recording/class/choices.ts'
import { classText } from '../../recording/class/roster.ts'
import {
  AVATAR_RECIPE,
  type StudentPhoto,
  sendAvatar,
  studentPhoto,
  UNREADABLE_PHOTO,
} from '../../recording/class/student-photo.ts'
import { PageEnded, type PageLife } from '../../recording/page-life.ts'
import type { HandOver } from '../../recording/sending/hand-over.ts'
import type { Entry } from './entries.ts'

/** The photos of the class, and the way from the camera to the computer. */
export interface PhotoFlow {
  /** By student key; a photo that was just sent stands in for the computer's. */
  readonly shown: ReadonlySignal<ReadonlyMap<string, StudentPhoto>>
  /** The camera is about to open. False: there is nobody to photograph. */
  begin(): boolean
  take(file: Blob): Promise<void>
  /** From now on the computer's word counts again. */
  forgetSent(): void
}

export interface PhotoDeps {
  hub: Pick<MHub, 'sheet'>
  life: PageLife
  handOver: HandOver
  config: ReadonlySignal<HubConfig>
  selection: ReadonlySignal<ClassSelection>
  entries: ReadonlySignal<Entry[]>
  makePhoto: MakePhoto
  tell(text: string): Promise<void>
}

const OTHER_CLASS = '班级已切换，请在当前班级重新拍摄头像'

export function createPhotoFlow(deps: PhotoDeps): PhotoFlow {
  const { hub, life, handOver, config, selection, entries, makePhoto, tell } = deps
  const sent = signal<ReadonlyMap<string, string>>(new Map())
  const shown = computed(() => {
    const photoOf = (key: string): StudentPhoto => {
      const held = studentPhoto(config.value, key)
      return held.conflict ? held : { ...held, photo: sent.value.get(key) ?? held.photo }
    }
    return new Map(entries.value.map(({ key }) => [key, photoOf(key)]))
  })
  let begunFor: string | undefined

  /** The class and who is in it. New photos are no part of it: they come with each refresh. */
  function classNow(): string | undefined {
    const { choice, students } = selection.peek()
    if (!choice || students.length === 0) return undefined
    return (
      choice.key + classText(config.peek(), { className: choice.name, classId: choice.id, peClassId: '' })
    )
  }

  async function whose(): Promise<Entry | undefined> {
    const students = entries.peek()
    const actions = students.map(({ key, number, name }, at) => ({
      k: String(at),
      label: number ? `${number} ${name}` : name,
      hint: shown.peek().get(key)?.photo ? '已有头像，会换成这张' : '',
    }))
    const chosen = await life.wait(hub.sheet('这张头像是哪位学生的？', actions))
    return chosen === undefined ? undefined : students[Number(chosen)]
  }

  /** Gives what the teacher has to be told, if anything. */
  async function send(file: Blob, meant: string | undefined): Promise<string | undefined> {
    const { photo } = await life.wait(makePhoto(file, AVATAR_RECIPE))
    if (!photo) return UNREADABLE_PHOTO
    if (classNow() !== meant) return OTHER_CLASS
    const student = await whose()
    if (!student) return undefined
    const { choice } = selection.peek()
    if (!choice || classNow() !== meant) return OTHER_CLASS
    const { key, name } = student
    if (!key) return '该学生缺少身份标识，请先在电脑端名册补齐后再拍头像'
    const { conflict } = studentPhoto(config.peek(), key)
    if (conflict) return conflict
    await sendAvatar(handOver, { key, name, dataUrl: photo, className: choice.name, classId: choice.id })
    sent.value = new Map(sent.peek()).set(key, photo)
    return undefined
  }

  return {
    shown,
    begin() {
      begunFor = classNow()
      return begunFor !== undefined && life.holds()
    },
    async take(file) {
      const trouble = await send(file, begunFor).catch((error: unknown) =>
        error instanceof PageEnded ? undefined : `头像提交失败：${errorText(error)}`,
      )
      if (trouble) await tell(trouble)
    },
    forgetSent() {
      if (sent.peek().size > 0) sent.value = new Map()
    },
  }
}
