/*
 * Exports the school's data as a JSON file and restores such a file after a confirmation. Both go
 * through one `changes` runner, whose busy signal the views get as a plain boolean. Choosing a
 * file happens before the runner is entered, and a counter decides whether the chosen file still
 * matters.
 */
import { todayStrUtc8 } from '../../catalogue/utc8-dates.ts'
import type { Current } from '../../identity/people.ts'
import { createChanges } from '../changes.ts'
import { LARGEST_FILE_BYTES } from '../file-delivery.ts'
import { useSchoolScope } from '../scope.ts'
import type { PageServices } from '../services.ts'
import { useSession } from '../use/session.ts'
import { backupFileName, backupSummary, readBackup } from './backup-file.ts'

/** The school's backup file. Both operations report by toast; one runs at a time. */
export interface Backups {
  exportBackup(): Promise<void>
  /** Call it within a tap: it opens the file picker. */
  importBackup(): Promise<void>
  busy: boolean
}

export function useTrainingBackup(): Backups {
  const backups = useSession(useSchoolScope(), [], createBackups)
  return { ...backups, busy: backups.busy.value }
}

function createBackups({ env, store, files, device, overlays }: PageServices, current: Current) {
  const changes = createChanges(overlays, current)
  // A picker may never answer, so waiting for it takes no slot: whatever starts later replaces it.
  let starts = 0

  function exportBackup(): Promise<void> {
    // An export also makes an open picker stale: a file chosen there afterwards is dropped.
    starts++
    return changes.run('导出失败，请重试', async (wait) => {
      const backup = await wait(store.exportData())
      // The file's day is taken from the clock at UTC+8, whatever the device's own time zone.
      const name = backupFileName(backup, todayStrUtc8(env.clock.now()))
      const text = JSON.stringify(backup, null, 2)
      const { message } = await wait(files.exportAppFile(text, name, 'application/json', current))
      overlays.toast(message)
    })
  }

  async function importBackup(): Promise<void> {
    // Stops before the picker opens if the session is over or another operation is running.
    if (!current() || changes.busy.peek()) return
    const own = ++starts
    const file = await device.chooseFile('.json,application/json')
    // With two pickers opened in turn, the first holds 1 and the second 2. `starts` is then 2, so
    // a file from the first is ignored, as is a picker closed without a choice.
    if (file && own === starts) await restore(file)
  }

  const restore = (file: File) =>
    changes.run('备份读取失败，请重试', async (wait) => {
      // The size is known without reading, so a huge file is turned away before its text is loaded
      // into memory.
      if (file.size > LARGEST_FILE_BYTES) throw new Error('备份超过12 MB，请缩小范围')
      const { currentSchoolId, schools } = store.getState()
      // The file is checked against the school before the question is put, so the coach confirms
      // only a backup that could be read and fits.
      const backup = readBackup(await wait(file.text()), currentSchoolId)
      const school = schools.find(({ schoolId }) => schoolId === currentSchoolId)?.name || '当前学校'
      const content = `将向「${school}」恢复。${backupSummary(backup)}只新增缺少的记录，已有记录保留。`
      const agreed = await wait(
        overlays.confirm({ title: '确认恢复备份', content, confirmText: '恢复', bad: true }),
      )
      if (agreed) await store.importData(backup)
    })

  return { exportBackup, importBackup, busy: changes.busy }
}
