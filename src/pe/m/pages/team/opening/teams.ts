/*
 * Turns the loosely typed rows of a configuration into `Team` objects. `readTeams` joins the flat
 * lists of teams, members and sessions by `team_id`, leaves out members who have left and sessions
 * that do not take place, and has the rest read field by field as text. Callers can therefore
 * compare ids and days as plain strings.
 */
import { type Fields, fieldsOf, mapsIn, textOf } from '../../../../../kit/plain-data.ts'
import { hasLeft, isCancelled } from '../../../../team/statuses.ts'

export interface Member {
  member_id: string
  name: string
  /** In the cloud, which keeps no student numbers, the class. */
  student_number: string
  /** The student number under any of its names. */
  number: string
  status: string
  student_uid: string
  class_text: string
}

export interface TrainingSession {
  id: string
  date: string
  start: string
  end: string
  label: string
}

/** A team with those who still train in it, and its sessions that take place. */
export interface Team {
  id: string
  name: string
  members: readonly Member[]
  sessions: readonly TrainingSession[]
}

/** The teams of a configuration's `teams`, be it the computer's or the cloud's. */
export function readTeams(config: unknown): Team[] {
  const rows = (name: string) => mapsIn(fieldsOf(config)[name])
  return rows('teams').map((team) => {
    // The raw values are compared, before `textOf`: a `team_id` of 7 in one list does not match
    // '7' in another.
    const own = (name: string) => rows(name).filter((row) => row['team_id'] === team['team_id'])
    return {
      id: textOf(team['team_id']),
      name: textOf(team['name']),
      members: own('members')
        .filter((row) => !hasLeft(row))
        .map(readMember),
      sessions: own('sessions').filter(takesPlace).map(readSession),
    }
  })
}

export const teamName = ({ name }: Team): string => name || '未命名'

export const memberName = ({ name, member_id }: Member): string => name || member_id

/**
 * Looks at `student_number` alone: a row with only `number: '12'` and the id 'm1' shows 'm1' here.
 */
export const memberNumber = ({ student_number, member_id }: Member): string => student_number || member_id

/**
 * An unknown id gives undefined, which the score editor refuses as no athlete chosen.
 */
export const memberById = ({ members }: Team, id: string): Member | undefined =>
  members.find(({ member_id }) => member_id === id)

const readMember = (row: Fields): Member => ({
  member_id: textOf(row['member_id']),
  name: textOf(row['name']),
  student_number: textOf(row['student_number']),
  number: textOf(row['student_number']) || textOf(row['number']),
  status: textOf(row['status']),
  student_uid: textOf(row['student_uid']),
  class_text: textOf(row['class_text']),
})

/**
 * A session needs an id that is text and not blank, since an empty id stands for no session
 * elsewhere. A numeric id is dropped as well.
 */
const takesPlace = (row: Fields) =>
  !isCancelled(row) && typeof row['session_id'] === 'string' && row['session_id'].trim() !== ''

function readSession(row: Fields): TrainingSession {
  const [start, end] = [textOf(row['time_start']), textOf(row['time_end'])]
  const kind = textOf(row['session_type'] || row['plan_focus'] || row['objectives']) || '训练课次'
  // Empty parts leave no separator behind: 16:10 to 17:20 without kind or venue gives '16:10–17:20
  // · 训练课次', and without an end '16:10 · 训练课次'.
  const label = [[start, end].filter(Boolean).join('–'), kind, textOf(row['venue'])]
    .filter(Boolean)
    .join(' · ')
  return { id: textOf(row['session_id']), date: textOf(row['date']), start, end, label }
}
