/*
 * Reads the sentence in the field and answers with a card, or parks it when its student is
 * unclear. A confirmed card hands its order to the execution; assigning a student turns a parked
 * sentence into such a card again. Execution and undo share one scope, one hand-over and the
 * stored log, and report through the same tip. Checking, confirming, undoing and every change to
 * the parked list first pass `begin`, and do nothing if the scope is not ready. `start` belongs
 * after the first drawing and resumes what an earlier page left unfinished.
 */
import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { QuickPending } from '../../../../quick-command/command.ts'
import { attachStudent, commandOf } from '../../../../quick-command/confirm-card.ts'
import { parse } from '../../../../quick-command/parse.ts'
import type { QuickRosterEntry } from '../../../../quick-command/roster.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { WithOutboxStorage } from '../../../hub/outbox/storage/locked-storage.ts'
import { followDay } from '../../../recording/day.ts'
import { createMessages, type Message } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { createHandOver } from '../../../recording/sending/hand-over.ts'
import type { Pinyin } from '../../../score-entry/pinyin/pinyin.ts'
import { looksLikeScore } from '../../../score-entry/text/detect.ts'
import type { School } from '../school.ts'
import { contextOf } from './context.ts'
import { MOST_PARKED, openLog, openParked, type ParkedSentence, type QuickLogEntry } from './entries.ts'
import { createExecution, type Order } from './execution.ts'
import { createBoxScope, type Tell } from './scope.ts'
import { createUndo } from './undo.ts'
import { leaveFor, needsClass, type Way } from './ways-on.ts'

const TIP_MS = 4000
const NOT_CHANGED = '待归属箱没有更新，请先检查本机存储'

/** What stands under the sentence. */
export type Card =
  | { kind: 'confirm'; order: Order }
  | { kind: 'scores'; text: string }
  | { kind: 'classes'; way: Way }
  | { kind: 'unclear'; hint: readonly string[] }

/** The command box. Nothing is recorded before its card is confirmed, and no student is ever guessed. */
export interface Box {
  readonly sentence: Signal<string>
  readonly card: ReadonlySignal<Card | undefined>
  readonly tip: ReadonlySignal<Message | undefined>
  readonly parked: ReadonlySignal<readonly ParkedSentence[]>
  readonly log: ReadonlySignal<readonly QuickLogEntry[]>
  readonly executing: ReadonlySignal<boolean>
  /** The log entry that is being taken back. */
  readonly undoing: ReadonlySignal<string | undefined>
  /** What can wait for the first drawing. */
  start(): void
  check(): void
  cancel(): void
  confirm(): Promise<void>
  undo(id: string): Promise<void>
  /** Opens another page; asks for the class first where that page needs one. */
  go(way: Way): void
  /** Unfolds the students of one parked sentence, or folds them again. */
  toggle(id: string): void
  assign(id: string, student: QuickRosterEntry): void
  discard(id: string): void
}

interface Deps {
  env: Env
  hub: MHub
  life: PageLife
  school: School
  pinyin: Pick<Pinyin, 'load' | 'isReady' | 'match'>
  withOutboxStorage: WithOutboxStorage
  forward(address: string): void
}

