import { HubError, UNREACHABLE } from './hub-error.ts'

/** By then the page stands, and what it may need without a network is fetched while there is one. */
export const AFTER_OPENING_MS = 3000

type LateMember = (...given: never[]) => Promise<unknown>

/**
 * Members whose code comes with the first call. Where it can't be fetched, whoever serves the page is out of
 * reach: the call fails with that, and the next one tries again.
 */
export function later<Name extends string, Members extends Record<Name, LateMember>>(
  load: () => Promise<Members>,
  ...names: readonly Name[]
): Pick<Members, Name> {
  let loading: Promise<Members> | undefined
  const reach = () => {
    loading ??= load().catch(() => {
      loading = undefined
      throw new HubError(UNREACHABLE, { unreachable: true })
    })
    return loading
  }
  const members = names.map((name) => [name, async (...given: never[]) => (await reach())[name](...given)])
  return Object.fromEntries(members) as Pick<Members, Name>
}
