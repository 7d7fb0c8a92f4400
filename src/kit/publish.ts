/** Hands the module object back and, in a page, also puts it there under its name for scripts that ask by name. */
export function publish<T extends object>(name: string, module: T): T {
  if (typeof window !== 'undefined') Object.assign(globalThis, { [name]: module })
  return module
}

/** A module that another script of the page has published under this name; nothing when it is not there. */
export function published<T extends object>(name: string): T | undefined {
  const module = (globalThis as Record<string, unknown>)[name]
  return typeof module === 'object' && module !== null ? (module as T) : undefined
}
