/*
 * Builds the teacher's moves between test groups, all of them writing through the one `sheet`.
 * Moves pass `mayMove` first, which holds them back while the stopwatch runs or a result still
 * waits for its student; leaving the groups asks only for a stopped watch. Where a move asks a
 * question, the state may change before the answer, so the conditions are tested again afterwards.
 * Group positions count from 0 in the code and from 1 in the texts.
 */
import type { Desk } from '../desk.ts'
import type { ItemWork } from '../work/item.ts'
import { givenTo } from '../work/rows.ts'
import { hasUnassignedScore, NO_LANES, type TestingPlan } from '../work/work.ts'
import type { Groups } from './groups.ts'

/** What a teacher does with the testing plan. Each change of it, or of the group, empties the lanes. */
export interface Planning {
  /** Order, range or size; it is the whole class's turn after it. */
  changePlan(change: Partial<Omit<TestingPlan, 'groupIndex'>>): boolean
  /** -1 is the whole class. */
  turnTo(index: number): boolean
  /** The same, but asks before untested students are left behind. */
  chooseGroup(index: number): Promise<void>
  continueWithNext(): void
  skipGroup(): Promise<void>
  exitGroups(): Promise<void>
  /** Gives the results of a round to the group in the order of its list. */
  assignInOrder(): Promise<void>
}

const PLAN_NOT_KEPT = '测试安排没存到手机，原设置仍保留'
const LATER = '未测学生不会写入成绩，之后可从组选择器返回本组补测。'

export function createPlanning(desk: Desk, { sheet, commits }: ItemWork, groups: Groups): Planning {
  const { timing, refuse, flash, confirm } = desk
  const current = () => groups.plan.peek().groupIndex
  const isWaiting = () => hasUnassignedScore(sheet.work.peek())
  const agreesToSkip = (question: string) =>
    confirm(`确认暂跳本组未测学生，${question}${LATER}`, { label: '暂跳' })

  function mayMove(): boolean {
    if (timing.peek()) return refuse('请先结束本轮计时，再调整测试安排')
    return !isWaiting() || refuse('请先归属或撤销本轮待处理成绩，再调整测试安排')
  }

  /** Also while a result waits: it may be that of somebody from another group. */
  const mayExit = () => !timing.peek() || refuse('计时还没结束，请先结束本轮再回全班')

  function turnTo(index: number): boolean {
    if (!mayMove()) return false
    // An index without a group, -1 included, means the whole class.
    const groupIndex = groups.all.peek()[index] ? index : -1
    // Once a group is partly done, the whole class cannot be reached from here; `exitGroups` is
    // the way there.
    if (groupIndex === -1 && groups.hasPartial()) {
      return refuse('已有部分完成组，只能切换现有组；测试顺序、范围和每组人数已锁定')
    }
    // Turning to the current group succeeds without a write, so its lanes stay as they are.
    return (
      groupIndex === current() ||
      sheet.change({ groupIndex, ...NO_LANES }, '这组选择没存到手机，原设置仍保留')
    )
  }

  return {
    turnTo,
    changePlan(change) {
      if (!mayMove()) return false
      if (groups.hasPartial()) {
        return refuse('已有部分完成组，测试顺序、范围和每组人数已锁定；可切换现有组或回组补测')
      }
      // `groupIndex` and the lanes come after the spread, so nothing in `change` can override the
      // reset.
      return sheet.change({ ...change, groupIndex: -1, ...NO_LANES }, PLAN_NOT_KEPT)
    },
    async chooseGroup(index) {
      if (!mayMove()) return
      // Only going forward from an unfinished group asks; going back to an earlier one does not.
      const skips = groups.isUnfinished(groups.chosen.peek()) && index > current()
      if (!skips || (await agreesToSkip(`切换到第 ${index + 1} 组吗？`))) turnTo(index)
    },
    continueWithNext() {
      if (!mayMove()) return
      const chosen = groups.chosen.peek()
      // With the whole class chosen nobody counts as missing. A group of 8 with 5 done leaves 3,
      // and the teacher stays.
      const missing = chosen ? chosen.length - groups.done(chosen) : 0
      const next = groups.nextUnfinished()
      if (groups.all.peek().length === 0) refuse('当前范围没有可登记的学生，请调整性别范围或回电脑端核对名册')
      else if (missing > 0) {
        refuse(`本组还有 ${missing} 人还没记下；如有学生暂缺，请点击“暂跳本组未测学生”，之后可返回补测`)
      } else if (next < 0) flash('其他小组已全部记下，可核对并提交或返回未完成组补测')
      else sheet.change({ groupIndex: next, ...NO_LANES }, '下一组没存到手机，仍停留在原组')
    },
    async skipGroup() {
      if (!mayMove() || !groups.isUnfinished(groups.chosen.peek())) return
      const next = groups.nextUnfinished()
      if (next < 0) refuse('没有其他未完成组可继续；可从组选择器返回未完成组补测')
      else if (await agreesToSkip(`继续第 ${next + 1} 组吗？`)) turnTo(next)
    },
    async exitGroups() {
      if (!mayExit()) return
      const question = '还有组没测完，回全班后这些学生不写入成绩（之后可再来补测）。确定回全班？'
      // The stopwatch may have been started while the question was open, hence the second
      // `mayExit`.
      if (groups.hasPartial() && !((await confirm(question, { label: '回全班' })) && mayExit())) return
      // Writes directly, since `turnTo` would refuse -1 while a group is partly done.
      sheet.change({ groupIndex: -1, ...NO_LANES }, PLAN_NOT_KEPT)
    },
    async assignInOrder() {
      const [group, rows] = [groups.chosen.peek(), sheet.rows.peek()]
      const open = rows.filter(({ assigned }) => !assigned)
      if (group && groups.done(group) > 0)
        return void refuse('本组已有成绩，请逐条归属未测学生，避免覆盖已登记成绩')
      const mismatch = '人数或身份不匹配，请逐条归属'
      if (group?.length !== open.length || group.some(({ issue }) => issue)) return void refuse(mismatch)
      const question = '已现场核对：计次的实际到达顺序与本组名单顺序完全一致？确认后才会按顺序配对。'
      if (!(await confirm(question, { label: '按名单顺序配对' }))) return
      // Compared by identity: if the rows or the group were replaced during the question, the
      // teacher confirmed another pairing than the one about to be saved.
      if (sheet.rows.peek() !== rows || groups.chosen.peek() !== group) return void refuse(mismatch)
      const laps = rows.map((row) => {
        // A row that is already assigned has index -1 in `open`, finds no runner and stays
        // unchanged. With rows A (assigned), B and C, the group's first student gets B and the
        // second C.
        const runner = group[open.indexOf(row)]
        return runner ? givenTo(row, [runner]) : row
      })
      commits.withChange({ laps }, '顺序归属保存失败，原计次仍保留')
    },
  }
}
