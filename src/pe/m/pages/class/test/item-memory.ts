import { attempt } from '../../../../../kit/attempt.ts'
import type { KeyStore } from '../../../../../kit/env/env.ts'
import { FIRST_ITEM, isCustom, plainItem, presetNamed, type TestItem } from './items.ts'

/** Which item a class is tested in when the page opens. Nothing here is worth an error. */
export interface ItemMemory {
  recall(): TestItem
  /** The item on the screen. When it is a preset, the class's own item comes back on another day. */
  note(item: TestItem): void
  /** The class has no item of its own any more. */
  forgetOwn(): void
}

const LAST_PRESET = 'pe-m-class-last-project'

export function createItemMemory(store: KeyStore, classKey: string, today: () => string): ItemMemory {
  const ownName = `pe-m-class-custom-project:${classKey}`
  const ownPreset = `pe-m-class-custom-preset:${classKey}`
  const restsOn = `pe-m-class-custom-rests:${classKey}`
  const get = (key: string) => attempt(() => store.get(key))
  const keep = (key: string, text: string) => attempt(() => store.set(key, text))
  const forget = (key: string) => attempt(() => store.remove(key))
  return {
    recall() {
      const last = presetNamed(get(LAST_PRESET) ?? null) ?? FIRST_ITEM
      const name = get(ownName)?.trim()
      if (!name || get(restsOn) === today()) return plainItem(last)
      return { preset: presetNamed(get(ownPreset) ?? null) ?? last, name }
    },
    note(item) {
      if (isCustom(item)) {
        keep(ownName, item.name)
        keep(ownPreset, item.preset.name)
        forget(restsOn)
      } else {
        keep(LAST_PRESET, item.preset.name)
        if (get(ownName)) keep(restsOn, today())
      }
    },
    forgetOwn() {
      for (const key of [ownName, ownPreset, restsOn]) forget(key)
    },
  }
}
