import type { Env } from '../../../../kit/env/env.ts'

const CHOICE_KEY = 'pe-m-first-start.v1'
const ONBOARDED_KEY = 'pe-m-onboarded'

/** What a teacher begins with on a new phone. */
export type FirstStart = 'computer' | 'local' | 'legacy'

const TARGETS: Readonly<Record<FirstStart, string>> = {
  computer: 'connection.html#scan',
  local: 'local-roster.html?from=roster',
  legacy: 'connection.html',
}

export interface FirstStartFacts {
  /** The phone came with a pairing code: there is nothing to begin with. */
  hasToken: boolean
  /** Served from the app's own local address. */
  inApp: boolean
  /** Empty in a plain browser. */
  role: string
}

/** Whether the teacher has agreed to how the phone keeps data. */
export function isOnboarded({ local }: Pick<Env, 'local'>): boolean {
  return local.get(ONBOARDED_KEY) === '1'
}

/** Keeps the choice and the consent; throws when the phone does not hold on to them. */
export function keepFirstStart({ local, session }: Pick<Env, 'local' | 'session'>, choice: FirstStart): void {
  session.set(CHOICE_KEY, choice)
  if (session.get(CHOICE_KEY) !== choice) throw new Error('The choice was not kept')
  local.set(ONBOARDED_KEY, '1')
  if (!isOnboarded({ local })) throw new Error('The consent was not kept')
}

/** The choice that waits for this tab's first start. */
export function waitingFirstStart({ session }: Pick<Env, 'session'>): FirstStart | undefined {
  const choice = session.get(CHOICE_KEY) ?? ''
  return Object.hasOwn(TARGETS, choice) ? (choice as FirstStart) : undefined
}

export function forgetFirstStart({ session }: Pick<Env, 'session'>): void {
  session.remove(CHOICE_KEY)
}

/** The page that the choice leads to. A choice is good for one start, also when nothing comes of it. */
export function takeFirstStart(
  env: Pick<Env, 'session'>,
  { hasToken, inApp, role }: FirstStartFacts,
): string | undefined {
  const choice = waitingFirstStart(env)
  forgetFirstStart(env)
  if (hasToken || role === 'parent' || (inApp && role !== 'teacher')) return undefined
  return choice && TARGETS[choice]
}
