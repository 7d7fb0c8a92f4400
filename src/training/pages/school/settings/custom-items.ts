/*
 * Adds, renames and deletes a school's own test items. After each change that was sent, the event
 * universe is fetched again, and the list is computed from it, so no second copy has to be kept in
 * step. The add form and the rename editor are signals shared with the view, and each of the three
 * kinds of change has its own runner.
 */
import { computed, signal } from '@preact/signals'
import { listOf } from '../../../../kit/plain-data.ts'
import type { UniverseItem } from '../../../api/endpoints/sports.ts'
import { inputTypeOfUnit } from '../../../catalogue/sub-events.ts'
import type { Current } from '../../../identity/people.ts'
import { createChanges } from '../../../page-kit/changes.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import type { PageServices } from '../../../page-kit/services.ts'

export type CustomItems = ReturnType<typeof createCustomItems>

type Deps = Pick<PageServices, 'store' | 'sportsApi' | 'overlays'>

export const CUSTOM_ITEM_UNITS = ['秒', '米', '厘米', '次', '分', '公斤']
export const LONGEST_ITEM_NAME = 20

/** The test items that a school has added to the catalogue. */
export function createCustomItems({ store, sportsApi, overlays }: Deps, current: Current) {
  const form = signal({ sport: 'track', name: '', unit: '秒', higherBetter: false })
  const editor = signal<{ item: UniverseItem; name: string }>()
  const adding = createChanges(overlays, current)
  const renaming = createChanges(overlays, current)
  const removing = createChanges(overlays, current)

  function edit(change: Partial<typeof form.value>): void {
    // Merges into the current form, so a caller passes only the fields that change.
    form.value = { ...form.peek(), ...change }
  }

  const add = () =>
    adding.run('添加失败', async (wait) => {
      const { sport, name, unit, higherBetter } = form.peek()
      const label = name.trim()
      // Thrown before anything is sent, so a blank name costs no request.
      if (!label) throw new Error('请填写名称')
      const item = { sport, label, unit, inputType: inputTypeOfUnit(unit), higherBetter }
      succeeded(await wait(sportsApi.addCustomItem(item)), '添加失败')
      // A name typed while the last one was being added differs from `label` and is kept.
      if (form.peek().name.trim() === label) edit({ name: '' })
      overlays.toast('已添加', 'success')
      await store.fetchEventUniverse(true)
    })

  const rename = (item: UniverseItem, name: string) =>
    renaming.run('改名失败', async (wait) => {
      const label = name.trim()
      // Counted after trimming: 20 characters pass and 21 fail. `length` counts UTF-16 units, so
      // an emoji usually takes two or more.
      if (!label || label.length > LONGEST_ITEM_NAME) throw new Error('名称需为 1-20 字')
      // An unchanged name, such as 'ABC ' for 'ABC', just closes the editor, with no request and
      // no reload.
      const changed = label !== item.label
      if (changed)
        succeeded(await wait(sportsApi.updateCustomItem(item.key, { label })), '改名未成功，请重试')
      editor.value = undefined
      if (changed) await store.fetchEventUniverse(true)
    })

  const remove = ({ key, label }: UniverseItem) =>
    removing.run('删除失败', async (wait) => {
      const content = '已录入的历史成绩会保留（按项目名不再展示），删除后不可恢复。'
      const question = { title: `删除「${label}」？`, content, confirmText: '删除', bad: true }
      if (!(await wait(overlays.confirm(question)))) return
      succeeded(await wait(sportsApi.deleteCustomItem(key)), '删除失败')
      await store.fetchEventUniverse(true)
    })

  return {
    list: computed(() =>
      listOf(store.eventUniverse.value?.sports)
        .flatMap(({ groups }) => listOf(groups))
        .flatMap(({ items }) => listOf(items))
        .filter(({ custom }) => custom),
    ),
    form,
    editor,
    adding: adding.busy,
    renaming: renaming.busy,
    edit,
    // Overwrites a direction set by hand: only seconds count as lower is better, matching the
    // form's starting values.
    chooseUnit: (unit: string) => edit({ unit, higherBetter: unit !== '秒' }),
    add,
    rename,
    remove,
  }
}
