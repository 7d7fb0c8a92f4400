/*
 * Fetches one child's report and settles it three ways: a complete report, undefined when a main
 * part is missing, or a thrown error.
 */
import type { ChildGrowthReport } from '../../../api/endpoints/child-report.ts'
import type { Training } from '../../../create-training.ts'

/** Nothing for a report that lacks one of its main parts. */
export async function readReport(
  { parentApi }: Pick<Training, 'parentApi'>,
  token: string,
  athleteId: string,
): Promise<ChildGrowthReport | undefined> {
  // Stops before a request is sent without a child.
  if (!athleteId) throw new Error('缺少孩子信息，请返回重新选择')
  const { success, data } = await parentApi.child(token, athleteId)
  if (!success) throw new Error('加载失败')
  const { athlete, monthStats, scoreStats } = data ?? {}
  // Naming the three parts again after the spread tells the type checker that they are present.
  return athlete && monthStats && scoreStats ? { ...data, athlete, monthStats, scoreStats } : undefined
}
