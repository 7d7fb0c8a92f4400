import { HubError } from '../hub-error.ts'
import type { ResubmitOptions, SubmissionBinding } from '../records.ts'

const OWN_NUMBER = /^q-[A-Za-z0-9._:-]{8,150}$/

/** Reads what a page hands back to send its record again; refuses what was made for another teacher or computer. */
export function readResubmission(value: unknown, now: SubmissionBinding): ResubmitOptions {
  const { qid, at, binding } = (typeof value === 'object' && value ? value : {}) as Partial<ResubmitOptions>
  const valid =
    typeof qid === 'string' &&
    OWN_NUMBER.test(qid) &&
    typeof at === 'string' &&
    !Number.isNaN(Date.parse(at)) &&
    JSON.stringify(binding) === JSON.stringify(now)
  if (!valid) throw new HubError('原批次编号、账号或原电脑绑定不一致，原件仍保留')
  return { qid, at, binding: now }
}
