/*
 * Times the analysis of 8,000 entrance records, one in each of four groups for 2,000 students.
 * `prepare` takes one standard, binds its snapshot once and puts the same fingerprint and key on
 * all the records. They then go through JSON: the run analyses the parsed records and looks up the
 * snapshot for a record when asked, while the reference only parses the text.
 */
import { analyzeBatch } from '../../../src/pe/entrance/batch/batch-analysis.ts'
import { createCatalogue } from '../../../src/pe/entrance/catalogue/catalogue.ts'
import { PHONE_ENTRY } from '../../../src/pe/entrance/record.ts'
import { standardFingerprint } from '../../../src/pe/entrance/scoring/identity.ts'
import {
  bindStandardSnapshot,
  resolveStandardSnapshot,
  type Snapshots,
} from '../../../src/pe/entrance/scoring/snapshots.ts'
import { appliesTo, type EntranceProject, type EntranceStandard } from '../../../src/pe/entrance/standard.ts'
import type { CodeMeasure } from '../../measure.ts'

const STUDENTS = 2000
const GROUPS = ['endurance', 'strength', 'jump', 'skill']

/** Merging and scoring a school's phone records, each under its own snapshot, against reading them. */
const entranceBatch: CodeMeasure = {
  of: `entrance batch of ${STUDENTS * GROUPS.length}`,
  limit: { times: 5 },
  prepare() {
    const standard = createCatalogue().getStandard('331000', 2026)
    // The binding below and the lookups during a run have to share this one object.
    const snapshots: Snapshots = {}
    const binding = {
      standard_fingerprint: standardFingerprint(standard),
      standard_snapshot_key: bindStandardSnapshot(snapshots, standard, Date),
    }
    const sent = GROUPS.flatMap((group) =>
      Array.from({ length: STUDENTS }, (_, i) => ({ ...phoneRecord(standard, group, i), ...binding })),
    )
    const text = JSON.stringify(sent)
    const records = JSON.parse(text)
    return {
      run: () => analyzeBatch(standard, records, (record) => resolveStandardSnapshot(record, snapshots)),
      reference: () => JSON.parse(text),
    }
  },
}

export default entranceBatch

function phoneRecord(standard: EntranceStandard, group: string, i: number): object {
  const gender = i % 2 ? '男' : '女'
  const { project_id, name, thresholds } = pick(standard, group, gender, i)
  // Results are taken straight from the threshold rows, in turn: with 20 rows, student 23 gets the
  // first entry of row 3.
  const raw = thresholds[i % thresholds.length]?.[0]
  return {
    record_id: `${group}-${i}`,
    source: PHONE_ENTRY,
    batch: PHONE_ENTRY,
    test_date: '2026-04-08',
    region_code: standard.region_code,
    cohort_year: standard.cohort_year,
    standard_id: standard.standard_id,
    student_uid: `student-${i}`,
    name: `学生${i}`,
    gender,
    grade: 9,
    className: `九年级${1 + (i % 44)}班`,
    project_id,
    project_name: name,
    selected_project_id: project_id,
    raw,
    rawText: String(raw),
  }
}

function pick(standard: EntranceStandard, group: string, gender: string, i: number): EntranceProject {
  const offered = standard.projects.filter(
    (project) => project.group_id === group && appliesTo(project, gender),
  )
  // The lowest bit of `i` already decides the gender, so it is shifted out first. With two
  // projects on offer, students 1, 3 and 5 get places 0, 1 and 0; a plain `i % 2` would give them
  // all the same one.
  const project = offered[(i >> 1) % offered.length]
  if (!project) throw new Error(`The standard has no project in ${group}`)
  return project
}
