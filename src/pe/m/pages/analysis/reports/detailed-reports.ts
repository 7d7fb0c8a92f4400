import { batch, signal } from '@preact/signals'
import { PE_DETAILED_REPORT } from '../../../../report/detailed/pe-detailed-report.ts'
import type { ReportSnapshot } from '../../../../report/snapshot.ts'
import type { Shown } from '../shown.ts'

export type DetailedReports = ReturnType<typeof createDetailedReports>

/** A report in a frame of its own: whatever the teacher notes in it is nowhere else. */
export interface FramedReport {
  snapshot: ReportSnapshot
  /** All that it says, but for the time at which its source was read. */
  content: string
}

/** In characters. The report of a whole school has some 300,000, and takes 150 MB in its frame. */
const MOST_KEPT = 400_000

/** The detailed reports of this visit. One that is closed is only hidden: opened again, it is the same. */
export function createDetailedReports(isCurrent: (asked: Shown) => boolean) {
  const kept = signal<readonly FramedReport[]>([])
  const open = signal<FramedReport>()

  function show(report: FramedReport): void {
    const known = kept.value.find(({ content }) => content === report.content)
    batch(() => {
      if (!known) kept.value = newest([...kept.value, report])
      open.value = known ?? report
    })
  }

  return {
    kept,
    open,

    /** Gives the reason when no report opens. */
    make(asked: Shown, includeNames: boolean): string {
      let refusal = ''
      const { source, caveats, findings } = asked
      const sourceNote = [source.note, ...caveats].join(' ')
      const label = (source.demo ? '演示数据 · ' : '') + findings?.title
      PE_DETAILED_REPORT.generate({
        isCurrent: () => isCurrent(asked),
        getSnapshot: () => findings?.detailed?.({ label, includeNames, sourceNote }),
        present(snapshot) {
          show({ snapshot, content: JSON.stringify(snapshot).replaceAll(source.time, '') })
          return true
        },
        onMessage(message) {
          refusal = message
        },
      })
      return refusal
    },

    close(): void {
      open.value = undefined
    },
  }
}

/** Those that there is room for, the last one in any case. Their order stays: a frame that moves loads anew. */
function newest(reports: FramedReport[]): FramedReport[] {
  const size = reports.reduce((sum, { content }) => sum + content.length, 0)
  return reports.length > 1 && size > MOST_KEPT ? newest(reports.slice(1)) : reports
}
