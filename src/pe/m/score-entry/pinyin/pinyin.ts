import { browserEnv } from '../../../../kit/env/browser-env.ts'
import type { Env } from '../../../../kit/env/env.ts'
import { publish } from '../../../../kit/publish.ts'
import { NO_KEYS, type PinyinKeys, type PinyinTable, pinyinIndex } from './keys.ts'
import { matchNames, type NamedRow, type PinyinMatch, tokenize } from './match.ts'

/** Finds students by what their names sound like. Without its table it compares characters only. */
export interface Pinyin {
  /** Fetches the table once for the page's life; fails when it cannot be had, and may then be asked again. */
  load(base?: string): Promise<PinyinTable>
  isReady(): boolean
  tokenize(text: string): string[]
  initialsOf(name: string): string
  /** Every way to read the name, in Latin letters; none without the table or with a character it lacks. */
  pinyinVariants(name: string): readonly string[]
  match<Row extends NamedRow>(text: string, rows: readonly Row[]): PinyinMatch<Row>[]
}

export function createPinyin(env: Pick<Env, 'fetch'>): Pinyin {
  let keysOf = (_name: string): PinyinKeys => NO_KEYS
  let loading: Promise<PinyinTable> | undefined
  let ready = false

  async function fetchTable(base: string): Promise<PinyinTable> {
    const address = base
      ? `${base}pinyin-data.json`
      : new URL('./data/pinyin-data.json', import.meta.url).href
    const reply = await env.fetch(address, { cache: 'force-cache' })
    if (!reply.ok) throw new Error(`The pinyin table was answered with status ${reply.status}`)
    const table: PinyinTable = await reply.json()
    keysOf = pinyinIndex(table)
    ready = true
    return table
  }

  return {
    load(base = '') {
      loading ??= fetchTable(base).catch((failure) => {
        loading = undefined
        throw failure
      })
      return loading
    },
    isReady: () => ready,
    tokenize,
    initialsOf: (name) => keysOf(name).initials,
    pinyinVariants: (name) => keysOf(name).full,
    match: (text, rows) => matchNames(text, rows, (name) => keysOf(name)),
  }
}

export const PE_PINYIN = publish(
  'PE_PINYIN',
  createPinyin({ fetch: (address, init) => browserEnv().fetch(address, init) }),
)
