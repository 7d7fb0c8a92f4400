/*
 * Turns what the desk has already read into a CSV ledger or an HTML growth report and hands it
 * over as a file. Both exports filter first, stop with a message when nothing is left, and then go
 * through `deliver`; a failure there ends in a toast instead of reaching the caller.
 */
import { failureText } from '../../kit/text/failure-text.ts'
import { useCurrentSchool } from '../page-kit/role.ts'
import { useTraining } from '../use-training.ts'
import { subEventName } from './formats.ts'
import { growthReport } from './growth/report.ts'
import { growthRowsOf } from './growth/rows.ts'
import { ledgerCsv } from './ledger/csv.ts'
import { filteredLedger, LEDGER_INCOMPLETE } from './ledger/filter.ts'
import { useDesk } from './use-desk.ts'

/** The two files that the desk writes. Each says how it went. */
export function useExports(): { exportLedger(): Promise<void>; exportReport(): Promise<void> } {
  const { files, env } = useTraining()
  const { scope, team, today, records, growth, growthEvent, choices, say } = useDesk()
  const schoolName = useCurrentSchool()?.name ?? ''
  // Joins title, team and day into the file name, as in `成长报告_队伍_YYYY-MM-DD.html` for a team
  // without a name. `scope.current` goes along uncalled, so it can be asked during the export.
  const deliver = (text: string, title: string, ending: string, type: string) =>
    files.exportAppFile(
      text,
      `${title}_${team.name || '队伍'}_${today}.${ending}`,
      `${type};charset=utf-8`,
      scope.current,
    )

  return {
    async exportLedger() {
      // A ledger still unread counts as empty here and ends in the message below. `peek` takes the
      // filter as it is at the click, without subscribing.
      const list = filteredLedger(
        records.value ?? [],
        team.members,
        choices.ledgerFilter.peek(),
        env.clock.now(),
      )
      if (list.length === 0) return say('当前筛选下还没有可导出的成绩', 'error')
      try {
        // A truncated ledger is exported all the same, but the warning then takes the place of the
        // success message.
        const { message } = await deliver(ledgerCsv(list, team.members), '训练成绩台账', 'csv', 'text/csv')
        if (records.truncated) say(LEDGER_INCOMPLETE, 'error')
        else say(message, 'success')
      } catch (error) {
        say(failureText(error, '导出失败，请重试'), 'error')
      }
    },
    async exportReport() {
      const rows = growthRowsOf(growth.value ?? [], team.memberIds, team.members)
      if (rows.length === 0) return say('当前项目还没有可导出的成长数据', 'error')
      const head = {
        teamName: team.name || '训练队',
        subEventLabel: subEventName(growthEvent),
        schoolName,
        today,
      }
      try {
        const { message } = await deliver(growthReport(head, rows), '成长报告', 'html', 'text/html')
        say(`${message}，可用浏览器打开后打印为 PDF`, 'success')
      } catch (error) {
        say(failureText(error, '报告生成失败，请重试'), 'error')
      }
    },
  }
}
