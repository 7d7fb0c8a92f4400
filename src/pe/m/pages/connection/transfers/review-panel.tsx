import type { ComponentChildren } from 'preact'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { TickBox } from '../../../../../kit/ui/controls/tick-box.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import type { TransferSource } from '../../../hub/mhub-api.ts'
import { Strip } from '../strip.tsx'
import type { Transfer } from './review-and-send.ts'

export interface ReviewPanelProps {
  transfer: Transfer
  /** The list that is being sent, this one or another. */
  sending: Transfer | undefined
  /** What the teacher says by ticking it. */
  statement: string
  send: string
  /** What the button says once everything is sent; without it the button goes. */
  done?: string
  /** What the list says: as a rule its entries to pick from. */
  children?: ComponentChildren
}

/** Stands where the teacher would send, had the phone the app. The computer may have some of them already. */
export const BY_HAND =
  '手机浏览器里不能转送这些记录，只能在电脑上补录；补录前请先查看电脑是否已有。手机原件一直保留。'

/** What would go, the teacher's word that it may, and what came of it. */
export function ReviewPanel({ transfer, sending, statement, send, done, children }: ReviewPanelProps) {
  const { offer, confirmed, sent, message } = transfer.review.value ?? {}
  return (
    <>
      {offer && !sent && (
        <>
          {children}
          {transfer.canSend() && (
            <>
              <TickBox ticked={confirmed === true} disabled={sending !== undefined} onTick={transfer.confirm}>
                {statement}
              </TickBox>
              <Button
                busy={sending === transfer}
                disabled={sending !== undefined && sending !== transfer}
                onPress={transfer.send}
              >
                {send}
              </Button>
            </>
          )}
        </>
      )}
      {sent && done && <Button disabled>{done}</Button>}
      <Strip message={message} />
    </>
  )
}

export interface EntryListProps {
  transfer: Transfer
  sending: Transfer | undefined
  label: (entry: TransferSource) => string
  /** Says how sure it is that the record belongs to this computer. */
  proof?: (entry: TransferSource) => string
  details: string
  address: (entry: TransferSource) => string
}

/** The records of a list, each to be ticked. */
export const EntryList = ({ transfer, sending, label, proof, details, address }: EntryListProps) => (
  <ul class="entries">
    {transfer.review.value?.offer?.entries.map((entry) => (
      <li key={entry.qid}>
        {transfer.canSend() ? (
          <TickBox
            ticked={transfer.review.value?.picked.has(entry.qid) === true}
            disabled={sending !== undefined}
            onTick={(ticked) => transfer.pick(entry.qid, ticked)}
          >
            {label(entry)}
          </TickBox>
        ) : (
          <p>{label(entry)}</p>
        )}
        {proof && transfer.canSend() && <p class="m-muted">{proof(entry)}</p>}
        <details>
          <summary class="m-link">
            {details}
            <Icon name="expand_more" />
          </summary>
          <p class="m-muted">
            {address(entry)}
            <br />
            原记录编号：{entry.qid}
          </p>
        </details>
      </li>
    ))}
  </ul>
)
