/*
 * Keeps running counts and identities in closures while rows are entered one by one, so
 * contradictions between tables show up as well as those within one. Each call of enter changes
 * this state, so a row must go in once, and the namesake warnings and class sizes are complete
 * after the last row.
 */
import { normClass } from '../../class-key.ts'
import {
  errorAt,
  type FinalFilePreview,
  type FinalFileStudent,
  type FinalImportIssue,
  WHOLE_FILE,
  warningAt,
} from './preview.ts'

/** Who has been seen in a file so far, across all its tables. */
export interface FileRoll {
  /** Counts a student in, and says where that row contradicts an earlier one. */
  enter(student: FinalFileStudent): FinalImportIssue[]
  namesakeWarnings(): FinalImportIssue[]
  classes(): FinalFilePreview['classes']
}

export function createFileRoll(): FileRoll {
  const names = new Map<string, number>()
  const classSizes = new Map<string, number>()
  const identities = new Set<string>()
  const classesOfUid = new Map<string, Set<string>>()

  return {
    enter({ name, className, studentUid, studentNumber, source }) {
      // Without a name or class there is nothing to compare by, so the row is not counted at all.
      if (!name || !className) return []
      const classKey = normClass(className)
      const issues: FinalImportIssue[] = []
      countIn(names, `${classKey}|${name}`)
      countIn(classSizes, className)
      if (studentUid || studentNumber) {
        // A uid takes precedence over the number, and the class key keeps equal numbers in
        // different classes apart.
        const identity = `${classKey}|${studentUid || studentNumber}`
        if (identities.has(identity)) {
          issues.push(errorAt(source, 'IDENTITY_DUPLICATE', '同班身份标识重复，请核对是否重复导入'))
        }
        identities.add(identity)
      }
      if (studentUid) {
        const classKeys = (classesOfUid.get(studentUid) ?? new Set<string>()).add(classKey)
        classesOfUid.set(studentUid, classKeys)
        // The row that brings in the second class gets the error, as does each later row with that
        // uid; rows before it stay unmarked.
        if (classKeys.size > 1) {
          issues.push(errorAt(source, 'UID_CROSS_CLASS', '同一学生 UID 出现在不同班级，须核对转班或重复记录'))
        }
      }
      return issues
    },
    namesakeWarnings: () =>
      [...names.values()]
        .filter((count) => count > 1)
        .map((count) => warningAt(WHOLE_FILE, 'NAME_DUPLICATE', `同班同名有 ${count} 条，须按学号核对`)),
    classes: () =>
      [...classSizes].sort(([a], [b]) => (a < b ? -1 : 1)).map(([name, count]) => ({ name, count })),
  }
}

function countIn(counts: Map<string, number>, key: string): void {
  counts.set(key, (counts.get(key) ?? 0) + 1)
}
