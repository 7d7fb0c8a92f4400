/*
 * Turns what the adapter holds into what the roster shows. readHeat takes laps, students and group
 * together as one moment; statusOf, cellOf and answerTo then derive the line of advice, a
 * student's cell and the keypad's answer from that heat. They change nothing, so the same heat and
 * panel state give the same texts. Places are counted from zero in the data and from one in the
 * texts.
 */
import { twoDigits } from '../../../../kit/text/two-digits.ts'
import type { RunRosterAdapter, RunRosterGroup, RunRosterStudent } from './adapter.ts'
import { groupOf, markOthers, readChoice } from './groups.ts'
import { indexOfKey, matchNumber, nextOpen, type RunRosterLap, sortStudents } from './rules.ts'

/** What the page holds at one moment, in the order in which the roster shows it. */
export interface Heat {
  laps: readonly RunRosterLap[]
  students: readonly ShownStudent[]
  group: RunRosterGroup | undefined
  /** Equal for two moments between which nothing has changed that an action may rest on. */
  stamp: string
}

export interface ShownStudent extends RunRosterStudent {
  /** The number, or else the place in the list. */
  no: string
}

/** What the teacher has set or begun in the panel. */
export interface PanelState {
  bind: 'next' | 'free'
  input: 'name' | 'num'
  digits: string
  /**
   * Index into the laps, counted from zero; undefined while no time is chosen.
   */
  pick: number | undefined
  message: Status | undefined
}

export interface Status {
  text: string
  tone: 'warn' | 'ok' | 'next'
}

export interface StudentCell {
  kind: 'off' | 'bound' | 'sent' | 'done' | 'open'
  status: string
  label: string
  /**
   * Index of the student's lap, or -1 without one. It is filled in for every kind, so an off
   * student can carry one too.
   */
  lap: number
}

export interface KeypadAnswer {
  text: string
  /** Whom the digits mean, when it is one student who can be tapped. */
  key?: string
}

export function readHeat(adapter: RunRosterAdapter): Heat {
  const laps = adapter.rows()
  const { group: own, localGroup, unit = '' } = adapter
  const sorted = sortStudents(adapter.students())
  // The choice made on this device counts only when the adapter brings no group of its own. Only
  // then are the students passed through markOthers.
  const local = own || !localGroup ? undefined : groupOf(readChoice(localGroup.get()), sorted)
  const group = own?.get() ?? local
  // The place is taken after sorting, so a student without a number who stands third gets the
  // place 3 as number, by way of twoDigits.
  const students = (local ? markOthers(sorted, local, laps) : sorted).map((student, at) => ({
    ...student,
    no: student.number || twoDigits(at + 1),
  }))
  // Names, notes and done are left out: a change in them alone leaves the stamp equal. Whatever an
  // action comes to depend on has to be added here.
  const stamp = JSON.stringify([
    laps.map(({ text, key }) => [text, key]),
    students.map(({ key, off, sent }) => [key, off, sent]),
    group,
    unit,
  ])
  return { laps, students, group, stamp }
}

/**
 * The first case that fits wins: a message hides the advice, and an empty list is dealt with
 * before the search for an open lap, which would otherwise end in "0 条成绩都已对上".
 */
export function statusOf(
  { bind, pick, message }: PanelState,
  { laps }: Heat,
  { unit, doneHint }: Pick<RunRosterAdapter, 'unit' | 'doneHint'>,
): Status {
  if (message) return message
  if (laps.length === 0) return { text: '先计次，再按冲线顺序点学生', tone: 'next' }
  if (bind === 'free') {
    // Compared with undefined because 0 is a real pick, the first place.
    const chosen = pick === undefined ? '' : placeAndTime(laps, pick, unit)
    const text = chosen ? `当前选中${chosen} → 点对应学生` : '自由绑定：先选一条未用时间，再点对应学生'
    return { text, tone: 'next' }
  }
  const open = nextOpen(laps)
  if (open >= 0) return { text: `下一个点的学生 →${placeAndTime(laps, open, unit)}`, tone: 'next' }
  return { text: `✓ ${laps.length} 条成绩都已对上学生${doneHint ? `，${doneHint}` : ''}`, tone: 'ok' }
}

export function placeAndTime(laps: readonly RunRosterLap[], at: number, unit: string | undefined): string {
  return ` 第 ${at + 1} 名 · ${timeOf(laps[at], unit)}`
}

/**
 * Only the unit 秒 is written out; with any other the time stands alone. A missing lap gives an
 * empty time.
 */
export function timeOf(lap: RunRosterLap | undefined, unit: string | undefined): string {
  return `${lap?.text ?? ''}${unit === '秒' ? ' 秒' : ''}`
}

/**
 * The order of the checks decides what wins: off hides a bound time, a bound time hides sent, and
 * sent hides done.
 */
export function cellOf(student: ShownStudent, laps: readonly RunRosterLap[]): StudentCell {
  const { key, name, off, sent, done, note } = student
  const lap = indexOfKey(laps, key)
  if (off) return { kind: 'off', status: off, label: `${name}，${off}`, lap }
  if (lap >= 0) {
    const place = `第${lap + 1}名`
    return { kind: 'bound', status: place, label: `${name}，${place}，再点一下取消`, lap }
  }
  if (sent) return { kind: 'sent', status: sent, label: `${name}，${sent}`, lap }
  if (done) return { kind: 'done', status: done, label: `${name}，${done}，可重测`, lap }
  const status = note || '还没登记'
  return { kind: 'open', status, label: `${name}，${status}`, lap }
}

/**
 * Gives a key only for a single match who isn't off; the other answers are text alone, so there is
 * nothing to confirm. A student who already has a time keeps the key, since confirming then takes
 * the time away.
 */
export function answerTo(digits: string, { students, laps }: Heat): KeypadAnswer {
  if (digits.length < 2) return { text: '输学号后两位' }
  const found = matchNumber(students, digits)
  if (!found) return { text: '没有这个学号' }
  if ('many' in found) return { text: `有 ${found.many} 人学号后两位相同，请改用「点名字」` }
  if (found.off) return { text: `${found.name}（${found.off}）` }
  const lap = indexOfKey(laps, found.key)
  const taken = lap >= 0 ? `（已是第 ${lap + 1} 名，确认就取消）` : ''
  return { text: found.name + taken, key: found.key }
}
