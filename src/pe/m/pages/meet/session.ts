/*
 * Holds the state of the meet page as signals and carries out its actions. The configuration and
 * the kind give the list, the chosen position gives the shown object, and that object with its
 * stored marker and receipt gives the standing that locks or frees it. A submission compares the
 * object with a fresh configuration before the marker is written and the result handed over. The
 * marker then keeps the object locked until a re-read finds it settled, or its receipt given up,
 * and removes it.
 */
import { batch, computed, signal } from '@preact/signals'
import { sameData } from '../../../../kit/text/canonical-text.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { Message } from '../../recording/messages.ts'
import { PageEnded } from '../../recording/page-life.ts'
import { hasNews, inputError, messageOf, oldTexts, type Texts, withText } from './form.ts'
import { type MarkerDeps, openMarkers } from './markers.ts'
import { isSettled, MARKER_ERROR, receiptWords, standingOf } from './standing.ts'
import { findFresh, type Kind, type MeetObject, normalize } from './tasks.ts'

interface Deps extends MarkerDeps {
  hub: MarkerDeps['hub'] & Pick<MHub, 'getConfig' | 'connection' | 'queuedText'>
  ask(question: string): Promise<boolean>
}

export type MeetSession = ReturnType<typeof createSession>

type Operation = 'submit' | 'reread'

const LEAVE_QUESTION = '当前登记还有未提交的输入。离开后会放弃本次修改，确定离开吗？'
const REREAD_QUESTION =
  '重新读取会重置本页未提交的输入。手机待传原件和电脑赛事原账不会因此删除。请先核对待传记录与电脑原账，再继续读取？'
const GONE = '原场次已移除或无法唯一确认，请回电脑核对；如只是重新编排过，重新打开本页即可'
const DELIVERED = '已送达电脑待入库区，等待电脑赛事原账确认；已送达不等于已入原账。'

/** For the middle of a sentence. */
const reasonOf = (error: unknown, otherwise: string) => errorText(error, otherwise).replace(/。$/, '')

function failureWords(operation: Operation, error: unknown): string {
  const hasEnded = error instanceof PageEnded
  if (operation === 'reread') {
    const reason = hasEnded ? '教师或配对电脑已切换，请返回后重新进入' : reasonOf(error, '请检查电脑连接')
    return `读取失败：${reason}。当前输入仍保留。`
  }
  const reason = hasEnded ? '教师或电脑作用域已切换，请核对原始登记' : reasonOf(error, '请稍后重试')
  return `提交未完成：${reason}。当前输入仍保留；${hasEnded ? '请先核对待传记录和电脑原账。' : '可修正后再试。'}`
}

