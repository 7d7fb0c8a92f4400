/*
 * Turns the team analysis into what the page displays: key numbers, sections on attendance,
 * personal bests and progress, groups of members, and the people themselves. teamFindings puts it
 * together; the other functions each build one part from the same analysis. Attendance is given as
 * a rate only where the analysis supplies a rate text, and changes in results are judged by
 * verdictOf throughout, so the group and the section agree on what counts as progress.
 */
import { textOf } from '../../../../../kit/plain-data.ts'
import type { FeedTeamMember } from '../../../../analysis/feed/feed.ts'
import type { TeamAnalysis } from '../../../../analysis/rules/team/analysis.ts'
import {
  entries,
  type Findings,
  fold,
  type Group,
  joined,
  type KeyNumber,
  nameOf,
  percent,
  positions,
  rateText,
  type Section,
  shares,
  shown,
  table,
  text,
} from '../findings.ts'
import { progressCells, teamPeople, verdictOf } from './people.ts'

type Team = TeamAnalysis['teams'][number]

/**
 * Rows a board shows before the fold. The cut goes by rows, not places: if the fifth and sixth
 * tie, the sixth is found only in the full list.
 */
const ON_THE_PODIUM = 5

/**
 * Key, word and tone. The order here is also the order of the shares and of the counts in each
 * team's text.
 */
const STATUSES = [
  ['on_time', '准时', 'good'],
  ['late', '迟到', 'warn'],
  ['leave', '请假', 'neutral'],
  ['absent', '缺勤', 'bad'],
] as const

export function teamFindings(
  title: string,
  analysis: TeamAnalysis,
  members: readonly FeedTeamMember[],
): Findings {
  const { teams, persons } = analysis
  // A set of members, not of entries: someone who improved in two events counts once here but
  // twice in the shares of the progress section.
  const improving = new Set(
    analysis.progress
      .filter((entry) => verdictOf(entry, analysis) === '进步')
      .map(({ memberId }) => memberId),
  )
  const group = (
    key: string,
    label: string,
    note: string,
    meets: (person: (typeof persons)[number]) => boolean,
  ): Group => ({
    key,
    label,
    note,
    rows: positions(persons, meets),
  })
  // The first two groups split the roster without overlap; the other two can overlap with them and
  // with each other. A member without an attendance rate is treated as 100 and so stays out of
  // 'away', as nothing shows an absence.
  const counted = [
    group('measured', '有成绩', '当前范围内至少有一条成绩。', ({ records }) => records.length > 0),
    group(
      'unmeasured',
      '还没有成绩',
      '在名单里，但当前范围内没有成绩。',
      ({ records }) => records.length === 0,
    ),
    group('improved', '有进步', '至少一个项目的最近一次好于第一次，且两次可比。', ({ memberId }) =>
      improving.has(memberId),
    ),
    group('away', '有请假或缺勤', '按完整考勤记录。', ({ attendanceRate }) => (attendanceRate ?? 100) < 100),
  ]
  return {
    title,
    keyNumbers: [
      ...teams.map(attendanceNumber),
      ...counted.map(({ key, label, rows }) => ({
        label,
        value: String(rows.length),
        basis: `共 ${persons.length} 人`,
        group: key,
      })),
    ],
    sections: [
      ...attendance(analysis),
      ...boards(analysis),
      progress(analysis),
      { title: '训练计划', blocks: [text(analysis.planNote)] },
    ],
    groups: counted,
    people: teamPeople(analysis, members),
  }
}

/**
 * Late still counts as present: 18 on time and 1 late give 19.
 */
const present = ({ attendance: { on_time, late } }: Team) => on_time + late

function attendanceNumber(team: Team): KeyNumber {
  const { rateText: fraction, total } = team.attendance
  const label = `${textOf(team.name)} 出勤率`
  // Without a rate text the denominator is unknown, so a dash stands in for the percentage and the
  // number links to no group.
  if (!fraction) return { label, value: '—', basis: '分母不能确定' }
  return { label, value: percent(present(team), total), basis: fraction, group: 'away' }
}

