/*
 * Turns a finished team analysis into the people a page can list and open. Name and note are
 * worked out for every person at once, while the story stays a function: only when it is called
 * are that member's changes picked out of the whole analysis and the results laid out as a table.
 * The wording of a change comes from one verdict, which falls back to a plain side-by-side where
 * the two results may not be compared.
 */
import { textOf } from '../../../../../kit/plain-data.ts'
import type { FeedTeamMember, FeedTeamRecord } from '../../../../analysis/feed/feed.ts'
import { PE_M_ANALYSIS_EVIDENCE } from '../../../../analysis/rules/evidence/pe-m-analysis-evidence.ts'
import type { TeamAnalysis, TeamPerson } from '../../../../analysis/rules/team/analysis.ts'
import type { TeamProgress } from '../../../../analysis/rules/team/boards.ts'
import { eventLabel, eventOf } from '../../../../team/events.ts'
import { fmtVal } from '../../../../team/values.ts'
import {
  type Cell,
  joined,
  nameOf,
  type Person,
  pending,
  type Story,
  shown,
  table,
  text,
} from '../findings.ts'
import { rowMarks } from '../namesakes.ts'

/** Whether a member has improved, where the two results may be compared at all. */
export function verdictOf(entry: TeamProgress, { records }: TeamAnalysis) {
  // The entry's own wording is passed on only when the rules find its first and last result
  // comparable. Otherwise the row still shows both results, but claims neither gain nor loss.
  return PE_M_ANALYSIS_EVIDENCE.teamComparable(entry, records, eventOf(entry.event))
    ? entry.deltaText
    : '仅对照'
}

export function progressCells(entry: TeamProgress, analysis: TeamAnalysis): Cell[] {
  const verdict = verdictOf(entry, analysis)
  // The verdict itself is the key, so a wording that is not listed here would leave the second
  // cell of the row undefined.
  const cells: Record<typeof verdict, Cell> = {
    进步: { text: verdict, mark: 'up' },
    退步: { text: verdict, mark: 'down' },
    持平: verdict,
    仅对照: pending(verdict),
  }
  return [entry.eventName, cells[verdict], entry.firstDisplay, entry.lastDisplay]
}

/** Namesakes are told apart by their rows among `members`, which are those of all teams. */
export function teamPeople(analysis: TeamAnalysis, members: readonly FeedTeamMember[]): Person[] {
  // The key joins name and team, so two members of one name count as namesakes only within the
  // same team. A member without a name goes by id.
  const marks = rowMarks(members, ({ name, member_id, team_id }) => joined(name || member_id, team_id))
  return analysis.persons.map((person) => {
    const member = members.find(({ member_id }) => member_id === person.memberId)
    const team = analysis.teams.find(({ id }) => id === member?.team_id)
    const mark = member && marks.get(member)
    return {
      name: nameOf(person),
      note: joined(team?.name, member?.class_text, member?.status, mark),
      identified: Boolean(person.memberId),
      story: () => storyOf(joined(nameOf(person), team?.name, mark), person, analysis),
    }
  })
}

/**
 * A rate of 0 is a real result and shows as 0%; only null, with no rate to give, becomes a dash.
 */
function storyOf(title: string, person: TeamPerson, analysis: TeamAnalysis): Story {
  const { memberId, attendanceRate, attendanceText, records, pbs } = person
  const changes = analysis.progress
    .filter((entry) => entry.memberId === memberId)
    .map((entry) => progressCells(entry, analysis))
  // Copied first because `reverse` works in place and the records belong to the analysis. The last
  // record comes out on top.
  const results = [...records].reverse().map(resultRow)
  return {
    title,
    keyNumbers: [
      {
        label: '出勤率',
        value: attendanceRate === null ? '—' : `${attendanceRate}%`,
        basis: attendanceText ?? '没有完整考勤',
      },
      { label: '刷新个人最好', value: String(pbs.length), basis: `共 ${records.length} 条成绩` },
    ],
    sections: [
      ...(changes.length > 0
        ? [{ title: '变化', blocks: [table(['项目', '变化', '第一次', '最近一次'], changes)] }]
        : []),
      {
        title: '成绩记录',
        blocks: [
          results.length > 0 ? table(['日期', '项目', '成绩', '备注'], results) : text('还没有成绩。'),
        ],
      },
    ],
  }
}

/**
 * A value whose event is unknown is shown as it was stored instead of being formatted. A personal
 * best still waiting on the phone carries both remarks in one marked cell.
 */
function resultRow({ date, event, raw_value, is_pb, source }: FeedTeamRecord): Cell[] {
  const result = eventOf(event) ? fmtVal(event, raw_value) : shown(raw_value)
  const waiting = source === '手机待传' ? source : ''
  return [
    shown(date),
    eventLabel(event),
    result,
    is_pb ? { text: joined('最好', waiting), mark: 'up' } : textOf(waiting),
  ]
}
