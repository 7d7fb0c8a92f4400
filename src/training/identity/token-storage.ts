import type { KeyStore } from '../../kit/env/env.ts'
import type { AppStorage } from './app-storage.ts'

const TOKEN_KEYS = ['authToken', 'parentToken'] as const

export type TokenKey = (typeof TOKEN_KEYS)[number]

/** The only way to the teacher's and the parent's token. */
export interface TokenStorage {
  getStorageSync(key: TokenKey): string | undefined
  setStorageSync(key: TokenKey, token: string): void
  removeStorageSync(key: TokenKey): void
}

/** For a build that stands alone: tokens outlive the page. */
export function storedTokens(storage: AppStorage): TokenStorage {
  return { getStorageSync: storage.text, setStorageSync: storage.set, removeStorageSync: storage.remove }
}

/** Tokens end with the page. None is given out while one that an earlier version stored is still there. */
export function tokensInMemory(local: KeyStore): TokenStorage {
  let tokens: Map<TokenKey, string> | undefined

  function memory(): Map<TokenKey, string> {
    if (tokens) return tokens
    for (const key of TOKEN_KEYS) {
      if (local.get(key)) local.remove(key)
      if (local.get(key)) throw new Error('旧登录信息未能清理，请检查本机存储后重试')
    }
    tokens = new Map()
    return tokens
  }

  return {
    getStorageSync: (key) => memory().get(key),
    setStorageSync: (key, token) => void memory().set(key, token),
    removeStorageSync: (key) => void memory().delete(key),
  }
}
