import { type Browser, chromium } from 'playwright-core'
import { inject } from 'vitest'

let connecting: Promise<Browser> | undefined

/** The one browser of this run. Whoever opens a context in it closes that context, never the browser. */
export function sharedBrowser(): Promise<Browser> {
  connecting ??= chromium.connect(inject('browserEndpoint'))
  return connecting
}
