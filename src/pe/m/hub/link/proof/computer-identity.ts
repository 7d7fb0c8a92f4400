import type { ComputerIdentity } from '../../records.ts'

const MEMBERS = ['version', 'algorithm', 'deviceId', 'publicKeySpki'] as const

/** Whether the four members have the right forms; further members do no harm here. */
export function validIdentity(value: unknown): value is ComputerIdentity {
  if (typeof value !== 'object' || value === null) return false
  const { version, algorithm, deviceId, publicKeySpki } = value as Record<string, unknown>
  return (
    version === 1 &&
    algorithm === 'ECDSA-P256-SHA256-DER' &&
    typeof deviceId === 'string' &&
    /^[0-9a-f-]{36}$/.test(deviceId) &&
    typeof publicKeySpki === 'string' &&
    /^[A-Za-z0-9_-]{1,200}$/.test(publicKeySpki)
  )
}

/** The text by which computers are compared; empty for anything but exactly the four valid members. */
export function identityKey(value: unknown): string {
  if (!validIdentity(value) || Object.keys(value).length !== MEMBERS.length) return ''
  return JSON.stringify(MEMBERS.map((member) => value[member]))
}

export function sameComputer(one: unknown, other: unknown): boolean {
  const key = identityKey(one)
  return key !== '' && key === identityKey(other)
}
