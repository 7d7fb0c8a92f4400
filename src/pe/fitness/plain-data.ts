/** Whether a value is an object of named members only: no list, no instance of anything. */
export function isPlainObject(value: unknown): value is Readonly<Record<string, unknown>> {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return false
  const parent = Object.getPrototypeOf(value)
  return parent === null || Object.getPrototypeOf(parent) === null
}

/** Whether a member is there, stored rather than computed, and not hidden. */
export function isDataMember(holder: object, name: PropertyKey): boolean {
  const member = Object.getOwnPropertyDescriptor(holder, name)
  return member?.enumerable === true && 'value' in member
}

/** Freezes a value and everything in it. */
export function deepFreeze<T>(value: T): T {
  if (typeof value === 'object' && value !== null && !Object.isFrozen(value)) {
    Object.freeze(value)
    Object.values(value).forEach(deepFreeze)
  }
  return value
}
