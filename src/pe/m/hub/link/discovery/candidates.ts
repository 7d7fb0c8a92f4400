/** Where home routers and the phones' own hotspots usually put a computer. */
const USUAL_NETWORKS: readonly [prefix: string, from: number, to: number][] = [
  ['172.20.10', 1, 14],
  ['192.168.43', 1, 254],
  ['192.168.0', 1, 254],
  ['192.168.1', 1, 254],
  ['192.168.31', 1, 254],
  ['192.168.2', 1, 254],
  ['192.168.10', 1, 254],
  ['192.168.50', 1, 254],
  ['192.168.100', 1, 254],
  ['10.0.0', 1, 254],
  ['10.0.1', 1, 254],
]

const MOST_CANDIDATES = 4096
const MOST_OWN_ADDRESSES = 8
const MOST_OWN_NETWORKS = 4

/** The addresses to try, likeliest first: the phone's own networks, the old one, then the usual ones. */
export function discoveryCandidates(savedOrigin: string, reported: readonly unknown[]): string[] {
  const saved = new URL(savedOrigin)
  const own = [...new Set(reported.slice(0, MOST_OWN_ADDRESSES).map(String))].filter(privatePrefix)
  const found = new Set<string>()
  const add = (prefix: string, hosts: readonly number[]) => {
    for (const host of hosts) {
      const address = `${prefix}.${host}`
      const known = own.includes(address) || address === saved.hostname
      if (!known && found.size < MOST_CANDIDATES) found.add(address)
    }
  }

  for (const address of own.slice(0, MOST_OWN_NETWORKS)) add(privatePrefix(address) ?? '', range(1, 254))
  const old = groupsOf(saved.hostname)
  const oldPrefix = old?.slice(0, 3).join('.')
  if (old && oldPrefix) add(oldPrefix, nearest(old[3] ?? 0))
  for (const [prefix, from, to] of USUAL_NETWORKS) if (prefix !== oldPrefix) add(prefix, range(from, to))
  return [...found].map((address) => originAt(saved, address))
}

function originAt(saved: URL, address: string): string {
  const moved = new URL(saved)
  moved.hostname = address
  return moved.origin
}

function groupsOf(address: string): number[] | undefined {
  const groups = address.split('.')
  const valid =
    groups.length === 4 && groups.every((group) => /^\d{1,3}$/.test(group) && Number(group) <= 255)
  return valid ? groups.map(Number) : undefined
}

/** The first three groups of a private address that a device can have. */
function privatePrefix(address: string): string | undefined {
  const groups = groupsOf(address)
  if (!groups) return undefined
  const [first = 0, second = 0, , last = 0] = groups
  const isPrivate =
    first === 10 || (first === 172 && second >= 16 && second <= 31) || (first === 192 && second === 168)
  return isPrivate && last >= 1 && last <= 254 ? groups.slice(0, 3).join('.') : undefined
}

function range(from: number, to: number): number[] {
  return Array.from({ length: to - from + 1 }, (_, at) => from + at)
}

/** By distance from the old number, the lower one first. */
function nearest(old: number): number[] {
  return range(1, 254).sort((one, other) => Math.abs(one - old) - Math.abs(other - old) || one - other)
}
