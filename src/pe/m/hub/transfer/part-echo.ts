import type { TransferPart } from '../mhub-api.ts'

/** The computer's answer to one posted part. */
export interface PartEcho {
  ok?: unknown
  error?: unknown
  transferId?: unknown
  revision?: unknown
  count?: unknown
  received?: unknown
  complete?: unknown
  state?: unknown
  stagedOnly?: unknown
  businessCommitted?: unknown
}

/** Whether the computer took this very part, and all before it. */
export function fitsPart(echo: PartEcho, part: TransferPart, at: number, count: number): boolean {
  return (
    echo.ok === true &&
    echo.transferId === part.transferId &&
    echo.revision === part.revision &&
    echo.count === count &&
    Number.isInteger(echo.received) &&
    (echo.received as number) > at
  )
}

export function isComplete(echo: PartEcho, count: number): boolean {
  return echo.complete === true && echo.received === count
}
