/** Numbers of students; a count that is not given is not shown. */
export interface ScoreListSummary {
  entered?: number | undefined
  remaining?: number | undefined
  /** Results that are only on the phone. */
  queued?: number | undefined
  /** Results that the computer has not confirmed as saved. */
  unsettled?: number | undefined
}

export function summaryText({ entered, remaining, queued, unsettled }: ScoreListSummary = {}): string {
  const parts: [string, number | undefined][] = [
    ['已录', entered],
    ['待录', remaining],
    ['待传', queued],
    ['电脑还没处理', unsettled],
  ]
  return parts.flatMap(([what, count]) => (count === undefined ? [] : [`${what} ${count} 人`])).join(' · ')
}
