import type { Env } from '../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../kit/plain-data.ts'
import {
  keepRosterReturn,
  type RosterReturnState,
  readRosterReturn,
  takeRosterReturn,
} from '../../recording/class/roster-return.ts'
import { TAB_KEY } from '../../shell/home-tabs.ts'
import type { HistoryWorld } from '../../shell/navigation/trail.ts'
import { keepSelectedClass } from '../../shell/selected-class.ts'

export type RosterHistory = Pick<HistoryWorld, 'state' | 'write' | 'referrer'>

type World = Pick<Env, 'page' | 'session'>

const MEMBER = 'peRosterReturn'

/** What the page is opened with. Both serve once, and leave the address. */
export function takeArrival(
  { page, session }: World,
  history: RosterHistory,
): { query: string; returned: RosterReturnState | undefined } {
  const address = page.address()
  const { searchParams } = address
  const query = searchParams.get('q') ?? ''
  const inHistory = searchParams.has('back') ? undefined : readRosterReturn(fieldsOf(history.state())[MEMBER])
  const fromStudent = history.referrer().startsWith(new URL('student.html', address).href)
  const returned =
    inHistory ?? (searchParams.has('back') || fromStudent ? takeRosterReturn(session) : undefined)
  if (searchParams.has('q') || searchParams.has('back')) {
    searchParams.delete('q')
    searchParams.delete('back')
    page.rewriteAddress(address.href)
  }
  return { query, returned }
}

/** Keeps the place for both ways back: the other page's link, and the phone's own back key. */
export function keepPlace({ session }: World, history: RosterHistory, state: RosterReturnState): void {
  keepRosterReturn(session, state)
  try {
    history.write({ ...fieldsOf(history.state()), [MEMBER]: state }, 'here')
  } catch {
    // The back key then leads to the beginning of the list.
  }
}

/** The back key, and a reload, lead to the class of the address: so it follows the menu. */
export function nameClassInAddress({ page }: World, { name, id }: { name: string; id: string }): void {
  const address = page.address()
  address.searchParams.set('c', name)
  if (id) address.searchParams.set('cid', id)
  else address.searchParams.delete('cid')
  page.rewriteAddress(address.href)
}

/** Tells the home page which tab to open with, and for which class. */
export function keepForHome(env: World, tab: string, chosen: { name: string; id: string }): void {
  keepSelectedClass(env, chosen)
  try {
    env.session.set(TAB_KEY, tab)
  } catch {
    // It then opens where the teacher left it.
  }
}
