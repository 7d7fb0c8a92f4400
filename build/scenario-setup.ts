import { buildSite } from './site.ts'

/** Before the first scenario: the site of this moment, with its workshop pages, in `.cache/site`. */
export default async function setup(): Promise<void> {
  // Under "test" the build would make larger and slower pages than teachers get.
  process.env['NODE_ENV'] = 'production'
  await buildSite({ outDir: '.cache/site', workshop: true })
  process.env['NODE_ENV'] = 'test'
}
