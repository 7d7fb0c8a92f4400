/*
 * Prepares what a dialog needs to turn dictated or pasted results into rows of one item. The
 * roster carries the reasons that block a student and any result he already has, and validation
 * reads each value with the rules of manual entry. Applying stores the accepted lines as one
 * change and then sends the item.
 */
import type { SmartEntryOptions } from '../../../score-entry/text/options.ts'
import type { SmartEntryPerson } from '../../../score-entry/text/parse.ts'
import type { Desk } from '../desk.ts'
import type { Groups } from '../groups/groups.ts'
import type { Pupil } from '../opening/pupils.ts'
import { fitnessComputerRows } from '../overview/computer-values.ts'
import type { ItemWork } from '../work/item.ts'
import { givenTo, newRow, swClock } from '../work/rows.ts'
import { completionText } from '../work/standing.ts'
import { hasResults, NOBODYS_TURN } from '../work/work.ts'
import { manualRawValue } from './values.ts'

type Options = SmartEntryOptions<SmartEntryPerson, { issue?: string; preview?: string; raw?: number }>

const NOT_SAVED = '本次未保存，请核对名单、任务或手机存储空间。'

/**
 * What the dialog for dictated or pasted results needs of the item. Nothing while other work is under way: the
 * teacher is told so.
 */
export function smartEntryOptions(desk: Desk, item: ItemWork, groups: Groups): Options | undefined {
  const { life, test, timing, refuse } = desk
  const { sheet, standing, commits } = item
  const { project, work } = sheet
  const { className, classId } = test.roster
  // Checked when the options are made and again on applying, because a retest, a timing or other
  // results may have begun while the dialog was open.
  const isReady = () =>
    life.holds() && !sheet.closed() && !work.peek().retestKey && !hasResults(work.peek()) && !timing.peek()
  if (!isReady()) return void refuse('请先核对名单，完成当前输入、补测或计时，再整理新成绩')

  // An empty text means nothing stands in the way. With no group chosen the comparison is with
  // undefined, so nobody is blocked for being in another group.
  function obstacle(pupil: Pupil): string {
    if (pupil.issue) return '请核对学生编号'
    if (!sheet.eligible.includes(pupil)) return '本项目不适用'
    return groups.chosen.peek()?.includes(pupil) === false ? '不在当前组' : ''
  }
  const existing = (pupil: Pupil) =>
    completionText(standing.completion(pupil.key)) ||
    (fitnessComputerRows(desk, sheet, pupil).length > 0 ? '电脑成绩' : '')

  return {
    mobileClass: { name: className, id: classId },
    title: `${className} · ${project.name}`,
    unit: project.clock ? '分:秒' : project.unit,
    note: '按原流程登记，回传状态请看成绩清单。',
    warn: refuse,
    // Item, class, grade and group in one comparable text; a different text means the dialog was
    // opened for another scope.
    scope: () => life.holds() && JSON.stringify([sheet.id, classId, test.grade, work.peek().groupIndex]),
    roster: () =>
      test.pupils.map((pupil) => ({
        key: pupil.key,
        name: pupil.name,
        number: pupil.number,
        blocked: obstacle(pupil),
        existing: existing(pupil),
      })),
    // On a clock item "3.38" is read as 218000 milliseconds, and the preview shows that as a clock
    // time.
    validate(value) {
      const raw = manualRawValue(value, project)
      if (raw === undefined) return { issue: '请核对项目格式和单位' }
      return { raw, preview: project.clock ? swClock(raw) : `${raw}${project.unit}` }
    },
    async apply(lines, accepted) {
      if (!isReady()) throw new Error('原登记或名单已变化，请先核对。')
      // A line without a raw value makes no row. The preview becomes the text of the row.
      const laps = lines.flatMap(({ person, raw, preview = '' }) =>
        raw === undefined
          ? []
          : [givenTo(newRow(project, { raw, text: preview, source: 'manual' }), [person])],
      )
      // The refusal is asked before storing. Either failure throws before a single line is
      // reported as accepted.
      const saved = !commits.refusal({ laps }) && commits.withChange({ laps, ...NOBODYS_TURN }, NOT_SAVED)
      if (!saved) throw new Error(NOT_SAVED)
      // From here the rows are stored. A failed send therefore does not undo them, and entering
      // the results again would double them.
      for (const line of lines) accepted(line)
      if (!(await desk.send(sheet.id))) throw new Error('请核对原草稿和回传状态，勿重复登记。')
    },
  }
}
