/*
 * Holds the state of one lesson observation and connects it to the shared form that keeps and
 * sends drafts. Photos are made small first and then kept as one more field, so they travel with
 * the text. While any is in work, `shrinking` is above zero and `send` refuses, so that no photo
 * is left behind.
 */
import { computed, signal } from '@preact/signals'
import type { MakePhoto, PhotoFault } from '../../../../kit/photo/jpeg.ts'
import { localDate } from '../../../../kit/time/local-date.ts'
import { PHOTO_DRAFT_REST_MS } from '../../recording/forms/form.ts'
import { openSentForm, type SentFormDeps, type SentFormTexts } from '../../recording/forms/sent-form.ts'
import { PageEnded } from '../../recording/page-life.ts'
import { hasContent, observationMessage, readObservation } from './observation.ts'

const TEXTS: SentFormTexts = {
  subject: '听课速记',
  keptWhileQueued: '手机草稿与照片仍保留。',
  kept: '手机草稿与照片仍保留。',
  taken: '电脑收件箱已收到；听课原账与照片尚待核实。手机草稿仍保留。',
  sentEarlier: '此课次已提交，手机草稿与照片仍保留。请查询电脑回执，再到电脑听课记录页核对内容。',
  notSent: '提交失败：',
  received: '电脑收件箱已收到，听课原账与照片尚待入账核实。手机草稿仍保留。',
  committed: '电脑听课原账与照片已保存并读回。请打开电脑听课记录，逐张核对内容。',
  whereToLook: '请到电脑听课记录页核对',
}

/**
 * The `Record` type makes the compiler demand a message for each kind of fault.
 */
const FAULTS: Record<PhotoFault, string> = {
  unreadable: '附件读取失败，请重新选择图片',
  empty: '图片尺寸异常，请重新选择',
  encoding: '照片压缩失败，请重新选择',
}

export type ListenSession = ReturnType<typeof createSession>

export function createSession(deps: SentFormDeps & { makePhoto: MakePhoto }) {
  const { env, life, makePhoto } = deps
  // Without a class the id below becomes `listen:all`, the same as `classlessId`; with `c=7` it is
  // `listen:7`.
  const className = env.page.address().searchParams.get('c') ?? ''
  const form = openSentForm(deps, {
    type: 'listen',
    id: `listen:${className || 'all'}`,
    classlessId: 'listen:all',
    restMs: PHOTO_DRAFT_REST_MS,
    read: (draft) => readObservation(draft, localDate(env.clock)),
    // School or teacher alone begins a draft, though `send` still asks for a note or photo. The
    // date does not count, since `readObservation` fills it in by itself.
    isBegun: ({ school, teacher, ...rest }) => `${school}${teacher}`.trim() !== '' || hasContent(rest),
    payload: (fields) => observationMessage(fields, className),
    meta: () => ({ cls: className, n: 1, label: '听课速记' }),
    texts: TEXTS,
  })
  /** How many photos are still being made small. */
  const shrinking = signal(0)

  return {
    form,
    shrinking,
    photos: computed(() => form.fields.value.photos),
    hasContent: computed(() => hasContent(form.fields.value)),
    async addPhoto(file: Blob) {
      if (form.locked.peek()) return
      if (!file.type.startsWith('image/')) return form.say('bad', '请选择图片文件')
      form.hush()
      // A counter, not a flag: with two photos in work it goes from 2 to 1 when the first is done,
      // and sending stays blocked.
      shrinking.value++
      try {
        const { photo, fault } = await life.wait(makePhoto(file, { longerSide: 800, quality: 0.55 }))
        if (fault) form.say('bad', FAULTS[fault])
        else form.keep({ photos: [...form.fields.peek().photos, photo] })
      } catch (error) {
        // Leaving the page ends the wait; that is no failure to report.
        if (!(error instanceof PageEnded)) throw error
      } finally {
        shrinking.value--
      }
    },
    removePhoto(place: number) {
      // The fields are read at this moment, so a photo added since the last render is kept.
      form.keep({ photos: form.fields.peek().photos.filter((_, at) => at !== place) })
    },
    send() {
      if (shrinking.peek() > 0) form.say('bad', '照片正在压缩，请完成后再提交，避免漏送。')
      else if (!hasContent(form.fields.peek())) form.say('bad', '请至少拍一张照片或写一句点评')
      else form.send()
    },
  }
}
