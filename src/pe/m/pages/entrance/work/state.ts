import { entryOf } from '../../../../../kit/plain-data.ts'
import { appliesTo, type EntranceProject } from '../../../../entrance/standard.ts'
import type { NumberedRecord } from '../../../recording/sending/hand-over.ts'
import type { GroupChoice } from '../../../timing/run-roster/adapter.ts'
import type { Round } from '../../../timing/run-roster/round.ts'
import { type Pupil, type Sex, sexOf } from './pupils.ts'
import type { EntranceTombstone, PhoneRecord } from './record.ts'

/** A record of the page. */
export interface Attempt {
  record: PhoneRecord
  /** Its number in the outbox, and where it goes. Both are empty where an old draft does not tell. */
  qid: string
  destination: string
  /** Rises with each record of the class: the order in which they were saved. */
  place: number
}

/** A tombstone that the computer has not booked. Its record is out of sight, and kept. */
export interface Withdrawal {
  recordId: string
  recordQid: string
  qid: string
  destination: string
  /** Why the computer refused it: the record counts again. */
  refusal?: string
}

export type Numbered = NumberedRecord<PhoneRecord | EntranceTombstone>

/** All that a key or a tap may change. Records that the computer has booked leave it for the shelf. */
export interface Work {
  rows: readonly Attempt[]
  /** Records and tombstones that the outbox may not have yet, in their order. */
  unsent: readonly Numbered[]
  withdrawals: readonly Withdrawal[]
  /** Results that are typed and not saved, by `typedKey`. */
  typed: Readonly<Record<string, string>>
  /** The key of the student whose turn it is; empty for nobody. */
  selected: string
  sex: Sex
  /** Empty where the sex has no project. */
  projectId: string
  /** There is one round at most, and never an empty one. */
  round: { projectId: string; laps: Round } | undefined
  group: Partial<GroupChoice> | undefined
}

type Turn = Pick<Work, 'sex' | 'projectId' | 'selected'>

export function freshWork(projects: readonly EntranceProject[]): Work {
  const work: Work = {
    rows: [],
    unsent: [],
    withdrawals: [],
    typed: {},
    selected: '',
    sex: '男',
    projectId: '',
    round: undefined,
    group: undefined,
  }
  return withSex(work, work.sex, projects)
}

export const typedKey = ({ sex, projectId, selected }: Turn): string => `${sex}:${projectId}:${selected}`

/** What stands in the field. */
export const typedText = (work: Work): string => entryOf(work.typed, typedKey(work)) ?? ''

export function withTyped(work: Work, text: string): Work {
  const { [typedKey(work)]: _, ...others } = work.typed
  return { ...work, typed: text ? { ...others, [typedKey(work)]: text } : others }
}

/** The project stays where this sex takes it; otherwise its first one follows. */
export function withSex(work: Work, sex: Sex, projects: readonly EntranceProject[]): Work {
  const offered = projects.filter((project) => appliesTo(project, sex)).map(({ project_id }) => project_id)
  return { ...work, sex, projectId: offered.includes(work.projectId) ? work.projectId : (offered[0] ?? '') }
}

/** The page follows the project's sex; the student stays where that is theirs. */
export function withProject(work: Work, { project_id: projectId, gender }: EntranceProject): Work {
  const sex = sexOf(gender) ?? work.sex
  return { ...work, projectId, sex, selected: sex === work.sex ? work.selected : '' }
}

/** The page follows the student's sex. */
export function withPupil(work: Work, pupil: Pupil, projects: readonly EntranceProject[]): Work {
  return withSex({ ...work, selected: pupil.refKey }, pupil.sex ?? work.sex, projects)
}

/** The laps of the project on the screen. */
export function withLaps(work: Work, laps: Round): Work {
  return { ...work, round: laps.length > 0 ? { projectId: work.projectId, laps } : undefined }
}

export function withoutRecord(work: Work, recordId: string): Work {
  return {
    ...work,
    rows: work.rows.filter(({ record }) => record.record_id !== recordId),
    withdrawals: work.withdrawals.filter((withdrawal) => withdrawal.recordId !== recordId),
  }
}
