/*
 * Makes up entrance test records for a number of students, each taking two mock tests. For each
 * student it draws a name and gender, then for each test a choice of projects and a result within
 * the project's thresholds. Projects come from the given standard, or from a small set of its own.
 * All chance comes from the one `draw`, so adding, dropping or moving a draw changes everything
 * drawn after it.
 */
import { groupBy } from '../../../kit/group-by.ts'
import { listOf } from '../../../kit/plain-data.ts'
import { appliesTo, type EntranceProject } from '../../entrance/standard.ts'
import { roundTo } from '../../final/scoring/values.ts'
import type { AnalysisFeed, FeedEntranceRecord } from '../feed/feed.ts'
import { type Draw, demoId, drawName, pick, tagOf, times } from './draws.ts'

type DemoProject = Partial<EntranceProject> & { project_id: string; project_name?: string }

export interface EntranceDemoOptions {
  region?: string
  cohort?: number
  /** Its projects are tested instead of the demo's own. */
  standard?: { standard_id: string; projects?: readonly DemoProject[] } | null
  /** Without these two, no record is bound to the standard, and none is scored by it. */
  standardFingerprint?: string
  standardSnapshotKey?: string
}

/**
 * These have no group, so `drawProjects` treats them as 'other'.
 */
const OWN_PROJECTS = [
  ownProject('hz_m_1000m', '男生1000米跑', '秒', '男', [220, 260, 300]),
  ownProject('hz_f_800m', '女生800米跑', '秒', '女', [205, 245, 285]),
  ownProject('hz_long_jump_m', '男生立定跳远', '米', '男', [2.46, 2.2, 2]),
  ownProject('hz_long_jump_f', '女生立定跳远', '米', '女', [2, 1.8, 1.6]),
  ownProject('hz_rope', '一分钟跳绳', '次', '不限', [185, 150, 120]),
]

/**
 * `lowestBias` is the least share of the way from the worst to the best threshold that a result
 * covers. Up to 0.25 is added, so the first test lies between 0.55 and 0.8, the second between
 * 0.45 and 0.7.
 */
const TESTS = [
  { test_date: '2026-03-15', batch: '一模', lowestBias: 0.55 },
  { test_date: '2026-05-10', batch: '二模', lowestBias: 0.45 },
]

export function genEntrance(
  draw: Draw,
  seed: string,
  size: number,
  options: EntranceDemoOptions,
): AnalysisFeed['entrance'] {
  const { region = '330100', cohort = 2026, standard, standardFingerprint, standardSnapshotKey } = options
  const usable = listOf(standard?.projects).filter(
    ({ manual_only, active }) => !manual_only && active !== false,
  )
  // A standard with no usable project falls back to the demo's own, while the records still carry
  // the standard's id.
  const projects = usable.length > 0 ? usable : OWN_PROJECTS
  const common = {
    className: '初三(1)班',
    region_code: region,
    cohort_year: cohort,
    standard_id: standard?.standard_id ?? `syn-std-${region}`,
    source: '合成',
    ...(standard && standardFingerprint ? { standard_fingerprint: standardFingerprint } : {}),
    ...(standard && standardSnapshotKey ? { standard_snapshot_key: standardSnapshotKey } : {}),
  }
  const students = times(size, (position) => {
    // The name is drawn before the gender; swapping the two fields would change the demo of a
    // given seed.
    const student = {
      student_uid: demoId('e', position + 1),
      name: drawName(draw),
      gender: draw() < 0.5 ? '男' : '女',
    }
    const open = projects.filter((project) => appliesTo(project, student.gender))
    // Projects are drawn anew for each test, so a student's two tests may differ in them.
    return TESTS.flatMap(({ lowestBias, ...test }) =>
      drawProjects(draw, open).flatMap((project): FeedEntranceRecord[] => {
        const raw = drawResult(draw, project, lowestBias)
        if (raw === null) return []
        const { project_id } = project
        // Seed, date and project go into the tag and the position tells students apart, so the
        // same seed gives the same ids again.
        const record_id = `syn-ent-${tagOf(seed + test.test_date + project_id)}-${position}`
        const project_name = project.project_name ?? project.name ?? ''
        return [
          { record_id, ...student, project_id, project_name, raw, rawText: String(raw), ...common, ...test },
        ]
      }),
    )
  })
  return { settings: { region, cohort }, records: students.flat() }
}

/** The endurance run where there is such a group, and a project of each of two other groups. */
function drawProjects(draw: Draw, open: readonly DemoProject[]): DemoProject[] {
  const groups = groupBy(open, ({ group_id }) => group_id || 'other')
  // Takes a draw even where there is no endurance group, which yields undefined and is filtered
  // out at the end.
  const endurance = pick(draw, groups.get('endurance') ?? [])
  const optional = [...groups]
    .filter(([id]) => id !== 'endurance' && id !== 'other')
    .map(([, group]): DemoProject[] => group)
  // Shuffles the groups in place from the end, swapping each with one at or before it, so that the
  // first two are a random choice.
  for (let last = optional.length - 1; last > 0; last--) {
    const other = Math.floor(draw() * (last + 1))
    const moved = optional[last] ?? []
    optional[last] = optional[other] ?? []
    optional[other] = moved
  }
  // Without named groups, the first two ungrouped projects are taken in list order, with no draw.
  const picks =
    optional.length > 0
      ? optional.slice(0, 2).map((group) => pick(draw, group))
      : listOf(groups.get('other')).slice(0, 2)
  return [endurance, ...picks].filter((project) => project !== undefined)
}

function drawResult(draw: Draw, { thresholds, unit }: DemoProject, lowestBias: number): number | null {
  const [best, worst] = [thresholds?.[0]?.[0], thresholds?.at(-1)?.[0]]
  // Leaves before the draw, so a project without thresholds yields no record and uses up no
  // number.
  if (best === undefined || worst === undefined) return null
  // Works whether more or less is better, as the difference carries the sign. With 220 best, 300
  // worst, a bias of 0.55 and a draw of 0.2: 300 - 80 * 0.6 = 252.
  return roundTo(worst + (best - worst) * (lowestBias + 0.25 * draw()), unit === '米' ? 2 : 1)
}

/** The results earn 10, 8 and 6 points. */
function ownProject(
  project_id: string,
  project_name: string,
  unit: string,
  gender: string,
  results: number[],
): DemoProject {
  return {
    project_id,
    project_name,
    unit,
    gender,
    thresholds: results.map((raw, step) => [raw, 10 - 2 * step]),
  }
}
