import { askForTicket } from '../../kit/account/ticket.ts'
import type { Fields } from '../../kit/plain-data.ts'
import { dataOf, failure } from './envelope.ts'
import type { Sessions, TeacherSession } from './sessions.ts'
import { chooseTransport } from './transport.ts'
import type { CloudWorld } from './world.ts'

/** A session for whom the phone app, or another host, vouches with a ticket. */
export interface AppSignIn {
  /** The stored session, or a new one. Calls at the same time share one attempt. */
  acquireNativeSession(force?: boolean): Promise<TeacherSession>
  /** `accept` sees what the cloud answered, and must give true for it to be stored. */
  exchangeH5Ticket(ticket: string, accept?: (data: Fields) => unknown): Promise<TeacherSession>
}

/** The cloud gives a teacher only a few tickets a minute. */
const COOLDOWN_MS = 10_000

export function createAppSignIn(world: CloudWorld, sessions: Sessions): AppSignIn {
  let running: Promise<TeacherSession> | undefined
  let cooldownEnd = 0

  const exchangeH5Ticket: AppSignIn['exchangeH5Ticket'] = async (ticket, accept) => {
    const send = chooseTransport(world)
    const { check } = sessions.watch()
    const reply = await send({ path: '/app-account/h5-exchange', method: 'POST', body: { ticket } })
    if (reply.status === 401) throw failure('SESSION_EXPIRED', '短票已失效，请重试')
    const body = reply.body()
    check()
    const data = dataOf(body)
    if (!data['sessionToken']) throw failure('EXCHANGE_FAILED', body.message || '云端会话交换失败')
    if (data['role'] && data['role'] !== 'teacher') throw failure('NOT_TEACHER', '该账号不是教师账号')
    if (typeof accept === 'function' && accept(data) !== true) {
      throw failure('SESSION_STALE', '账号或连接窗口已变化，请重新连接')
    }
    return sessions.adopt(data)
  }

  async function attempt(): Promise<TeacherSession> {
    const { check } = sessions.watch()
    const result = await askForTicket(world)
    check()
    if ('ticket' in result) return exchangeH5Ticket(result.ticket)
    const code = result.failure === 'signed out' ? 'NATIVE_SIGNED_OUT' : 'NATIVE_TICKET_FAILED'
    throw failure(code, '原生账号未登录或取票失败')
  }

  return {
    exchangeH5Ticket,
    async acquireNativeSession(force) {
      const known = sessions.get() ?? running
      if (known) return known
      const now = world.clock.now()
      if (!force && now < cooldownEnd) throw failure('NATIVE_COOLDOWN', '账号连接冷却中，请稍候')
      cooldownEnd = now + COOLDOWN_MS
      running = attempt().finally(() => {
        running = undefined
      })
      return running
    },
  }
}
