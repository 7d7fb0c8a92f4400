import type { Env, KeyStore } from '../../../../kit/env/env.ts'
import { isMap, textOf } from '../../../../kit/plain-data.ts'
import { readClassAddress } from './roster.ts'

const KEY = 'pe-m-roster-return.v1'
const LONGEST_QUERY = 80

/** Where the teacher was in the roster, for coming back from a student or from the editor. */
export interface RosterReturnState {
  /** The form scope that it was written under; under another one it means nothing. */
  scope: string
  className: string
  classId: string
  query: string
  letter: string
}

export function readRosterReturn(value: unknown): RosterReturnState | undefined {
  if (!isMap(value)) return undefined
  const text = (name: keyof RosterReturnState) => textOf(value[name])
  return {
    scope: text('scope'),
    className: text('className'),
    classId: text('classId'),
    query: text('query').slice(0, LONGEST_QUERY),
    letter: text('letter'),
  }
}

export function keepRosterReturn(session: KeyStore, state: RosterReturnState): void {
  try {
    session.set(KEY, JSON.stringify(state))
  } catch {
    // The roster then opens at its beginning.
  }
}

/** The kept state, which serves once. */
export function takeRosterReturn(session: KeyStore): RosterReturnState | undefined {
  try {
    const text = session.get(KEY)
    session.remove(KEY)
    return readRosterReturn(JSON.parse(text ?? 'null'))
  } catch {
    return undefined
  }
}

/** Moves a search text that a page was opened with from its address into the state for the way back. */
export function keepSearchOfAddress({ page, session }: Pick<Env, 'page' | 'session'>, scope: string): void {
  const address = page.address()
  const query = address.searchParams.get('q')
  if (query === null) return
  const { className, classId } = readClassAddress(address)
  keepRosterReturn(session, { scope, className, classId, query, letter: '' })
  address.searchParams.delete('q')
  page.rewriteAddress(address.href)
}
