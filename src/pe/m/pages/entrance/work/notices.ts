/*
 * Boils the page's signals down to one message at most. What stops the work comes first, in red
 * and with a reload button: an ended page, then a blocked book with its misfit text, then a change
 * made elsewhere. Below that, unsent records give a warning while the recorder has a reason for
 * being stuck.
 */
import { computed, type ReadonlySignal } from '@preact/signals'
import type { PageWorld } from '../../../../../kit/env/env.ts'
import { CHANGED_ELSEWHERE } from '../../../recording/drafted-state.ts'
import type { Message } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { Recorder } from '../records/recorder.ts'
import type { WorkBook } from './book.ts'

interface Deps {
  page: Pick<PageWorld, 'reload'>
  life: Pick<PageLife, 'ended'>
  book: WorkBook
  recorder: Pick<Recorder, 'stuck'>
}

/** The gravest of what keeps results from being saved or sent. */
export function troubleNotice({ page, life, book, recorder }: Deps): ReadonlySignal<Message | undefined> {
  const action = { label: '重新加载', press: () => page.reload() }
  // Typing changes `now` as well; as a computed, the count passes on nothing until it differs.
  const unsent = computed(() => book.now.value.unsent.length)
  return computed(() => {
    const stale = book.trouble.value === CHANGED_ELSEWHERE && CHANGED_ELSEWHERE
    const ended =
      life.ended.value && unsent.value > 0 ? '电脑已切换，请在原连接核对本次成绩' : life.ended.value
    const stopped = ended || (book.blocked && book.misfit) || stale
    if (stopped) return { tone: 'bad', text: stopped, action }
    const why = recorder.stuck.value
    if (!why || unsent.value === 0) return undefined
    return { tone: 'warn', text: `${unsent.value} 条登记还没进入待传队列，草稿已保留，会自动再试：${why}` }
  })
}
