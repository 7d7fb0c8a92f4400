import { groupBy } from '../../../../../kit/group-by.ts'
import { normClass } from '../../../../class-key.ts'
import type { LocalRosterEntry } from '../../../hub/records.ts'
import { spellingsOf } from './align.ts'
import type { RosterImportRow } from './rows.ts'

/**
 * The whole roster with the imported classes replaced. Whoever is still there keeps the `uid` under which
 * results were recorded. Throws rather than hand a `uid` to somebody who may be another student.
 */
export function merge(
  existing: readonly LocalRosterEntry[],
  imported: readonly RosterImportRow[],
  newUid: () => string,
): LocalRosterEntry[] {
  const classes = new Set(imported.map(({ className }) => className))
  requireSameSpelling(existing, classes)
  const isReplaced = ({ className = '' }: LocalRosterEntry) => classes.has(className)
  const earlier = groupBy(existing.filter(isReplaced), identityOf)

  const lent = new Set<string>()
  const rows = imported.map((row) => {
    const { name, className, number, gender, grade } = row
    const [candidate, another] = earlier.get(identityOf(row)) ?? []
    if (another || (candidate && candidate.name !== name)) {
      throw new Error(`「${className}」学号 ${number || '未填'} 与本机原名单身份冲突，请先核对`)
    }
    const uid = candidate && !lent.has(candidate.uid) ? candidate.uid : newUid()
    lent.add(uid)
    return { uid, name, className, number, gender, grade } satisfies Required<LocalRosterEntry>
  })
  return [...existing.filter((row) => !isReplaced(row)), ...rows]
}

function requireSameSpelling(existing: readonly LocalRosterEntry[], classes: ReadonlySet<string>): void {
  const stored = spellingsOf(existing)
  for (const name of classes) {
    const other = stored.get(normClass(name))?.find((spelling) => spelling !== name)
    if (other) throw new Error(`文件班级「${name}」与本机「${other}」写法等价，请先确认沿用原班名`)
  }
}

/** Within a class a student is known by number, and by name only without one. */
function identityOf({ className, number, name }: Omit<LocalRosterEntry, 'uid'>): string {
  return JSON.stringify([className, number || '', number ? '' : name])
}
