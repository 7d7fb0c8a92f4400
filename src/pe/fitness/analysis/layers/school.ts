/*
 * Turns the total grades of the given records into counts and rates. A pending total becomes null
 * before the counting, so it adds to the number of records but to no rate.
 */
import { listOf } from '../../../../kit/plain-data.ts'
import { syncScoreRuleVersion } from '../../tables/lookup-tables.ts'
import { shareOf } from '../figures.ts'
import type { Records } from '../record.ts'
import { analysisSchemeOf, analysisTotalPending, gradeCountsOf, type TotalOptions } from '../totals.ts'

/** The total grades of the records, every rate with its denominator. The exempt are in none of them. */
export function layerSchoolOf(
  given: Records,
  { scheme, midState, exempt }: TotalOptions & { exempt?: Records<unknown> } = {},
) {
  const words = listOf(given).map((record) =>
    analysisTotalPending(record, scheme, midState)
      ? null
      : record.total?.[analysisSchemeOf(record, scheme)]?.grade,
  )
  const counts = gradeCountsOf(words)
  const { ex, good, pass, fail } = counts
  // With grades 8, 12, 15 and 5 among 50 records, 40 are tested and the first rate is 20 of 40.
  // Three exempt students make 53 expected, which holds as long as the exempt have no record among
  // the 50.
  const [tested, records, exempted] = [ex + good + pass + fail, words.length, listOf(exempt).length]
  return {
    counts,
    rates: {
      ylRate: shareOf(ex + good, tested),
      okRate: shareOf(ex + good + pass, tested),
      failRate: shareOf(fail, tested),
    },
    denoms: { tested, records, exempt: exempted, expected: records + exempted },
    scoreVersion: syncScoreRuleVersion(),
    scopeNote: '本机数据口径：当前仅统计本机导入的批次（同校共享池聚合为后续版本，未接入）；不做任何跨校比较',
    note: `分母说明：比例分母=有效总评（实测）人数；应测=${records + exempted} 人（在册记录 ${records} + 免测 ${exempted}，分开计）`,
  }
}
