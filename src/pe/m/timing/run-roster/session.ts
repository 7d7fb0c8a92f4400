/*
 * Holds the state of the roster panel and carries out what the teacher does there. An action reads
 * the heat afresh from the adapter, refuses with a message if it no longer fits, and otherwise
 * changes the page's data through the adapter; the session keeps no laps of its own. Stamps tell
 * whether the heat is still the one that a picked time or an undo step was about, and `epoch` does
 * the same for open sheets. After most actions `draw` is called, and it must call `show`, which
 * notes the stamp that the teacher sees.
 */
import type { SheetAction, SheetSource } from '../action-sheet.ts'
import type { GroupChoice, RunRosterAdapter } from './adapter.ts'
import { readChoice } from './groups.ts'
import { isOpen, planTap } from './rules.ts'
import { answerTo, type Heat, type PanelState, placeAndTime, readHeat, type Status } from './view.ts'

/** What the teacher does in the panel. Everything is checked against the page's data of that moment. */
export interface RosterSession {
  /**
   * One object that is changed in place, so a drawing has to read it anew each time.
   */
  readonly state: Readonly<PanelState>
  readonly adding: boolean
  readonly canUndo: boolean
  /** Reads the page's data for a drawing. */
  show(): Heat

  tap(key: string): void
  /** Chooses the time that the next student gets. */
  choose(lap: number): void
  setBind(bind: PanelState['bind']): void
  setInput(input: PanelState['input']): void
  press(key: string): void
  confirm(): void
  undo(): void
  regroup(change: Partial<GroupChoice>): void
  openLap(lap: number): Promise<void>
  setAdding(adding: boolean): void
  insert(text: string): void
  clearRound(): Promise<void>
  submit(): void

  refresh(): void
  say(text: string, tone?: 'warn' | 'ok'): void
  /**
   * Forgets the steps and the picked time without drawing; `refresh` draws but keeps the steps.
   */
  clearHistory(): void
}

/** What each part of the panel is drawn from. */
export interface RosterProps {
  adapter: RunRosterAdapter
  session: RosterSession
  heat: Heat
}

interface Deps {
  adapter: RunRosterAdapter
  /** The page's hub, asked for afresh each time. */
  hub: () => SheetSource | undefined
  /** The panel is still part of the page. */
  onPage: () => boolean
  draw: () => void
}

/**
 * One change that can be undone. `lap` is only a place in the list, so it means the same time only
 * while the heat still has this stamp.
 */
interface Step {
  kind: 'assign' | 'unassign'
  lap: number
  key: string
  /** The heat right after the step. */
  stamp: string
}

const CHOOSE_AGAIN = '计次或名单已变化，请重新选时间'

