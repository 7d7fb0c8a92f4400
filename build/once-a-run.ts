const made = globalThis as { onceARun?: Map<string, Promise<unknown>> }

/** What several test projects share: the first one makes it. Each of them loads its setup files anew. */
export function onceARun<Made>(name: string, make: () => Promise<Made>): Promise<Made> {
  made.onceARun ??= new Map()
  const known = made.onceARun.get(name) as Promise<Made> | undefined
  const promise = known ?? make()
  made.onceARun.set(name, promise)
  return promise
}
