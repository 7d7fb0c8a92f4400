/** Thrown into code whose tab is gone, so that it stops where it stands. */
export class TabDied extends Error {
  override readonly name = 'TabDied'
  constructor() {
    super('This tab is gone; its code goes no further')
  }
}

/** Whether a tab still runs, and the gate that everything from outside passes on its way in. */
export interface Life {
  readonly alive: boolean
  /** Throws when the tab is gone. */
  check(): void
  /** Runs this now, when the tab comes back from the back-forward cache, or never. */
  deliver(run: () => void): void
  /** The same outcome, as long as the tab lives to see it. */
  gate<T>(work: Promise<T>): Promise<T>
  /** The work's result; nothing when the tab ended before it, whatever came of the work then. */
  outcome<T>(work: Promise<T>): Promise<T | undefined>
  freeze(): void
  thaw(): void
  end(): void
  onEnd(run: () => void): void
}

export function createLife(): Life {
  let state: 'running' | 'frozen' | 'over' = 'running'
  let held: (() => void)[] = []
  const atEnd: (() => void)[] = []

  const life: Life = {
    get alive() {
      return state !== 'over'
    },
    check() {
      if (state === 'over') throw new TabDied()
    },
    deliver(run) {
      if (state === 'running') run()
      else if (state === 'frozen') held.push(run)
    },
    gate: (work) =>
      new Promise((resolve, reject) => {
        work.then(
          (value) => life.deliver(() => resolve(value)),
          (error) => life.deliver(() => reject(error)),
        )
      }),
    outcome: (work) =>
      new Promise((resolve, reject) => {
        atEnd.push(() => resolve(undefined))
        if (state === 'over') resolve(undefined)
        work.then(resolve, reject)
      }),
    freeze() {
      if (state === 'running') state = 'frozen'
    },
    thaw() {
      if (state !== 'frozen') return
      state = 'running'
      const waiting = held
      held = []
      for (const run of waiting) life.deliver(run)
    },
    end() {
      if (state === 'over') return
      state = 'over'
      held = []
      for (const run of atEnd) run()
    },
    onEnd: (run) => void atEnd.push(run),
  }
  return life
}