function attendance({ teams, persons }: TeamAnalysis): Section[] {
  // Needed beyond saving space: every() is true for an empty list, so without this return the
  // section would draw shares made of zeros.
  if (teams.length === 0) return []
  const entryOf = (team: Team) => {
    const { attendance: counts, dateRange } = team
    const period = dateRange.from && `${dateRange.from} 至 ${dateRange.to}`
    return {
      title: `${textOf(team.name)} ${counts.rateText ? rateText(present(team), counts.total) : '不计出勤率'}`,
      text: `${joined(...STATUSES.map(([status, word]) => `${word} ${counts[status]}`), period)}。${counts.note}`,
      tone: counts.rateText ? undefined : ('warn' as const),
    }
  }
  const counts = STATUSES.map(
    ([status, word, tone]) =>
      [word, teams.reduce((sum, team) => sum + team.attendance[status], 0), tone] as const,
  )
  // An id that matches no person still goes through nameOf, with an empty object, so a stray
  // record does not break the section.
  const nameOfMember = (id: string) => nameOf(persons.find(({ memberId }) => memberId === id) ?? {})
  const sources = teams.flatMap((team) => sourceRows(team, nameOfMember))
  return [
    {
      title: '出勤',
      note: '准时和迟到算出勤；请假和缺勤在分母里。',
      blocks: [
        // Shares of exception lists would pass for rates.
        ...(teams.every((team) => team.attendance.rateText) ? [shares('考勤人次', counts)] : []),
        entries(teams.map(entryOf)),
        ...(sources.length > 0 ? [fold('待核对的考勤来源', () => entries(sources))] : []),
      ],
    },
  ]
}

function sourceRows(
  { name, attendance: { sourcePayloads, sourceRecords } }: Team,
  nameOfMember: (id: string) => string,
) {
  // A status outside STATUSES is shown as its own text instead of being dropped.
  const wordOf = (status: string) => STATUSES.find(([known]) => known === status)?.[1] ?? textOf(status)
  const messages = sourcePayloads.map((payload) => {
    // Only exceptions are listed by name. A payload with none of the three reads as full
    // attendance.
    const lists = (['late', 'leave', 'absent'] as const).filter((status) => payload[status].length > 0)
    const listed = lists.map((status) => `${wordOf(status)}：${payload[status].map(nameOf).join('、')}`)
    return { title: joined(name, payload.date, '手机待传'), text: listed.join('；') || '全员到齐' }
  })
  const versions = sourceRecords.map(({ member_id, date, status, revision }) => ({
    title: joined(name, date, '版本冲突'),
    text: joined(nameOfMember(member_id), wordOf(status), revision && `第 ${revision} 版`),
  }))
  return [...messages, ...versions]
}

function boards({ pbBoards }: TeamAnalysis): Section[] {
  return pbBoards
    .filter(({ rows }) => rows.length > 0)
    .map(({ name, rows }) => {
      // Equal bests share the place of the first of them, and the next place is skipped: 8.1, 8.3,
      // 8.3, 8.5 give 1, 2, 2, 4. This relies on the rows coming best first.
      const placeOf = (best: number) => rows.findIndex((row) => row.best === best) + 1
      const cells = rows.map((row) => [`${placeOf(row.best)}. ${nameOf(row)}`, row.display, shown(row.date)])
      const board = (listed: string[][]) => table(['队员', '最好成绩', '日期'], listed)
      // The fold repeats the whole board, the first five included, and is left out when five rows
      // or fewer already show everything.
      const whole = rows.length > ON_THE_PODIUM ? [fold(`全部 ${rows.length} 人`, () => board(cells))] : []
      return { title: `${name} · 个人最好`, blocks: [board(cells.slice(0, ON_THE_PODIUM)), ...whole] }
    })
}

function progress(analysis: TeamAnalysis): Section {
  const title = '第一次到最近一次'
  if (analysis.progress.length === 0) return { title, blocks: [text('同一项目有两次成绩后，这里显示变化。')] }
  // One verdict for each member and event, so the shares add up entries and can exceed the number
  // of members.
  const verdicts = analysis.progress.map((entry) => verdictOf(entry, analysis))
  const count = (word: string) => verdicts.filter((verdict) => verdict === word).length
  return {
    title,
    note: '每名队员的每个项目算一条；同队、同单位、不同日期的成绩才判断进退。',
    blocks: [
      shares('成绩变化', [
        ['进步', count('进步'), 'good'],
        ['持平', count('持平')],
        ['退步', count('退步'), 'bad'],
        ['仅对照', count('仅对照'), 'neutral'],
      ]),
      fold('逐人变化', () =>
        table(
          ['队员', '项目', '变化', '第一次', '最近一次'],
          analysis.progress.map((entry) => [nameOf(entry), ...progressCells(entry, analysis)]),
        ),
      ),
    ],
  }
}
