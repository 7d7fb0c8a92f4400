/*
 * Fetches a school's backup, and sends one to be restored. The format that the backup names
 * chooses the import path and how much is read anew afterwards, through the `reloads` that the
 * caller supplies. The counts are announced last, when the lists have been read.
 */
import type { Fields } from '../../kit/plain-data.ts'
import type { TrainingApiClient } from '../api/client.ts'
import type { ApiEnvelope } from '../api/envelope.ts'
import type { StoreCore } from './core.ts'

type ImportStats = Record<string, { added?: number; skipped?: number }>

/** What is read anew after a restore. */
export interface Reloads {
  fetchAthletes(force: boolean): Promise<unknown>
  fetchGroups(): Promise<unknown>
  fetchSchedule(): Promise<unknown>
  fetchScoreThresholds(): Promise<unknown>
  fetchEventUniverse(force: boolean): Promise<unknown>
  fetchTeams(): Promise<unknown>
}

const COMPLETE_FORMATS: readonly unknown[] = ['lanyue-training-business-v2', 'lanyue-training-business-v3']

/** Whether a backup says that it holds all of a school's tables, not only the five of the older form. */
export const isBusinessBackup = (backup: Fields): boolean => COMPLETE_FORMATS.includes(backup['format'])

export function backupActions(core: StoreCore, client: TrainingApiClient, reloads: Reloads) {
  const { overlays } = core.env

  // Sums over all tables, a missing count being 0: { a: { added: 3, skipped: 1 }, b: { skipped: 2
  // } } tells of 3 new and 3 skipped.
  function announce(stats: ImportStats | undefined): unknown {
    if (!stats) return overlays.toast('导入成功', 'success')
    const total = (of: 'added' | 'skipped') =>
      Object.values(stats).reduce((sum, table) => sum + (table[of] ?? 0), 0)
    return total('added') > 0
      ? overlays.toast(`新增 ${total('added')} 条，跳过 ${total('skipped')} 条已存在`, 'success')
      : overlays.toast(`全部 ${total('skipped')} 条已存在，未改动`)
  }

  return {
    /** The school's complete backup. Unlike the other actions, it tells of a failure by failing. */
    async exportData(): Promise<Fields> {
      const current = core.watchSchool()
      if (!current()) throw new Error('账号或学校已变化，请重新导出')
      const { success, data } = await client.get<ApiEnvelope<Fields>>('/export?business=complete')
      // Without `act` there is no `wait` to check the identity, so it is checked by hand;
      // otherwise one school's data could be handed over under another.
      if (!current()) throw new Error('学校已切换，请重新导出当前学校资料')
      if (!success || !data) throw new Error('备份生成失败，请重试')
      return data
    },
    importData: (backup: Fields): Promise<void> =>
      core.act({ failed: undefined, toast: '导入失败' }, async (wait) => {
        const complete = isBusinessBackup(backup)
        const path = complete ? '/import/complete' : '/import'
        const { success, data } = await wait(client.post<ApiEnvelope<{ stats?: ImportStats }>>(path, backup))
        if (!success) throw new Error('备份恢复失败，请重试')
        // One after another, each behind `wait`: when the school changes in between, the remaining
        // reads and the announcement are dropped without a toast. A read that rejects ends the
        // action too, although the import itself has gone through.
        await wait(reloads.fetchAthletes(true))
        await wait(reloads.fetchGroups())
        await wait(reloads.fetchSchedule())
        await wait(reloads.fetchScoreThresholds())
        if (complete) {
          await wait(reloads.fetchEventUniverse(true))
          await wait(reloads.fetchTeams())
        }
        announce(data?.stats)
      }),
  }
}
