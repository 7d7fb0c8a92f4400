/*
 * Gathers in one type what the store's parts are built from: the core, the API clients and the
 * links to host, desktop and app. It holds types only and does nothing at run time.
 */
import type { TrainingApiClient } from '../api/client.ts'
import type { TrainingApiIndex } from '../api/endpoints/index.ts'
import type { AppLinkGuard } from '../identity/app-link-guard.ts'
import type { DesktopTrainingLink } from '../identity/desktop-link.ts'
import type { HostAccountBridge } from '../identity/host-account-bridge.ts'
import type { RecordsApi } from '../records/records-api.ts'
import type { StoreCore } from './core.ts'

export interface StoreDeps {
  core: StoreCore
  client: TrainingApiClient
  api: TrainingApiIndex
  recordsApi: RecordsApi
  host: HostAccountBridge
  desktop: DesktopTrainingLink
  appLink: AppLinkGuard
}
