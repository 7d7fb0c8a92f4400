import { readFile } from 'node:fs/promises'
import type { Answer } from './server.ts'

/** The look that the control pages of the phone app and the cloud share. */
export async function controlStyle(): Promise<Answer & { body: Buffer }> {
  const body = await readFile(new URL('./control.css', import.meta.url))
  return { status: 200, type: 'text/css; charset=utf-8', body }
}
