import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env, Stop } from '../../../../../kit/env/env.ts'
import type { Fields } from '../../../../../kit/plain-data.ts'
import type { OwnerIds } from '../../../hub/records.ts'
import type { HomeContext } from '../context.ts'

const TEACHER_KEY = 'pe-m-display-name'
const SCHOOL_KEY = 'pe-m-school-name'
/** Written by versions without accounts. */
const PROFILE_KEY = 'pe-m-profile'

type Names = HomeContext['names'] extends ReadonlySignal<infer Value> ? Value : never

/** Follows what the account page keeps of the teacher; a name kept for another account or school is none. */
export function followNames(
  { local, page }: Pick<Env, 'local' | 'page'>,
  account: OwnerIds | undefined,
): { names: ReadonlySignal<Names>; stop: Stop } {
  const record = (key: string): Fields => {
    try {
      return Object(JSON.parse(local.get(key) ?? 'null'))
    } catch {
      return {}
    }
  }
  const owned = (key: string) => {
    const { accountId, workspaceId, name } = record(key)
    const own = accountId === account?.accountId && workspaceId === account?.workspaceId
    return own && typeof name === 'string' ? name.trim() : ''
  }
  const earlier = () => {
    const { name, displayName, teacherName } = record(PROFILE_KEY)
    return String(name || displayName || teacherName || '')
  }
  const read = (): Names => {
    const teacher = account ? owned(TEACHER_KEY) : earlier()
    return { teacher: teacher || '老师', school: account ? owned(SCHOOL_KEY) : '' }
  }

  const names = signal(read())
  const refresh = () => {
    names.value = read()
  }
  const stops = [
    local.onChange(({ key }) => {
      if (key === null || key === TEACHER_KEY || key === SCHOOL_KEY) refresh()
    }),
    // A page that was put aside hears of no changes.
    page.on('pageshow', refresh),
  ]
  return {
    names,
    stop: () => {
      for (const stop of stops) stop()
    },
  }
}

/** What the workbench says when the teacher looks at it. */
export function greeting(name: string, hour: number): string {
  const part = hour < 11 ? '早上' : hour < 18 ? '下午' : '晚上'
  return `${name}，${part}好`
}
