import * as v from 'valibot'
import { PE_M_FINAL_BATCH_TRANSFER } from '../../../src/pe/final/published/batch-transfer.ts'
import type { FinalBatchSnapshot } from '../../../src/pe/final/transfer/snapshot.ts'
import { Refusal } from '../../common/refusal.ts'
import { sha256 } from '../identity/proofs.ts'

export type TransferKind = 'records' | 'batch'

const digest = v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/))
const whole = v.pipe(v.number(), v.integer(), v.minValue(0))
const text = v.optional(v.string(), '')
const fields = v.record(v.string(), v.unknown())

/** Further members are kept: a batch's parts are checked whole when all are there. */
const partForm = v.looseObject({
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
    roster: v.array(
      v.object({ uid: v.string(), name: v.string(), className: v.string(), number: text, gender: text }),
    ),
    entries: v.array(
      v.object({
        qid: v.string(),
        type: v.string(),
        data: fields,
        at: v.string(),
        originalDestination: text,
        recoveryMode: text,
        originalComputerIdentity: v.optional(fields),
      }),
    ),
  }),
})

/** A phone's own roster, and records that never went through the inbox. */
export type PhoneRecords = v.InferOutput<typeof recordsForm>['payload']

export interface TransferContent {
  records?: PhoneRecords
  /** A term-end batch that was made on the phone. */
  batch?: FinalBatchSnapshot['batch']
}

/** Reads one posted part; its own bytes have to fit its digest. */
export function readPart(body: unknown): Part {
  const read = v.safeParse(partForm, body)
  if (!read.success) throw conflict('分片格式不对')
  const part = read.output
  if (part.index >= part.count || sha256(bytesOf(part)) !== part.partDigest) throw conflict('分片内容损坏')
  return part
}

/** Joins all parts of a transfer and reads what they hold. */
export async function assemble(
  kind: TransferKind,
  parts: readonly Part[],
  owner: Part['owner'],
): Promise<TransferContent> {
  if (kind === 'records') return { records: joinRecords(parts) }
  const { batch } = await PE_M_FINAL_BATCH_TRANSFER.assemble(parts, owner).catch((error: Error) => {
    throw conflict(error.message)
  })
  return { batch }
}

export function conflict(message: string): Refusal {
  return new Refusal(409, 'LOCAL_TRANSFER_CONFLICT', message)
}

function joinRecords(parts: readonly Part[]): PhoneRecords {
  const bytes = Buffer.concat([...parts].sort((a, b) => a.index - b.index).map(bytesOf))
  const [first] = parts
  if (sha256(bytes) !== first?.revision || bytes.length !== first.totalBytes) throw conflict('整批内容损坏')
  const read = v.safeParse(recordsForm, JSON.parse(bytes.toString()))
  if (!read.success) throw conflict('整批内容读不出来')
  return read.output.payload
}

function bytesOf(part: Part): Buffer {
  return Buffer.from(part.data, 'base64')
}
