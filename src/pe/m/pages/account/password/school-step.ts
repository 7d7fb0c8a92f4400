/*
 * Holds a sign-in that has been accepted but still needs a school, and finishes it by picking,
 * creating or joining one. open() puts the login into one signal, and select, create and join all
 * turn the input into a Choice and pass it to choose(), which posts it. The reply goes through
 * answered(), which enters the account, reports expiry or leaves a hint for another try. The busy
 * flag in the signal keeps a second choice from going out while one is waiting.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { HostAccountSnapshot } from '../../../../../kit/account/snapshot.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { entryOf, fieldsOf, textOf } from '../../../../../kit/plain-data.ts'
import { keepFact } from '../kept.ts'
import { bad, type Message } from '../message.ts'
import { type CallResult, type Calls, INCOMPLETE } from './calls.ts'
import type { Role } from './checks.ts'

export interface LoginSchool {
  schoolId: string
  /** Empty where the cloud gave none. */
  name: string
  /** The account's role there, in words. */
  roleWord: string | undefined
}

/** A sign-in that waits for its school. The ticket itself stays in the app. */
export interface PendingLogin {
  role: Role
  /** The whole number, which is never stored. */
  phone: string
  schools: LoginSchool[]
  ticketExpiresAt: number
  note: string
}

export interface SchoolStep {
  /** Nothing while no sign-in waits. */
  readonly state: ReadonlySignal<(PendingLogin & { busy: boolean; hint?: Message | undefined }) | undefined>
  open(login: PendingLogin): void
  close(): void
  ticketAlive(): boolean
  select(school: LoginSchool): void
  create(typedName: string): void
  join(typedCode: string): void
}

interface Deps {
  env: Pick<Env, 'clock' | 'local'>
  calls: Calls
  /** `name` is empty for a school that the page knows by its invite code only. */
  onEntered(snapshot: HostAccountSnapshot, name: string): void
  onExpired(): void
}

interface Choice {
  actionName: 'select' | 'create' | 'join'
  fields: { schoolId: string } | { name: string } | { inviteCode: string }
  label: string
}

export const LONGEST_SCHOOL_NAME = 48

const ROLE_WORDS = { owner: '管理员', teacher: '老师', parent: '家长' }

/**
 * An entry without a text schoolId is dropped, because flatMap flattens the empty array to
 * nothing. A role outside ROLE_WORDS still keeps its school.
 */
export function readSchools(offered: unknown[]): LoginSchool[] {
  return offered.map(fieldsOf).flatMap(({ schoolId, name, role }) => {
    if (typeof schoolId !== 'string') return []
    return { schoolId, name: textOf(name), roleWord: entryOf(ROLE_WORDS, textOf(role)) }
  })
}

export function createSchoolStep({ env, calls, onEntered, onExpired }: Deps): SchoolStep {
  const state = signal<SchoolStep['state']['value']>()

  // With no login waiting the expiry counts as 0, so the answer is false. The comparison is
  // strict: a ticket is dead at the very millisecond of its expiry.
  const ticketAlive = () => (state.value?.ticketExpiresAt ?? 0) > env.clock.now()

  function show(hint: Message, busy = false): void {
    if (state.value) state.value = { ...state.value, hint, busy }
  }

  // Stays silent while a request is out. show() resets busy to false by default, so a hint at that
  // moment would let a second choice through.
  function refuse(text: string): void {
    if (!state.value?.busy) show(bad(text))
  }

  function choose(choice: Choice): void {
    const login = state.value
    if (!login || login.busy) return
    if (!ticketAlive()) {
      onExpired()
      return
    }
    const { role } = login
    const { actionName, fields } = choice
    show({ text: '正在进入…' }, true)
    // Spreading false adds no key, so actionName travels for a teacher only; for other roles the
    // fields alone tell the choices apart. The login is handed on as it was when posted, so the
    // answer is handled with its phone even if the signal has changed since.
    calls.post({ role, action: 'session', ...(role === 'teacher' && { actionName }), ...fields }, (result) =>
      answered(result, login, choice),
    )
  }

  // The order of the cases matters. A lost network is tested before expiry, so the login stays
  // open with a hint, and a ticket that ran out meanwhile is noticed at the next choose(). Success
  // and expiry do not touch the signal here; it is emptied by close().
  function answered(result: CallResult, login: PendingLogin, choice: Choice): void {
    if (result.ok && result.snapshot.phase === 'signedIn') {
      remember(result.snapshot, login, choice)
      onEntered(result.snapshot, choice.label)
    } else if (!result.ok && result.noNetwork) show(bad('网络未连接，请联网后重试；登录步骤未丢失。'))
    else if (!ticketAlive() || (!result.ok && result.code === 'TICKET_INVALID')) onExpired()
    else show(bad(result.ok ? INCOMPLETE : result.text))
  }

  // Facts are stored only when the school's name surely belongs to the account: it was just
  // created, or the selected id equals the account's workspaceId. A join has neither field, so it
  // stores nothing, not even the phone mask.
  function remember({ account }: HostAccountSnapshot, { phone }: PendingLogin, { fields, label }: Choice) {
    const isNamed = 'name' in fields || ('schoolId' in fields && fields.schoolId === account?.workspaceId)
    if (!account || !isNamed) return
    if (label.trim() && label.length <= 128) keepFact(env, 'schoolName', account, label)
    // Keeps the first three and last four digits: 13812345678 becomes 138****5678.
    keepFact(env, 'phoneMask', account, `${phone.slice(0, 3)}****${phone.slice(-4)}`)
  }

  return {
    state,
    ticketAlive,
    open(login) {
      state.value = { ...login, busy: false }
    },
    close() {
      state.value = undefined
    },
    select: ({ schoolId, name }) => choose({ actionName: 'select', fields: { schoolId }, label: name }),
    create(typedName) {
      const name = typedName.trim()
      if (!name || name.length > LONGEST_SCHOOL_NAME) refuse('请输入 48 字以内的学校名称。')
      else choose({ actionName: 'create', fields: { name }, label: name })
    },
    join(typedCode) {
      const inviteCode = typedCode.trim()
      if (/^[A-Za-z0-9-]{4,16}$/.test(inviteCode))
        choose({ actionName: 'join', fields: { inviteCode }, label: '' })
      else refuse('邀请码为 4—16 位字母数字，请核对后重试。')
    },
  }
}
