import type { Business } from '../../src/pe/analysis/history/history-feed.ts'
import type { OwnerIds } from '../../src/pe/m/hub/records.ts'
import type { Trouble } from '../common/trouble.ts'
import type { Device } from './identity/device.ts'
import { localDate, weekdayOf } from './school/calendar.ts'
import { fifthGrade, studentRow } from './school/roster.ts'
import type { School } from './school/school.ts'
import type { Workspace } from './workspace.ts'

/** Everything that a person can do at the computer's desk page. */
export interface Control {
  /** Books a record; one that was refused counts as repaired. */
  accept(qid: string): Promise<void>
  refuse(qid: string, reason?: string): Promise<void>
  /** Reverses a row of the students' points, as the teacher would at the computer. */
  reversePoints(pointId: string): void
  /** How long records wait until they are booked; null: until a person decides on each. */
  commitAfter(ms: number | null): void
  /** Every answer but that of the hello probe comes so much later. */
  delayReplies(ms: number): void
  /** The next such request is carried out, but its answer gets lost. The name is that of the hub API's address. */
  dropNextReply(name?: string): void
  /** Requests of phones stay unanswered until the silence ends; pages are still served. */
  goSilent(silent: boolean): void
  /** Paired phones are refused from now on. */
  renewToken(): void
  /** Another teacher or school, or nobody. */
  signIn(owner: OwnerIds | null): void
  /** The computer was reinstalled: a new device number and key. */
  changeDeviceKey(): void
  /**
   * The computer goes on at another port or, with an address of this machine, at the same port there. On
   * request an impostor takes over the old place.
   */
  move(options?: { port?: number; address?: string; impostor?: boolean }): Promise<void>
  /** A new student joins a class: the fifth grade, unless its id is given. */
  changeRoster(classId?: string): void
  /** While the batch of the phones' entrance results is sealed, it takes neither records nor withdrawals. */
  sealEntrance(sealed: boolean): void
  chooseEntranceStandard(region: string, cohort: number): void
  /** The teacher's own table for the chosen region and cohort; each one is a little stricter than the last. */
  publishEntranceStandard(): void
  /** One more of today's lessons is cancelled. */
  changeTimetable(): void
  /** All open test tasks get a new revision with other rules. */
  changeTasks(): void
  /** The term-end exams are gone, also those that a phone asked for; batches adopted from a phone stay. */
  removeExams(): void
  /** What phones send for the class to see waits until the assistant is open to show it. */
  openAssistant(open: boolean): void
  /** An open to-do gets a new version. */
  changeTodo(id: string): void
  /** The business that the phone app gets when it reads a snapshot for analysis. */
  chooseAnalysisScope(scope: Business): void
  fillTransferSpace(full: boolean): void
  /** Saves what a phone handed over in parts. */
  adoptTransfer(transferId: string): Promise<void>
  discardTransfer(transferId: string): void
}

export interface ControlWorld {
  device: Device
  school: School
  trouble: Trouble
  settings: Settings
  /** Fails while nobody is signed in. */
  workspace(): Workspace
  /** Books what waits, after the time that the settings name. */
  scheduleBooking(): void
  move: Control['move']
  now(): Date
}

/** What a person at the desk has set; it lasts until the computer is closed. */
export interface Settings {
  owner: OwnerIds | null
  commitDelay: number | null
  transferSpaceFull: boolean
  analysisScope: Business
  assistantOpen: boolean
}

export function createControl(world: ControlWorld): Control {
  const { device, school, trouble, settings, workspace, now } = world
  return {
    accept: (qid) => workspace().inbox.accept(qid),
    refuse: (qid, reason = '老师在电脑上没有通过这条登记') => workspace().inbox.refuse(qid, reason),
    reversePoints: (pointId) => workspace().books.points.reverse(pointId),
    commitAfter(ms) {
      settings.commitDelay = ms
      world.scheduleBooking()
    },
    delayReplies: trouble.delay,
    dropNextReply: (name = 'inbox') => trouble.dropNext(name),
    goSilent: trouble.silence,
    renewToken: device.renewToken,
    signIn(owner) {
      settings.owner = owner
    },
    changeDeviceKey: device.renewKey,
    move: world.move,
    changeRoster(classId) {
      const group = school.classes.find(({ id }) => id === classId) ?? fifthGrade
      const place = school.students.filter((student) => student.classId === group.id).length + 1
      school.students.push(studentRow(group, place, '沈嘉禾', '女'))
    },
    sealEntrance: (sealed) => workspace().books.entrance.seal(sealed),
    chooseEntranceStandard(region, cohort) {
      school.entrance.settings = { province: `${region.slice(0, 2)}0000`, region, cohort }
    },
    publishEntranceStandard: () => workspace().books.entrance.publishStandard(),
    changeTimetable() {
      const date = localDate(now())
      const cancelled = new Set(school.scheduleOverrides.map((change) => change.lesson_id))
      const lesson = school.schedule.find((row) => row.weekday === weekdayOf(now()) && !cancelled.has(row.id))
      if (!lesson) return
      const created_at = now().toISOString()
      school.scheduleOverrides.push({ type: 'cancel', date, lesson_id: lesson.id, created_at })
    },
    changeTasks() {
      for (const task of school.testTasks) {
        task.revision += 1
        task.ruleFingerprint = `${task.task_id}-rules-${task.revision}`
      }
    },
    removeExams() {
      school.finalBatches = []
      workspace().books.notes.finalBatches.clear()
    },
    openAssistant(open) {
      settings.assistantOpen = open
      world.scheduleBooking()
    },
    changeTodo(id) {
      const todo = workspace()
        .books.notes.openTodos(school.todos)
        .find((each) => each.id === id)
      if (todo) todo.version = String(Number(todo.version) + 1)
    },
    chooseAnalysisScope(scope) {
      settings.analysisScope = scope
    },
    fillTransferSpace(full) {
      settings.transferSpaceFull = full
    },
    adoptTransfer: (transferId) => workspace().staging.adopt(transferId),
    discardTransfer: (transferId) => workspace().staging.discard(transferId),
  }
}
