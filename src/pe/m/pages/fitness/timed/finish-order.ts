/*
 * Links the times of a round with the students who ran them. The adapter shows the roster the
 * current rows and students and turns its taps into changes of ownership, while the row actions
 * swap, clear or remove a time already listed. Assigning, clearing and swapping each build a new
 * list of rows and store it with one change of the sheet, whose outcome is handed back to the
 * caller. The group settings go through the planning and are held back while rows or a running
 * timing depend on them.
 */
import type { RunRosterAdapter, RunRosterStudent } from '../../../timing/run-roster/adapter.ts'
import { scoreTimingTable } from '../../../timing/run-roster/rules.ts'
import type { Assigning } from '../assign/assigning.ts'
import type { StudentMenu } from '../assign/student-menu.ts'
import type { Desk } from '../desk.ts'
import type { Groups } from '../groups/groups.ts'
import type { Planning } from '../groups/planning.ts'
import { type Pupil, studentIdentityError } from '../opening/pupils.ts'
import { fitnessComputerValue } from '../overview/computer-values.ts'
import { ladderOf } from '../overview/grades.ts'
import type { ItemWork } from '../work/item.ts'
import { givenTo, replaced, valueText } from '../work/rows.ts'
import { completionText } from '../work/standing.ts'
import { type FitnessLap, groupSizeOf } from '../work/work.ts'

/** Giving the times of a run to its runners in the order of finishing. Nothing is sent until the teacher submits. */
export interface FinishOrder {
  readonly adapter: RunRosterAdapter
  /** Asks what is to be done with a time. True when the rows have changed. */
  rowActions(row: FitnessLap): Promise<boolean>
}

interface Parts {
  groups: Groups
  planning: Planning
  assigning: Assigning
  menu: StudentMenu
}

/**
 * A score of 59 is marked as low, 60 is not.
 */
const PASS_MARK = 60

