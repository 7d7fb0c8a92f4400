import type { DiscoveryResult, DiscoverySettings } from '../mhub-api.ts'
import type {
  ComputerIdentity,
  Connection,
  ConnectionMode,
  PairBinding,
  PairCandidate,
  PairedComputer,
  PairOperation,
  StorageWitness,
  SubmitResult,
  TrustedOwner,
  WitnessSource,
} from '../records.ts'

export interface PairRecord {
  /** The pairing that this page may use, or null; never throws. */
  computer(): PairedComputer | null
  /** The raw text under the owned pairing key, or null. */
  rawText(): string | null
  token(): string
  navigationToken(given?: string): string
  bindingOf(computer: PairCandidate | null, scope: string): PairBinding | null
  verifyOwner(reply: unknown, scope: string): void
}

export interface HubRequest {
  method?: 'GET' | 'POST'
  headers?: Record<string, string>
  body?: string
  /** Asked right before it leaves for a computer, and again whenever the teacher was away meanwhile. Fails: it stays. */
  mayLeave?: () => Promise<void>
  /** Called when nothing stands between the request and the network any more; what it throws stops the request. */
  onLeaving?: () => void
}

/** One request to a computer through the app's client. */
export interface ComputerCall {
  computer: PairCandidate
  path: string
  options: HubRequest
  headers: Record<string, string>
  /** Fails when account or pairing are no longer those that the request began with. */
  stillTheSame(): Promise<void>
}

/** The bare requests, without a look at who may ask. */
export interface Requests {
  throughApp(call: ComputerCall): Promise<unknown>
  /** Asks whoever served the page. */
  ownOrigin(path: string, options: HubRequest): Promise<unknown>
}

export interface HubTransport {
  /** Asks this computer through the app's HTTP client. */
  computerRequest(computer: PairCandidate, path: string, options?: HubRequest): Promise<unknown>
  /** Asks the paired computer, or in a plain browser the page's own origin. */
  fetchJSON(path: string, options?: HubRequest, networkChecked?: boolean): Promise<unknown>
  authHeaders(headers?: Record<string, string>): Record<string, string>
  networkPairCurrent(): boolean
  /** Notes, or forgets, under which snapshot the computer was last proven on the network. */
  setNetworkPair(operation: PairOperation | undefined): void
  ensureNetworkPairVerified(): Promise<void>
}

export interface ComputerTrust {
  trustedOwner(
    computer: PairCandidate | null,
    scope: string,
    allowLegacyBrowser?: boolean,
  ): Promise<TrustedOwner>
  /** Proves that the computer holds the key of the identity it named, and notes that identity on `computer`. */
  verifyPairIdentity(computer: PairCandidate, preflight: TrustedOwner, scope: string): Promise<void>
}

export interface HelloProbe {
  /** Whether the computer at this origin holds the key, asked without the token; never fails. */
  probe(origin: string, identity: ComputerIdentity, timeoutMs: number, pairToken?: string): Promise<boolean>
}

export interface StorageBindingReply {
  binding: StorageWitness | null
  ownerScope: string
  accountRevision: number
  selectionRevision: number
  selectedTokenDigest: string | null
}

/** Carries the app's account revision through the requests of one operation: it must not change on the way. */
export interface AccountRevision {
  accountRevision?: number
}

export interface WitnessProposal {
  version: 1
  computerIdentity: ComputerIdentity
  logicalDestination: string
  finalConfigTokenDigest?: string
  source: WitnessSource
}

/** Run after every wait: throws when what an operation began with is gone. */
export type Check = () => void | Promise<void>

export interface StorageWitnesses {
  read(
    selection: { tokenDigest: string } | { computerIdentity: ComputerIdentity },
    scope: string,
    check: Check,
    revision: AccountRevision,
  ): Promise<StorageBindingReply>
  install(witness: StorageWitness, scope: string, computer: PairCandidate): void
  /** The loaded witness when it counts for this computer's token. */
  loaded(computer: PairCandidate): StorageWitness | null
  ensureReady(): Promise<void>
  /** Throws unless data of the current pairing may be touched. */
  requireReady(): void
  ready(): boolean
}

export interface ConnectionState {
  now(): Connection
  set(mode: ConnectionMode): void
  /** Puts the state to "本机模式" without painting or telling anybody. */
  reset(): void
  destinationOf(computer: { origin: string; token: string }): string
  /** The destination key that records are filed under now. */
  destination(): string
  queuedText(subject: string, reply?: SubmitResult | null): string
}

export interface StatePill {
  /** Without a style the pill keeps the one it has; the empty style clears it. */
  show(text: string, style?: 'ok' | 'warn' | 'bad' | ''): void
}

export interface Discovery {
  running(): boolean
  note(): string
  clearNote(): void
  readonly probeTimeoutMs: number
  state(): { running: boolean; lastAt: number; ok: boolean; note: string }
  configure(options: Partial<Record<keyof DiscoverySettings, unknown>>): DiscoverySettings
  /** Joins a search that is already running; `computer`: the one whose request failed. */
  rediscover(options?: { manual?: boolean; computer?: PairCandidate }): Promise<DiscoveryResult>
}