export function createBox({ env, hub, life, school, pinyin, withOutboxStorage, forward }: Deps): Box {
  const { clock } = env
  const { message, say, hush } = createMessages(clock)
  // Only a tip that is not `bad` is given the four seconds; a failure is passed on without a time
  // limit.
  const tell: Tell = (tone, text) => say(tone, text, tone === 'bad' ? {} : { ms: TIP_MS })
  const scope = createBoxScope(env, { hub, life, tell })
  const parked = openParked(env.local, scope)
  const log = openLog(env.local, scope)
  const handOver = createHandOver(env, { hub, life })
  // A function, not a value: roster, active class, pinyin table and time can all change between
  // two readings.
  const context = () => contextOf(school, pinyin, clock.now())
  const sentence = signal('')
  const card = signal<Card | undefined>(undefined)

  const undo = createUndo({ clock, hub, withOutboxStorage, scope, handOver, log, tell })
  const execution = createExecution({
    hub,
    scope,
    school,
    handOver,
    log,
    parked,
    tell,
    context,
    // Addresses opened by a command also pass through `go`, so the class is asked for where the
    // page needs one.
    open: (address) => go({ address }),
    spent,
  })

  // A card that was left open over night would still say 今天.
  followDay({ clock, page: env.page, life }, (today) => {
    const shown = card.peek()
    if (shown?.kind !== 'confirm') return
    const { order } = shown
    // Only the command is renewed; the sentence and `parkedId` stay with the order. A new object
    // is needed because a signal informs its readers only when its value is replaced.
    card.value = { kind: 'confirm', order: { ...order, command: commandOf(order.command, today) } }
  })

  /** A new step begins: what was said of the last one goes. */
  function begin(): boolean {
    hush()
    return scope.ready()
  }

  function check(): void {
    if (!begin()) return
    const text = sentence.value.trim()
    // The order of the cases matters. Text that looks like scores is tested before `pending`, so a
    // score line with an unknown name leads to the score pages and is not parked. An empty field
    // merely clears the card.
    const read = parse(text, context())
    if (!text) card.value = undefined
    else if (read.ok) card.value = { kind: 'confirm', order: { command: read.cmd, sentence: text } }
    else if (looksLikeScore(text)) card.value = { kind: 'scores', text }
    else if ('pending' in read) park(read.pending)
    else card.value = { kind: 'unclear', hint: read.hint }
  }

  function park(pending: QuickPending): void {
    card.value = undefined
    const entry = { at: new Date(clock.now()).toISOString(), ...pending }
    // `slice` keeps the end of the list: with 50 entries held, a 51st pushes out the oldest. A
    // false result means nothing was stored.
    if (!parked.change((entries) => [...entries, entry].slice(-MOST_PARKED))) {
      tell('bad', '这句没能存入待归属箱，输入仍保留；请先检查本机存储')
      return
    }
    // The field is emptied only once the sentence is stored, so that it is at no time in neither
    // place.
    sentence.value = ''
    tell('warn', parkedText(pending))
  }

  /** What the teacher has begun while the record was on its way stays. */
  function spent(order: Order): void {
    // Card and field are compared separately. If 王浩宇迟到 was sent and the teacher has meanwhile
    // typed 张三迟到, the old card goes but the new text stays.
    if (card.value?.kind === 'confirm' && card.value.order.sentence === order.sentence) card.value = undefined
    if (sentence.value.trim() === order.sentence) sentence.value = ''
  }

  function go(way: Way): void {
    const cls = school.active.value
    // Scores are carried over only if the field still holds the very text the card was made from.
    // After an edit, the old text would be registered in place of the new.
    if (way.scoreText && !(scope.holds() && sentence.value.trim() === way.scoreText)) {
      tell('warn', '输入或连接已变化，请重新核对。')
    } else if (!cls && needsClass(way)) card.value = { kind: 'classes', way }
    else leaveFor(env, { hub, tell, forward }, way, cls)
  }

  function assign(id: string, student: QuickRosterEntry): void {
    const entry = begin() && parked.find(id)
    if (!entry) return
    // Today's date goes along because the sentence may have been parked on an earlier day; the
    // card then names that day.
    const attached = attachStudent(entry.cmd, student, hub.localDate())
    if (!attached.ok) {
      tell('bad', attached.error)
      return
    }
    // The entry is folded, not removed: if the teacher cancels the card, the sentence is still
    // parked. `parkedId` tells the execution which entry the order came from.
    parked.amend(id, { open: false })
    card.value = { kind: 'confirm', order: { command: attached.cmd, sentence: entry.text, parkedId: id } }
  }

  /** The page was drawn from the phone's copy, whose roster and board may be days old. */
  async function catchUp(): Promise<void> {
    if (hub.connection().mode === 'cached') school.config.value = await scope.wait(hub.getConfig())
  }

  /** The first reading works out how every name sounds: the teacher's own sentence should not wait for that. */
  async function learnNames(): Promise<void> {
    await pinyin.load()
    parse('张三有进步', context())
  }

  return {
    sentence,
    card,
    tip: message,
    parked: parked.entries,
    log: log.entries,
    executing: execution.busy,
    undoing: undo.busyWith,
    check,
    go,
    assign,
    start() {
      // The four tasks are independent. `allSettled` lets the others finish when one fails, and no
      // rejection is left unhandled.
      void Promise.allSettled([execution.resume(), undo.resume(), catchUp(), learnNames()])
    },
    cancel() {
      // Only the card goes. The text in the field and a parked sentence behind the card both stay.
      card.value = undefined
    },
    async confirm() {
      // The card is tested before `begin`, so a press without a card to confirm does not wipe the
      // current tip.
      if (card.value?.kind === 'confirm' && begin()) await execution.run(card.value.order)
    },
    async undo(id) {
      if (begin()) await undo.run(id)
    },
    toggle(id) {
      // Every entry is rewritten, so at most one is unfolded: opening B folds A, and pressing B
      // again folds B as well.
      const unfold = (entry: ParkedSentence) => ({ ...entry, open: entry.id === id && !entry.open })
      if (begin() && !parked.change((entries) => entries.map(unfold))) tell('bad', NOT_CHANGED)
    },
    discard(id) {
      if (begin() && !parked.remove(id)) tell('bad', NOT_CHANGED)
    },
  }
}

/**
 * No candidates means that the roster does not know the name; otherwise several students share it.
 * Both texts tell the teacher to open the entry and choose.
 */
function parkedText({ rawName, candidates }: QuickPending): string {
  return candidates.length > 0
    ? `名册里有多个「${rawName}」，已存入待归属箱，点开指定是哪一位`
    : `名册里认不出「${rawName}」，已存入待归属箱，点开指定学生后执行`
}
