/*
 * Supplies the tasks of a sports day and a football league as nobody has yet filled them in:
 * results are null and revisions are 0. Three local helpers add the members that tasks of one kind
 * share, and the lists at the end give only what differs. `expected` repeats some outer members,
 * such as `event_key`, because it describes the stored side of the task.
 */
import { localDate } from './calendar.ts'

/** An object of a meet: its ids and names, and in `expected` what the books hold of it. */
export interface MeetTask {
  expected: Record<string, unknown>
  /**
   * The open index lets fixtures, entries and rows share one type although their ids and names
   * differ.
   */
  [member: string]: unknown
}

export type MeetTasks = Record<'teamScores' | 'perfResults' | 'santiaoResults', MeetTask[]>

/** A school's sports day, with one entry that is not whole and one that stands twice. */
export function meetTasks(now: Date): MeetTasks {
  const fixture = (fixture_id: string, stage: string, stageModule: string, home: string, away: string) => ({
    league_id: 'league-football',
    fixture_id,
    leagueName: '班级足球赛',
    stage,
    stageModule,
    date: localDate(now),
    expected: { home, away, score_h: null, score_a: null, pen_h: null, pen_a: null, score_revision: 0 },
  })
  const meet = { meet_id: 'meet-school', meetName: '校运动会' }
  const entry = (
    entry_id: string,
    event_key: string,
    eventName: string,
    name: string,
    rank_only = false,
  ) => ({
    ...meet,
    entry_id,
    event_key,
    eventName,
    expected: {
      cls: '五年级3班',
      name,
      gender: '女',
      grade: 5,
      event_key,
      rank_only,
      value: null,
      revision: 0,
    },
  })
  // `who` carries the name and gender of a single student; a team row leaves it out and so has
  // neither member.
  const row = (row_id: string, kind: string, item: string, who = {}) => ({
    ...meet,
    row_id,
    kind,
    itemName: item,
    expected: {
      item,
      cls: '五年级3班',
      ...who,
      grade: 5,
      revision: 0,
      j1: null,
      j2: null,
      j3: null,
      count: null,
    },
  })
  // Here `entry-3` has an empty name, and `entry-4` is listed twice under one id, so five
  // performance tasks hold four different ids. Keep both when changing the list.
  return {
    teamScores: [
      fixture('group-1', '小组赛', 'group', '五年级1班', '五年级2班'),
      fixture('semi-1', '半决赛', 'knockout', '五年级3班', '五年级4班'),
    ],
    perfResults: [
      entry('entry-1', '100m', '100米', '顾一诺'),
      entry('entry-2', 'cross', '越野跑', '许安然', true),
      entry('entry-3', 'lj', '跳远', ''),
      entry('entry-4', 'hj', '跳高', '江语桐'),
      entry('entry-4', 'hj', '跳高', '江语桐'),
    ],
    santiaoResults: [
      row('row-1', 'entry', '一分钟跳绳', { name: '陆星辰', gender: '男' }),
      row('row-2', 'team', '八字长绳'),
    ],
  }
}
