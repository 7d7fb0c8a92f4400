import type { CodeMeasure, Work } from './measure.ts'

/** One sample runs the work again and again for at least this long. */
const SAMPLE_MS = 30

/** What a measure's bundle puts on the empty page, for the bench to call. */
export interface CodeInPage {
  /** Milliseconds that one run takes. */
  sample(which: keyof Work): Promise<number>
  /** The longest time that the page stands still during one run. */
  longestBlock(): Promise<number>
  hasReference: boolean
}

export async function prepareCode({ prepare }: CodeMeasure): Promise<CodeInPage> {
  const work = await prepare()
  return {
    hasReference: work.reference !== undefined,
    async sample(which) {
      const run = work[which]
      if (!run) throw new Error(`The measure has no ${which}`)
      const start = performance.now()
      let end = start
      let runs = 0
      while (end - start < SAMPLE_MS) {
        const result = run()
        // Waiting costs a turn that work without a wait doesn't take.
        if (result instanceof Promise) await result
        runs++
        end = performance.now()
      }
      return (end - start) / runs
    },
    async longestBlock() {
      const turns = new MessageChannel()
      let last = performance.now()
      let longest = 0
      const turn = () => {
        const now = performance.now()
        longest = Math.max(longest, now - last)
        last = now
      }
      turns.port1.onmessage = () => {
        turn()
        turns.port2.postMessage(undefined)
      }
      turns.port2.postMessage(undefined)
      await work.run()
      turn()
      turns.port1.close()
      return longest
    },
  }
}
