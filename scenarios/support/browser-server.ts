import { chromium } from 'playwright-core'
import type { TestProject } from 'vitest/node'
import { findWindowlessBrowser } from '../../build/browser.ts'
import { onceARun } from '../../build/once-a-run.ts'

declare module 'vitest' {
  interface ProvidedContext {
    /** Where all scenarios of a run find their one browser. */
    browserEndpoint: string
  }
}

/** Starts the browser before the first scenario and ends it after the last. */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const server = await onceARun('browser', async () =>
    chromium.launchServer({
      executablePath: await findWindowlessBrowser(),
      // A page from a `.local` name is what a phone gets from the teacher's computer: an insecure one.
      args: ['--host-resolver-rules=MAP *.local 127.0.0.1'],
    }),
  )
  project.provide('browserEndpoint', server.wsEndpoint())
  return () => server.close()
}
