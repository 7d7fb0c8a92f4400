import type { TrustedOwner } from '../records.ts'

/** Whether the computer can do this: only the number 1 says so. */
export function hasCapability(owner: TrustedOwner, name: string): boolean {
  return Object.hasOwn(owner.capabilities, name) && owner.capabilities[name] === 1
}
