/*
 * Judges whether an unknown value may count as the storage record of one scope and one computer.
 * The conditions run in order and the first that fails ends the check, so the caller learns only
 * yes or no, not which field was wrong. The helpers take unknown input and answer false for a
 * wrong type.
 */
import { isCount } from '../../../../../kit/plain-data.ts'
import type { ComputerIdentity, StorageWitness } from '../../records.ts'
import { sameComputer } from '../proof/computer-identity.ts'
import { HEX_64 } from './requests.ts'

const REFERENCE = /^[A-Za-z0-9._:-]{1,160}$/
/**
 * The digits after the last colon are hexadecimal and need not be a port: the connection state
 * builds such a text from an origin, a colon and the hash of a token.
 */
const DESTINATION = /^https?:\/\/[^/\s]+:[0-9a-f]{1,8}$/
const SOURCES = ['paired-live', 'legacy-queue', 'legacy-points']

/** Whether the app's record is whole, and is the one of this teacher and this computer. */
export function validWitness(
  value: unknown,
  scope: string,
  identity: ComputerIdentity | undefined,
): value is StorageWitness {
  if (typeof value !== 'object' || value === null) return false
  const witness = value as Partial<Record<keyof StorageWitness, unknown>>
  return (
    witness.version === 1 &&
    witness.purpose === 'hub-storage-binding-v1' &&
    witness.ownerScope === scope &&
    sameComputer(identity ?? witness.computerIdentity, witness.computerIdentity) &&
    matches(REFERENCE, witness.witnessId) &&
    isCount(witness.revision) &&
    witness.revision > 0 &&
    isCount(witness.admittedAt) &&
    witness.admittedAt > 0 &&
    matches(DESTINATION, witness.logicalDestination) &&
    optional(HEX_64, witness.finalConfigTokenDigest) &&
    validSource(witness.source)
  )
}

function validSource(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false
  const { kind, reference, sourceDigest } = value as Record<string, unknown>
  if (!SOURCES.includes(kind as string)) return false
  // A `paired-live` source may lack the reference and the digest, while the two legacy kinds need
  // both. Whichever field is present must be well formed, whatever the kind.
  const complete = reference !== undefined && sourceDigest !== undefined
  return (
    (kind === 'paired-live' || complete) && optional(REFERENCE, reference) && optional(HEX_64, sourceDigest)
  )
}

function matches(form: RegExp, value: unknown): boolean {
  return typeof value === 'string' && form.test(value)
}

function optional(form: RegExp, value: unknown): boolean {
  return value === undefined || matches(form, value)
}
