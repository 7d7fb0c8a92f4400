/*
 * Keeps the computer's to-dos current and joins each one to the status of its tick. The config
 * arrives in three ways: a first read, another read on return to the page, and `pe-m-config`
 * events. Ticks leave through `hub.submit`, and receipts are asked for at intervals while any tick
 * is pending. Statuses are fetched by a plain call to the hub, so `news` is counted up whenever
 * one may have changed, which makes `rows` compute again.
 */
import { computed, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { errorFlags } from '../../hub/hub-error.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import type { Say } from '../../recording/messages.ts'
import { onReturn } from '../../recording/on-return.ts'
import { PageEnded, type PageLife } from '../../recording/page-life.ts'
import { type ComputerTodo, mirrorOf } from './mirror.ts'

export interface ComputerTodosDeps {
  env: Pick<Env, 'clock' | 'page'>
  hub: Pick<MHub, 'accountGeneration' | 'getConfig' | 'refreshReceipts' | 'submit' | 'todoCompletionStatus'>
  /** Reads in short steps what tells how far a tick has come. */
  loadReceipts(): Promise<void>
  life: PageLife
}

const REFRESH_MS = 5000

/** The computer's to-dos, kept fresh, each with how far the teacher's tick has come. `news` tells of receipts. */
export function createComputerTodos(
  { env, hub, loadReceipts, life }: ComputerTodosDeps,
  news: Signal<number>,
  say: Say,
) {
  const { clock, page } = env
  // Begins with the config that the page started with, so there are rows to show before the first
  // read is done.
  const config = signal(life.config)
  const completing = signal(false)
  const mirror = computed(() => mirrorOf(config.value))
  const isReadable = signal(false)
  /** Null where there is no tick; nothing while that can't be told yet. */
  const statusOf = ({ id, version }: ComputerTodo) =>
    isReadable.value ? hub.todoCompletionStatus(id, version) : undefined
  const rows = computed(() => {
    void news.value
    return mirror.value.rows.map((todo) => ({ todo, status: statusOf(todo) }))
  })

  /** What fails here is tried again, and until then the page shows what it has. */
  const quietly = (work: Promise<unknown>) =>
    life.wait(work).then(
      () => news.value++,
      () => undefined,
    )
  const read = async () => {
    config.value = await life.wait(hub.getConfig())
  }

  page.listen('pe-m-config', (detail) => {
    const told = detail as { config?: HubConfig; destination: string; generation: number }
    // An event counts only for this page's destination and the account generation as it stands
    // now; otherwise a config meant for another one would replace these to-dos.
    const ours = told.destination === life.binding.destination && told.generation === hub.accountGeneration()
    if (!life.holds() || !ours || !told.config) return
    config.value = told.config
    news.value++
  })
  onReturn(page, life, () => void quietly(read()))
  clock.every(REFRESH_MS, () => {
    if (!page.visible() || !life.holds()) return
    // `flatMap` drops the empty arrays, so only the qids of pending ticks remain; without any, the
    // hub isn't asked.
    const qids = rows.peek().flatMap(({ status }) => (status?.state === 'pending' ? status.qid : []))
    if (qids.length > 0) void quietly(hub.refreshReceipts(qids))
  })
  clock.after(0, () => void quietly(read()))
  void quietly(loadReceipts()).then(() => {
    // Also reached when the load fails, since `quietly` turns a failure into a normal end. Without
    // that, the statuses would stay undefined and the buttons disabled.
    isReadable.value = true
  })

  return {
    mirror,
    rows,
    completing,
    async complete(todo: ComputerTodo) {
      const { id, version } = todo
      // The strict comparison with null also turns away undefined: while the receipts can't be
      // read, an earlier tick for this version may exist unseen. `completing` lets one submission
      // through at a time.
      if (completing.peek() || !id || !version || !life.holds() || statusOf(todo) !== null) return
      completing.value = true
      try {
        const { qid } = await life.wait(
          hub.submit('todo_complete', { id, version }, { n: 1, label: '完成待办' }),
        )
        say('ok', '完成请求已保存在手机，请以上方待办状态为准。')
        if (qid) void quietly(hub.refreshReceipts([qid]))
      } catch (error) {
        // A page that has ended says nothing more, though `finally` still runs.
        if (error instanceof PageEnded) return
        // Only `notEnqueued` allows the words that the request was not saved. After any other
        // failure it may have been, so the message asks for a check.
        const how = errorFlags(error).notEnqueued ? '完成请求未保存：' : '完成请求待核对：'
        say('bad', how + errorText(error, '请检查原电脑'))
      } finally {
        // Counted up before `completing` falls, so the rows look up the new status before the
        // buttons are released.
        news.value++
        completing.value = false
      }
    },
  }
}
