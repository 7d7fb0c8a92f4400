import type { Env } from './env/env.ts'

/** Something too heavy to come with the page could not be fetched. The message is for the teacher. */
export class NotFetched extends Error {
  override readonly name = 'NotFetched'

  constructor(what: string, cause: unknown) {
    super(`${what}未能载入，请连上网络后重试`, { cause })
  }
}

export interface OnDemand<T> {
  /** Fetches it once for the page's life. Fails with `NotFetched`, and tries anew with the next call. */
  get(): Promise<T>
  /** It, if it has come already. */
  kept(): T | undefined
  /** Fetches it while the network is there, for a later moment. Never fails. */
  fetchAhead(): void
}

/**
 * A heavy library or large data that comes only when it is asked for; `what` names it to the teacher.
 *
 *     const decoder = onDemand('二维码识别组件', () => import('qr/decode.js'))
 *     const { decodeQR } = await decoder.get()
 *
 * A browser remembers a failed import, so the build has the next one ask under a new address
 * (`build/fresh-imports.ts`).
 */
export function onDemand<T>(what: string, load: () => Promise<T>): OnDemand<T> {
  let coming: Promise<T> | undefined
  let kept: T | undefined
  const bring = async () => {
    kept = await load()
    return kept
  }
  const get = () => {
    coming ??= bring().catch((cause: unknown) => {
      coming = undefined
      throw new NotFetched(what, cause)
    })
    return coming
  }
  return {
    get,
    kept: () => kept,
    fetchAhead: () => void get().catch(() => undefined),
  }
}

/** A file of the site (`import address from './table.json?url'`), as `read` makes it out. */
export function fileOnDemand<T>(
  env: Pick<Env, 'fetch'>,
  what: string,
  address: string,
  read: (file: Response) => Promise<T>,
): OnDemand<T> {
  return onDemand(what, async () => {
    const file = await env.fetch(address, { cache: 'force-cache' })
    if (!file.ok) throw new Error(`${address} was answered with status ${file.status}`)
    return read(file)
  })
}

export interface Sound {
  /** What an audio element plays: the copy in memory once there is one, else the file itself. */
  address(): string
  fetchAhead(): void
}

/** A recording that has to play on the playground too: call `fetchAhead` once the page is drawn. */
export function soundOnDemand(env: Pick<Env, 'fetch'>, address: string): Sound {
  const copy = fileOnDemand(env, '录音', address, async (file) => URL.createObjectURL(await file.blob()))
  return {
    address: () => copy.kept() ?? address,
    fetchAhead: copy.fetchAhead,
  }
}