export function createRosterSession({ adapter, hub, onPage, draw }: Deps): RosterSession {
  const state: PanelState = { bind: 'next', input: 'name', digits: '', pick: undefined, message: undefined }
  let adding = false
  let steps: Step[] = []
  let pickStamp = ''
  let drawnStamp = ''
  /** Grows with everything after which an open sheet must not be answered any more. */
  let epoch = 0
  let clearing = false

  // The page's reason for refusing changes just now; an empty text means that it is free.
  const busy = () => adapter.busy?.() ?? ''

  // Also draws, so callers that end with it need no `draw` of their own. An empty text takes the
  // message away.
  function say(text: string, tone: Status['tone'] = 'warn'): void {
    state.message = text ? { text, tone } : undefined
    draw()
  }

  function refusePick(reason: string): void {
    state.pick = undefined
    say(reason)
  }

  /** The times are no longer those that earlier steps and open sheets were about. */
  function startAfresh(): void {
    steps = []
    state.pick = undefined
    epoch++
  }

  // Call it only after the page has accepted the change: the stamp is read here and has to include
  // it, or the step could not be undone.
  function bound(kind: Step['kind'], lap: number, key: string): void {
    steps.push({ kind, lap, key, stamp: readHeat(adapter).stamp })
    state.pick = undefined
    say('')
  }

  const pickHolds = ({ laps, stamp }: Heat) =>
    state.pick !== undefined && stamp === pickStamp && isOpen(laps[state.pick])

  // Does the opposite of a step, but only if the lap is still as the step left it: bound to this
  // student after an assignment, free after a return.
  function takeBack({ kind, lap, key }: Step): boolean {
    const now = readHeat(adapter).laps[lap]
    if (kind === 'assign') return now?.key === key && adapter.unassign(lap)
    return isOpen(now) && adapter.assign(lap, key)
  }

  function lapActions({ laps }: Heat, lap: number): SheetAction[] {
    const actions: SheetAction[] = []
    // `lap` counts from 0, so the runner behind lap 0 is shown as number 2. The last lap has
    // nobody to change with.
    if (lap + 1 < laps.length) actions.push({ k: 'swap', label: `和第 ${lap + 2} 名互换学生` })
    if (laps[lap]?.key) actions.push({ k: 'clear', label: '清掉这条的学生', hint: '下一个点的学生补上' })
    actions.push({ k: 'remove', label: '删掉这条成绩', hint: '多按的计次', tone: 'bad' })
    return actions
  }

  // True only when the new choice was taken over. A page with a `group` of its own decides by
  // itself; otherwise the change is laid over the saved choice, so `{ index: 1 }` keeps mode and
  // size. Without either, nothing can be chosen.
  function setGroup(change: Partial<GroupChoice>): boolean {
    const { group, localGroup } = adapter
    if (group || !localGroup) return group?.set(change) === true
    const isWaiting = adapter.rows().length > 0
    // Whoever ran along with another group is given the time among the whole class.
    if (isWaiting && change.mode !== 'all') say('先提交或删掉本轮成绩，再换「全班 / 分组」')
    else if (isWaiting && localGroup.isTiming?.()) say('请先结束计时，再换「全班 / 分组」')
    else return localGroup.save({ ...readChoice(localGroup.get()), ...change })
    return false
  }

  const session: RosterSession = {
    state,
    get adding() {
      return adding
    },
    get canUndo() {
      return steps.length > 0
    },
    show() {
      const heat = readHeat(adapter)
      if (state.pick !== undefined && !pickHolds(heat)) {
        // The state is set directly here, because `say` would draw and so call `show` again from
        // within a drawing.
        state.pick = undefined
        state.message = { text: CHOOSE_AGAIN, tone: 'warn' }
      }
      drawnStamp = heat.stamp
      return heat
    },
    tap(key) {
      const reason = busy()
      if (reason) return refusePick(reason)
      const heat = readHeat(adapter)
      const free = state.bind === 'free'
      // A stale choice is refused before the student is looked at, so that the time is not given
      // to someone by its old place.
      if (free && state.pick !== undefined && !pickHolds(heat)) return refusePick(CHOOSE_AGAIN)
      const student = heat.students.find((shown) => shown.key === key)
      if (!student) return
      const { name, off, sent } = student
      if (off) return say(`${name}：${off}，不能登记`)
      if (sent) return say(`${name} 本项目${sent}；要改请到电脑核对`)
      const plan = planTap(heat.laps, key)
      if (plan.kind === 'empty') return say('先开始计时并在冲线时点「计次」，再按顺序点学生')
      if (plan.kind === 'full') return say('成绩都对上学生了：先计次；点错的学生再点一下就能取消')
      if (plan.kind === 'unassign') {
        if (!adapter.unassign(plan.index)) return draw()
        return bound('unassign', plan.index, key)
      }
      // In free mode the plan only tells that some time is open; which one is up to the teacher,
      // and without a choice nothing is bound.
      const lap = free ? state.pick : plan.index
      if (lap === undefined) return say('先选一条未用时间，再点学生')
      if (!adapter.assign(lap, key)) return refusePick('这条计次没有登记成功，请核对后重选')
      bound('assign', lap, key)
    },
    choose(lap) {
      const reason = busy()
      if (reason) return refusePick(reason)
      const { laps, stamp } = readHeat(adapter)
      // The place comes from what was last drawn. If the heat has changed since, the same place
      // may hold another time.
      if (stamp !== drawnStamp || !isOpen(laps[lap])) {
        return refusePick('这条时间已使用或已变化，请重选')
      }
      state.pick = lap
      pickStamp = stamp
      say('')
    },
    setBind(bind) {
      state.bind = bind
      state.pick = undefined
      say('')
    },
    setInput(input) {
      state.input = input
      state.digits = ''
      draw()
    },
    press(key) {
      if (key === '清空') state.digits = ''
      else if (key === '⌫') state.digits = state.digits.slice(0, -1)
      else if (state.digits.length < 2) state.digits += key
      draw()
    },
    confirm() {
      const { key } = answerTo(state.digits, readHeat(adapter))
      if (key === undefined) return
      // Cleared before the tap, so that the drawing which the tap brings about already shows an
      // empty entry.
      state.digits = ''
      session.tap(key)
    },
    undo() {
      // The step is put back when the page is busy or does not carry out the undo, so it can be
      // tried again. It is dropped when the heat has changed. Undoing a step brings back the heat
      // that the step before it noted, which is why several can be undone in a row.
      const step = steps.pop()
      if (!step) return
      const reason = busy()
      if (reason) {
        steps.push(step)
        return say(reason)
      }
      if (readHeat(adapter).stamp !== step.stamp) {
        return refusePick('计次或名单已变化，不能撤销旧操作，请核对当前绑定')
      }
      if (!takeBack(step)) {
        steps.push(step)
        return say('撤销没有生效，请核对当前绑定')
      }
      state.pick = undefined
      say('')
    },
    regroup(change) {
      // The picked time is dropped even if the change of group is then refused.
      state.pick = undefined
      if (setGroup(change)) {
        startAfresh()
        // Whoever only changes the size still has to read what the panel said.
        if (change.size === undefined) state.message = undefined
      }
      draw()
    },

    async openLap(lap) {
      const { rowsList } = adapter
      // Noted before the sheet opens, to be compared once the answer is there; the heat may change
      // while the teacher is choosing.
      const [before, started] = [readHeat(adapter), epoch]
      const sheet = hub()
      if (!rowsList || !sheet || !before.laps[lap]) return
      if (busy()) return say(busy())
      const title = placeAndTime(before.laps, lap, adapter.unit).trim()
      const answer = await sheet.sheet(title, lapActions(before, lap))
      if (answer !== 'swap' && answer !== 'clear' && answer !== 'remove') return
      // Asked again, as the page may have become busy while the sheet was open.
      if (busy()) return say(busy())
      const { laps, students, stamp } = readHeat(adapter)
      if (!onPage() || epoch !== started || stamp !== before.stamp) {
        return say('计次或名单已变化，请重新打开这条的操作')
      }
      // A swap concerns two laps and the other actions one: for lap 0 these are laps 0 and 1, or
      // lap 0 alone. Each runner on them must still be listed and be neither excluded nor sent.
      const touched = laps.slice(lap, answer === 'swap' ? lap + 2 : lap + 1)
      const free = ({ key }: { key: string }) =>
        !key || students.some((student) => student.key === key && !student.off && !student.sent)
      if (!touched.every(free)) return say('学生状态已变化，不能修改这条计次，请核对')
      // The steps name laps by place, and places or runners are about to change, so none of them
      // can be undone any more.
      steps = []
      state.pick = undefined
      // The three answers are also the names of the list's methods.
      rowsList[answer](lap)
      draw()
    },
    setAdding(next) {
      adding = next
      draw()
    },
    insert(text) {
      if (busy()) return say(busy())
      const typed = text.trim()
      if (!typed) return
      // A page whose list has no `insert` ends here as well, just like a time that was not
      // accepted.
      if (!adapter.rowsList?.insert?.(typed)) return say('时间格式不对，没有补上')
      adding = false
      steps = []
      state.pick = undefined
      draw()
    },
    async clearRound() {
      const { clearRound } = adapter
      const sheet = hub()
      const count = clearRound?.count() ?? 0
      // `clearing` keeps a second question from opening over the first; it is released in
      // `finally`, whichever way this ends.
      if (clearing || !clearRound || !sheet || count <= 0) return
      const [{ stamp }, started] = [readHeat(adapter), epoch]
      clearing = true
      try {
        const answer = await sheet.sheet('清除本轮计时？', [
          { k: 'clear', label: `清除 ${count} 条计时成绩`, hint: '只清除本轮尚未提交的计次。', tone: 'bad' },
        ])
        if (answer !== 'clear' || !onPage()) return
        // Clears only what the question was about: the number of times, the heat and the epoch
        // must all be as they were when it was asked.
        if (epoch !== started || clearRound.count() !== count || readHeat(adapter).stamp !== stamp) {
          return say('计次或名单已变化，请重新核对后清除')
        }
        if (!clearRound.run()) return
        adding = false
        startAfresh()
        say(`已清除 ${count} 条计时成绩`, 'ok')
      } catch {
        say('清除未能保存，请重新核对原成绩')
      } finally {
        clearing = false
      }
    },
    submit() {
      // Comes before the page's own submitting, so that by then no step or open sheet can still
      // act on these times.
      startAfresh()
      adapter.submit?.run()
    },

    refresh() {
      state.pick = undefined
      // Open sheets are void from now on even if the data turns out to be the same. The steps may
      // stay, because `undo` compares stamps.
      epoch++
      draw()
    },
    say,
    clearHistory: startAfresh,
  }
  return session
}
