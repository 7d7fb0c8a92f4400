import { isDataMember, isPlainObject } from '../../../kit/plain-data.ts'

const MAX_VALUES = 50_000
const MAX_DEPTH = 80

/**
 * The one text that a value of plain data has on every device: members by name, no white space.
 * Throws for anything else, and for data too large or too deep.
 */
export function canonicalize(value: unknown): string {
  checkPlainData(value)
  return JSON.stringify(sorted(value))
}

/** Array-index names come first by number whatever the order of writing; that is how objects keep them. */
function sorted(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sorted)
  if (!isPlainObject(value)) return value
  const copy: Record<string, unknown> = Object.create(null)
  for (const name of Object.keys(value).sort()) copy[name] = sorted(value[name])
  return copy
}

/** Walks without recursion, so that no nesting exhausts the stack before the limits are reached. */
function checkPlainData(root: unknown): void {
  const around = new Set<unknown>()
  const left: ({ value: unknown; depth: number } | { leave: object })[] = [{ value: root, depth: 0 }]
  let values = 0
  for (let next = left.pop(); next; next = left.pop()) {
    if ('leave' in next) {
      around.delete(next.leave)
      continue
    }
    const { value, depth } = next
    values += 1
    if (values > MAX_VALUES || depth > MAX_DEPTH) throw new RangeError('canonical structure too large')
    if (typeof value !== 'object' || value === null) {
      checkLeaf(value)
      continue
    }
    if (around.has(value)) throw new TypeError('circular value')
    around.add(value)
    left.push({ leave: value })
    for (const member of membersOf(value, MAX_VALUES - values)) left.push({ value: member, depth: depth + 1 })
  }
}

function checkLeaf(value: unknown): void {
  if (typeof value === 'number' && !Number.isFinite(value)) throw new TypeError('non-JSON number')
  const plain = value === null || ['boolean', 'number', 'string'].includes(typeof value)
  if (!plain) throw new TypeError('non-JSON value')
}

function membersOf(holder: object, limit: number): unknown[] {
  const names = Reflect.ownKeys(holder)
  if (Array.isArray(holder)) {
    if (holder.length > limit) throw new RangeError('canonical structure too large')
    names.splice(names.indexOf('length'), 1)
    for (let i = 0; i < holder.length; i++) {
      if (!Object.hasOwn(holder, i)) throw new TypeError('sparse array')
    }
    if (names.length > holder.length) throw new TypeError('array property is not allowed')
  } else if (!isPlainObject(holder) || names.some((name) => typeof name !== 'string')) {
    throw new TypeError('non-JSON value')
  }
  if (!names.every((name) => isDataMember(holder, name))) throw new TypeError('accessor is not allowed')
  return Object.values(holder)
}
