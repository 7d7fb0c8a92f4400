/*
 * Holds the entrance attempts sent by phones, keyed by record id, and scores each one as it is
 * entered. The standards used are bound into one shared snapshots object, from which scoring, the
 * rows for the score book and the store for the analysis all draw. Publishing a standard changes
 * what is bound from then on; attempts already in the book keep their scores until they are
 * entered again.
 */
import { entranceHubGuard, type RosterStorage } from '../../../src/pe/entrance/batch/admission.ts'
import { projectRecord } from '../../../src/pe/entrance/batch/projection.ts'
import { createCatalogue } from '../../../src/pe/entrance/catalogue/catalogue.ts'
import { withCustom } from '../../../src/pe/entrance/catalogue/with-custom.ts'
import { type EntranceRecord, PHONE_ENTRY } from '../../../src/pe/entrance/record.ts'
import {
  bindStandardSnapshot,
  resolveStandardSnapshot,
  type Snapshots,
} from '../../../src/pe/entrance/scoring/snapshots.ts'
import type { EntranceProject } from '../../../src/pe/entrance/standard.ts'
import { calculate } from '../../../src/pe/entrance/total/rule-total.ts'
import { localDate } from '../school/calendar.ts'
import type { School } from '../school/school.ts'
import type { Message } from './messages.ts'
import type { ScoreRow } from './score-book.ts'

type Sent = Extract<Message, { type: 'entrance' }>['data']

/** What the computer keeps of the entrance exam, and its analysis reads. */
export interface EntranceStore {
  settings: School['entrance']['settings']
  /** Every attempt, oldest first. */
  records: EntranceRecord[]
  std_snapshots: Snapshots
}

/** Entrance results, each scored by the standard that it was taken under, or not at all. */
export function createEntranceBook(school: School) {
  const catalogue = createCatalogue()
  const records = new Map<string, EntranceRecord>()
  const snapshots: Snapshots = {}
  // One object for the life of the book: seal changes it in place, and the guard is given it at
  // each objection.
  const sealed = { [PHONE_ENTRY]: false }
  const roster: RosterStorage = {
    // Any key but that of the classes yields the students. Both are serialised at the time of the
    // call, so the guard sees the current roster.
    getItem: (key) => JSON.stringify(key === 'mingtai.classes.v1' ? school.classes : school.students),
  }

  /** Binds the built-in standard of a region and cohort, and the teacher's own; gives the one in force. */
  function bindKnown(region: string, cohort: number | string) {
    const builtIn = catalogue.getStandard(region, cohort)
    const inForce = withCustom(builtIn, school.entrance.customStandards)
    // Both are bound, so that a snapshot of the built-in standard remains beside the teacher's
    // own. One without projects is skipped.
    for (const standard of [builtIn, inForce]) {
      if (standard.projects.length > 0) bindStandardSnapshot(snapshots, standard, Date)
    }
    return inForce
  }
  const bindChosen = () => bindKnown(school.entrance.settings.region, school.entrance.settings.cohort)

  function scored(record: EntranceRecord): EntranceRecord {
    bindKnown(record.region_code ?? '', record.cohort_year ?? '')
    // Needs the binding just above; if no snapshot fits the record, it is kept as it came,
    // unscored.
    const standard = resolveStandardSnapshot(record, snapshots)
    const projection = standard && projectRecord(standard, record, { calculate })
    if (!projection) return record
    const { machine, total_source, ...results } = projection
    // An empty total_source is not written, so one that the record already carries stays.
    return { ...record, ...results, ...(total_source && { total_source }), std_scores_machine: machine }
  }

  function rowOf(record: EntranceRecord): ScoreRow {
    const { project_id = '', scores } = record
    const projects = resolveStandardSnapshot(record, snapshots)?.projects
    // Without a matching project the unit is blank. An estimated project shows no score, while a
    // real score of 0 stays '0'.
    const project = projects?.find((one) => one.project_id === project_id)
    return {
      domain: 'entrance',
      batchId: PHONE_ENTRY,
      classId: String(record.classId),
      className: record.className ?? '',
      project: project_id,
      student_uid: String(record.student_uid),
      name: record.name ?? '',
      raw: record.raw,
      unit: project?.unit ?? '',
      score: project?.estimated ? '' : String(scores?.[project_id] ?? ''),
    }
  }

  return {
    objection(sent: Sent): string | undefined {
      try {
        // The guard refuses by throwing, and its message becomes the objection.
        entranceHubGuard(sent, sealed, PHONE_ENTRY, roster)
        return undefined
      } catch (error) {
        return (error as Error).message
      }
    },
    enter({ type, data }: Message) {
      if (type !== 'entrance') return
      // The deletion mark is not stored, and whatever batch the phone sent gives way to
      // PHONE_ENTRY.
      const { deleted, ...sent } = data
      const record = { ...sent, batch: PHONE_ENTRY, test_date: dayOf(sent.record_id) } as EntranceRecord
      if (deleted) records.delete(sent.record_id)
      else records.set(sent.record_id, scored(record))
    },
    /** The latest attempt of each student at each project. */
    rows(): ScoreRow[] {
      const keyOf = (one: EntranceRecord) => `${one.classId} ${one.student_uid || one.name} ${one.project_id}`
      // Later entries overwrite earlier ones, so attempts of 180 and then 170 leave the row with
      // 170: the latest counts, not the best. Students without a uid are told apart by name.
      const latest = new Map([...records.values()].map((record) => [keyOf(record), record]))
      return [...latest.values()].map(rowOf)
    },
    store(): EntranceStore {
      // Makes sure that the chosen standard is among the snapshots even when no attempt has been
      // entered. The snapshots are handed out uncopied.
      bindChosen()
      return { settings: school.entrance.settings, records: [...records.values()], std_snapshots: snapshots }
    },
    seal(isSealed: boolean) {
      sealed[PHONE_ENTRY] = isSealed
    },
    publishStandard() {
      const { standard_id, projects } = bindChosen()
      const custom = { title: '本校自定义体育中考标准', projects: projects.map(stricter) }
      Object.assign(school.entrance.customStandards, { [standard_id]: custom })
      // Binds once more, now with the custom standard in place, so its snapshot exists before the
      // next attempt comes.
      bindChosen()
    },
  }
}

/** A phone writes the moment of the result into its id. */
function dayOf(recordId: string): string {
  // 'hub-1700000000000-x' gives 1700000000000, read as epoch milliseconds; an id of another shape
  // gives an empty date.
  const [, ms] = /^hub-(\d{13})-/.exec(recordId) ?? []
  return ms ? localDate(new Date(Number(ms))) : ''
}

/** Every count is one harder to reach. */
function stricter(project: EntranceProject): EntranceProject {
  if (project.unit !== '次') return project
  // A threshold of [50, 10] becomes [51, 10]. New arrays are built, so the project passed in stays
  // unchanged.
  return { ...project, thresholds: project.thresholds.map(([raw, score]) => [raw + 1, score]) }
}
