/** The right to work with one teacher's data. It ends with the identity that it was made from, for good. */
export interface IdentityLease {
  /** The owner scope: the JSON text of account and school. */
  readonly key: string
  readonly accountId: string
  readonly workspaceId: string
  readonly revision: number
  readonly expiresAt: number
  /** Throws once the lease has ended. */
  check(): true
}
