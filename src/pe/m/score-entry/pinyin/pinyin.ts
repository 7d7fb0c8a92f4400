import { browserEnv } from '../../../../kit/env/browser-env.ts'
import type { Env } from '../../../../kit/env/env.ts'
import { fileOnDemand } from '../../../../kit/on-demand.ts'
import { publish } from '../../../../kit/publish.ts'
import { rememberLast } from '../../../../kit/remember-last.ts'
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
  let index: ((name: string) => PinyinKeys) | undefined
  const keysOf = (name: string) => index?.(name) ?? NO_KEYS
  const tableAt = rememberLast((base) =>
    fileOnDemand(env, '拼音表', base ? `${base}pinyin-data.json` : ownTable(), async (file) => {
      const table: PinyinTable = await file.json()
      index = pinyinIndex(table)
      return table
    }),
  )

  return {
    load: (base = '') => tableAt(base).get(),
    isReady: () => index !== undefined,
    tokenize,
    initialsOf: (name) => keysOf(name).initials,
    pinyinVariants: (name) => keysOf(name).full,
    match: (text, rows) => matchNames(text, rows, keysOf),
  }
}

const ownTable = () => new URL('./data/pinyin-data.json', import.meta.url).href

export const PE_PINYIN = publish(
  'PE_PINYIN',
  createPinyin({ fetch: (address, init) => browserEnv().fetch(address, init) }),
)
