import { computed, type ReadonlySignal, signal } from '@preact/signals'

export type FoldName = 'setUp' | 'tools' | 'batches' | 'manual'

/** Which parts of the workspace are open, and which one the teacher is being led to. */
export interface Folds {
  readonly open: ReadonlySignal<ReadonlySet<FoldName>>
  /** The teacher is at work in it. */
  readonly isInUse: ReadonlySignal<boolean>
  /** A new object for each time that something is to come into view. */
  readonly wanted: ReadonlySignal<{ id: string } | undefined>
  set(name: FoldName, open: boolean): void
  /** Opens a part with all that it lies in, and brings it, or the element of this id in it, into view. */
  reveal(name: FoldName, id?: string): void
}

export const FOLD_IDS: Readonly<Record<FoldName, string>> = {
  setUp: 'final-sync-config',
  tools: 'final-local-tools',
  batches: 'final-local-batches',
  manual: 'local-final-manual',
}

const AROUND: Readonly<Record<FoldName, readonly FoldName[]>> = {
  setUp: [],
  tools: [],
  batches: ['tools'],
  manual: ['tools', 'batches'],
}

export function createFolds(): Folds {
  const open = signal<ReadonlySet<FoldName>>(new Set())
  const wanted = signal<{ id: string } | undefined>(undefined)
  return {
    open,
    wanted,
    isInUse: computed(() => open.value.has('setUp') || open.value.has('tools')),
    set(name, isOpen) {
      const others = [...open.peek()].filter((one) => one !== name)
      if (open.peek().has(name) !== isOpen) open.value = new Set(isOpen ? [...others, name] : others)
    },
    reveal(name, id = FOLD_IDS[name]) {
      open.value = new Set([...open.peek(), ...AROUND[name], name])
      wanted.value = { id }
    },
  }
}
