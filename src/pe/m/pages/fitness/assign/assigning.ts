import type { Desk } from '../desk.ts'
import { type Pupil, studentIdentityError } from '../opening/pupils.ts'
import { nextPendingAssign } from '../opening/test-order.ts'
import { manualRawValue } from '../single/values.ts'
import type { AssignDialog } from '../voice.ts'
import type { ItemWork } from '../work/item.ts'
import { givenTo, replaced, typedRow, withUnit } from '../work/rows.ts'
import { type FitnessLap, NO_INPUT } from '../work/work.ts'

/** Results that come first and find their students afterwards. */
export interface Assigning {
  /** Takes the typed time as the result that waits. */
  holdTyped(): void
  dropTyped(): void
  /** Makes a row of the typed value and asks whose it is. */
  recordTyped(): void
  open(row: FitnessLap): void
  /** Why the row in the box cannot be this student's; empty when it can. */
  objection(pupil: Pupil): string
  /** Gives the row in the box to the students, and commits. */
  assign(pupils: readonly Pupil[]): void
  /** Closes the box; a row without a student goes with it. */
  cancel(): void
  /** Goes through all rows without a student, in their order. */
  startWalk(): void
  skip(): void
  /** Also a time that its runner has to repeat. */
  undo(row: FitnessLap): boolean
  /** Corrects a typed row, and commits. */
  amend(row: FitnessLap, typed: string): void
}

const UNDO_NOT_KEPT = '撤销未能保存，当前条目仍保留'

export function createAssigning(desk: Desk, { sheet, standing, commits }: ItemWork): Assigning {
  const { dialog, refuse, flash } = desk
  const { project, rows, work } = sheet
  const box = (): AssignDialog | undefined => {
    const shown = dialog.peek()
    return shown?.kind === 'assign' ? shown : undefined
  }
  const without = (row: FitnessLap) => rows.peek().filter((other) => other !== row)

  function walkOn(skipped: readonly FitnessLap[]): void {
    const all = rows.peek()
    const marks = Object.fromEntries(all.map((row, at) => [at, skipped.includes(row)]))
    const row = all[nextPendingAssign(all, [], marks)]
    dialog.value = row && { kind: 'assign', row, skipped }
    if (row) return
    const left = all.filter(({ assigned }) => !assigned).length
    flash(left > 0 ? `已跳过 ${left} 条，其余成绩已归属` : '✓ 全部成绩已归属')
  }

  /** A retest sets the earlier result aside, but not the new one that waits in the list. */
  function secondRetest(held: FitnessLap): string {
    if (box()?.skipped || !project.timing) return '该学生已有本项目成绩，请先撤销旧记录'
    const place = rows.peek().indexOf(held) + 1
    return `所选学生已有本项目成绩（第 ${place} 条）；单考试每名学生只保留一个值，请先撤销或调整旧记录`
  }

  const assigning: Assigning = {
    holdTyped() {
      const typed = work.peek().manualText.trim()
      if (!typed) return
      if (manualRawValue(typed, project) !== undefined) {
        sheet.change({ manualRaw: typed }, '成绩没存到手机，请留在本页重试')
      } else if (project.clock) {
        refuse('分.秒格式不正确，秒位须小于 60（写 4=4分钟，218=218秒，3.38=3分38秒）')
      } else refuse('成绩格式不正确，请输入有效数字')
    },
    dropTyped: () => void sheet.change(NO_INPUT, UNDO_NOT_KEPT),
    recordTyped() {
      if (sheet.closed()) return void refuse(sheet.closed())
      const { manualRaw, manualText } = work.peek()
      const typed = manualRaw ?? manualText.trim()
      const raw = manualRawValue(typed, project)
      if (raw === undefined) {
        if (!project.timing) return void refuse(`请先输入有效的${project.unit}成绩`)
        return void refuse(typed ? '成绩格式不正确，请重新输入' : '表未结束或未输入：先截点、结束或手动录入')
      }
      const row = typedRow(project, typed, raw)
      const laps = [...rows.peek(), row]
      if (sheet.change({ laps, ...NO_INPUT }, '本次成绩未能保存，请勿切换页面并重试')) assigning.open(row)
    },
    open(row) {
      dialog.value = { kind: 'assign', row }
    },
    objection(pupil) {
      if (pupil.issue) return studentIdentityError(pupil)
      if (!sheet.eligible.includes(pupil)) return '该学生不适用当前项目，原成绩尚未归属'
      const state = standing.completion(pupil.key, box()?.row)
      if (state === '' || state === 'current') return ''
      const held = pupil.key === work.peek().retestKey && standing.rowOf(pupil.key)
      return held ? secondRetest(held) : '该学生本项目已有成绩，请从成绩清单进入更正'
    },
    assign(pupils) {
      const shown = box()
      const place = shown ? rows.peek().indexOf(shown.row) + 1 : 0
      if (!shown || place === 0 || pupils.length === 0) return void refuse('请先选择需要归属的学生')
      const objection = pupils.map(assigning.objection).find(Boolean)
      if (objection) return void refuse(objection)

      const { row, skipped } = shown
      const laps = replaced(rows.peek(), row, givenTo(row, pupils))
      const held = commits.refusal({ laps })
      if (!commits.withChange({ laps }, '归属草稿保存失败，未记入学生')) return
      if (skipped) walkOn(skipped)
      else dialog.value = undefined
      if (held) refuse(held)
      else if (!project.timing) flash('✓ 已记下，继续输入下一位')
      else if (!skipped) flash(`✓ 第 ${place} 条已归属 ${pupils.length} 人（${row.text}）`)
    },
    cancel() {
      const row = box()?.row
      const laps = row && !row.assigned ? without(row) : rows.peek()
      if (sheet.change({ laps, ...NO_INPUT }, UNDO_NOT_KEPT)) dialog.value = undefined
    },
    startWalk() {
      if (rows.peek().some(({ assigned }) => !assigned)) walkOn([])
      else flash('当前没有待归属的成绩')
    },
    skip() {
      const shown = box()
      if (shown?.skipped) walkOn([...shown.skipped, shown.row])
    },
    undo: (row) =>
      sheet.change(
        { laps: without(row), toRepeat: work.peek().toRepeat.filter((other) => other !== row) },
        UNDO_NOT_KEPT,
      ),
    amend(row, typed) {
      const raw = manualRawValue(typed, project)
      if (raw === undefined) return void refuse('成绩格式不正确，请按本项目单位重新输入')
      const laps = replaced(rows.peek(), row, { ...row, raw, text: withUnit(typed.trim(), project) })
      dialog.value = { kind: 'review' }
      commits.withChange({ laps }, '更正保存失败，原成绩仍保留')
    },
  }
  return assigning
}
