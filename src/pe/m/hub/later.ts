type LateMember = (...given: never[]) => Promise<unknown>

/**
 * Members that most pages never call: their code comes with the first call. A load that fails is tried again
 * by the next one.
 */
export function later<Name extends string, Members extends Record<Name, LateMember>>(
  load: () => Promise<Members>,
  ...names: readonly Name[]
): Pick<Members, Name> {
  let loading: Promise<Members> | undefined
  const reach = () => {
    loading ??= load().catch((error: unknown) => {
      loading = undefined
      throw error
    })
    return loading
  }
  const members = names.map((name) => [name, async (...given: never[]) => (await reach())[name](...given)])
  return Object.fromEntries(members) as Pick<Members, Name>
}
