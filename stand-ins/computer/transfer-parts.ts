/*
 * Checks and joins the pieces in which a phone sends its data. `readPart` tests one piece by
 * itself; `assemble` joins the pieces, tests the whole against the digest and length that the
 * pieces announce, and only then reads the JSON in the form that fits the kind. Failed checks of
 * form, digest or length end in the same 409 refusal, each with its own message.
 */
import * as v from 'valibot'
import { sha256 } from './proofs.ts'
import { Refusal } from './refusal.ts'

export type TransferKind = 'records' | 'batch'

/**
 * Only lower-case hex is accepted, since digests are compared as plain strings.
 */
const digest = v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/))
const whole = v.pipe(v.number(), v.integer(), v.minValue(0))
const fields = v.record(v.string(), v.unknown())

/**
 * Members not named here are dropped from the output. `revision` and `totalBytes` describe the
 * whole transfer, `partDigest` this piece only.
 */
const partForm = v.object({
  version: v.literal(1),
  owner: v.object({ accountId: v.string(), workspaceId: v.string() }),
  transferId: v.string(),
  revision: digest,
  index: whole,
  count: v.pipe(whole, v.minValue(1), v.maxValue(64)),
  totalBytes: whole,
  partDigest: digest,
  data: v.string(),
})

/** One piece of a transfer. */
export type Part = v.InferOutput<typeof partForm>

const recordsForm = v.object({
  payload: v.object({
    roster: v.array(v.object({ uid: v.string(), name: v.string(), className: v.string() })),
    entries: v.array(
      v.object({
        qid: v.string(),
        type: v.string(),
        data: fields,
        at: v.string(),
        originalDestination: v.optional(v.string(), ''),
        recoveryMode: v.optional(v.string(), ''),
        originalComputerIdentity: v.optional(fields),
      }),
    ),
  }),
})

/** A phone's own roster, and records that never went through the inbox. */
export type PhoneRecords = v.InferOutput<typeof recordsForm>['payload']

const batchForm = v.object({
  batch: v.object({
    name: v.string(),
    date: v.string(),
    projects: v.array(
      v.object({ name: v.string(), maxScore: v.nullable(v.number()), weight: v.nullable(v.number()) }),
    ),
    students: v.array(v.unknown()),
  }),
})

/** A term-end batch that was made on the phone. */
export type PhoneBatch = v.InferOutput<typeof batchForm>['batch']

/**
 * `assemble` sets one of the two, according to the kind.
 */
export interface TransferContent {
  records?: PhoneRecords
  batch?: PhoneBatch
}

/** Reads one posted part; its own bytes have to fit its digest. */
export function readPart(body: unknown): Part {
  const read = v.safeParse(partForm, body)
  if (!read.success) throw conflict('分片格式不对')
  const part = read.output
  // Indexes count from 0, so a count of 3 allows 0 to 2. The digest covers the decoded bytes, not
  // the base64 text.
  if (part.index >= part.count || sha256(bytesOf(part)) !== part.partDigest) throw conflict('分片内容损坏')
  return part
}

/** Joins all parts of a transfer and reads what they hold. */
export function assemble(kind: TransferKind, parts: ReadonlyMap<number, Part>): TransferContent {
  // The map keeps the order of arrival, so the pieces are sorted by index before they are joined.
  const bytes = Buffer.concat([...parts.values()].sort((a, b) => a.index - b.index).map(bytesOf))
  const [first] = parts.values()
  // A missing piece is caught here too, because the joined bytes then have another digest. With no
  // pieces at all `first` is undefined, and the comparison fails as well.
  if (sha256(bytes) !== first?.revision || bytes.length !== first.totalBytes) throw conflict('整批内容损坏')
  const content: unknown = JSON.parse(bytes.toString())
  if (kind === 'records') {
    const read = v.safeParse(recordsForm, content)
    if (read.success) return { records: read.output.payload }
  } else {
    const read = v.safeParse(batchForm, content)
    if (read.success) return { batch: read.output.batch }
  }
  // Reached when the bytes are whole but the JSON does not have the form of its kind.
  throw conflict('整批内容读不出来')
}

export function conflict(message: string): Refusal {
  return new Refusal(409, 'LOCAL_TRANSFER_CONFLICT', message)
}

function bytesOf(part: Part): Buffer {
  return Buffer.from(part.data, 'base64')
}
