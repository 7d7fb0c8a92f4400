/*
 * Makes the test batches of the school and the tasks that phones can open for them. Tasks point to
 * batches by id: ft-rope and task-fitness belong to fit-school, task-final to final-skills, so an
 * id has to change in both places. For finals, the project keys of the task are the item names of
 * the batch. Dates and terms come from the given day, and the people come from the roster and the
 * team members handed in.
 */
import type { FitnessTaskConfigEntry } from '../../../src/pe/fitness-task/task.ts'
import { localDate, termOf } from './calendar.ts'
import { fifthGrade, ninthGrade, type SchoolClass, type Student, seventhGrade } from './roster.ts'

export interface FitnessBatch {
  batch_id: string
  school_year: string
  term: number
  round: string
  locked: boolean
}

export interface FinalBatch {
  id: string
  name: string
  date: string
  items: {
    name: string
    unit: string
    criterion: string
    maxScore: number | null
    /**
     * Where a batch has weights they add up to 100: 40, 30, 20 and 10 in final-skills, 60 and 40
     * in final-endurance. The batch with a sum scheme has none.
     */
    weight?: number | null
    /**
     * Pairs of a result and its points. The result is a number for measured items and a word such
     * as 优 for graded ones; 男 and 女 have separate lists where their results are judged
     * differently.
     */
    table?: Record<string, [number | string, number][]>
  }[]
  /**
   * Present only on final-sum, where points are added up: 100 and 20 make the maxTotal of 120, and
   * its bands start at 108 and 72, which is 90 and 60 percent of that.
   */
  scheme?: unknown
}

export interface TestTask {
  version: 1
  domain: 'fitness' | 'entrance' | 'final' | 'team_record'
  status: 'open' | 'done'
  task_id: string
  revision: number
  ruleFingerprint: string
  batchId: string
  title: string
  /**
   * The class fields are filled by classPart; the team task goes without them and has teamId,
   * session_id and date instead.
   */
  classId?: string
  class_text?: string
  grade?: number
  teamId?: string
  session_id?: string
  date?: string
  created_at: string
  projects: { key: string; name: string; unit: string; inputKind: string }[]
  /**
   * For a class the id is the student_uid, for a team the member_id, so ids from the two kinds of
   * task cannot be compared. Team members come without gender and grade.
   */
  participants: { id: string; name: string; gender?: string; grade?: number }[]
}

export function fitnessBatches(now: Date): FitnessBatch[] {
  // Both batches lie in the current term. A day in October 2025 gives 2025-2026 and term 1; a day
  // in March 2026 gives the same school year and term 2.
  const term = termOf(now)
  return [
    { batch_id: 'fit-school', ...term, round: '全校体测', locked: false },
    { batch_id: 'fit-trial', ...term, round: '开学摸底', locked: true },
  ]
}

export function fitnessTasks(now: Date): FitnessTaskConfigEntry[] {
  // The batch part repeats the term and round of fit-school from fitnessBatches and has to stay in
  // step with it.
  return [
    {
      task_id: 'ft-rope',
      title: '五年级3班 现场测试',
      batch_id: 'fit-school',
      batch: { ...termOf(now), round: '全校体测' },
      classId: fifthGrade.id,
      class_text: fifthGrade.name,
      grade: fifthGrade.grade,
      items: ['rope_skip_1min', 'situps_1min', 'run_50m_s', 'shuttle_run_50x8_ms'],
      group_size: 6,
      created_at: now.toISOString(),
    },
  ]
}

export function finalBatches(now: Date): FinalBatch[] {
  return [
    {
      id: 'final-skills',
      name: '期末体育考核',
      date: localDate(now),
      items: [
        {
          name: '50米',
          unit: 's',
          criterion: 'measure',
          maxScore: 100,
          weight: 40,
          table: { 男: ladder(7.5, 0.4), 女: ladder(8, 0.4) },
        },
        {
          name: '跳绳',
          unit: 'count',
          criterion: 'measure',
          maxScore: 100,
          weight: 30,
          table: { '': ladder(160, -15) },
        },
        {
          name: '篮球运球',
          unit: '',
          criterion: 'graded',
          maxScore: 100,
          weight: 20,
          table: {
            '': [
              ['优', 95],
              ['良', 85],
              ['及格', 70],
              ['需努力', 60],
            ],
          },
        },
        { name: '课堂表现', unit: '', criterion: '', maxScore: 100, weight: 10 },
      ],
    },
    {
      id: 'final-sum',
      name: '期中技能测验',
      date: localDate(now, -50),
      items: [
        {
          name: '立定跳远',
          unit: 'cm',
          criterion: 'measure',
          maxScore: 100,
          table: { 男: ladder(240, -10), 女: ladder(200, -8) },
        },
        { name: '体育笔记', unit: '', criterion: '', maxScore: 20 },
      ],
      scheme: {
        mode: 'sum',
        maxTotal: 120,
        bands: { excellent: { value: 108, op: 'gte' }, pass: { value: 72, op: 'gte' } },
      },
    },
    {
      id: 'final-endurance',
      name: '耐力测验',
      date: localDate(now, -20),
      items: [
        {
          name: '800米',
          unit: 'minsec',
          criterion: 'measure',
          maxScore: 100,
          weight: 60,
          table: { 男: ladder(190, 10), 女: ladder(200, 10) },
        },
        {
          name: '1分钟跳绳',
          unit: 'count',
          criterion: 'measure',
          maxScore: 100,
          weight: 40,
          table: { '': ladder(160, -15) },
        },
      ],
    },
  ]
}