export function createSession(deps: Deps) {
  const { hub, life, ask } = deps
  const markers = openMarkers(deps)
  // Interrupted hand-overs come first, so that their receipts can be asked for in the same go.
  // Failures are swallowed: a re-read goes on with the receipts the phone has.
  const catchUp = () =>
    markers
      .finishInterrupted()
      .then(markers.askReceipts)
      .catch(() => undefined)
  void catchUp()
  const config = signal(life.config)
  const live = hub.connection().mode === 'connected'
  const kind = signal<Kind>('team')
  const selected = signal({ team: 0, perf: 0, santiao: 0 })
  // Undefined until something is typed; `texts` then falls back to the computer's old values.
  const typed = signal<Texts>()
  /** What the last action had to say; without it the object's guidance stands. */
  const status = signal<Message>()
  const running = signal<Operation>()
  /** Counts the forms that were drawn anew. */
  const drawn = signal(0)
  const heldBack = signal(false)

  const list = computed(() => normalize(config.value, kind.value, live))
  // Falls back to the first object when the list has become shorter than the chosen position.
  const shown = computed(() => list.value.objects[selected.value[kind.value]] ?? list.value.objects[0])
  const standing = computed(() => {
    if (!shown.value) return undefined
    const marker = markers.of(shown.value.markerId)
    return standingOf(shown.value, marker, markers.receiptOf(marker))
  })
  const texts = computed(() => typed.value ?? (shown.value ? oldTexts(shown.value) : {}))

  const warn = (text: string) => {
    status.value = { tone: 'warn', text }
  }
  // A locked object has no input to lose, whatever its fields show.
  const hasInput = () => {
    const object = shown.peek()
    return object !== undefined && !standing.peek()?.locked && !sameData(texts.peek(), oldTexts(object))
  }
  const mayLeave = async () => !running.peek() && (!hasInput() || (await ask(LEAVE_QUESTION)))
  // Without a position, a kind opens where it was last left. The batch keeps the page from drawing
  // the new object with the old texts, and `drawn` makes it build the fields anew.
  const show = (next: Kind, position = selected.peek()[next]) =>
    batch(() => {
      kind.value = next
      selected.value = { ...selected.peek(), [next]: position }
      typed.value = undefined
      status.value = undefined
      heldBack.value = false
      drawn.value++
    })

  // Turns a failure into a warning instead of rejecting. On success `work` has to replace or clear
  // the waiting text itself.
  async function run(operation: Operation, waiting: string, work: () => Promise<void>): Promise<void> {
    running.value = operation
    status.value = { text: waiting }
    try {
      await work()
    } catch (error) {
      warn(failureWords(operation, error))
    } finally {
      running.value = undefined
    }
  }

  async function send(object: MeetObject): Promise<void> {
    const message = messageOf(object, texts.peek())
    const fresh = findFresh(normalize(await life.wait(hub.getConfig(true)), object.kind), object)
    // Any difference in the task stops the submission, a new old value or revision included. A
    // missing or doubled object gives undefined here, which differs from every task.
    if (JSON.stringify(fresh?.task) !== JSON.stringify(object.task)) {
      throw new Error('电脑赛事对象、旧值或修订号已有变化，请刷新后核对')
    }
    const reply = await markers.submit(object, message)
    status.value = reply.queued
      ? { text: `${hub.queuedText('赛事登记', reply)}；输入内容仍保留在本页。` }
      : { tone: 'ok', text: DELIVERED }
  }

  async function reread(object: MeetObject): Promise<void> {
    await catchUp()
    // The marker's raw text, compared again after the wait below: a marker written or changed
    // meanwhile must not be removed unseen.
    const known = markers.textOf(object.markerId)
    const marker = markers.of(object.markerId)
    if (marker === 'unreadable') throw new Error(MARKER_ERROR)
    const present = await life.wait(hub.getConfig(true))
    const freshList = normalize(present, object.kind)
    const fresh = findFresh(freshList, object)
    // The task key joins the ids with colons, so "a:b" and "c" read like "a" and "b:c". The marker
    // id keeps them apart, and it also catches a missing object.
    if (fresh?.markerId !== object.markerId) throw new Error(GONE)
    if (markers.textOf(object.markerId) !== known) throw new Error('提交状态已变化，请先核对待传记录')
    // A marker with a number needs a receipt that says committed or failed, unless that receipt
    // was given up. One without a number at revision 0 is held back while the fresh revision is 0,
    // and freed at 1.
    if (marker && !markers.isForgotten(marker) && !isSettled(marker, markers.receiptOf(marker), fresh)) {
      heldBack.value = true
      throw new Error('原登记尚未确认，请查待传记录与电脑原账，暂不解锁重复提交')
    }
    // Together, so that the object is not drawn unlocked with its old values. The position comes
    // from the fresh list, where the order may differ.
    batch(() => {
      markers.remove(object.markerId)
      config.value = present
      show(object.kind, freshList.objects.indexOf(fresh))
    })
  }

  return {
    kind,
    list,
    shown,
    standing,
    texts,
    status,
    running,
    drawn,
    /** A re-read found the earlier submission unsettled. */
    heldBack,
    hasInput,
    mayLeave,

    async chooseKind(next: Kind) {
      if (next !== kind.peek() && (await mayLeave())) show(next)
    },
    async chooseObject(position: number) {
      if (await mayLeave()) show(kind.peek(), position)
    },
    type(name: string, text: string) {
      const object = shown.peek()
      if (!object) return
      typed.value = withText(object, texts.peek(), name, text)
      status.value = undefined
    },

    async submit() {
      const object = shown.peek()
      // The lock is enforced here, whatever the button allows.
      if (!object || running.peek() || standing.peek()?.locked) return
      const error = inputError(object, texts.peek())
      if (error) warn(error)
      else if (!hasNews(object, texts.peek())) warn('还没有填写新的结果')
      else await run('submit', '正在重新核对电脑赛事对象…', () => send(object))
    },

    async refreshReceipt() {
      const qid = standing.peek()?.qid
      // No number means nothing to ask about. Interrupted results are handed over first, since the
      // computer cannot answer for one it has not been sent.
      if (!qid) return
      status.value = { text: '正在查询电脑业务入账结果…' }
      const answer: Message = await markers
        .finishInterrupted()
        .then(() => life.wait(hub.refreshReceipts([qid])))
        .then(
          () => receiptWords(hub.receipt(qid)),
          (error) => ({
            tone: 'warn',
            text: `回执查询失败：${reasonOf(error, '请检查电脑连接')}。手机原始登记仍保留。`,
          }),
        )
      // This action does not set `running`, so another object may have been chosen meanwhile; the
      // answer is then dropped.
      if (standing.peek()?.qid === qid) status.value = answer
    },

    async refreshTasks() {
      const object = shown.peek()
      if (!object || running.peek() || !(await ask(REREAD_QUESTION))) return
      await run('reread', '正在重新读取电脑赛事任务…', () => reread(object))
    },
  }
}
