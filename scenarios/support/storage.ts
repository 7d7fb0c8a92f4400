import type { Page } from 'playwright-core'

/** From now on the phone stores nothing under keys that begin so; the empty text ends that. */
export const fillStorage = (page: Page, prefix: string) =>
  page.evaluate((full) => {
    const storage = Storage.prototype as Storage & { original?: Storage['setItem'] }
    storage.original ??= storage.setItem
    storage.setItem = function (key, text) {
      if (full && key.startsWith(full)) throw new DOMException('full', 'QuotaExceededError')
      storage.original?.call(this, key, text)
    }
  }, prefix)

/** Takes all the room that the phone's storage has left, under keys that begin with `filler`. */
export const useUpStorage = (page: Page) =>
  page.evaluate(() => {
    for (let size = 2 ** 22; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`filler-${size}`, 'x'.repeat(size))
      } catch {}
    }
  })
