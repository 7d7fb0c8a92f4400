import type { HubConfig, PairedComputer, PairOperation } from '../records.ts'

export interface Pairing {
  connect(address: string): Promise<HubConfig>
  resume(): Promise<HubConfig>
  /** The computer was proven at another address: the pairing goes there, and no record is touched. */
  moveTo(saved: PairedComputer, origin: string, operation: PairOperation): Promise<void>
}
