import { localDate } from './calendar.ts'
import { fifthGrade, ninthGrade, type Student, seventhGrade } from './roster.ts'

export interface Todo {
  id: string
  version: string
  title: string
  date: string
  clock: string
  note: string
}

/** The teacher's own reasons for points: one replaces a built-in rule, one is new. */
export const pointsRules = [
  { rule_id: 'pe_answer', name: '动作示范', delta: 3, icon: '🌟', scene: '体育课', sort: 3 },
  { rule_id: 'own-water', name: '带好水杯', delta: 1, icon: '🥤', scene: '体育课', sort: 8 },
]

/** Four groups in the fifth grade, by turns through the roster. */
export function pointsGroups(students: readonly Student[]) {
  // Positions are counted inside the class, after the filter: pupils 0, 4 and 8 go to group-1,
  // pupils 1, 5 and 9 to group-2. That keeps the groups within one pupil of each other in size.
  const members = students.filter((student) => student.classId === fifthGrade.id)
  return {
    [fifthGrade.id]: ['雄鹰组', '猎豹组', '海豚组', '羚羊组'].map((name, place) => ({
      group_id: `group-${place + 1}`,
      name,
      member_uids: members.filter((_, index) => index % 4 === place).map((student) => student.student_uid),
    })),
  }
}

/**
 * Two sessions fall on the same day, two days ahead, and the session id is built from the date, so
 * the suffix is what keeps their ids apart. Today's session has none, because testTasks builds the
 * same id from the date alone.
 */
const TRAININGS = [
  { days: 0, suffix: '', time_start: '16:10', time_end: '17:20' },
  { days: 2, suffix: '-early', time_start: '07:00', time_end: '07:45' },
  { days: 2, suffix: '', time_start: '16:10', time_end: '17:20' },
]

export function teams(now: Date, students: readonly Student[]) {
  // The index runs over the whole roster, fifth grade included, so this takes pupils 0, 7, 14 and
  // so on and drops the fifth graders among them. Further down the index counts athletes only:
  // member-1 and member-3 are in team-track, member-2 is in team-ball, and member-3 is the injured
  // one.
  const athletes = students.filter((student, index) => student.classId !== fifthGrade.id && index % 7 === 0)
  return {
    teams: [
      { team_id: 'team-track', name: '田径队', sport: 'track' },
      { team_id: 'team-ball', name: '篮球队', sport: 'basketball' },
    ],
    members: athletes.map((student, index) => ({
      member_id: `member-${index + 1}`,
      team_id: index % 2 ? 'team-ball' : 'team-track',
      name: student.name,
      student_uid: student.student_uid,
      student_number: student.student_number,
      class_text: student.className,
      grade: student.grade,
      status: index === 2 ? '伤病' : '正式',
    })),
    sessions: TRAININGS.map(({ days, suffix, time_start, time_end }) => ({
      session_id: `session-${localDate(now, days)}${suffix}`,
      team_id: 'team-track',
      date: localDate(now, days),
      time_start,
      time_end,
      session_type: '专项训练',
      plan_focus: '起跑与加速',
      objectives: '前三步步频',
      venue: '田径场',
      status: '',
    })),
  }
}

export function duties(now: Date, students: readonly Student[]) {
  // The first pupil of each class gets 值日生, the second 体育委员. The weekday text starts with 日
  // because getDay gives 0 for Sunday; the 1 to 7 of weekdayOf would run past its end.
  return [fifthGrade, seventhGrade, ninthGrade].flatMap((group) =>
    students
      .filter((student) => student.classId === group.id)
      .slice(0, 2)
      .map((student, place) => ({
        classId: group.id,
        className: group.name,
        student_uid: student.student_uid,
        student_name: student.name,
        role: place ? '体育委员' : '值日生',
        date: localDate(now),
        week_days: `周${'日一二三四五六'[now.getDay()]}`,
      })),
  )
}

export function todos(now: Date): Todo[] {
  return [
    {
      id: 'todo-1',
      version: '1',
      title: '归还实心球',
      date: localDate(now),
      clock: '16:00',
      note: '器材室，20 个',
    },
    { id: 'todo-2', version: '1', title: '上报体测名单', date: localDate(now, 2), clock: '', note: '' },
    { id: 'todo-3', version: '3', title: '检查跳高垫', date: '', clock: '', note: '雨后要晾干' },
  ]
}

/** How far each class is in its unit. */
export function classProgress() {
  // totalLessons repeats the length of the lessons array, so the two have to be changed together.
  return [fifthGrade, seventhGrade].map((group, place) => ({
    rosterClassId: group.id,
    peClassId: `pe-${group.id}`,
    unitTitle: place ? '篮球：行进间运球' : '跳绳：双人配合',
    doneLessons: 2,
    totalLessons: 6,
    mobileTruncated: false,
    lessons: Array.from({ length: 6 }, (_, index) => ({
      no: index + 1,
      content: place ? `运球练习 ${index + 1}` : `配合练习 ${index + 1}`,
      detail: '热身 8 分钟；分组练习 25 分钟；展示与放松 12 分钟。',
      goals: '动作连贯，同伴之间会提醒',
      keyQuestion: '',
      slysd: '',
    })),
  }))
}
