/*
 * Keeps two arrays of point rows in memory, one for students and one for groups, and ranks and
 * sums them on request. A points message passes through `commit`, which settles the class and
 * gives `commitHubPoints` a set of books to write to: copies of the arrays for `objection`, the
 * live ones for `enter`. Reversals take another path: `reverse` journals the point id, and
 * `addDeskReversals` turns known ids into undo rows. The arrays start empty and the journal holds
 * nothing but reversed ids, so after a restart the messages must be entered again before a
 * reversal finds its row.
 */
import { rankRows } from '../../../src/pe/points/boards/ranking.ts'
import type { PointsBooks } from '../../../src/pe/points/commit/books.ts'
import { commitHubPoints } from '../../../src/pe/points/commit/commit.ts'
import type { GroupLedgerRecord } from '../../../src/pe/points/commit/group-ledger.ts'
import { type PointsLedgerRecord, undoRecord, undoStatus } from '../../../src/pe/points/ledger.ts'
import { openJournal } from '../../common/journal.ts'
import { Refusal } from '../../common/refusal.ts'
import type { School } from '../school/school.ts'
import { lockHost } from './lock-host.ts'
import type { Message } from './messages.ts'

/** Both ledgers, oldest row first. */
export interface PointsLedgers {
  personal: PointsLedgerRecord[]
  groups: GroupLedgerRecord[]
}

type PointsData = Extract<Message, { type: 'points' }>['data']

const BOARD_PLACES = 10
const RECENT_ROWS = 20

/** The points of students and groups. Reversals made at the desk are no records of the inbox: `file` keeps them. */
export function openPointsBook(school: School, file: string) {
  const ledgers: PointsLedgers = { personal: [], groups: [] }
  const journal = openJournal<{ reversed: string }>(file)
  const reversedAtDesk = new Set(journal.past.map(({ reversed }) => reversed))
  const host = lockHost()

  /** Why the message was refused; nothing when it is in these books. */
  const commit = async (data: PointsData, books: PointsBooks): Promise<string | undefined> => {
    const classId = classOf(data, school)
    if (!classId) return `电脑里认不出这个班：${data.className || data.classId}`
    return commitHubPoints({ ...books, host, data, classId }).then(
      () => undefined,
      (refusal: Error) => refusal.message,
    )
  }

  // Runs after each booking as well as each reversal, because an id read from the journal may be
  // known long before its row arrives. Until then the id just waits in the set. The filter ends
  // before the push, so `undoStatus` judges a ledger without the new undo rows.
  const addDeskReversals = () => {
    const { personal } = ledgers
    const due = personal.filter((row) => reversedAtDesk.has(row.point_id) && !undoStatus(personal, row))
    personal.push(...due.map(undoRecord))
  }

  // The arrays are new but the row objects are shared: a push to a copy leaves the ledgers alone,
  // while a change to a row's field would show in both.
  const copy = (): PointsLedgers => ({ personal: [...ledgers.personal], groups: [...ledgers.groups] })

  return {
    ledgers: copy,
    /** Tries the message on a copy of the ledgers, against today's roster and groups. */
    objection: (data: PointsData) => commit(data, { ...booksOver(copy()), ...validators(school) }),
    /** Asks no roster, but even by hand nothing is booked or reversed twice. */
    async enter({ type, data }: Message) {
      if (type !== 'points') return
      const refusal = await commit(data, booksOver(ledgers))
      if (refusal) throw new Refusal(409, 'POINTS_REFUSED', refusal)
      addDeskReversals()
    },
    reverse(pointId: string) {
      const row = ledgers.personal.find(({ point_id }) => point_id === pointId)
      const objection = row ? undoStatus(ledgers.personal, row) : '电脑里没有这条积分'
      if (objection) throw new Refusal(409, 'POINTS_REFUSED', objection)
      // The journal comes first: if this throws, neither the set nor the ledger has changed.
      journal.add({ reversed: pointId })
      reversedAtDesk.add(pointId)
      addDeskReversals()
    },
    // Students who are no longer in the class are dropped before the cut, so they take up none of
    // the ten places.
    board: (class_id: string) =>
      rankRows(ledgers.personal, { class_id, excludeShop: true })
        .filter((row) => isInClass(row.student_uid, class_id, school))
        .slice(0, BOARD_PLACES)
        .map(({ student_uid, student_name, total, count }) => ({
          student_uid,
          name: student_name,
          total,
          n: count,
        })),
    // With the rows of one student, the first ranked total is theirs; without rows it is 0. Shop
    // rows stay out of the total but do appear among the recent ones, which run from older to
    // newer.
    summaryOf(student: string) {
      const rows = ledgers.personal.filter(({ student_uid }) => student_uid === student)
      return {
        points: rankRows(rows, { excludeShop: true })[0]?.total ?? 0,
        recentPoints: rows
          .slice(-RECENT_ROWS)
          .map(({ at, rule_name, delta }) => ({ at: shownTime(at), name: rule_name, delta })),
      }
    },
  }
}

/** The class with the message's id, else the only one with its name. */
function classOf({ classId, className }: PointsData, { classes }: School): string | undefined {
  // A known id wins whatever the name says. If two classes share the name, `namesake` is set and
  // the result is undefined, which `commit` turns into a refusal.
  if (classes.some(({ id }) => id === classId)) return classId
  const [named, namesake] = classes.filter(({ name }) => name === className)
  return namesake ? undefined : named?.id
}

function booksOver({ personal, groups }: PointsLedgers): PointsBooks {
  // Built anew on each read, so that a group row just pushed is in the next answer.
  const groupsByClass = () => {
    const lists: Record<string, GroupLedgerRecord[]> = {}
    for (const { class_id } of groups) lists[class_id] ??= groups.filter((row) => row.class_id === class_id)
    return lists
  }
  return {
    readPersonal: () => personal,
    writePersonal: (row) => personal.push(row),
    storage: { getItem: () => JSON.stringify(groupsByClass()) },
    writeGroup: (row) => groups.push(row),
  }
}

function validators(school: School): Pick<PointsBooks, 'validatePersonal' | 'validateGroup'> {
  const requireStudent = (student: string, classId: string) => {
    if (!isInClass(student, classId, school)) throw new Error(`名单里没有这位学生：${student}`)
  }
  return {
    validatePersonal: (row) => requireStudent(row.student_uid, row.class_id),
    // The group is matched by its id; the name only serves the message. A class without any groups
    // fails here too.
    validateGroup({ class_id, group_id, group_name, member_uids }) {
      const known = school.pointsGroups[class_id]?.some((group) => group.group_id === group_id)
      if (!known) throw new Error(`这个班没有这个小组：${group_name}`)
      for (const member of member_uids) requireStudent(member, class_id)
    },
  }
}

function isInClass(uid: string, classId: string, { students }: School): boolean {
  return students.some((student) => student.student_uid === uid && student.classId === classId)
}

/** The phone shows a row's time as it comes, so it comes as a teacher reads it: 12/23 10:00. */
function shownTime(at: string): string {
  // Day and hour are those of the time zone in which this process runs.
  const parts = { month: 'numeric', day: 'numeric', hour: '2-digit', minute: '2-digit' } as const
  return new Date(at).toLocaleString('zh-CN', parts)
}
