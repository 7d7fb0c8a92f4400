import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Clock } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Message, Say } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { RollCall } from '../records/draft.ts'
import { sayNotKept, type Work } from '../records/work.ts'
import { leaveMark, type Mark, NO_MARKS, type Pupil, simpleMark, stateOf, withMark } from './marks.ts'
import { type AwayWord, markFor } from './names.ts'

export interface LeavePanelAt {
  pupil: Pupil
  kind: '请假' | '见习'
  reason: string
  returnDate: string
}

/** What a teacher does with the list while the class is called. */
export interface Marking {
  /** The student who was just made present again. */
  readonly lit: ReadonlySignal<string>
  readonly panel: ReadonlySignal<LeavePanelAt | undefined>
  /** What stands in the field for names. */
  readonly typed: Signal<string>
  tap(pupil: Pupil): void
  hold(pupil: Pupil): Promise<void>
  makePresent(pupil: Pupil): void
  /**
   * The student was picked by a dictated or typed name, perhaps with a word on why they are away. That word counts
   * only beside a name that is `certain`.
   */
  pick(pupil: Pupil, word: AwayWord | undefined, certain: boolean): void
  confirmLeave(kind: '请假' | '见习', reason: string, returnDate: string): void
  closePanel(): void
  reset(): void
  chooseDate(date: string): void
}

interface Deps {
  clock: Pick<Clock, 'after'>
  hub: Pick<MHub, 'sheet' | 'snack' | 'localDate'>
  life: Pick<PageLife, 'holds'>
  work: Work
  locked: ReadonlySignal<boolean>
  say: Say
  hush(): void
  reload: Message['action']
  /** The day of the lesson, which cannot be changed. */
  lessonDate: string | undefined
}

const LIT_MS = 900

export function createMarking(deps: Deps): Marking & { change(next: Partial<RollCall>): boolean } {
  const { clock, hub, life, work, locked, say, lessonDate } = deps
  const lit = signal('')
  const panel = signal<LeavePanelAt | undefined>(undefined)
  const typed = signal('')

  const open = () => !locked.peek() && life.holds()

  const change = (part: Partial<RollCall>): boolean => {
    if (!open()) return false
    deps.hush()
    const next = { ...work.now.peek(), ...(part.marks && { markedOn: hub.localDate() }), ...part }
    // A draft of a day on which everybody is present would bring that day's date along to the next one.
    const isFresh = next.marks.size === 0 && !next.submission && next.date === (lessonDate ?? hub.localDate())
    if (isFresh ? work.finish(next) : work.change(next)) return true
    sayNotKept(work, say, deps.reload)
    return false
  }
  const set = (pupil: Pupil, mark?: Mark) =>
    change({ marks: withMark(work.now.peek().marks, pupil.key, mark) })

  const makePresent = (pupil: Pupil) => {
    if (!set(pupil)) return
    lit.value = pupil.key
    clock.after(LIT_MS, () => {
      if (lit.peek() === pupil.key) lit.value = ''
    })
  }

  const openPanel = (pupil: Pupil, kind?: '请假' | '见习') => {
    if (!open()) return
    const { state, reason = '', returnDate = '' } = work.now.peek().marks.get(pupil.key) ?? {}
    panel.value = { pupil, kind: kind ?? (state === '见习' ? state : '请假'), reason, returnDate }
  }

  return {
    lit,
    panel,
    typed,
    change,
    makePresent,
    tap(pupil) {
      const state = stateOf(work.now.peek().marks, pupil)
      if (state === '到齐' || state === '迟到') set(pupil, simpleMark('缺勤'))
      else openPanel(pupil)
    },
    async hold(pupil) {
      if (!open()) return
      const title = `${pupil.name || pupil.key}${pupil.number && `（${pupil.number}号）`}`
      const picked = await hub.sheet(title, [
        { k: 'late', label: '标迟到', hint: '橙格，提交时计迟到' },
        { k: 'watch', label: '见习登记', hint: '到场但不参练（如特异体质/伤病），填原因' },
        { k: 'leave', label: '请假登记', hint: '填原因和预计返校日期' },
      ])
      if (picked === 'late') set(pupil, simpleMark('迟到'))
      if (picked === 'watch') openPanel(pupil, '见习')
      if (picked === 'leave') openPanel(pupil, '请假')
    },
    pick(pupil, word, certain) {
      typed.value = ''
      const mark = markFor(word)
      if (!mark) return makePresent(pupil)
      // A tap adds a reason to a leave only: it makes a late student absent.
      const isLeave = mark.reason !== ''
      const what = isLeave ? '请假' : mark.state
      if (!certain) say('warn', `${what}需说「姓名+${word}」，例如「李丽${word}」`)
      else if (!set(pupil, mark)) return
      else if (isLeave) say('ok', `${pupil.name} 已记${word}（点Ta可补原因/返校日期）`)
      else say('ok', `${pupil.name} 已记${mark.state}`)
    },
    confirmLeave(kind, reason, returnDate) {
      const at = panel.peek()
      panel.value = undefined
      if (at) set(at.pupil, leaveMark(kind, reason, returnDate))
    },
    closePanel() {
      panel.value = undefined
    },
    reset() {
      const { marks: before, markedOn } = work.now.peek()
      if (before.size === 0 || !change({ marks: NO_MARKS })) return
      hub.snack('已重置为全员到齐；原有标记已清除，可重新点选', {
        onClick() {
          // Whoever was marked since then keeps that mark.
          const { marks } = work.now.peek()
          change({ marks: new Map([...before, ...marks]), ...(marks.size === 0 && { markedOn }) })
        },
      })
    },
    chooseDate(date) {
      const { date: kept, marks, markedOn } = work.now.peek()
      if (!date || date === kept || !open()) return
      if (lessonDate) say('warn', `本节课日期固定为 ${lessonDate}；请从今日课切换课次`)
      else if (date > hub.localDate()) say('warn', `未到上课日不能点名（${date}），已退回 ${kept}`)
      else {
        deps.hush()
        // Whoever was marked before that day was away on another one.
        const isOthers = marks.size > 0 && markedOn < date
        if (isOthers && !work.putUnderItsDay()) return sayNotKept(work, say, deps.reload)
        const isEmpty = isOthers || marks.size === 0
        if (isEmpty && work.takeFromItsDay(date)) return
        if (change({ date })) work.notice.value = ''
      }
    },
  }
}
