/*
 * Brings a coach into a school by creating, joining or selecting one, then opens the page that
 * follows. Creating, joining and a shared invite all pass through `enter`, which lets one run at a
 * time; selecting skips that gate. Either way the move happens only if the store reports success
 * and the page still stands.
 */
import { signal } from '@preact/signals'
import type { Current } from '../../../identity/people.ts'
import type { PageServices } from '../../../page-kit/services.ts'

export type SchoolsSession = ReturnType<typeof createSchoolsSession>

type Deps = Pick<PageServices, 'store' | 'identity' | 'overlays' | 'navigation'>

const CHECK_IN = '/pages/attendance/index'

/** It works for a coach who has no school yet, and through a change of school: `stands` is only the page's life. */
export function createSchoolsSession({ store, identity, overlays, navigation }: Deps, stands: Current) {
  const name = signal('')
  const code = signal('')
  const running = signal<'creating' | 'joining'>()

  async function openAfter(arrival: Promise<boolean>, route: string): Promise<void> {
    if ((await arrival) && stands()) await navigation.navigateTraining(route)
  }

  async function enter(way: typeof running.value, ask: () => Promise<boolean>): Promise<void> {
    // Nothing is awaited between this check and setting the flag, so two quick presses cannot both
    // get through.
    if (running.peek()) return
    running.value = way
    // `finally` passes the result on unchanged and frees the buttons after a failure too, before
    // any navigation starts.
    const arrival = ask().finally(() => (running.value = undefined))
    await openAfter(arrival, CHECK_IN)
  }

  /** A shared link brings its code in the address; it waits in storage for as long as a sign-in takes. */
  async function start(query: URLSearchParams): Promise<void> {
    const invite = query.get('invite')
    if (invite) identity.appStorage.set('pendingInvite', invite)
    if (!(await store.ensureAuth())) return
    await store.fetchMySchools()
    if (invite && stands())
      await enter('joining', () => store.joinByShare(invite, query.get('sid') ?? undefined))
  }

  async function create(): Promise<void> {
    const wanted = name.peek().trim()
    if (!wanted) return overlays.toast('请输入学校名称')
    await enter('creating', () => store.createSchool(wanted))
  }

  async function join(): Promise<void> {
    // A typed ' abcdef ' is sent as 'ABCDEF'; a code from a link goes to `joinByShare` as it came.
    const typed = code.peek().trim().toUpperCase()
    if (!typed) return overlays.toast('请输入邀请码')
    await enter('joining', () => store.joinSchool(typed))
  }

  return {
    name,
    code,
    running,
    start,
    create,
    join,
    refresh: () => store.token.peek() && store.fetchMySchools(),
    workAt: (schoolId: string) => openAfter(store.selectSchool(schoolId), CHECK_IN),
    manage: (schoolId: string) => openAfter(store.selectSchool(schoolId), '/packages/school/manage'),
  }
}
