/*
 * Keeps the unsent list as a form draft and takes it to the computer, with reminders on the phone
 * if they are wanted. `submit` first reserves the alarm ids and then gives them to the form
 * together with a new `sid`. The form reports back through `given`, which empties the list, or
 * `notGiven`, which keeps it for another try. `busy` spans both stages: `asking` covers the
 * reservation, and the form's own lock the rest.
 */
import { computed, effect, signal } from '@preact/signals'
import { errorText } from '../../../../kit/text/error-text.ts'
import { randomText } from '../../../../kit/text/random-text.ts'
import { localDate } from '../../../../kit/time/local-date.ts'
import { type FormDeps, openForm } from '../../recording/forms/form.ts'
import type { Say } from '../../recording/messages.ts'
import { PageEnded } from '../../recording/page-life.ts'
import { createAlarms } from './alarms.ts'
import { isTimed, readTodoDraft, type TodoDraft, todoMessage } from './list.ts'

/**
 * Merged into the draft once an attempt is over, so its ids do not stay behind with the items.
 */
const NO_SUBMISSION = { sid: undefined, alarmIds: undefined }

/** The list in its draft, and its way to the computer with the phone's alarms. */
export function createSending(deps: FormDeps, say: Say) {
  const { env, hub, life } = deps
  const alarms = createAlarms(env, life)
  const notSent = (reason: string) => say('bad', `本次未提交。${reason}`)
  /** Counts the lists that have gone. */
  const submitted = signal(0)
  const form = openForm<TodoDraft>(deps, {
    type: 'todo',
    id: 'default',
    read: (draft) => readTodoDraft(draft, localDate(env.clock)),
    isBegun: ({ items, title, note }) => items.length > 0 || `${title}${note}`.trim() !== '',
    payload: todoMessage,
    meta: ({ items }) => ({ n: items.length, label: `待办 ${items.length} 条` }),
    around: ({ items, alarmIds = [] }, give) => alarms.around(items, alarmIds, give),
    // The list is released and counted even when the reply says `failed`: the outcome is then
    // uncertain, and the message sends the teacher to the existing record instead of inviting a
    // second submission. `items` is the list that was sent, so its length still holds after the
    // release.
    given(reply, { items, alarmIds = [] }) {
      form.release({ items: [], ...NO_SUBMISSION })
      submitted.value++
      if (reply.state === 'failed') return say('bad', '提交结果待核对，请先到连接页查看原记录。')
      const subject = `${items.length} 条待办`
      const where = reply.queued
        ? hub.queuedText(subject, reply)
        : `电脑收件箱已接收 ${subject}，等待业务入账读回`
      // Entries without an id do not count: [0, 7] is reported as one reminder.
      const set = alarmIds.filter(Boolean).length
      say('ok', set > 0 ? `${where}。手机已登记 ${set} 项提醒。` : where)
    },
    notGiven(reason) {
      form.keep(NO_SUBMISSION)
      notSent(reason)
    },
  })

  const asking = signal(false)
  const busy = computed(() => asking.value || form.locked.value)
  const timed = computed(() => form.fields.value.items.filter(isTimed).length)
  const alarmOffered = computed(() => timed.value > 0 && alarms.offered())
  const onPhone = signal(false)
  // Without this the tick would outlast its card: after the last timed item is removed, one added
  // later would go to the phone's alarms unasked.
  effect(() => {
    if (!alarmOffered.value) onPhone.value = false
  })

  form.resume()
  return {
    form,
    busy,
    timed,
    alarmOffered,
    onPhone,
    submitted,
    async submit() {
      const { items } = form.fields.peek()
      if (items.length === 0 || busy.peek() || !life.holds()) return
      // Set before the first `await`, so a second press during the reservation finds `busy` true
      // and returns.
      asking.value = true
      try {
        const alarmIds = onPhone.peek() ? await alarms.reserve(items) : []
        const sid = env.clock.now().toString(36) + randomText(env, 5)
        if (!form.send({ sid, alarmIds })) notSent(form.trouble.peek() || '请稍后再试')
      } catch (error) {
        // An ended page is no failure to report, so that error passes in silence.
        if (!(error instanceof PageEnded)) notSent(errorText(error, '请稍后再试'))
      } finally {
        asking.value = false
      }
    },
  }
}
