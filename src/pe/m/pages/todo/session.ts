/*
 * Builds the one object that the page's components work with, joining the draft and its
 * submission, the open edit, the two views and the computer's to-dos. The view follows the hash of
 * the address, so moves through the history change it too. Changes to the list go through the
 * form's draft, and the computed values follow from there. The methods read signals with `peek`,
 * because they act on the present state and need no subscription.
 */
import { computed, effect, signal } from '@preact/signals'
import { localDate } from '../../../../kit/time/local-date.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { FormDeps } from '../../recording/forms/form.ts'
import { createMessages } from '../../recording/messages.ts'
import type { HistoryWorld } from '../../shell/navigation/trail.ts'
import { PE_M_TODO_FLOW } from '../../shell/todo/flow.ts'
import { type ComputerTodosDeps, createComputerTodos } from './computer-todos.ts'
import { byDay, type TodoItem, tidied } from './list.ts'
import { createSending } from './sending.ts'

interface Deps extends FormDeps, Pick<ComputerTodosDeps, 'loadReceipts'> {
  hub: FormDeps['hub'] & ComputerTodosDeps['hub'] & Pick<MHub, 'queueSummary'>
  history: Pick<HistoryWorld, 'onMove'>
}

type View = 'new' | 'list'

export type TodoSession = ReturnType<typeof createSession>

export function createSession(deps: Deps) {
  const { env, hub, life, history } = deps
  const { clock, page } = env
  const { message, say, hush } = createMessages(clock)
  const sending = createSending(deps, say)
  const { form } = sending
  const items = computed(() => form.fields.value.items)
  /** The item that the edit form is open for, as it stands there. */
  const edited = signal<{ place: number; item: TodoItem } | undefined>(undefined)

  const viewOfAddress = (): View => (page.address().hash === '#list' ? 'list' : 'new')
  const view = signal(viewOfAddress())
  history.onMove(() => {
    view.value = viewOfAddress()
  })

  // Only the change of this number matters: it makes whatever has read it compute again.
  const news = signal(0)
  page.listen('pe-m-hub', () => {
    if (life.holds()) news.value++
  })
  effect(() => {
    if (life.ended.value) page.reload()
  })

  // Closes the edit because it refers to its item by place. With the edit open at place 2 of three
  // items, removing place 0 would leave it pointing past the end.
  const setItems = (next: readonly TodoItem[]) => {
    edited.value = undefined
    form.keep({ items: next })
  }

  return {
    ...sending,
    message,
    items,
    edited,
    view,
    computer: createComputerTodos(deps, news, say),
    days: computed(() => {
      // Counting up the day of the month rolls over by itself, from 31 January to 1 February, and
      // stays right on days that do not have 24 hours.
      const tomorrow = new Date(clock.now())
      tomorrow.setDate(tomorrow.getDate() + 1)
      return byDay(items.value, localDate(clock), localDate(clock, tomorrow))
    }),
    /** The records that the phone still holds; nothing when the outbox cannot be read. */
    followUp: computed(() => {
      // Read only to subscribe, so the queue is split anew after news from the hub and after each
      // submitted list.
      void [news.value, sending.submitted.value]
      try {
        return PE_M_TODO_FLOW.split(hub.queueSummary())
      } catch {
        return undefined
      }
    }),
    // The address is opened only when it does not name the view yet, so showing the same view
    // twice does not navigate again.
    show(next: View) {
      view.value = next
      if (viewOfAddress() !== next) page.open(`#${next}`)
    },
    // The date is left standing, so the next item starts on the same day; title, time and note
    // begin empty.
    add() {
      const item = tidied(form.fields.peek())
      if (!item.title || sending.busy.peek()) return
      hush()
      form.keep({ items: [...items.peek(), item], title: '', clock: '', note: '' })
    },
    remove: (place: number) => setItems(items.peek().filter((_, at) => at !== place)),
    /** False: it has no title, and the form stays open. */
    saveEdit(): boolean {
      const open = edited.peek()
      if (!open?.item.title.trim()) return false
      hush()
      setItems(items.peek().map((item, at) => (at === open.place ? tidied(open.item) : item)))
      return true
    },
    // An open edit holds text that is not in the list yet, and submitting now would send the item
    // as it was before.
    submit() {
      if (edited.peek()) return say('warn', '请先保存修改或关闭编辑，再提交清单')
      hush()
      void sending.submit()
    },
  }
}