/** One open task for each kind of test; the fitness one leaves out the last five of the class. */
export function testTasks(
  now: Date,
  students: readonly Student[],
  members: readonly { member_id: string; team_id: string; name: string }[],
): TestTask[] {
  const created_at = now.toISOString()
  // The team task finds its session by building the id from the date, as teams() in classroom.ts
  // does for today's training. Both have to be given the same day, or the task names a session
  // that does not exist.
  return [
    {
      ...task('task-fitness', 'fitness', '七年级2班 体测', 'fit-school', created_at),
      ...classPart(seventhGrade, students, 40),
      projects: [
        { key: 'run_50m_s', name: '50米跑', unit: '秒', inputKind: 'time' },
        { key: 'standing_long_jump_cm', name: '立定跳远', unit: '厘米', inputKind: 'distance' },
      ],
    },
    {
      ...task('task-entrance', 'entrance', '九年级1班 中考模拟', '手机登记', created_at),
      ...classPart(ninthGrade, students),
      projects: [
        { key: 'hz_rope', name: '1分钟跳绳', unit: '次', inputKind: 'count' },
        { key: 'hz_m_1000m', name: '男生1000米跑', unit: '秒', inputKind: 'time' },
        { key: 'hz_f_800m', name: '女生800米跑', unit: '秒', inputKind: 'time' },
      ],
    },
    {
      ...task('task-final', 'final', '五年级3班 期末考核', 'final-skills', created_at),
      ...classPart(fifthGrade, students),
      projects: [
        { key: '50米', name: '50米', unit: 's', inputKind: 'time' },
        { key: '跳绳', name: '跳绳', unit: 'count', inputKind: 'count' },
      ],
    },
    {
      ...task('task-team', 'team_record', '田径队 月测', 'team-month', created_at),
      teamId: 'team-track',
      date: localDate(now),
      session_id: `session-${localDate(now)}`,
      projects: [
        { key: '100m', name: '100米', unit: '秒', inputKind: 'time' },
        { key: 'lj', name: '跳远', unit: '米', inputKind: 'distance' },
      ],
      participants: members
        .filter((member) => member.team_id === 'team-track')
        .map(({ member_id, name }) => ({ id: member_id, name })),
    },
  ]
}

function task(
  task_id: string,
  domain: TestTask['domain'],
  title: string,
  batchId: string,
  created_at: string,
) {
  // Without the const assertions these two would widen to number and string, and the spread
  // objects would no longer fit TestTask.
  return {
    version: 1 as const,
    status: 'open' as const,
    task_id,
    domain,
    title,
    batchId,
    revision: 1,
    ruleFingerprint: `${task_id}-rules-1`,
    created_at,
  }
}

/**
 * The default count is the size of the whole roster, which no class exceeds, so slice then cuts
 * nothing. The cut comes after the filter and therefore counts pupils of this class.
 */
function classPart(group: SchoolClass, students: readonly Student[], count = students.length) {
  return {
    classId: group.id,
    class_text: group.name,
    grade: group.grade,
    participants: students
      .filter((student) => student.classId === group.id)
      .slice(0, count)
      .map(({ student_uid, name, gender, grade }) => ({ id: student_uid, name, gender, grade })),
  }
}

/** Ten results for 100 points down to 10, each `step` from the one before; smallest result first. */
function ladder(best: number, step: number): [number, number][] {
  // ladder(7.5, 0.4) gives 7.5 for 100 points, 7.9 for 90 and so on to 11.1 for 10. Rounding to
  // one digit removes floating-point noise, so a step with finer digits would lose them.
  const rungs = Array.from({ length: 10 }, (_, rung): [number, number] => [
    Number((best + rung * step).toFixed(1)),
    100 - rung * 10,
  ])
  // A negative step, used where more is better, builds the rungs from the largest result down:
  // ladder(160, -15) runs from 160 to 25. Sorting turns it round to start with 25 for 10 points.
  return rungs.sort((a, b) => a[0] - b[0])
}
