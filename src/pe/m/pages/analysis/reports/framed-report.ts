import { batch, signal } from '@preact/signals'
import { PE_DETAILED_REPORT } from '../../../../report/detailed/pe-detailed-report.ts'
import type { ReportSnapshot } from '../../../../report/snapshot.ts'
import type { Shown } from '../shown.ts'

interface FramedReport {
  snapshot: ReportSnapshot
  /** All that it says, but for the time at which its source was read. */
  content: string
}

/**
 * The detailed report in its frame, the only place of what the teacher notes in it. Closing hides it, and opening
 * it again shows the same one. There is one at a time: a whole school's takes 150 MB.
 */
export function createFramedReport(isCurrent: (asked: Shown) => boolean) {
  const report = signal<FramedReport>()
  const isOpen = signal(false)
  return {
    report,
    isOpen,

    /** Gives the reason when no report opens. */
    open(asked: Shown, includeNames: boolean): string {
      let refusal = ''
      const { source, caveats, findings } = asked
      const sourceNote = [source.note, ...caveats].join(' ')
      const label = (source.demo ? '演示数据 · ' : '') + findings?.title
      PE_DETAILED_REPORT.generate({
        isCurrent: () => isCurrent(asked),
        getSnapshot: () => findings?.detailed?.({ label, includeNames, sourceNote }),
        present(snapshot) {
          const content = JSON.stringify(snapshot).replaceAll(source.time, '')
          batch(() => {
            if (content !== report.peek()?.content) report.value = { snapshot, content }
            isOpen.value = true
          })
          return true
        },
        onMessage(message) {
          refusal = message
        },
      })
      return refusal
    },

    close(): void {
      isOpen.value = false
    },
  }
}
