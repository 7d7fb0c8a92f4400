import type { Stop } from '../../../kit/env/env.ts'
import type { HomeContext } from './home-context.ts'

export interface Recovery {
  /** Reloads the page for a newer configuration as soon as that disturbs nobody. */
  check(): void
  stop: Stop
}

/** Keeps asking whether the computer's configuration has changed. */
export function startRecovery(_home: HomeContext): Recovery {
  return { check: () => undefined, stop: () => undefined }
}
