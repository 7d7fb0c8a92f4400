export interface HubErrorFlags {
  /** Account, school or pairing changed while the operation waited; nothing of it was applied. */
  pairChanged?: boolean
  /** The computer refused the pairing token. */
  auth?: boolean
  /** The computer has no teacher account and school selected. */
  computerAccountRequired?: boolean
  /** The computer belongs to another account or school, or cannot prove its owner. */
  ownerMismatch?: boolean
  upgradeRequired?: boolean
  /** Nobody answered. */
  unreachable?: boolean
  storageBindingUnavailable?: boolean
  storageBindingPending?: boolean
  storageBootstrapRequired?: boolean
  /** The record was not saved on the phone. */
  notEnqueued?: boolean
  /** A queued original could not be proven unchanged. */
  sourceInvalid?: boolean
  entranceSnapshotUnsupported?: boolean
  /** How many receipt rows were refused; `receipts` then holds the good ones. */
  invalidReceipts?: number
  receipts?: unknown[]
  /** The computer answered, and did not take what it was sent. */
  refused?: boolean
  status?: number
  code?: string
}

export const UNREACHABLE =
  '暂时连不上教学电脑。请确认手机和电脑连接同一网络，并在电脑开启“手机登记”。原有记录仍保存在本机。'

/** A failure with a message for the teacher and, as members of its own, flags for the program. */
export class HubError extends Error {
  constructor(message: string, flags: HubErrorFlags = {}) {
    super(message)
    // A field would need a helper on the oldest web views.
    this.name = 'HubError'
    Object.assign(this, flags)
  }
}

/** The flags of any thrown value. An absent flag is false. */
export function errorFlags(error: unknown): HubErrorFlags {
  return error instanceof Error ? (error as HubErrorFlags) : {}
}
