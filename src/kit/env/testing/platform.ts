import { webcrypto } from 'node:crypto'
import type { Random } from '../env.ts'
import type { Life } from './life.ts'
import type { Tasks } from './tasks.ts'

export function randomFor(life: Life, fraction: () => number): Random {
  return {
    fraction() {
      life.check()
      return fraction()
    },
    bytes(count) {
      life.check()
      return Uint8Array.from({ length: count }, () => Math.floor(fraction() * 256))
    },
  }
}

/** The platform's own digests and signatures; results reach living tabs only. */
export function subtleFor(life: Life, tasks: Tasks): SubtleCrypto {
  const { subtle } = webcrypto
  return new Proxy(subtle, {
    get(_, name) {
      const member: unknown = Reflect.get(subtle, name, subtle)
      if (typeof member !== 'function') return member
      return (...args: unknown[]) => {
        life.check()
        return life.gate(tasks.watch(Reflect.apply(member, subtle, args) as Promise<unknown>))
      }
    },
  }) as SubtleCrypto
}

/** As browsers see it: a school's computer at `http://192.168...` is no secure address, the phone itself is. */
export function isSecure({ protocol, hostname }: URL): boolean {
  return protocol !== 'http:' || hostname === 'localhost' || hostname === '127.0.0.1' || hostname === '[::1]'
}
