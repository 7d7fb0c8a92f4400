import { rm } from 'node:fs/promises'
import type { TestProject } from 'vitest/node'
import { onceARun } from './once-a-run.ts'
import { buildSite } from './site.ts'

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder of the site that this run has built. */
    site: string
  }
}

/**
 * Before the first scenario: the site as it ships, and the page of components, in a folder of this run alone.
 * `PAGES=index,rollcall` builds only those pages and the one on which scenarios pair their phones.
 */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const outDir = await onceARun('site', build)
  project.provide('site', outDir)
  return () => rm(outDir, { recursive: true, force: true })
}

async function build(): Promise<string> {
  const outDir = `.cache/site-${process.pid}`
  // Under "test" the build would make larger and slower pages than teachers get.
  process.env['NODE_ENV'] = 'production'
  await buildSite({ outDir, workshop: true, only: process.env['PAGES']?.split(',').concat('about') })
  process.env['NODE_ENV'] = 'test'
  return outDir
}
