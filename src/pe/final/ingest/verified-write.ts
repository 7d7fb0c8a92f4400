type Store = Pick<Storage, 'getItem' | 'setItem'>

/** A write that counts only once it is read back. Never throws. */
export function verifiedWrite(
  storage: Store,
  key: string,
  value: unknown,
): { ok: true } | { ok: false; error: unknown } {
  try {
    const text = String(value)
    storage.setItem(key, text)
    if (readBack(storage, key) === text) return { ok: true }
    return { ok: false, error: new Error('写入后读回不一致（存储可能已满或被占用）') }
  } catch (error) {
    return { ok: false, error }
  }
}

function readBack(storage: Store, key: string): string | null {
  try {
    return storage.getItem(key)
  } catch {
    return null
  }
}
