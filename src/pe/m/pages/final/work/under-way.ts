import type { Env } from '../../../../../kit/env/env.ts'
import { localDate } from '../../../../../kit/time/local-date.ts'
import { PE_FINAL_UTILS } from '../../../../final/published/utils.ts'
import { type ClassRoster, studentKey } from '../../../recording/class/roster.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import { earliestToGoOn } from '../../../score-page/longest-rest.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { type Chosen, chosenIn, classPrefix } from './book.ts'
import { DRAFT_KIND, sheetOf } from './draft.ts'
import type { Exam } from './exams.ts'
import { rowKey, type Sheet } from './sheet.ts'

interface Deps {
  env: Pick<Env, 'local' | 'clock'>
  drafts: FormDrafts
  scope: string
  roster: Pick<ClassRoster, 'key' | 'students'>
}

/** An exam item at which there was a result. */
interface LastResult extends Chosen {
  /** Whatever day it was booked for, the teacher was there then. */
  at: number
  sheet: Sheet
}

/**
 * Where the teacher goes on with the class: at its own last results on this phone, or else at those of whichever class;
 * but at an exam whose day has come since. Nothing when no exam is under way.
 */
export function chosenUnderWay(deps: Deps, exams: readonly Exam[]): Chosen | undefined {
  // There is no choice, and no sheet needs to be read for it.
  if (chosenIn(exams).length < 2) return undefined
  const { env, drafts, scope, roster } = deps
  const ids = draftIds(env, drafts, { kind: DRAFT_KIND, scope })
  const ownIds = ids.filter((id) => id.startsWith(classPrefix(roster.key)))
  const own = lastResult(deps, exams, ownIds)
  const last = own ?? lastResult(deps, exams, ids)
  if (!last) return undefined

  const [day, today] = [localDate(env.clock, last.at), localDate(env.clock)]
  const next = PE_FINAL_UTILS.pickDefaultBatch(exams.filter(({ date }) => date > day && date <= today))
  if (next && next.date !== last.exam.date) {
    return lastResult(deps, [next], ids) ?? { exam: next, item: next.items[0] }
  }
  return own && isDone(own.sheet, roster) ? { exam: own.exam, item: own.exam.items[0] } : last
}

function lastResult(
  { env: { clock }, drafts, scope }: Deps,
  exams: readonly Exam[],
  ids: readonly string[],
): LastResult | undefined {
  const all = chosenIn(exams)
  let last: LastResult | undefined
  for (const id of ids) {
    const isOf = ({ exam, item }: Chosen) => `${id}:`.includes(`:${exam.id}:${item.name}:`)
    const chosen = all.find(isOf)
    const sheet = chosen && sheetOf(drafts.read(DRAFT_KIND, id, scope))
    const at = sheet ? Math.max(0, ...timesOf(sheet)) : 0
    if (sheet && at > (last?.at ?? 0)) last = { ...chosen, at, sheet }
  }
  const isOver = last && localDate(clock, last.at) < earliestToGoOn(clock)
  return isOver ? undefined : last
}

/** The number of a record begins with the time at which it was made. */
const timesOf = ({ carriers, unsent }: Sheet): number[] =>
  [...carriers.values(), ...unsent].map(({ qid }) => Number.parseInt(qid.split('-')[1] ?? '', 36) || 0)

function isDone({ pending, recorded }: Sheet, { students }: Pick<ClassRoster, 'students'>): boolean {
  const tested = new Set([...pending, ...recorded].map(rowKey))
  return students.every((student) => tested.has(studentKey(student)))
}
