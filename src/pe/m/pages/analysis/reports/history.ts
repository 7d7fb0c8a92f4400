/*
 * Keeps the state of the saved reports as signals and runs the actions on them. Saving, exporting
 * and deleting all pass through `attempt`, which lets one run at a time and turns its end, good or
 * bad, into `outcome`. Saving and deleting then call `list`, which fills `reports` or `unreadable`
 * and does not touch `outcome`.
 */
import { signal } from '@preact/signals'
import type { IdentityLease } from '../../../../analysis/lease.ts'
import { failureText } from '../failure-text.ts'
import type { Story } from '../findings.ts'
import type { SavedAnalysisReport } from '../saved/report.ts'
import type { SavedReports } from '../saved/saved-reports.ts'
import type { Shown } from '../shown.ts'
import { labelOf, reportText } from './report-text.ts'

export type History = ReturnType<typeof createHistory>

/**
 * There is one outcome for the whole history: a new one replaces the last, wherever that was
 * shown.
 */
export interface Outcome {
  tone: 'ok' | 'bad'
  text: string
  /** Where it is said: beside the button that was pressed. */
  about: Story | SavedAnalysisReport | undefined
}

/** The teacher's saved reports. `lease` gives the one that the screen was drawn under. */
export function createHistory(store: SavedReports, lease: () => IdentityLease | undefined) {
  const reports = signal<readonly SavedAnalysisReport[]>([])
  const unreadable = signal('')
  const outcome = signal<Outcome>()
  const busy = signal(false)

  // Failures end in `unreadable`, not in a rejection. No lease is passed, because a resuming page
  // lists before its new lease is known; the store then reads for whoever the identity gives.
  async function list(): Promise<void> {
    try {
      reports.value = await store.listReports()
      unreadable.value = ''
    } catch (failure) {
      // Cards of an earlier reading must not stay beside the message that reading failed.
      reports.value = []
      unreadable.value = failureText(failure)
    }
  }

  async function attempt(about: Outcome['about'], work: () => Promise<string>): Promise<void> {
    // A second press is dropped, not queued. Nothing is awaited between this test and the next
    // line, so two calls cannot both get through.
    if (busy.value) return
    busy.value = true
    try {
      outcome.value = { tone: 'ok', text: await work(), about }
    } catch (failure) {
      outcome.value = { tone: 'bad', text: failureText(failure), about }
    } finally {
      busy.value = false
    }
  }

  async function keep(story: Story, { business, source, caveats, scope }: Shown) {
    // The label takes its denominator along, since the picture shows a number without the rest of
    // the story.
    const kpis = story.keyNumbers.map((number) => ({ label: labelOf(number), value: number.value }))
    const content = reportText(story, [source.note, ...caveats])
    // The exports find these by name: the picture reads `kpis`, and the demo mark reads
    // `sourceEvidence.demo`.
    const meta = { kpis, sourceEvidence: source }
    const report = await store.saveReport(business, story.title, scope, content, meta, lease())
    // `list` catches its own failure, so a report that was stored still counts as saved when the
    // listing after it fails.
    await list()
    return report
  }

  async function download(report: SavedAnalysisReport, as: 'text' | 'picture'): Promise<string> {
    // The store's functions use no `this`, so they can be picked and called apart from it.
    const result = await (as === 'text' ? store.exportText : store.exportPng)(report, lease())
    // A file that could not be made or downloaded comes back as a result, not as an exception.
    // Throwing here gives both kinds of failure the same way into `attempt`.
    if (!result.ok) throw new Error(result.error)
    return `已开始下载 ${result.fileName}，请到手机的下载记录里查看。`
  }

  return {
    reports,
    unreadable,
    outcome,
    busy,
    list,
    save: (story: Story, shown: Shown) =>
      attempt(story, async () => {
        await keep(story, shown)
        return '报告已保存在本机，可在「历史报告」里导出文字或图片。'
      }),
    export: (report: SavedAnalysisReport, as: 'text' | 'picture') =>
      attempt(report, () => download(report, as)),
    // About `undefined`, because the card that was pressed is gone after the listing and could not
    // show the result.
    remove: (report: SavedAnalysisReport) =>
      attempt(undefined, async () => {
        await store.deleteReport(report.id, lease())
        await list()
        return `已删除「${report.title}」。`
      }),
  }
}
