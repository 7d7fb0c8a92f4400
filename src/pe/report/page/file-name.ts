import { textOf } from '../../../kit/plain-data.ts'

export const DEFAULT_TITLE = '体育分析报告'

/** A name that every file system takes, ending in `.html`. */
export function safeFileName(name?: unknown): string {
  const safe =
    textOf(name)
      .trim()
      .replace(/[\\/:*?"<>|]|[^ -\uffff]/g, '_')
      .replace(/[. ]+$/, '')
      .slice(0, 100) || DEFAULT_TITLE
  return /\.html$/i.test(safe) ? safe : `${safe.replace(/\.htm$/i, '')}.html`
}