export function createFinishOrder(desk: Desk, { sheet, standing }: ItemWork, parts: Parts): FinishOrder {
  const { hub, test, timing, refuse } = desk
  const { groups, planning, assigning, menu } = parts
  const { project, rows } = sheet

  // The first reason that applies is shown, and an empty text means the student can take part.
  // Without a chosen group nobody is left out for his group.
  function absence(pupil: Pupil): string {
    if (pupil.issue) return '名册待核对'
    if (!sheet.eligible.includes(pupil)) return '本项目不适用'
    return groups.chosen.value?.includes(pupil) === false ? '不在本组' : ''
  }

  // The computer's value is looked up only when the student has no completion state here. A draft
  // gives no sent text, as it has not been submitted.
  function runner(pupil: Pupil): RunRosterStudent {
    const state = standing.completion(pupil.key)
    const booked = state ? '' : fitnessComputerValue(desk, sheet, pupil)
    return {
      key: pupil.key,
      number: pupil.number,
      name: hub.displayName(pupil.name),
      off: absence(pupil),
      sent: state === 'draft' ? '' : completionText(state),
      done: booked && `电脑已有 ${booked}`,
    }
  }

  // The position refers to the rows at the moment of the tap. If the row or the student cannot be
  // found, nothing changes and no message appears.
  function assign(at: number, key: string): boolean {
    const [row, pupil] = [rows.peek()[at], sheet.pupil(key)]
    if (!row || !pupil) return false
    if (pupil.issue) return refuse(studentIdentityError(pupil))
    if (!sheet.eligible.includes(pupil)) return refuse('该学生不适用当前项目')
    // The state is asked with this row in hand: a draft is refused as belonging to another time,
    // "current" may go on, and any other state points to a result that has to be checked on the
    // computer.
    const state = standing.completion(key, row)
    if (state === 'draft') return refuse('该学生已对上另一条成绩，再点一下他可以先取消')
    if (state && state !== 'current') return refuse('该学生本项目已有成绩，请到电脑核对')
    const laps = replaced(rows.peek(), row, givenTo(row, [pupil]))
    return sheet.change({ laps }, '没存到手机，这次没有记上，请重试')
  }

  function free(row: FitnessLap | undefined): boolean {
    if (!row?.assigned) return false
    return sheet.change(
      { laps: replaced(rows.peek(), row, givenTo(row, [])) },
      '没存到手机，取消没有生效，请重试',
    )
  }

  // Both rows are exchanged in one list and stored once, so a half-done swap is never stored. The
  // owners come from the rows as passed in, not from the half-changed list: with k1 on the first
  // and k2 on the second, the first gets k2 and the second k1. A row without a student hands on
  // its emptiness.
  function swap(row: FitnessLap, next: FitnessLap): boolean {
    const owners = ({ ids }: FitnessLap) => ids.flatMap((key) => sheet.pupil(key) ?? [])
    const half = replaced(rows.peek(), row, givenTo(row, owners(next)))
    return sheet.change({ laps: replaced(half, next, givenTo(next, owners(row))) }, '互换没存到手机，请重试')
  }

  // Rows and students are read as signal values, so whoever draws from them follows changes; the
  // handlers peek. A row shared by several students gets a key made from its position, such as
  // __multi2 for the third row, in place of one student's key.
  const adapter: RunRosterAdapter = {
    rows: () =>
      rows.value.map((row, at) => ({
        text: valueText(row, project),
        key: row.ids.length > 1 ? `__multi${at}` : (row.assigned && row.ids[0]) || '',
      })),
    students: () => test.pupils.map(runner),
    assign,
    unassign: (at) => free(rows.peek()[at]),
    // An unknown student or row is passed on as undefined, and no score gives null, so nothing is
    // shown rather than a zero.
    score(at, key) {
      const pupil = sheet.pupil(key)
      const score = scoreTimingTable(pupil && ladderOf(pupil, test.grade, project), rows.peek()[at]?.raw)
      return score === null ? null : { text: `${score}分`, low: score < PASS_MARK }
    },
    more(key) {
      const pupil = sheet.pupil(key)
      if (pupil) void menu(pupil)
    },
    unit: project.unit,
    doneHint: '点「提交」发到电脑',
    group: {
      sizes: [4, 6, 8],
      // For the whole class the index is negative, so it is raised to 0 before the roster gets it.
      get() {
        const { groupSize, groupIndex } = groups.plan.value
        const mode = groupIndex < 0 ? 'all' : 'grp'
        return { mode, size: groupSize, index: Math.max(0, groupIndex), count: groups.all.value.length }
      },
      set({ mode, size, index = 0 }) {
        // Whoever ran along with another group is given the time among the whole class.
        if (mode !== 'all' && rows.peek().length > 0) {
          return refuse('先提交或撤销本轮成绩，再换「全班 / 分组」')
        }
        if (timing.peek()) return refuse('请先结束计时，再换「全班 / 分组」')
        if (mode === 'all') {
          // It may have to ask first.
          if (groups.chosen.peek()) void planning.exitGroups()
          return true
        }
        // The size is changed before the turn, because the index counts groups of the new size. If
        // the new plan is refused, the turn stays where it is; an unchanged size skips that step.
        const resizes = size !== undefined && size !== groups.plan.peek().groupSize
        if (resizes && !planning.changePlan({ groupSize: groupSizeOf(size) })) return false
        return planning.turnTo(index)
      },
    },
  }

  return {
    adapter,
    async rowActions(row) {
      const at = rows.peek().indexOf(row)
      // The last row has no next one, so no swap is offered there. The row at index 0 is called
      // first and offers a swap with the second.
      const next = rows.peek()[at + 1]
      const action = await desk.choose(`第 ${at + 1} 名 · ${row.text}`, [
        ...(next ? [{ k: 'swap', label: `和第 ${at + 2} 名互换学生` }] : []),
        ...(row.assigned ? [{ k: 'clear', label: '清掉这条的学生', hint: '下一个点的学生补上' }] : []),
        { k: 'remove', label: '删掉这条成绩', hint: '多按的计次', tone: 'bad' },
      ])
      // The rows may change while the question is open. They are compared as objects, so a row
      // that was replaced meanwhile no longer counts and the answer is dropped.
      if (!rows.peek().includes(row)) return false
      // The neighbour is checked as well, since it may have been removed or replaced although this
      // row was not.
      if (action === 'swap') return next !== undefined && rows.peek().includes(next) && swap(row, next)
      if (action === 'clear') return free(row)
      // Closing the question without a choice ends in false; a removal gives back what the undo
      // reports.
      return action === 'remove' && assigning.undo(row)
    },
  }
}
