/*
 * Holds the settings of a school as two drafts, timetable and score lines, laid over what the
 * store has. A draft shows the stored value until the first edit, then its own, and falls back to
 * the store once a save has covered every edit. Both save actions share one runner, so one busy
 * flag stands for either.
 */
import { computed, signal } from '@preact/signals'
import type { Current } from '../../../identity/people.ts'
import { createChanges } from '../../../page-kit/changes.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { createLoadSlot } from '../../../page-kit/slots.ts'
import type { Wait } from '../../../store/core.ts'
import { createCustomItems } from './custom-items.ts'
import { draftOf, thresholdsOf } from './lines.ts'
import { checkedSchedule } from './schedule.ts'

export type SettingsSession = ReturnType<typeof createSettingsSession>

type Deps = Pick<PageServices, 'store' | 'sportsApi' | 'overlays'>

export function createSettingsSession(deps: Deps, current: Current) {
  const { store, overlays } = deps
  const reads = createLoadSlot<boolean>(current)
  const saving = createChanges(overlays, current)

  /** Follows what is stored until the coach edits it, and again once those edits are saved. */
  function createDraft<Value>(
    stored: () => Value,
    send: (draft: Value) => Promise<boolean>,
    overtaken: string,
  ) {
    const edited = signal<Value>()
    const value = computed(() => edited.value ?? stored())
    return {
      value,
      // The first edit starts from the stored value and turns the whole of it into the draft; from
      // then on, changes in the store no longer show.
      edit(change: (before: Value) => Value) {
        edited.value = change(value.peek())
      },
      isEdited: () => edited.peek() !== undefined,
      /** False while any of it is not saved; the coach has been told. */
      async save(wait: Wait): Promise<boolean> {
        const sent = edited.peek()
        if (!(await wait(send(value.peek())))) return false
        // Edits replace the value, so identity tells whether one came during the save. If '12' is
        // sent and '13' typed meanwhile, the store gets 12, the draft keeps 13 and the result is
        // false.
        const all = edited.peek() === sent
        if (all) edited.value = undefined
        else overlays.toast(overtaken)
        return all
      },
    }
  }

  const schedule = createDraft(
    () => store.schedule.value,
    (draft) => store.setSchedule(checkedSchedule(draft)),
    '已保存提交时的时间表，当前修改尚未保存',
  )
  const lines = createDraft(
    () => draftOf(store.scoreThresholds.value),
    (draft) => store.setScoreThresholds(thresholdsOf(draft)),
    '已保存提交时的达标线，当前修改尚未保存',
  )

  const load = () =>
    reads.load(async () => {
      const [schedule, lines] = await Promise.all([
        store.fetchSchedule(),
        store.fetchScoreThresholds(),
        store.fetchEventUniverse(),
        store.fetchMySchools(),
      ])
      // These are the results of the two reads, not the drafts above. The other two reads are
      // awaited as well, but their results do not count towards completeness.
      return schedule && lines
    })

  return {
    load,
    /** Until both settings have been read, a save would write the defaults over them. */
    state: computed(() => {
      const { loading, value: complete } = reads.state.value
      if (loading) return 'loading'
      return complete ? 'loaded' : 'incomplete'
    }),
    saving: saving.busy,
    schedule,
    lines,
    saveLines: () => saving.run('保存失败', lines.save),
    /** The timetable, and the lines if they were edited. */
    saveAll: () =>
      saving.run('保存失败', async (wait) => {
        // The timetable goes first; if it is refused or overtaken by an edit, the lines are not
        // sent and their draft stays.
        if (!(await schedule.save(wait)) || !lines.isEdited()) return
        if (await lines.save(wait)) overlays.toast('已保存训练时间表和达标线', 'success')
      }),
    items: createCustomItems(deps, current),
  }
}
