/*
 * Keeps the results and attendance of training teams in a store on top of an in-memory IndexedDB,
 * and hands out lists read back from it. `objection` checks a message against the school's
 * members, sessions and test tasks and writes nothing. `enter` does not repeat those checks: it
 * writes to the store and then reads both tables into `books`. The IndexedDB classes are put on
 * `globalThis` while the module loads, before any store is created.
 */
import * as inMemory from 'fake-indexeddb'
import { eventLabel } from '../../../src/pe/team/events.ts'
import { hasLeft, isCancelled, isInjured } from '../../../src/pe/team/statuses.ts'
import type { StoredRecord, TeamAttendanceRow } from '../../../src/pe/team/store/rows.ts'
import { createTeamStore } from '../../../src/pe/team/store/store.ts'
import { normalizeInput } from '../../../src/pe/team/values.ts'
import type { School } from '../school/school.ts'
import type { Message } from './messages.ts'

// `idb` tells the platform's objects apart by their global classes.
for (const [name, kind] of Object.entries(inMemory)) {
  // Only names that are missing get filled in, so a platform with its own IndexedDB classes keeps
  // them.
  if (name.startsWith('IDB') && !(name in globalThis)) Object.assign(globalThis, { [name]: kind })
}

type Results = Extract<Message, { type: 'team_record' }>['data']
type Call = Extract<Message, { type: 'team_attend' }>['data']

export interface TeamBooks {
  /** Each with the member's name. */
  results: StoredRecord[]
  attendance: TeamAttendanceRow[]
}

/** One teacher's teams, kept by the team core's own store. */
export function createTeamBook(school: School) {
  // Each book gets its own factory, so two books in one process do not share databases.
  const store = createTeamStore({
    local: undefined,
    databases: new inMemory.IDBFactory(),
    clock: Date,
    random: { fraction: Math.random },
    alert: () => undefined,
  })
  let books: TeamBooks = { results: [], attendance: [] }
  const membersOf = (teamId: string) =>
    school.teams.members.filter((one) => one.team_id === teamId && !hasLeft(one))
  // Id, team and date must all agree, and a cancelled session counts as not found.
  const sessionOf = ({ session_id, teamId, date }: Call | Results) =>
    school.teams.sessions.find(
      (one) =>
        one.session_id === session_id && one.team_id === teamId && one.date === date && !isCancelled(one),
    )

  function placeObjection(
    data: Call | Results,
    named: { member_id: string; name: string }[],
  ): string | undefined {
    // Members who have left do not count, so a team that everybody has left is reported as
    // unknown. A message without a session id passes; only a session that is named gets checked.
    const members = membersOf(data.teamId)
    if (members.length === 0) return '电脑里没有这支训练队'
    const stranger = named.find(({ member_id }) => !members.some((one) => one.member_id === member_id))
    if (stranger) return `队里没有这位队员：${stranger.name || stranger.member_id}`
    return data.session_id && !sessionOf(data) ? '所选训练课次已取消或与当前队伍、日期不一致' : undefined
  }

  function resultsObjection({ event, rows, task_id, task_revision }: Results): string | undefined {
    const task = school.testTasks.find((one) => one.task_id === task_id)
    // A task that no longer exists has no revision, so a message that carries one is refused here
    // as well.
    if (task_id && task?.revision !== task_revision) return '测试任务的版本已经变化'
    const unreadable = rows.find(({ rawInput }) => normalizeInput(event, rawInput) === null)
    return unreadable && `${unreadable.name}的${eventLabel(event)}成绩无法识别：${unreadable.rawInput}`
  }

  async function enterResults(data: Results): Promise<void> {
    const { teamId, event, date, session_id, sid } = data
    const session = sessionOf(data)
    // Stored before the records, which are then added with session validation switched on.
    if (session) await store.putIn('sessions', session)
    for (const { member_id, name, rawInput } of data.rows) {
      const raw_value = normalizeInput(event, rawInput)
      // `objection` would have named this row. When the message is entered regardless, the row is
      // left out and the others are still booked.
      if (raw_value === null) continue
      // The id joins submission and member, so the same submission sent again arrives at the same
      // ids.
      const record = {
        record_id: `${sid}:${member_id}`,
        team_id: teamId,
        member_id,
        name,
        event,
        raw_value,
        date,
        session_id,
      }
      // A record that is entered by hand, whatever the objection, may name a session that is gone.
      await store.addRecord(record, { validateSession: session !== undefined })
    }
  }

  async function enterCall(data: Call): Promise<void> {
    const { teamId, date } = data
    const session_id = data.session_id ?? ''
    const rows = membersOf(teamId).flatMap((member) => {
      const { member_id } = member
      const isOwn = (mark: { member_id: string }) => mark.member_id === member_id
      // The first list that names the member decides, in the order absent, late, leave. An injured
      // member without a mark gets no row, and anybody else is on time: of four members, one
      // absent and one injured, three rows come out.
      const marked = (['absent', 'late', 'leave'] as const).find((kind) => data[kind].some(isOwn))
      if (!marked && isInjured(member)) return []
      const note = data.leave.find(isOwn)?.reason ?? ''
      const attend_id = `${session_id || date}:${member_id}`
      return [{ attend_id, member_id, team_id: teamId, session_id, date, status: marked ?? 'on_time', note }]
    })
    // With a session, the rows go in as that session's whole attendance. Without one, their ids
    // consist of date and member, so a second call on that day produces the same ids.
    await (session_id
      ? store.replaceAttendanceSession(session_id, rows)
      : store.putManyIn('attendance', rows))
  }

  return {
    books: () => books,
    objection({ type, data }: Message): string | undefined {
      if (type === 'team_attend') return placeObjection(data, [...data.absent, ...data.late, ...data.leave])
      return type === 'team_record' ? (placeObjection(data, data.rows) ?? resultsObjection(data)) : undefined
    },
    async enter({ type, data }: Message) {
      if (type === 'team_record') await enterResults(data)
      else if (type === 'team_attend') await enterCall(data)
      else return
      // Both lists are replaced, not extended, and only after the writes: if one fails, `books`
      // stays as it was.
      books = { results: await store.allOf('records'), attendance: await store.allOf('attendance') }
    },
  }
}
