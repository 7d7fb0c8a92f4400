import type { HubConfig, PairCandidate, PairOperation } from '../records.ts'

export interface LiveConfig {
  /** Asks the computer, for the teacher and pairing that the operation began with. */
  readConfig(operation: PairOperation): Promise<HubConfig>
}

export interface ConfigReader {
  getConfig(force?: boolean, accountChecked?: boolean): Promise<HubConfig>
  getConfigFast(): Promise<HubConfig>
  /**
   * Fails unless the computer is this teacher's now, by its own word: somebody else may have signed in there. A word
   * of the last seconds will do, unless it is asked `anew`.
   */
  confirmOwner(operation: PairOperation, anew?: boolean): Promise<void>
  cached(): HubConfig | null
  /** The page works from the phone's own roster inside the app. */
  localOnly: boolean
  /** The home page's first configuration, without any request. */
  homeInitial(): HubConfig
  isLoopback(): boolean
  /** Whether the session's copy was read live for this teacher and computer. */
  readThisSession(): boolean
  persistOffline(config: HubConfig, scope: string, computer: PairCandidate): void
  /** Writes the session's copy with what it was read for. */
  keepForSession(config: HubConfig, scope: string, computer: PairCandidate | null): void
}
