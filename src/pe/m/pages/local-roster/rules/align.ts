import { groupBy } from '../../../../../kit/group-by.ts'
import { normClass } from '../../../../class-key.ts'
import type { LocalRosterEntry } from '../../../hub/records.ts'
import { MOST_IN_CLASS, type RosterImportRow } from './rows.ts'

export interface Alignment {
  rows: RosterImportRow[]
  /** Which class of the file goes on under which name of the phone. */
  notes: string[]
}

/** Gives a file's rows the names under which the phone knows their classes. Throws where that is in doubt. */
export function alignClasses(
  existing: readonly LocalRosterEntry[],
  imported: readonly RosterImportRow[],
): Alignment {
  const stored = spellingsOf(existing)
  const firstInFile = new Map<string, string>()
  const counts = new Map<string, number>()
  const notes = new Set<string>()
  const rows = imported.map((row) => {
    const key = normClass(row.className)
    const [known, another] = stored.get(key) ?? []
    if (known === undefined && (firstInFile.get(key) ?? row.className) !== row.className) {
      throw new Error('文件中有写法等价的两个班级名称，请先统一班名再导入')
    }
    if (another !== undefined) throw new Error('本机已有多个等价班名，请先核对并整理班级')
    firstInFile.set(key, row.className)
    const className = known ?? row.className
    const count = (counts.get(className) ?? 0) + 1
    if (count > MOST_IN_CLASS) throw new Error(`「${className}」超过每班 200 人，请分班导入`)
    counts.set(className, count)
    if (className !== row.className) notes.add(`文件班级「${row.className}」沿用本机「${className}」`)
    return { ...row, className }
  })
  return { rows, notes: [...notes] }
}

/** The different names of each class key, in stored order. */
export function spellingsOf(roster: readonly LocalRosterEntry[]): Map<string, string[]> {
  return groupBy(new Set(roster.flatMap(({ className }) => className || [])), (name) => normClass(name))
}
