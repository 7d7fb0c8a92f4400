/*
 * Ties the snapshot form to its class, its stored draft and the camera. The class is worked out
 * once, and its draft id decides which draft the form opens; then a submission already sent is
 * resumed, or else the draft is checked against the class list. A chosen photo is shrunk before it
 * enters the form, and sending is held back until no shrinking is under way.
 */
import { computed, signal } from '@preact/signals'
import type { MakePhoto } from '../../../../kit/photo/jpeg.ts'
import { type FormDeps, openForm, PHOTO_DRAFT_REST_MS } from '../../recording/forms/form.ts'
import { createMessages } from '../../recording/messages.ts'
import { PageEnded } from '../../recording/page-life.ts'
import { type Candidate, CLASSLESS_ID, candidates, classOf, readSnap, snapMessage } from './snap.ts'

export type SnapSession = ReturnType<typeof createSession>

export function createSession(deps: FormDeps & { makePhoto: MakePhoto }) {
  const { env, hub, drafts, life, makePhoto } = deps
  const place = classOf(life.config, env.page.address().searchParams, hub)
  const { message, say, hush } = createMessages(env.clock)
  const form = openForm(deps, {
    type: 'snap',
    id: place.draftId,
    unpairedIds: place.unpairedIds,
    classlessId: CLASSLESS_ID,
    restMs: PHOTO_DRAFT_REST_MS,
    read: (draft) => readSnap(draft, place),
    // A category or a linked student alone does not make a draft; a note of blanks does not
    // either.
    isBegun: ({ photo, note }) => photo !== null || note.trim() !== '',
    payload: (snap, day) => snapMessage(snap, place, day),
    meta: () => ({ cls: place.className, n: 1, label: '随手拍' }),
    given(reply, snap) {
      // The spread keeps the category, so the next snapshot starts with the same one.
      form.finish({ ...snap, photo: null, student: null, note: '' })
      restored.value = false
      if (reply.state === 'failed') say('bad', '电脑未能入库，原件保留在手机，请到连接页核对')
      else
        say('ok', reply.queued ? hub.queuedText('随手拍', reply) : '电脑端已接收，等待电脑端入库', {
          ms: 2600,
        })
    },
    notGiven: (reason) => say('bad', `提交失败：${reason}`),
  })
  // given writes to this signal, so no submission may be resumed before this line has run.
  const restored = signal(form.fields.peek().photo !== null)
  const search = signal('')
  // A count, not a flag: with two files in work it goes 1, 2, 1, 0, and the first to finish does
  // not free the button.
  const shrinking = signal(0)
  const linked = computed(() => form.fields.value.student?.student_uid)
  const isLinked = ({ uid }: Candidate) => uid === linked.value

  function lookAtDraft(): void {
    const { student } = form.fields.peek()
    const stored = (id: string) => drafts.read('snap', id, life.binding.formScope) !== null
    // On a page without a class the list is empty, so any student in the draft is unlinked.
    if (student && !place.students.some(isLinked)) {
      form.keep({ student: null })
      say('warn', `原关联的学生（${student.name}）已不在本班名单，关联已取消；照片和备注仍保留`)
    } else if (place.classId && stored(`snap:${place.className}`) && !stored(place.draftId)) {
      // Said only when the class has an id, a draft lies under its bare name and none lies under
      // the id.
      say('warn', '旧班名草稿已保留，需核对归属后再使用')
    }
  }

  if (form.sent.peek()) form.resume()
  else lookAtDraft()

  return {
    place,
    form,
    message,
    restored,
    search,
    shrinking,
    isLinked,
    /** The linked student stays among them, so that the link can be taken back. */
    chips: computed(() => {
      const found = candidates(place.students, search.value)
      return found.some(isLinked) ? found : [...found, ...place.students.filter(isLinked)]
    }),
    toggle(student: Candidate) {
      form.keep({ student: isLinked(student) ? null : { student_uid: student.uid, name: student.name } })
    },
    async choosePhoto(file: Blob) {
      if (form.locked.peek()) return
      shrinking.value++
      try {
        const { photo } = await life.wait(makePhoto(file, { width: 1080, quality: 0.72 }))
        // The earlier photo stays in the form when the new file cannot be read.
        if (!photo) return say('bad', '图片读取失败，请重新选择照片')
        hush()
        restored.value = false
        form.keep({ photo })
      } catch (error) {
        // The page ending during the wait is no failure to report; other errors go on to the
        // caller, and the count drops either way.
        if (!(error instanceof PageEnded)) throw error
      } finally {
        shrinking.value--
      }
    },
    send() {
      if (shrinking.peek() > 0) return
      if (!form.fields.peek().photo) say('bad', '先拍一张照片', { ms: 1600 })
      else if (form.send()) hush()
    },
  }
}
