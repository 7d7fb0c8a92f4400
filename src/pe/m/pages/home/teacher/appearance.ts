import { type ReadonlySignal, signal } from '@preact/signals'
import { reducedMotion } from '../../../../../kit/env/reduced-motion.ts'
import type { HomeContext } from '../context.ts'
import { type Appearance, readAppearance } from './appearance-record.ts'

const KEY = 'pe-m-teacher-appearance'

export interface TeacherAppearance {
  now: ReadonlySignal<Appearance>
  /** Keeps it for the teacher who has just been confirmed; throws when the phone is full. */
  keep(next: Appearance): void
  refresh(): void
}

const known = new WeakMap<HomeContext, TeacherAppearance>()

/** The one appearance that all pictures of a drawing share. */
export function appearanceOf(home: HomeContext): TeacherAppearance {
  const appearance = known.get(home) ?? createAppearance(home)
  known.set(home, appearance)
  return appearance
}

function createAppearance({ env, hub }: HomeContext): TeacherAppearance {
  const kept = () => {
    try {
      return env.local.get(hub.ownedKey(KEY))
    } catch {
      return null
    }
  }
  const read = () => readAppearance(kept(), reducedMotion().matches)
  const now = signal(read())
  return {
    now,
    keep(next) {
      env.local.set(hub.ownedKey(KEY), JSON.stringify(next))
      now.value = next
    },
    refresh() {
      now.value = read()
    },
  }
}

/**
 * Whether the page still belongs to the teacher it was opened for. For another one the page starts afresh; `unclear`
 * when the app cannot say now.
 */
export async function confirmOwner({
  account,
  env,
  hub,
}: HomeContext): Promise<'same' | 'other' | 'unclear'> {
  try {
    await hub.verifyNativeAccount()
    const owner = account && hub.verifiedOwner()
    if (owner?.accountId === account?.accountId && owner?.workspaceId === account?.workspaceId) return 'same'
  } catch {
    return 'unclear'
  }
  env.page.reload()
  return 'other'
}
