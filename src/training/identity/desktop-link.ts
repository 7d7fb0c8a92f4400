/*
 * Links the training page to the teacher signed in at the desktop workbench that frames it. The
 * host object is found by walking up the frames; its teacher is read, a ticket fetched and
 * exchanged for a session, and the teacher read once more. What the host says is checked at each
 * step, and `current` is asked again after the waits, because account or school may change
 * meanwhile.
 */
import { isTicket } from '../../kit/account/ticket.ts'
import { fieldsOf, textOf } from '../../kit/plain-data.ts'
import type { PageFrame, TrainingEnv } from '../training-env.ts'
import { type HostAccount, readHostSnapshot } from './host-snapshot.ts'
import type { Current, TeacherExchange } from './people.ts'

/** Good for one exchange, within two minutes. */
export interface DesktopTrainingTicket {
  ok: boolean
  ticket: string
  expiresAt: number
  accountId: string
  schoolId: string
}

/** `peTeacherAccount` of the desktop workbench. */
export interface DesktopHost {
  status(): Promise<unknown>
  trainingTicket(): Promise<Partial<DesktopTrainingTicket> | undefined>
  /** Shows the workbench's own account view. */
  open(): Promise<unknown>
}

export interface DesktopTrainingLink {
  /** The workbench's account object, when it frames this page. */
  desktopTrainingHost(): DesktopHost | undefined
  /** A session for the workbench's teacher; fails when the workbench has another one by then. */
  exchangeDesktopTraining(
    host: DesktopHost,
    exchange: (ticket: string) => Promise<{ data?: TeacherExchange }>,
    current: Current,
  ): Promise<TeacherExchange>
  /** Fails unless the workbench still holds this teacher and school. */
  assertDesktopTrainingAccount(
    host: DesktopHost,
    userId: string,
    schoolId: string,
    current: Current,
  ): Promise<void>
}

/**
 * Counts the page's own frame, so at most three frames above it are looked at. The topmost frame
 * is its own parent, and the limit ends the walk there too.
 */
const MOST_FRAMES = 4
const LONGEST_TICKET_MS = 120_000
const CHANGED = '账号或学校已改变，请重新打开训练空间'

export function createDesktopLink({
  frame,
  clock,
}: Pick<TrainingEnv, 'frame' | 'clock'>): DesktopTrainingLink {
  async function teacherOf(host: DesktopHost): Promise<HostAccount | undefined> {
    const { phase, account } = readHostSnapshot(await host.status())
    // An account that expires at this very moment already counts as signed out.
    const signedIn = phase === 'signedIn' && account?.role === 'teacher' && account.expiresAt > clock.now()
    return signedIn ? account : undefined
  }

  async function assertAccount(host: DesktopHost, userId: string, schoolId: string, current: Current) {
    const teacher = await teacherOf(host)
    // `current` is asked after the status has arrived, so a change during that wait is noticed as
    // well.
    if (!current() || teacher?.accountId !== userId || teacher.workspaceId !== schoolId)
      throw new Error(CHANGED)
  }

  return {
    desktopTrainingHost: () => findHost(frame),
    assertDesktopTrainingAccount: assertAccount,
    async exchangeDesktopTraining(host, exchange, current) {
      const teacher = await teacherOf(host)
      if (!current() || !teacher) throw new Error('请先登录教师账号并选择原学校')
      // The ticket is measured against the teacher read before it, so one issued for another
      // account or school is refused before the exchange.
      const ticket = ticketFor(teacher, await host.trainingTicket(), clock.now())
      if (!current() || !ticket) throw new Error('训练连接未完成，请重新核对账号')
      const { data } = await exchange(ticket)
      // The exchange takes time, so the workbench is asked again before its session is accepted.
      await assertAccount(host, teacher.accountId, teacher.workspaceId, current)
      // The reply itself must name the same teacher and school; its id is turned into text to
      // compare with the host's.
      const fits =
        data?.role === 'teacher' &&
        data.schoolId === teacher.workspaceId &&
        textOf(data.user?.id) === teacher.accountId
      if (!fits || !data.sessionToken) throw new Error(CHANGED)
      return data
    },
  }
}

function findHost(own: PageFrame): DesktopHost | undefined {
  try {
    if (own.location.pathname !== '/training/index.html') return undefined
    let frame = own
    // Stops at the first frame of another origin, even if a matching one stands above it. Reading
    // such a frame throws, which also ends in undefined.
    for (let seen = 0; seen < MOST_FRAMES && frame.location.origin === own.location.origin; seen++) {
      const account = frame.peTeacherAccount
      if (frame.location.pathname === '/start.html' && isHost(account)) return account
      frame = frame.parent
    }
  } catch {
    // A frame of another origin cannot be read.
  }
  return undefined
}

/**
 * Tests that the three methods exist, not what they return; their answers are checked where they
 * are used.
 */
function isHost(value: unknown): value is DesktopHost {
  return ['status', 'trainingTicket', 'open'].every((name) => typeof fieldsOf(value)[name] === 'function')
}

function ticketFor(teacher: HostAccount, told: unknown, now: number): string | undefined {
  const { ok, ticket, expiresAt, accountId, schoolId } = fieldsOf(told)
  // An expiry that is not a safe integer gives a life of 0 and is refused below. With `now` at
  // 1,000,000, an expiry of 1,120,000 leaves 120,000 and passes, while 1,120,001 is too long.
  const lifeMs = Number.isSafeInteger(expiresAt) ? Number(expiresAt) - now : 0
  const theirs = accountId === teacher.accountId && schoolId === teacher.workspaceId
  return ok === true && isTicket(ticket) && theirs && lifeMs > 0 && lifeMs <= LONGEST_TICKET_MS
    ? ticket
    : undefined
}
