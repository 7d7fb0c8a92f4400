import type { EntranceProject } from '../standard.ts'
import { cellText } from './cells.ts'
import { namesOverlap, normProjName, SEX_WORDS } from './project-library.ts'

export type IdentityField = 'name' | 'studentId' | 'gender' | 'className' | 'grade' | 'official_score'

/** What each column of a score sheet holds. A column of several projects goes by each student's sex. */
export interface ScoreColumnMap {
  /** The header of each field. */
  identity: Partial<Record<IdentityField, string>>
  raw: Record<string, { projects: string[]; unit: string }>
  /** Project scores that were entered by hand. */
  score: Record<string, { projects: string[] }>
  unknown: string[]
  notes: string[]
}

interface WithProjects {
  projects?: readonly EntranceProject[]
}

const TEMPLATE_GROUP_ORDER = new Map(
  Object.entries({
    endurance: 1,
    jump: 2,
    strength: 3,
    speed: 4,
    ball: 5,
    skill: 6,
    coordination: 7,
    flexibility: 8,
    swim: 9,
    daily: 99,
  }),
)
const OTHER_GROUPS = 50

/** A header that begins with one of a field's words is that field's. */
const SCORE_IDENTITY: readonly (readonly [IdentityField, readonly string[]])[] = [
  ['name', ['姓名', '学生姓名', '名字']],
  ['studentId', ['学号', '学生学号', '编号', '号数', '学籍号']],
  ['gender', ['性别']],
  ['className', ['班级', '班别', '行政班']],
  ['grade', ['年级']],
]

const SCORE_IGNORED_HEADERS = ['考试满分', '地区', '届别']

/** The header row of the sheet in which a teacher fills in a class's results. */
export function templateHeaders({ projects = [] }: WithProjects): string[] {
  const rankOf = (project: EntranceProject) => TEMPLATE_GROUP_ORDER.get(project.group_id) ?? OTHER_GROUPS
  const examined = projects
    .filter((project) => project.active !== false)
    .sort((a, b) => rankOf(a) - rankOf(b) || a.name.localeCompare(b.name, 'zh-CN'))
  return ['学号', '姓名', '性别', '班级', ...examined.map(headerOf), '官方换算总分(可留空)']
}

/** A header without blanks, sex words and a closing remark on unit or points. */
export function normScoreHeader(header: unknown): string {
  return cellText(header)
    .replace(/\s/g, '')
    .replaceAll('（', '(')
    .replaceAll('）', ')')
    .replace(/\([^()]*[分秒米次个][^()]*\)$/, '')
    .replace(SEX_WORDS, '')
}

/** Maps any header row onto a standard, projects that are not examined this year included. */
export function matchScoreColumns(
  headers: readonly unknown[],
  { projects = [] }: WithProjects,
): ScoreColumnMap {
  const identity: ScoreColumnMap['identity'] = {}
  const raw = new Map<string, ScoreColumnMap['raw'][string]>()
  const score = new Map<string, ScoreColumnMap['score'][string]>()
  const unknown: string[] = []
  const notes: string[] = []
  for (const header of Array.from(headers, cellText)) {
    const form = normScoreHeader(header)
    const isMatched = raw.has(header) || score.has(header) || Object.values(identity).includes(header)
    if (!form || isMatched || SCORE_IGNORED_HEADERS.includes(form)) continue
    const field = identityFieldsOf(form).find((candidate) => !identity[candidate])
    if (field) {
      identity[field] = header
      continue
    }
    const holdsScores = /(分数|得分)$/.test(form)
    const named = projectsNamedBy(form, projects).filter((project) => holdsScores || !project.manual_only)
    const ids = named.map((project) => project.project_id)
    if (!named[0]) unknown.push(header)
    else if (!holdsScores) raw.set(header, { projects: ids, unit: named[0].unit })
    else score.set(header, { projects: ids })
    if (holdsScores && named.length > 1) {
      notes.push(`「${header}」分数列按学生性别派发（${named.map((project) => project.name).join(' / ')}）`)
    }
  }
  return { identity, raw: Object.fromEntries(raw), score: Object.fromEntries(score), unknown, notes }
}

function headerOf({ name, unit, manual_only }: EntranceProject): string {
  if (manual_only) return `${name}项目得分`
  const isSeconds = unit.includes('秒') && !unit.includes('分.秒')
  return `${name}原始成绩(${unit}${isSeconds ? '，可填 218 或 3:38' : ''})`
}

function identityFieldsOf(form: string): IdentityField[] {
  const fields = SCORE_IDENTITY.filter(([, words]) => words.some((word) => form.startsWith(word))).map(
    ([field]) => field,
  )
  return form.includes('总分') && !form.includes('满分') ? [...fields, 'official_score'] : fields
}

/** Loose on purpose: "800/1000米" names both runs, and the importer takes the one that applies. */
function projectsNamedBy(form: string, projects: readonly EntranceProject[]): EntranceProject[] {
  const shortForm = (name: string) => normProjName(name).replace(/跑$/, '')
  const fragments = form
    .replace(/(原始成绩|原始|成绩|分数|得分)$/, '')
    .split(/[/／、,，和]/)
    .map(shortForm)
  return projects.filter(({ name }) => fragments.some((fragment) => namesOverlap(fragment, shortForm(name))))
}
