import { isMap, parseJson } from '../../kit/plain-data.ts'
import { failureText } from '../../kit/text/failure-text.ts'
import type { TrainingOwner } from '../identity/people.ts'
import type { Changes, Contents } from './contents.ts'
import type { Cipher } from './format.ts'
import { MATCH_CLOCK_PREFIX } from './keys.ts'
import type { Slot } from './slot.ts'

/** An owner's map, and the loop that brings it into the database. */
export interface OpenVault {
  readonly owner: TrainingOwner
  readonly contents: Omit<Contents, 'apply'>
  /** Changes the map at once, and starts a save. */
  write(changes: Changes): void
  /** Ends when the newest map is in the database. */
  save(): Promise<void>
  saving(): boolean
  unsaved(): boolean
  /** Why the last save failed, or the empty text. */
  error(): string
  frozen(): boolean
  /** The vault begins to close: running match clocks end at this moment. */
  freeze(now: number): void
  /** Takes the freezing back, also the end of the clocks. */
  thaw(): void
}

/** A vault as it was found: `committed` is the record in the database that holds these contents. */
export interface Found {
  owner: TrainingOwner
  slot: Slot
  cipher: Cipher
  contents: Contents
  committed: string | null
}

export function createOpenVault(found: Found, onChange: () => void): OpenVault {
  const { owner, slot, cipher, contents } = found
  let { committed } = found
  let edition = Symbol()
  let savedEdition = edition
  let running: Promise<void> | undefined
  let error = ''
  let beforeFreezing: { edition: symbol; clocks: Changes } | undefined

  /** Whatever is written during one round goes into the next, and is sealed once. */
  async function saveLoop(): Promise<void> {
    try {
      while (edition !== savedEdition) {
        let sealedEdition = edition
        committed = await slot.swap(committed, () => {
          sealedEdition = edition
          return cipher.seal(contents)
        })
        savedEdition = sealedEdition
      }
    } catch (failure) {
      error = failureText(failure, '本机保存失败，请重试')
      throw failure
    } finally {
      running = undefined
      onChange()
    }
  }

  function save(): Promise<void> {
    if (running) return running
    if (edition === savedEdition && !error) return Promise.resolve()
    error = ''
    const loop = edition === savedEdition ? undefined : saveLoop()
    // Nobody needs to wait for it: the failure stands in `error`.
    loop?.catch(() => undefined)
    running = loop
    onChange()
    return loop ?? Promise.resolve()
  }

  function write(changes: Changes): void {
    if (contents.apply(changes)) edition = Symbol()
    void save()
  }

  return {
    owner,
    contents,
    write,
    save,
    saving: () => running !== undefined,
    unsaved: () => running !== undefined || edition !== savedEdition,
    error: () => error,
    frozen: () => beforeFreezing !== undefined,
    freeze(now) {
      const ended = endedClocks(contents, now)
      const clocks = Object.fromEntries(Object.keys(ended).map((key) => [key, contents.get(key)]))
      beforeFreezing ??= { edition, clocks }
      onChange()
      if (Object.keys(ended).length > 0) write(ended)
    },
    thaw() {
      if (!beforeFreezing) return
      contents.apply(beforeFreezing.clocks)
      edition = beforeFreezing.edition
      beforeFreezing = undefined
      onChange()
      if (!error) void save()
    },
  }
}

/** A clock that cannot be read stays as it is: it must not keep the teacher from leaving. */
function endedClocks(contents: Contents, endedAt: number): Changes {
  const ended: Record<string, string> = {}
  for (const key of contents.keys()) {
    const clock = key.startsWith(MATCH_CLOCK_PREFIX) && parseJson(contents.get(key))
    if (isMap(clock) && clock['endedAt'] == null) ended[key] = JSON.stringify({ ...clock, endedAt })
  }
  return ended
}
