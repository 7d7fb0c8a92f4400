/** What can go wrong between the phone and a computer or cloud that works. */
export interface Trouble {
  /** Waits, fails or lets pass: to be asked before a request is carried out. */
  before(): Promise<'go on' | 'hang up'>
  /** The same for its answer; `name` is the part of the API that was asked. */
  after(name: string): Promise<'go on' | 'hang up'>
  silence(silent: boolean): void
  delay(ms: number): void
  dropNext(name: string): void
  readonly state: { silent: boolean; delayMs: number; dropNext: string }
}

export function createTrouble(): Trouble {
  const state = { silent: false, delayMs: 0, dropNext: '' }
  let endSilence = () => {}
  let silenceOver = Promise.resolve()

  return {
    state,
    async before() {
      if (!state.silent) return 'go on'
      await silenceOver
      return 'hang up'
    },
    async after(name) {
      // A hello that takes longer than its short limit would make the computer vanish, not slow.
      if (state.delayMs && name !== 'hello') {
        await new Promise((resolve) => setTimeout(resolve, state.delayMs))
      }
      if (name !== state.dropNext) return 'go on'
      state.dropNext = ''
      return 'hang up'
    },
    silence(silent) {
      endSilence()
      state.silent = silent
      if (silent) {
        silenceOver = new Promise((resolve) => {
          endSilence = resolve
        })
      }
    },
    delay(ms) {
      state.delayMs = ms
    },
    dropNext(name) {
      state.dropNext = name
    },
  }
}
