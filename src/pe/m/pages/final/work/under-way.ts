import type { Env } from '../../../../../kit/env/env.ts'
import { DAY_MS } from '../../../../../kit/time/cloud-days.ts'
import { localDate } from '../../../../../kit/time/local-date.ts'
import { PE_FINAL_UTILS } from '../../../../final/published/utils.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { examPrefix } from './book.ts'
import { DRAFT_KIND, sheetOf } from './draft.ts'
import type { Exam } from './exams.ts'
import type { Sheet } from './sheet.ts'

interface Deps {
  env: Pick<Env, 'local' | 'clock'>
  drafts: FormDrafts
  scope: string
  classKey: string
}

/** A class that had no result for longer is not expected to go on. */
const LONGEST_REST_MS = 14 * DAY_MS

/**
 * The exam that the class goes on with: that of its last results on this phone, or one whose day has come since. Nothing
 * when the class is in the middle of none.
 */
export function examUnderWay(deps: Deps, exams: readonly Exam[]): Exam | undefined {
  // Most classes have but one, and need no sheet read for it.
  if (exams.length < 2) return undefined
  const { clock } = deps.env
  const [last] = lastResults(deps, exams).sort((one, other) => other.at - one.at)
  const day = localDate(clock, last?.at ?? 0)
  if (!last || day < localDate(clock, clock.now() - LONGEST_REST_MS)) return undefined
  const next = PE_FINAL_UTILS.pickDefaultBatch(
    exams.filter(({ date }) => date > day && date <= localDate(clock)),
  )
  return next && next.date !== last.exam.date ? next : last.exam
}

/** When each exam had its last result; whatever day that was booked for, the teacher was there then. */
function lastResults({ env, drafts, scope, classKey }: Deps, exams: readonly Exam[]) {
  const ids = draftIds(env, drafts, { kind: DRAFT_KIND, scope })
  return exams.map((exam) => {
    const own = ids.filter((id) => id.startsWith(examPrefix(classKey, exam.id)))
    const sheets = own.flatMap((id) => sheetOf(drafts.read(DRAFT_KIND, id, scope)) ?? [])
    return { exam, at: Math.max(0, ...sheets.flatMap(timesOf)) }
  })
}

/** The number of a record begins with the time at which it was made. */
const timesOf = ({ carriers, unsent }: Sheet): number[] =>
  [...carriers.values(), ...unsent].map(({ qid }) => Number.parseInt(qid.split('-')[1] ?? '', 36) || 0)
