/*
 * Checks the way from a standard to a score sheet and back. The first tests write template headers
 * with templateHeaders and feed them to matchScoreColumns, so a change of wording on one side
 * alone shows up here. The later ones cover headers a teacher made up, and the guards that look at
 * a file before it is read. The standards come from the built-in catalogue, so a change of its
 * data can change these results too.
 */
import { expect, test } from 'vitest'
import { createCatalogue } from '../catalogue/catalogue.ts'
import type { EntranceProject } from '../standard.ts'
import { guessStdFileRole, hasStudentInfo, sheetMatrixForAi } from './file-guards.ts'
import { matchScoreColumns, normScoreHeader, templateHeaders } from './score-columns.ts'

const { getStandard, listRegionsWithStandard } = createCatalogue()
const suzhou = getStandard('320500', 2026)

test.each(listRegionsWithStandard(2026))(
  'the template of $name matches back, each project to a column',
  ({ code }) => {
    const standard = getStandard(code, 2026)
    const { identity, raw, score, unknown } = matchScoreColumns(templateHeaders(standard), standard)
    // Asks for the header that starts with the project's own name, because loose matching can also
    // put a project's id under another project's column.
    const hasOwnColumn = ({ name, project_id, manual_only }: EntranceProject) =>
      Object.entries(manual_only ? score : raw).some(
        ([header, column]) => header.startsWith(name) && column.projects.includes(project_id),
      )
    expect(unknown).toEqual([])
    // Key order is insertion order, so this also fixes the order of the template's identity
    // columns.
    expect(Object.keys(identity)).toEqual(['studentId', 'name', 'gender', 'className', 'official_score'])
    expect(standard.projects.filter((project) => project.active !== false && !hasOwnColumn(project))).toEqual(
      [],
    )
  },
)

test('a template lists what is examined, endurance first and typed scores last', () => {
  const headers = templateHeaders(suzhou)
  expect(headers.slice(4, 6)).toEqual(
    ['男生1000米跑', '女生800米跑'].map((name) => `${name}原始成绩(秒，可填 218 或 3:38)`),
  )
  expect(headers.slice(-2)).toEqual(['日常考核得分项目得分', '官方换算总分(可留空)'])
  expect(templateHeaders(getStandard('331100', 2026)).join()).not.toContain('跳远')
})

// Only one closing remark goes: "跳绳（次）(30分)" loses "(30分)" and keeps "(次)". Sex words are cut
// after that, which leaves the empty brackets of "（男子）".
test.each([
  [' 男生 50米\n(秒) ', '50米'],
  ['跳绳（次）(30分)', '跳绳(次)'],
  ['1000米跑（男子）', '1000米跑()'],
])('the header %j reads as %s', (header, form) => {
  expect(normScoreHeader(header)).toBe(form)
})

test("a teacher's own headers are matched loosely, and what fits nothing is listed", () => {
  // "学生姓名" is a stranger only because "姓名(拼音)" has already taken the name field, and "日常考核"
  // because a hand-scored project needs a header ending in 得分 or 分数.
  const strangers = ['学生姓名', '满分总分', '日常考核', '体重', '体重', '成绩', '跑', '__proto__']
  const headers = [
    '姓名(拼音)',
    null,
    '考试满分',
    '总分',
    '800/1000米',
    '800/1000米',
    '立定跳远得分',
    ...strangers,
  ]
  const idsOf = (name: RegExp) =>
    suzhou.projects.filter((project) => name.test(project.name)).map((project) => project.project_id)
  // The second "800/1000米" is skipped as already matched, whereas "体重" is listed twice.
  expect(matchScoreColumns(headers, suzhou)).toEqual({
    identity: { name: '姓名(拼音)', official_score: '总分' },
    raw: { '800/1000米': { projects: idsOf(/00米跑/), unit: '秒' } },
    score: { 立定跳远得分: { projects: idsOf(/跳远/) } },
    unknown: strangers,
    notes: ['「立定跳远得分」分数列按学生性别派发（男生立定跳远 / 女生立定跳远）'],
  })
})

test('a file is told by its name, a score book by its header line', () => {
  // The extension counts in either case, but a bare "csv" without a dot is no sheet.
  expect(['a.XLSX', 'a.docx', 'a.heic', 'csv'].map(guessStdFileRole)).toEqual([
    'sheet',
    'doc',
    'other',
    'other',
  ])
  expect(['姓名 | 考号', '姓名\n编号', '身份证'].map(hasStudentInfo)).toEqual([true, false, true])
  expect(
    sheetMatrixForAi([
      ['项目', null],
      ['1000米跑', 220],
    ]),
  ).toBe('r0: 项目 | \nr1: 1000米跑 | 220')
})
